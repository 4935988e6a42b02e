#pragma once

#include "base/bytes.h"

namespace orvan::pdfobj {

// QPDF 12 finds no object whose number is above a third of the file's size in bytes: with a few
// left of many pages, that can be all of them. Files with higher numbers are sound otherwise.

// Where the offsets of the file count from: mail programs and others put something before it.
std::size_t header_offset(ByteView file);

// How long a file has to be, counted from its header, for all objects with numbers below `size`.
constexpr std::uint64_t room_for_numbers(std::uint64_t size) {
    return 3 * size;
}

// How long this file would have to be, by what it says of its numbers. 0 when it doesn't matter.
std::size_t size_with_room(ByteView file);

// Whether QPDF 12 would miss some of the file's objects.
inline bool lacks_room(ByteView file) {
    return size_with_room(file) > file.size();
}

// Adds blanks to what is to follow `before` bytes, as many as the numbers need.
void leave_room(Bytes& text, std::uint64_t before, std::uint64_t numbers);

}  // namespace orvan::pdfobj
