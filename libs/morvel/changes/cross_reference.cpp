/*
 * Reads the tables by which a PDF file lists its objects, either a text table with its trailer or
 * a packed stream, and brings both into the same rows. A reader that meets something it does not
 * expect gives none, and the rows gathered so far go with it. Callers get the newest table's
 * offset from the end of the file, read the table there and can have the chain of older ones
 * checked. Offsets count from the beginning of the text passed in, and nothing is kept between
 * calls.
 */
#include "cross_reference.h"

#include <algorithm>
#include <set>

#include "pdfobj/cursor.h"
#include "pdfobj/stream_data.h"
#include "plain_writing.h"

namespace morvel {

using orvan::pdfobj::Cursor;
using orvan::pdfobj::is_digit;
using orvan::pdfobj::largest_object_number;
using orvan::pdfobj::RawObject;
using Kind = CrossReferences::Row::Kind;

namespace {

// Some readers cut off digits.
std::optional<std::uint64_t> take_short_number(Cursor& cursor) {
    // The largest 64-bit number has 20 digits. A longer run is refused even if leading zeros keep
    // its value small.
    constexpr std::size_t longest_number = 20;
    const std::string_view digits = cursor.take_while(is_digit);
    if (digits.size() > longest_number) return std::nullopt;
    return orvan::parse_number<std::uint64_t>(digits);
}

// The cursor moves on even where the gap is not plain, so callers have to give up on false.
bool take_gap(Cursor& cursor) {
    return is_plain_gap(cursor.take_space());
}

// Subtracting keeps the sum of two numbers from the file from overflowing. A run may end at the
// largest number itself: beginning there, a count of 1 passes and 2 does not.
bool is_run(std::uint64_t first, std::uint64_t count) {
    return first <= largest_object_number && count <= largest_object_number + 1 - first;
}

// "0000000017 00000 n" and two bytes that end the line.
bool take_row(Cursor& cursor, std::uint64_t number, CrossReferences& table) {
    const std::string_view row = cursor.take(20);
    // The size comes first, as the file can end within a row and the fixed places below would then
    // lie outside it.
    if (row.size() < 20 || row[10] != ' ' || row[16] != ' ') return false;
    const std::string_view generation = row.substr(11, 5), line_end = row.substr(18);
    const auto offset = orvan::parse_number<std::uint64_t>(row.substr(0, 10));
    const auto detail = orvan::parse_number<std::uint32_t>(generation);
    if (!offset || !detail || (row[17] != 'n' && row[17] != 'f')) return false;
    table.rows.push_back({static_cast<std::uint32_t>(number),
                          row[17] == 'n' ? Kind::Offset : Kind::Free, *offset, *detail});
    // The line end is judged after the row was stored, which does no harm because the caller drops
    // the whole table on false.
    return line_end == "\r\n" || line_end == " \n" || line_end == " \r";
}

// The cursor is a copy, so the caller's stays where it was. Each round of the loop reads one
// section, a line such as "0 2" and then its two rows for objects 0 and 1.
std::optional<CrossReferences> read_table(Cursor cursor) {
    CrossReferences table;
    table.begin = cursor.at();
    if (!cursor.take("xref") || !take_gap(cursor)) return std::nullopt;
    while (is_digit(cursor.next())) {
        const auto first = take_short_number(cursor);
        if (!first || !take_gap(cursor)) return std::nullopt;
        const auto count = take_short_number(cursor);
        if (!count || !take_gap(cursor) || !is_run(*first, *count)) return std::nullopt;
        for (std::uint64_t i = 0; i < *count; ++i)
            if (!take_row(cursor, *first + i, table)) return std::nullopt;
    }
    // Some writers leave a line empty, which no reader minds.
    cursor.take_while([](char c) { return c == '\r' || c == '\n'; });
    if (!cursor.take("trailer") || !is_plain_white_space(cursor.take_space())) return std::nullopt;
    // The whole text goes in with a place, not the rest of it, so that the trailer's offsets count
    // from the same beginning as the table's.
    const auto trailer = orvan::pdfobj::read_raw_value(cursor.text(), cursor.at());
    if (!trailer) return std::nullopt;
    table.trailer = *trailer;
    table.end = trailer->end;
    return table;
}

std::vector<std::uint64_t> read_numbers(std::string_view array) {
    std::vector<std::uint64_t> numbers;
    Cursor cursor(array);
    if (!cursor.take("[")) return numbers;
    while (const auto number = cursor.take_number())
        numbers.push_back(*number);
    return numbers;
}

orvan::Bytes decode(const RawObject& stream, std::string_view dictionary) {
    // That is 134,217,728 bytes, enough for 8,388,608 rows of 16 bytes.
    constexpr std::size_t largest_size = 1 << 27;  // 16 bytes for every number
    // A document made only for this holds the stream, so that QPDF unpacks it by the dictionary as
    // written and needs nothing from the real file. Empty data stands for failure: the caller then
    // misses the bytes of the first row.
    QPDF owner;
    owner.setSuppressWarnings(true);
    owner.emptyPDF();
    orvan::Bytes data;
    try {
        QPDFObjectHandle copy = owner.newStream(std::string(*stream.stream));
        copy.replaceDict(QPDFObjectHandle::parse(&owner, std::string(dictionary)));
        if (!orvan::pdfobj::append_decoded_data(data, copy, largest_size)) data.clear();
    } catch (const std::exception&) {  // a dictionary that QPDF cannot read by itself
        data.clear();
    }
    return data;
}

// Takes the bytes off the front of `data`: 01 02 gives 1, then 1 * 256 + 2 = 258. The width must
// not exceed what is left, nor 8, or the highest bytes would be lost. A width of 0 gives 0 and
// takes nothing.
std::uint64_t take_big_endian(orvan::ByteView& data, std::uint64_t width) {
    std::uint64_t value = 0;
    for (const std::uint8_t byte : data.first(width))
        value = value << 8 | byte;
    data = data.subspan(width);
    return value;
}

std::optional<CrossReferences> read_stream(std::string_view file, std::size_t at) {
    // No table is at hand yet by which a length kept in another object could be looked up.
    const auto no_length = [](std::uint32_t) { return std::nullopt; };
    const auto stream = orvan::pdfobj::read_raw_object(file, at, no_length);
    if (!stream || !stream->stream) return std::nullopt;
    const orvan::pdfobj::RawValue& entries = stream->value;
    const auto widths = read_numbers(entries.find("/W").value_or(""));
    const auto index = entries.find("/Index");
    // Without /Index the rows are those of all objects from 0 up to /Size.
    const auto runs = index ? read_numbers(*index)
                            : std::vector<std::uint64_t>{0, entries.number("/Size").value_or(0)};
    // Wider fields do not fit into 64 bits. The limit also keeps the sum of the three widths
    // small.
    const auto is_wide = [](std::uint64_t width) { return width > 8; };
    if (widths.size() != 3 || runs.size() % 2 != 0 || std::ranges::any_of(widths, is_wide) ||
        widths[1] == 0) {
        return std::nullopt;
    }
    CrossReferences table{stream->begin, stream->end, entries, {}, stream->id};
    const orvan::Bytes data =
        decode(*stream, file.substr(entries.begin, entries.end - entries.begin));
    orvan::ByteView rest = data;
    for (std::size_t run = 0; run < runs.size(); run += 2) {
        if (!is_run(runs[run], runs[run + 1])) return std::nullopt;
        for (std::uint64_t i = 0; i < runs[run + 1]; ++i) {
            if (rest.size() < widths[0] + widths[1] + widths[2]) return std::nullopt;
            // A kind that takes no bytes is 1, an object at an offset. With widths 1, 2 and 1, the
            // bytes 01 00 11 00 are kind 1, place 17 and detail 0.
            const std::uint64_t kind = widths[0] == 0 ? 1 : take_big_endian(rest, widths[0]);
            const std::uint64_t place = take_big_endian(rest, widths[1]);
            const std::uint64_t detail = take_big_endian(rest, widths[2]);
            // The kinds 0 to 2 are in the order of the enum, so this check has to come before the
            // cast.
            if (kind > 2 || detail > UINT16_MAX) return std::nullopt;
            table.rows.push_back({static_cast<std::uint32_t>(runs[run] + i),
                                  static_cast<Kind>(kind), place,
                                  static_cast<std::uint32_t>(detail)});
        }
    }
    // Bytes left over mean that the widths or runs do not describe this stream.
    return rest.empty() ? std::optional(std::move(table)) : std::nullopt;
}

}  // namespace

// What stands at the place decides the form. Space before it is skipped, so the table's `begin`
// can lie behind `at`.
std::optional<CrossReferences> read_cross_references(std::string_view file, std::size_t at) {
    Cursor cursor(file, at);
    cursor.take_space();
    return cursor.sees("xref") ? read_table(cursor) : read_stream(file, cursor.at());
}

bool are_tables_plain(std::string_view file, std::uint64_t last) {
    std::set<std::uint64_t> known;
    // A place seen before ends the walk with false: 900, 500, 900 is a circle, while 900, 500 and
    // no /Prev is plain. A /Prev that is no number leaves `last` as it was and so ends here, too.
    while (known.insert(last).second) {
        const auto table = read_cross_references(file, last);
        if (!table || !table->trailer.find("/Prev")) return table.has_value();
        last = table->trailer.number("/Prev").value_or(last);
    }
    return false;
}

std::optional<FileEnd> read_file_end(std::string_view file) {
    const std::size_t begin = file.rfind("startxref");
    if (begin == file.npos) return std::nullopt;
    Cursor cursor(file, begin);
    cursor.take("startxref");
    if (!take_gap(cursor)) return std::nullopt;
    const auto startxref = take_short_number(cursor);
    // Only white space is taken, since the marker begins like a comment. The text has to stop
    // right behind the marker; even a line break after it gives none.
    if (!startxref || !is_plain_gap(cursor.take_white_space()) || cursor.rest() != "%%EOF")
        return std::nullopt;
    return FileEnd{begin, *startxref};
}

}  // namespace morvel
