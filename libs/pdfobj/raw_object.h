#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// Objects as they stand in the bytes of a file. The object model answers what an object says to
// one reader; where readers could differ, only the bytes tell.

struct RawEntry {
    std::string_view key;  // with the slash, as written
    std::string_view value;
};

struct RawValue {
    std::size_t begin = 0, end = 0;
    std::vector<RawEntry> entries;  // of a dictionary
    bool repeats_key = false;  // with another value: some readers take the first, some the last

    std::optional<std::string_view> find(std::string_view key) const;
    std::optional<std::uint64_t> number(std::string_view key) const;
};

// Is shown each name, number, string, reference and keyword, as written, and whether it is the
// value of an entry.
using WordVisitor = std::function<void(std::string_view word, bool is_entry)>;

// The well-formed value that starts behind white space and comments at `at`.
std::optional<RawValue> read_raw_value(std::string_view file, std::size_t at,
                                       const WordVisitor& visit = {});

struct RawObject {
    ObjectId id;
    std::size_t begin = 0, end = 0;  // from its number to behind "endobj"
    RawValue value;
    std::optional<std::string_view> stream;
    bool is_length_right = true;      // of the stream: some readers go by it, others by "endstream"
    std::uint64_t stated_length = 0;  // at most that of the file
};

// Answers the length that a reference in /Length stands for.
using StreamLength = std::function<std::optional<std::uint64_t>(std::uint32_t number)>;

// The whole object whose "12 0 obj" starts at `at`, white space aside.
std::optional<RawObject> read_raw_object(std::string_view file, std::size_t at,
                                         const StreamLength& length_of);

struct ObjectStart {
    ObjectId id;
    std::size_t begin = 0, value = 0;
};

// The "12 0 obj" behind white space and comments at `at`.
std::optional<ObjectStart> read_object_start(std::string_view file, std::size_t at);

// What could lead some reader to one of the `wanted` objects: some take "4294967346 0 R", "50 0R"
// and "50 0 #52" for references to object 50, some for nothing. Calls `visit` with each, as
// written.
void find_possible_references(
    std::string_view text, const std::function<bool(std::uint32_t number)>& wanted,
    const std::function<void(std::uint32_t number, std::string_view written)>& visit);

bool is_name(std::string_view written, std::string_view name);  // "/T#79pe" is "/Type"

// Behind what stands at `at` up to the next white space or delimiter.
std::size_t end_of_word(std::string_view text, std::size_t at);

// The digits behind white space and comments at `at`; `end` becomes the position behind them.
std::optional<std::uint64_t> read_number(std::string_view text, std::size_t at,
                                         std::size_t* end = nullptr);

}  // namespace orvan::pdfobj
