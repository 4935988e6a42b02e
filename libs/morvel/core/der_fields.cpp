/*
 * Takes DER elements off the front of a view and turns read failures into DerError texts that name
 * the field. DerFields holds the remaining bytes, so its calls must follow the order of the
 * fields.
 */
#include "der_fields.h"

#include "der_tags.h"

namespace morvel {

DerTlv take_element(ByteView& rest, std::string_view context) {
    try {
        const DerTlv element = read_der_tlv(rest);
        // The view moves on only after a successful read; a failure leaves it where it was.
        rest = element.rest;
        return element;
    } catch (const DerError& error) {
        throw DerError(std::string(context) + ": " + error.what());
    }
}

DerTlv DerFields::take(std::uint8_t tag, std::string_view context, std::string_view mismatch) {
    // The element is consumed before its tag is compared, so a mismatch can't be retried as
    // another type; test with next_is first for optional fields.
    const DerTlv element = take(context);
    if (element.tag == tag) return element;
    std::string text(mismatch);
    // For example, a mismatch text ending in "got 0x" with tag 0x04 becomes "got 0x04".
    if (text.ends_with("0x")) text += orvan::hex_lower({&element.tag, 1});
    throw DerError(text);
}

UtcTime DerFields::take_time(const std::string& name, std::string_view mismatch) {
    const DerTlv element =
        mismatch.empty() ? take(name) : take(generalized_time_tag, name, mismatch);
    try {
        // A bad date reads "name parse: reason", while a broken element reads "name: reason" from
        // take.
        return parse_time(element);
    } catch (const DerError& error) {
        throw DerError(name + " parse: " + error.what());
    }
}

}  // namespace morvel
