#include "alike_names.h"

#include <unicode/normalizer2.h>
#include <unicode/translit.h>
#include <unicode/uspoof.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

#include "base/unicode.h"

namespace orvan::sign {

namespace {

icu::UnicodeString looks_of(const icu::UnicodeString& name) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::LocalUSpoofCheckerPointer checker(uspoof_open(&error));
    icu::UnicodeString looks;
    if (U_SUCCESS(error))
        uspoof_getSkeletonUnicodeString(checker.getAlias(), 0, name, looks, &error);
    if (U_FAILURE(error)) throw std::runtime_error(u_errorName(error));
    // Unicode knows one letter that looks like two: "rn" for "m".
    return looks.toLower().findAndReplace("vv", "w").findAndReplace("cl", "d");
}

icu::UnicodeString in_latin(icu::UnicodeString name) {
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::Transliterator> latin(icu::Transliterator::createInstance(
        "Serbian-Latin/BGN; Any-Latin; Latin-ASCII", UTRANS_FORWARD, error));
    if (U_FAILURE(error)) throw std::runtime_error(u_errorName(error));
    latin->transliterate(name);
    name.findAndReplace("Dj", "D");  // as some write one letter
    return name.findAndReplace("dj", "d");
}

// Its letters and digits alone, in small letters and in the order of their numbers: marks can turn
// a name round, and other letters look like blanks or like nothing.
std::string letters_of(const icu::UnicodeString& name) {
    UErrorCode error = U_ZERO_ERROR;
    icu::UnicodeString parts;
    if (const auto* forms = icu::Normalizer2::getNFKDInstance(error))
        forms->normalize(name, parts, error);
    if (U_FAILURE(error)) throw std::runtime_error(u_errorName(error));
    std::u32string letters;
    for (int i = 0; i < parts.length(); i = parts.moveIndex32(i, 1)) {
        const UChar32 letter = parts.char32At(i);
        if (u_isalnum(letter)) letters += static_cast<char32_t>(u_tolower(letter));
    }
    std::ranges::sort(letters);
    return utf8_of(letters);
}

}  // namespace

std::set<std::string> guises_of(std::string_view name) {
    const auto text = icu::UnicodeString::fromUTF8(seen_text(name));
    std::set<std::string> guises{letters_of(looks_of(text)),
                                 letters_of(looks_of(icu::UnicodeString(text).toLower())),
                                 letters_of(in_latin(text))};
    guises.erase("");
    return guises;
}

}  // namespace orvan::sign
