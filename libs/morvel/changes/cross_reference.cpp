#include "cross_reference.h"

#include <algorithm>

#include "pdfobj/cursor.h"
#include "pdfobj/stream_data.h"
#include "plain_writing.h"

namespace morvel {

using orvan::pdfobj::Cursor;
using orvan::pdfobj::is_digit;
using orvan::pdfobj::largest_object_number;
using orvan::pdfobj::RawObject;
using orvan::pdfobj::read_raw_object;
using orvan::pdfobj::read_raw_value;
using Kind = CrossReference::Kind;

namespace {

constexpr std::size_t longest_number = 20;  // some readers cut off digits

class TableReader {
  public:
    explicit TableReader(const Cursor& cursor) : cursor_(cursor) {}

    std::optional<CrossReferenceSection> read() {
        section_.begin = cursor_.at();
        cursor_.take("xref");
        take_gap();
        while (is_digit(cursor_.next())) {
            if (!take_run()) return std::nullopt;
        }
        if (!cursor_.take("trailer")) return std::nullopt;
        if (!cursor_.sees("<<")) take_gap();
        const auto trailer = read_raw_value(cursor_.text(), cursor_.at());
        if (!trailer) return std::nullopt;
        section_.trailer = *trailer;
        section_.end = trailer->end;
        return std::move(section_);
    }

  private:
    std::optional<std::uint64_t> next_number() {
        const std::size_t begin = cursor_.at();
        const auto number = cursor_.take_number();
        section_.exact = section_.exact && cursor_.since(begin).size() <= longest_number;
        return number;
    }

    void take_gap() { section_.exact = is_plain_gap(cursor_.take_space()) && section_.exact; }

    bool take_run() {
        const auto first = next_number();
        take_gap();
        const auto count = next_number();
        take_gap();
        if (!first || !count || *first > largest_object_number ||
            *count > largest_object_number + 1 - *first) {
            return false;
        }
        for (std::uint64_t i = 0; i < *count; ++i) {
            if (!take_row(static_cast<std::uint32_t>(*first + i))) return false;
        }
        return true;
    }

    bool take_row(std::uint32_t number) {
        const bool is_exact = has_exact_row();
        Cursor row_end = cursor_;
        row_end.take(row_size);
        const auto place = next_number();
        const auto generation = next_number();
        cursor_.take_space();
        const char kind = cursor_.next();
        if (!place || !generation || (kind != 'n' && kind != 'f')) return false;
        if (kind == 'n' && *generation > 65535) return false;
        section_.rows.push_back({number,
                                 {kind == 'n' ? Kind::Offset : Kind::Free, *place,
                                  static_cast<std::uint32_t>(*generation)}});
        cursor_.take(1);
        cursor_.take_space();
        section_.exact = section_.exact && is_exact && is_next_after(row_end.at());
        return true;
    }

    // Some writers leave a line empty before the trailer, which no reader minds.
    bool is_next_after(std::size_t row_end) const {
        if (cursor_.at() < row_end) return false;
        const std::string_view between = cursor_.since(row_end);
        return between.empty() ||
               (cursor_.sees("trailer") && between.find_first_not_of("\r\n") == between.npos);
    }

    // "0000000017 00000 n" and two bytes that end the line.
    bool has_exact_row() const {
        const std::string_view row = Cursor(cursor_).take(row_size);
        if (row.size() < row_size || row[10] != ' ' || row[16] != ' ') return false;
        const std::string_view end = row.substr(18);
        return std::ranges::all_of(row.substr(0, 10), is_digit) &&
               std::ranges::all_of(row.substr(11, 5), is_digit) &&
               (end == "\r\n" || end == " \n" || end == " \r");
    }

    static constexpr std::size_t row_size = 20;

