#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "pdfobj/glance.h"

namespace orvan::forms {

// What the actions of a field do. Most scripts in forms are one call of a few standard functions
// ("AFNumber_Format"): these are read here and done natively, never run.

struct NumberFormat {
    std::uint8_t decimals = 0;
    std::uint8_t separator_style = 0;  // see value_format.h
    std::uint8_t negative_style = 0;   // likewise
    bool currency_prepend = false;
    std::string currency;
};
struct PercentFormat {
    std::uint8_t decimals = 0;
    std::uint8_t separator_style = 0;
};
struct DateFormat {
    std::string picture;  // "mm/dd/yy"
};
struct TimeFormat {
    std::string picture;  // "HH:MM"
};
struct SpecialFormat {
    std::uint8_t kind = 0;  // postal codes, telephone and insurance numbers
};
struct RangeValidate {
    bool check_minimum = false;
    bool check_maximum = false;
    double minimum = 0;
    double maximum = 0;
};
enum class CalcOperation : std::uint8_t { Sum, Product, Average, Minimum, Maximum };
struct SimpleCalculate {
    CalcOperation operation = CalcOperation::Sum;
    std::vector<std::string> field_names;  // whole names
};
struct Keystroke {};     // looks at what is typed: nothing to do for us
struct Unrecognised {};  // a script of its own, or no script at all

using FieldBehaviour =
    std::variant<NumberFormat, PercentFormat, DateFormat, TimeFormat, SpecialFormat, RangeValidate,
                 SimpleCalculate, Keystroke, Unrecognised>;

struct FieldBehaviourSet {
    std::optional<FieldBehaviour> format;
    std::optional<FieldBehaviour> validate;
    std::optional<FieldBehaviour> calculate;
    bool has_unrecognised_action = false;
    // One that is more than the standard call in `validate`: only it can tell what it takes.
    std::optional<std::string> validation_script{};
};

// Of the field itself, not of one above it.
FieldBehaviourSet read_field_behaviours(const pdfobj::Glance& field);

// The first standard call in a script. Enough for formats, which only concern what is shown.
FieldBehaviour recognise_af_calls(std::string_view script);

// The standard call that a script consists of. One that does anything besides is a script of its
// own: it may add the taxes to a sum, or ask for a range only under a condition.
FieldBehaviour recognise_only_call(std::string_view script);

// What the document's own scripts lay down for those of its fields: functions that they call.
std::vector<std::string> document_scripts(const pdfobj::Document& document);

// Whether one of the dictionary's values is an action with a script.
bool any_action_has_script(QPDFObjectHandle actions);

}  // namespace orvan::forms
