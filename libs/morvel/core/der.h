#pragma once

#include <chrono>
#include <cstddef>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "digest.h"

namespace morvel {

// what() is a bare text; callers put their own words before it.
class DerError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Whole seconds in UTC.
using UtcTime = std::chrono::sys_seconds;

// One element off the front of a byte string: views into the input, never copies.
struct DerTlv {
    std::uint8_t tag = 0;  // the whole identifier octet: 0x30 for a SEQUENCE
    ByteView value;
    ByteView rest;
    ByteView whole;  // header and value
};

DerTlv read_der_tlv(ByteView input);

struct DerLength {
    std::size_t value = 0;
    std::size_t octets = 0;  // that the length itself took
};
DerLength read_der_length(ByteView input);

// The dotted text of an OBJECT IDENTIFIER's content, and back to the whole element.
std::string read_oid(ByteView content);

UtcTime parse_utc_time(ByteView content);
UtcTime parse_generalized_time(ByteView content);
UtcTime parse_time(const DerTlv& element);  // of either kind

// "2026-03-01T09:05:00Z"
std::string display_text(UtcTime time);

// Writing: each returns one whole element.
Bytes der(std::uint8_t tag, ByteView content);
Bytes der_sequence(std::initializer_list<ByteView> parts);
Bytes der_set_of(std::vector<Bytes> elements);  // sorted as DER asks
Bytes der_oid(std::string_view dotted);
Bytes der_integer(ByteView big_endian_magnitude);  // unsigned; a zero octet is added where needed
Bytes der_integer(std::uint64_t value);
Bytes der_octet_string(ByteView content);
Bytes der_null();

// The bytes of the one complete element (definite or indefinite length) that the input starts
// with, without what follows it; for signature values padded with zeros. Throws DerError.
ByteView first_element(ByteView input);

}  // namespace morvel