    Cursor cursor_;
    CrossReferenceSection section_;
};

std::optional<std::vector<std::uint64_t>> read_numbers(std::string_view array) {
    Cursor cursor(array);
    if (!cursor.take("[")) return std::nullopt;
    std::vector<std::uint64_t> numbers;
    for (cursor.take_space(); !cursor.sees("]"); cursor.take_space()) {
        const auto number = cursor.take_number();
        if (!number) return std::nullopt;
        numbers.push_back(*number);
    }
    return numbers;
}

std::optional<orvan::Bytes> decode(const RawObject& stream) {
    constexpr std::size_t largest_size = 1 << 27;  // 16 bytes for every number
    const auto filter_entry = [&](std::string_view key) {
        const auto text = stream.value.find(key);
        return text ? QPDFObjectHandle::parse(std::string(*text)) : QPDFObjectHandle::newNull();
    };
    QPDF owner;
    owner.setSuppressWarnings(true);
    owner.emptyPDF();
    orvan::Bytes data;
    try {
        QPDFObjectHandle copy = owner.newStream();
        copy.replaceStreamData(std::string(*stream.stream), filter_entry("/Filter"),
                               filter_entry("/DecodeParms"));
        if (!orvan::pdfobj::append_decoded_data(data, copy, largest_size)) return std::nullopt;
    } catch (const std::exception&) {  // parameters that QPDF cannot read by themselves
        return std::nullopt;
    }
    return data;
}

std::uint64_t take_big_endian(orvan::ByteView& data, std::uint64_t width) {
    std::uint64_t value = 0;
    for (const std::uint8_t byte : data.first(width))
        value = value << 8 | byte;
    data = data.subspan(width);
    return value;
}

std::optional<CrossReference> read_row(orvan::ByteView& data,
                                       const std::vector<std::uint64_t>& widths) {
    const std::uint64_t kind = widths[0] == 0 ? 1 : take_big_endian(data, widths[0]);
    const std::uint64_t place = take_big_endian(data, widths[1]);
    const std::uint64_t detail = take_big_endian(data, widths[2]);
    if (kind > 2 || detail > 65535) return std::nullopt;
    return CrossReference{static_cast<Kind>(kind), place, static_cast<std::uint32_t>(detail)};
}

bool read_rows(const RawObject& stream, CrossReferenceSection& section) {
    const auto widths = read_numbers(stream.value.find("/W").value_or(""));
    const auto size = stream.value.number("/Size");
    if (!widths || widths->size() != 3 || !size) return false;
    const auto index = stream.value.find("/Index");
    const auto runs = index ? read_numbers(*index) : std::vector<std::uint64_t>{0, *size};
    if (!runs || runs->size() % 2 != 0) return false;
    if (std::ranges::any_of(*widths, [](std::uint64_t width) { return width > 8; })) return false;
    const std::uint64_t row_size = (*widths)[0] + (*widths)[1] + (*widths)[2];

    const std::optional<orvan::Bytes> data = decode(stream);
    if (!data || row_size == 0) return false;
    orvan::ByteView rest = *data;
    for (std::size_t i = 0; i < runs->size(); i += 2) {
        const std::uint64_t first = (*runs)[i];
        const std::uint64_t count = (*runs)[i + 1];
        if (first > largest_object_number || count > largest_object_number + 1 - first)
            return false;
        if (count > rest.size() / row_size) return false;
        for (std::uint64_t row = 0; row < count; ++row) {
            const auto reference = read_row(rest, *widths);
            section.exact = section.exact && reference;
            if (!reference) continue;
            section.rows.emplace_back(static_cast<std::uint32_t>(first + row), *reference);
        }
    }
    section.exact = section.exact && rest.empty();
    return true;
}

}  // namespace

std::optional<CrossReferenceSection> read_cross_references(std::string_view file, std::size_t at) {
    Cursor cursor(file, at);
    cursor.take_space();
    if (cursor.sees("xref")) return TableReader(cursor).read();
    const auto no_length = [](std::uint32_t) { return std::nullopt; };
    const auto stream = read_raw_object(file, cursor.at(), no_length);
    if (!stream || !stream->stream) return std::nullopt;
    CrossReferenceSection section;
    section.begin = stream->begin;
    section.end = stream->end;
    section.trailer = stream->value;
    section.own_id = stream->id;
    if (!read_rows(*stream, section)) return std::nullopt;
    return section;
}

std::optional<FileEnd> read_file_end(std::string_view file) {
    const std::size_t begin = file.rfind("startxref");
    if (begin == file.npos) return std::nullopt;
    Cursor cursor(file, begin);
    cursor.take("startxref");
    const bool is_plain = is_plain_gap(cursor.take_space());
    const std::size_t number = cursor.at();
    const auto startxref = cursor.take_number();
    const bool is_short = cursor.since(number).size() <= longest_number;
    if (!startxref || !is_short || !is_plain || !is_plain_gap(cursor.take_white_space()) ||
        cursor.rest() != "%%EOF") {
        return std::nullopt;
    }
    return FileEnd{begin, *startxref};
}

}  // namespace morvel
