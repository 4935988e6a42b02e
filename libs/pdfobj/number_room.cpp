/*
 * Works out how long a file must be for the object numbers it declares, and pads new text up to
 * that length.
 */
#include "number_room.h"

#include "incremental_update.h"
#include "raw_object.h"

namespace orvan::pdfobj {

std::size_t header_offset(ByteView file) {
    const std::size_t header = as_text(file).substr(0, 1024).find("%PDF-");
    return header == std::string_view::npos ? 0 : header;
}

std::size_t size_with_room(ByteView file) {
    const std::string_view text = as_text(file);
    const std::size_t header = header_offset(file);
    const std::size_t table = last_startxref(file).value_or(SIZE_MAX);
    // The offset counts from the header; without a startxref, SIZE_MAX ends it here too.
    if (table >= file.size() - header) return 0;
    constexpr std::string_view key = "/Size";
    const std::size_t entry = text.find(key, header + table);
    if (entry == text.npos) return 0;
    const std::uint64_t numbers = read_number(text, entry + key.size()).value_or(0);
    return numbers > largest_object_number ? 0 : header + room_for_numbers(numbers);
}

void leave_room(Bytes& text, std::uint64_t before, std::uint64_t numbers) {
    const std::uint64_t size = room_for_numbers(numbers);
    if (numbers > largest_object_number || size <= before + text.size()) return;
    // With 1000 numbers, 1200 bytes before and 300 of text, the text grows to 1800 bytes and a
    // newline.
    text.resize(size - before, ' ');
    text.push_back('\n');
}

}  // namespace orvan::pdfobj
