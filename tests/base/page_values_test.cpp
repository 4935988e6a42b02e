/*
 * Runs JSON texts through the readers for rectangles and colours and compares the outcome word for
 * word. answer() parses, reads and writes again, and gives either the new JSON or the message of
 * the ValueError, so good and bad input share one table.
 */
#include "base/page_values.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "base/json_values.h"

namespace orvan {
namespace {

// What is read, written again; or what was wrong.
template <typename Read, typename Write>
std::string answer(const std::string& text, Read read, Write write) {
    // Only a ValueError becomes an answer; any other exception leaves the function and fails the
    // test.
    try {
        JsonWriter json;
        write(json, read(nlohmann::json::parse(text)));
        return json.text();
    } catch (const ValueError& error) {
        return error.what();
    }
}

TEST(PageValues, ReadsRectangles) {
    // Lists give x, y, width and height in that order, and unknown members are dropped. With
    // several fields missing, the first in that order is named. A wrong type is reported before a
    // short length, and 1e300 is refused because it fits a double but not a float.
    const std::pair<std::string, std::string> cases[] = {
        {R"({"x":0.1,"y":0.2,"width":0.3,"height":0.4,"page":3,"note":"a"})",
         R"({"x":0.1,"y":0.2,"width":0.3,"height":0.4})"},
        {"[0,0,1,1]", R"({"x":0.0,"y":0.0,"width":1.0,"height":1.0})"},
        {"[-1,2,0,-3e1]", R"({"x":-1.0,"y":2.0,"width":0.0,"height":-30.0})"},
        {R"({"x":"0.1"})", "invalid type: string \"0.1\", expected f32"},
        {"{}", "missing field `x`"},
        {R"({"y":1,"x":0})", "missing field `width`"},
        {"[1,2]", "invalid length 2, expected struct NormRect with 4 elements"},
        {"[1,null]", "invalid type: null, expected f32"},
        {"[1,2,3,4,null]", "invalid length 5, expected fewer elements in array"},
        {"null", "invalid type: null, expected struct NormRect"},
        {"[1e300,0,0,0]", "invalid value: floating point `1e+300`, expected f32"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(answer(text, read_norm_rect, write_norm_rect), expected);
}

TEST(PageValues, ReadsColours) {
    // Members may come in any order but are written as r, g, b, a. The alpha value is required,
    // and 1.0 is refused although it is whole.
    const std::pair<std::string, std::string> cases[] = {
        {"[12,34,56,78]", R"({"r":12,"g":34,"b":56,"a":78})"},
        {R"({"a":255,"b":0,"g":1,"r":2,"x":null})", R"({"r":2,"g":1,"b":0,"a":255})"},
        {R"({"r":1,"g":2,"b":3})", "missing field `a`"},
        {"[1,2,3]", "invalid length 3, expected struct RgbaColor with 4 elements"},
        {"[256,0,0,0]", "invalid value: integer `256`, expected u8"},
        {"[-1,0,0,0]", "invalid value: integer `-1`, expected u8"},
        {"[1.0,0,0,0]", "invalid type: floating point `1.0`, expected u8"},
        {"7", "invalid type: integer `7`, expected struct RgbaColor"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(answer(text, read_rgba_color, write_rgba_color), expected);
}

}  // namespace
}  // namespace orvan
