/*
 * Compares the exact text that JsonWriter produces, so a change in number format, escaping or
 * commas fails here.
 */
#include "base/json_writer.h"

#include <gtest/gtest.h>

#include <limits>

namespace orvan {
namespace {

TEST(JsonWriter, NumbersAndTextsAsTheAnswersPromise) {
    JsonWriter json;
    json.begin_object();
    // Whole floats keep ".0", and 595.28f prints with the few digits that identify it, not its
    // longer exact value.
    json.key("whole").value(612.0f).key("short").value(595.28f).key("zero").value(0.0f);
    // JSON has no way to write NaN, so null stands in its place.
    json.key("nan").value(std::numeric_limits<float>::quiet_NaN());
    json.key("text").value("a\"\\\n\x01š").key("flag").value(true).key("none").null();
    json.key("bytes").byte_array(Bytes{0, 9, 10, 99, 100, 255}).key("empty").byte_array(Bytes{});
    json.key("list").begin_array().value(1).begin_object().end_object().end_array();
    json.end_object();
    EXPECT_EQ(json.text(), R"({"whole":612.0,"short":595.28,"zero":0.0,"nan":null,)"
                           R"("text":"a\"\\\n\u0001š","flag":true,"none":null,)"
                           R"("bytes":[0,9,10,99,100,255],"empty":[],"list":[1,{}]})");
}

TEST(JsonWriter, BrokenUtf8StaysValidJson) {
    JsonWriter json;
    // The byte FF occurs nowhere in UTF-8.
    json.value(std::string_view("a\xFFz"));
    EXPECT_EQ(json.text(), "\"a\uFFFDz\"");
}

}  // namespace
}  // namespace orvan
