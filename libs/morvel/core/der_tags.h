#pragma once

#include <cstdint>

namespace morvel {

// The first octet of an element, by what it holds.
constexpr std::uint8_t boolean_tag = 0x01;
constexpr std::uint8_t integer_tag = 0x02;
constexpr std::uint8_t bit_string_tag = 0x03;
constexpr std::uint8_t octet_string_tag = 0x04;
constexpr std::uint8_t null_tag = 0x05;
constexpr std::uint8_t oid_tag = 0x06;
constexpr std::uint8_t enumerated_tag = 0x0A;
constexpr std::uint8_t utc_time_tag = 0x17;
constexpr std::uint8_t generalized_time_tag = 0x18;
constexpr std::uint8_t sequence_tag = 0x30;
constexpr std::uint8_t set_tag = 0x31;
constexpr std::uint8_t explicit_0_tag = 0xA0;
constexpr std::uint8_t explicit_1_tag = 0xA1;
constexpr std::uint8_t explicit_2_tag = 0xA2;

// What makes the octet that of an element of elements, and the length one that only its end tells.
constexpr std::uint8_t constructed_bit = 0x20;
constexpr std::uint8_t indefinite_length = 0x80;

}  // namespace morvel
