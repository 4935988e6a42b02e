#pragma once

#include <functional>
#include <string>
#include <vector>

#include "pdfobj/raw_object.h"

namespace morvel {

// Readers that distrust a cross-reference table look for the objects themselves, each in its own
// way: through streams, strings and comments, over any white space or none, from the middle of a
// number or of a line. Here stands what any of them could take for something.

// The "obj" of the next place in [begin, end) where an object could begin.
std::optional<std::size_t> find_possible_object(std::string_view text, std::size_t begin,
                                                std::size_t end);

// The next place in [begin, end) that could be a document's trailer.
std::optional<std::size_t> find_possible_trailer(std::string_view text, std::size_t begin,
                                                 std::size_t end);

// Whether nobody can miss the object or see another one there: "12 0 obj" on a line of its own.
bool begins_plainly(std::string_view text, const orvan::pdfobj::ObjectStart& start);

// Updates are written by programs, which need few signs. Whether the value at `at` has nothing but
// these in its names, numbers and between them: to some readers other bytes are blanks or end a
// word, and they see entries there that others do not.
bool is_written_plainly(std::string_view text, std::size_t at);

// The same for what stands around the object's value and its stream, for what parts objects, and
// for the end of the file, where some programs leave a comment.
bool is_framed_plainly(std::string_view file, const orvan::pdfobj::RawObject& object);
bool is_plain_white_space(std::string_view text);
bool is_plain_comment(std::string_view text);

// The words of the value at `at` that readers take in different ways, in their order: numbers like
// "--5", what is so long that some cut it short, entries that are null, and references to objects
// for which `exists` answers no, as readers that miss an object begin to look for it.
std::vector<std::string_view> find_unclear_words(
    std::string_view text, std::size_t at,
    const std::function<bool(orvan::pdfobj::ObjectId)>& exists);

// Whether white space parts two words of a table in the way that all readers expect: a blank, a
// line break or both.
bool is_plain_gap(std::string_view gap);

}  // namespace morvel
