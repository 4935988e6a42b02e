/*
 * Checks how the JSON of a call is turned into typed arguments, and what is said when it does not
 * fit. A helper parses a text as a call of close_pdf, and rejection runs one reader on the result
 * and gives back the words of the error, so tests can compare plain strings. Records, optional
 * values and lists of numbers that may be read as bytes or as pages are covered in turn.
 */
#include "commands/arguments.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "commands/call_text.h"

namespace orvan::commands {
namespace {

// The converter makes bytes of a string that stands under $bytes. For anything else it gives
// nothing, and the value then counts as an ordinary map, as {"$bytes":1} shows below. The
// command's name is fixed because it turns up in the messages.
Arguments arguments(std::string_view json) {
    const auto text_as_bytes = [](const nlohmann::json& value) -> std::optional<Bytes> {
        if (!value.is_string()) return std::nullopt;
        return to_bytes(value.get<std::string>());
    };
    return Arguments("close_pdf", parse_call_text(json, text_as_bytes), nullptr);
}

// Parsing happens inside the try as well. An exception of another type passes through and fails
// the test.
template <typename Read>
std::string rejection(std::string_view json, Read read) {
    try {
        read(arguments(json));
    } catch (const ArgumentError& error) {
        return error.what();
    }
    return "accepted";
}

// Counts up from 0 and begins again after 255, so each number fits a byte. count has to be at
// least 1, as the first number is written in any case.
std::string list(std::size_t count) {
    std::string numbers = "[0";
    for (std::size_t i = 1; i < count; ++i)
        numbers += "," + std::to_string(i % 256);
    return numbers + "]";
}

TEST(Arguments, RejectionsNameTheKeyTheCommandAndTheProblem) {
    const auto text = [](const Arguments& a) { a.text("documentId"); };
    const auto page = [](const Arguments& a) { a.page_index("page"); };
    const auto real = [](const Arguments& a) { a.real("scale"); };
    const auto pages = [](const Arguments& a) { a.page_indices("pages"); };
    const auto bytes = [](const Arguments& a) { a.bytes("bytes"); };
    const auto channel = [](const Arguments& a) { a.channel("onProgress"); };

    EXPECT_EQ(rejection("{}", text),
              "invalid args `documentId` for command `close_pdf`: command close_pdf missing "
              "required key documentId");
    // A call with null for its arguments is treated as one with an empty object.
    EXPECT_EQ(rejection("null", text), rejection("{}", text));

    // 65536 and 256 lie one above what u16 and u8 can hold, and 1.0 is not taken for the integer
    // 1. In a list the message names the element that is wrong, not the list.
    const struct {
        std::string_view json;
        std::function<void(const Arguments&)> read;
        std::string_view problem;
    } cases[] = {
        {R"({"documentId":null})", text, "invalid type: null, expected a string"},
        {R"({"page":65536})", page, "invalid value: integer `65536`, expected u16"},
        {R"({"page":-1})", page, "invalid value: integer `-1`, expected u16"},
        {R"({"page":1.0})", page, "invalid type: floating point `1.0`, expected u16"},
        {R"({"page":"1"})", page, "invalid type: string \"1\", expected u16"},
        {R"({"scale":1e300})", real, "invalid value: floating point `1e+300`, expected f32"},
        {R"({"pages":2})", pages, "invalid type: integer `2`, expected a sequence"},
        {R"({"pages":[1,true]})", pages, "invalid type: boolean `true`, expected u16"},
        {R"({"bytes":[1,256]})", bytes, "invalid value: integer `256`, expected u8"},
        {R"({"bytes":{"$bytes":1}})", bytes, "invalid type: map, expected a sequence"},
        {R"({"onProgress":"x"})", channel, "invalid channel value"},
    };
    for (const auto& [json, read, problem] : cases) {
        EXPECT_TRUE(
            rejection(json, read).ends_with("for command `close_pdf`: " + std::string(problem)))
            << json << ": " << rejection(json, read);
    }
}

TEST(Arguments, RecordsComeAsObjectsOrAsLists) {
    // Puts the three values side by side, so 1, a and 2 give 1a2. A note that is null becomes a
    // dash, and a size that is not given prints as null.
    const auto read = [](const Arguments& a) {
        return a.read("r", [](const nlohmann::json& value) {
            return read_record(value, "struct Mark", {"page", "note", "size"}, [](const Record& r) {
                const auto page = std::to_string(read_u16(r.required("page")));
                const auto note = r.optional_text("note").value_or("-");
                return page + note + r.with_default("size").dump();
            });
        });
    };
    // In an object the order is free and unknown keys pass, even twice. In a list the place
    // decides, and size, the last, may be left out: [1,null] will do, but [1] has nothing in the
    // place of note. A wrong page is reported before the surplus of elements behind it.
    const struct {
        std::string_view record, result;
    } cases[] = {
        {R"({"size":2,"page":1,"other":0,"other":0,"note":"a"})", "1a2"},
        {R"({"page":1,"note":null})", "1-null"},
        {R"([1,"a",2])", "1a2"},
        {R"([1,null])", "1-null"},
        {R"({"note":"a"})", "missing field `page`"},
        {R"({"page":1,"note":"a","page":1})", "duplicate field `page`"},
        {R"({"page":1,"note":"a","note":"a"})", "duplicate field `note`"},
        {"[]", "invalid length 0, expected struct Mark with 3 elements"},
        {"[1]", "invalid length 1, expected struct Mark with 3 elements"},
        {"[1,null,2,3]", "invalid length 4, expected fewer elements in array"},
        {"[true,null,2,3]", "invalid type: boolean `true`, expected u16"},
        {"null", "invalid type: null, expected struct Mark"},
    };
    for (const auto& [record, result] : cases) {
        const std::string json = R"({"r":)" + std::string(record) + "}";
        // The result of a good record is thrown as well, so one comparison serves for accepted and
        // refused ones.
        std::string found =
            rejection(json, [&](const Arguments& a) { throw ArgumentError(read(a)); });
        // Some refusals begin with the key and the command; the part up to the first colon is cut
        // off to leave the problem alone.
        if (found.starts_with("invalid args `r`")) found = found.substr(found.find(": ") + 2);
        EXPECT_EQ(found, result) << json;
    }
    // A list of this length is refused for its length just as the short one with four elements is.
    const std::string long_list = R"({"r":)" + list(5000) + "}";
    EXPECT_TRUE(rejection(long_list, read).ends_with("expected fewer elements in array"));
    EXPECT_TRUE(rejection(R"({"documentId":"a","documentId":"b"})", [](const Arguments& a) {
                    a.text("documentId");
                }).ends_with("invalid type: a key given twice, expected a string"));
}

TEST(Arguments, OptionalOnesTakeNullAsAbsent) {
    const Arguments given = arguments(R"({"password":null,"text":"a"})");
    EXPECT_EQ(given.optional_text("password"), std::nullopt);
    EXPECT_EQ(given.optional_text("absent"), std::nullopt);
    EXPECT_EQ(given.optional_text("text"), "a");
}

// Long lists of small numbers are kept as bytes whatever they turn out to mean.
TEST(Arguments, NumbersAreBytesOrPagesAsTheCommandWants) {
    // Each list is read in both ways. The last number shows whether one was dropped or shifted:
    // for 100000 it is 99999 % 256 = 159.
    for (const std::size_t count : {1u, 4096u, 4097u, 100'000u}) {
        const Arguments given = arguments("{\"n\":" + list(count) + "}");
        const SharedBytes bytes = given.bytes("n");
        const std::vector<std::uint16_t> pages = given.page_indices("n");
        ASSERT_EQ(bytes->size(), count);
        ASSERT_EQ(pages.size(), count);
        EXPECT_EQ(bytes->back(), (count - 1) % 256);
        EXPECT_EQ(pages.back(), (count - 1) % 256);
    }
    // 700 is too large for a byte, so small numbers at the beginning must not decide for the whole
    // list. Lists within a list come back as they were written.
    const Arguments mixed = arguments(R"({"n":[1,2,700,3],"nested":[[1,2],[]]})");
    EXPECT_EQ(mixed.page_indices("n"), (std::vector<std::uint16_t>{1, 2, 700, 3}));
    EXPECT_EQ(mixed.json("nested").dump(), "[[1,2],[]]");
}

TEST(Arguments, BytesOutliveTheCall) {
    // The arguments are a temporary that is gone when the inner block ends, so the result has to
    // keep its bytes alive by itself.
    SharedBytes bytes;
    { bytes = arguments(R"({"bytes":{"$bytes":"%PDF"}})").bytes("bytes"); }
    EXPECT_EQ(as_text(*bytes), "%PDF");
}

}  // namespace
}  // namespace orvan::commands
