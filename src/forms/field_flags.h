#pragma once

#include <cstdint>
#include <optional>

#include "field_records.h"

namespace orvan::forms {

// The bits of a field's /Ff.
namespace flag {
inline constexpr std::int64_t read_only = 1 << 0;
inline constexpr std::int64_t required = 1 << 1;
inline constexpr std::int64_t multiline = 1 << 12;
inline constexpr std::int64_t password = 1 << 13;
inline constexpr std::int64_t no_toggle_to_off = 1 << 14;
inline constexpr std::int64_t radio = 1 << 15;
inline constexpr std::int64_t push_button = 1 << 16;
inline constexpr std::int64_t combo = 1 << 17;
inline constexpr std::int64_t edit = 1 << 18;
inline constexpr std::int64_t multi_select = 1 << 21;
inline constexpr std::int64_t comb = 1 << 24;
}  // namespace flag

// Inherited, as all below. None when there are none.
std::optional<std::int64_t> read_field_flags(const pdfobj::Glance& field);

// An integer, or a real without its fraction.
std::optional<std::int64_t> read_integer_attribute(const pdfobj::Glance& field, const char* key);

FormFieldKind kind_of_field(const pdfobj::Glance& field);

// How many letters a text field states to have room for; 0 for any number.
std::size_t read_length_limit(const pdfobj::Glance& field);

// Spread over cells of equal width: not with several lines, nor for passwords.
bool is_comb(std::int64_t flags);

}  // namespace orvan::forms
