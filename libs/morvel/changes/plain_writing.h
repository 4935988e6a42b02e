#pragma once

#include <functional>
#include <set>
#include <string>

#include "pdfobj/raw_object.h"

namespace morvel {

// Readers that distrust a cross-reference table look for the objects themselves, each in its own
// way: through streams, strings and comments, over any white space or none, from the middle of a
// number or of a line. Here stands what any of them could take for something.

// The next place from `begin` on where an object could begin: its numbers, and what is behind
// "obj".
struct PossibleObject {
    std::size_t begin = 0, value = 0;
};
std::optional<PossibleObject> find_possible_object(std::string_view text, std::size_t begin);

// The next place from `begin` on that could be a document's trailer.
std::optional<std::size_t> find_possible_trailer(std::string_view text, std::size_t begin);

// Whether nobody can miss the object or see another one there: "12 0 obj" on a line of its own.
bool begins_plainly(std::string_view text, const orvan::pdfobj::ObjectStart& start);

// What readers take in different ways in the value at `at`: numbers like "--5", what is so long
// that some cut it short, entries that are null or come twice, and references to objects for which
// `exists` answers no, as readers that miss an object begin to look for it. Updates are written by
// programs, which need few signs: other bytes are blanks or end a word to some readers.
std::set<std::string> find_unclear_words(
    std::string_view text, std::size_t at,
    const std::function<bool(orvan::pdfobj::ObjectId)>& exists);

// Whether only such signs stand around the object's value and its stream, between objects, and at
// the end of the file, where some programs leave a comment.
bool is_framed_plainly(std::string_view file, const orvan::pdfobj::RawObject& object);
bool is_plain_white_space(std::string_view text);
bool is_plain_comment(std::string_view text);

// Whether white space parts two words of a table in the way that all readers expect: a blank, a
// line break or both.
bool is_plain_gap(std::string_view gap);

}  // namespace morvel
