/*
 * Turns a name into a binary sort key by ICU's root collation, so that comparing the keys byte by
 * byte gives the order.
 */
#include "natural_order.h"

#include <unicode/coll.h>

#include <memory>
#include <stdexcept>

namespace orvan {

namespace {

std::unique_ptr<icu::Collator> make_collator() {
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::Collator> collator(
        icu::Collator::createInstance(icu::Locale::getRoot(), status));
    // Runs of digits compare by their value, so 2 sorts before 10.
    if (U_SUCCESS(status)) collator->setAttribute(UCOL_NUMERIC_COLLATION, UCOL_ON, status);
    if (U_FAILURE(status)) throw std::runtime_error("the rules for sorting names are missing");
    return collator;
}

}  // namespace

std::string natural_key(std::string_view utf8) {
    static const std::unique_ptr<icu::Collator> collator = make_collator();
    const auto text = icu::UnicodeString::fromUTF8(
        icu::StringPiece(utf8.data(), static_cast<std::int32_t>(utf8.size())));
    // The call without a buffer only measures; the length counts the key's closing zero byte.
    std::string key(static_cast<std::size_t>(collator->getSortKey(text, nullptr, 0)), '\0');
    collator->getSortKey(text, reinterpret_cast<std::uint8_t*>(key.data()),
                         static_cast<std::int32_t>(key.size()));
    return key;
}

}  // namespace orvan
