/*
 * Rewrites one BER element with definite lengths by recursion. Each call takes an element off the
 * front of the view, converts its children into a buffer of their own and then writes the header,
 * since the length is known only by then.
 */
#include "ber.h"

#include <algorithm>

#include "der_tags.h"

namespace morvel {

namespace {

// CMS with a time-stamp inside stays below half of this.
constexpr int deepest_element = 64;

bool at_end_of_contents(ByteView input) {
    return input.size() >= 2 && input[0] == 0 && input[1] == 0;
}

// Takes one element off the front of `input` and appends its definite form.
void convert(Bytes& out, ByteView& input, int depth) {
    // Two octets are enough to open a level, so without this limit a short input could exhaust the
    // stack.
    if (depth > deepest_element) throw DerError("elements nested too deeply");
    const bool indefinite = input.size() >= 2 && input[1] == indefinite_length;
    const std::uint8_t tag = input.empty() ? std::uint8_t{0} : input[0];
    if (indefinite && !(tag & constructed_bit)) throw DerError("primitive element without length");

    const DerTlv element = indefinite ? DerTlv{} : read_der_tlv(input);
    if (!indefinite && !(tag & constructed_bit)) {
        orvan::append(out, element.whole);
        input = element.rest;
        return;
    }

    Bytes content;
    ByteView children = indefinite ? input.subspan(2) : element.value;
    // If the end mark is missing, the children run empty and the next call throws from
    // read_der_tlv.
    while (indefinite ? !at_end_of_contents(children) : !children.empty()) {
        convert(content, children, depth + 1);
    }
    input = indefinite ? children.subspan(2) : element.rest;

    // The pieces are definite by now, so their values can be strung together: 24 80 04 01 AA 04 01
    // BB 00 00 becomes 04 02 AA BB.
    if (tag == (octet_string_tag | constructed_bit)) {
        Bytes joined;
        for (ByteView parts = content; !parts.empty();) {
            const DerTlv part = read_der_tlv(parts);
            orvan::append(joined, part.value);
            parts = part.rest;
        }
        orvan::append(out, der_octet_string(joined));
    } else if (!indefinite && std::ranges::equal(content, element.value)) {
        orvan::append(out, element.whole);
    } else {
        orvan::append(out, der(tag, content));
    }
}

}  // namespace

Bytes der_from_ber(ByteView input) {
    Bytes out;
    convert(out, input, 0);
    return out;
}

}  // namespace morvel
