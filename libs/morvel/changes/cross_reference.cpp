#include "cross_reference.h"

#include <algorithm>

#include "pdfobj/stream_data.h"
#include "pdfobj/syntax.h"
#include "plain_writing.h"

namespace morvel {

using orvan::pdfobj::is_digit;
using orvan::pdfobj::largest_object_number;
using orvan::pdfobj::RawObject;
using orvan::pdfobj::read_number;
using orvan::pdfobj::read_raw_object;
using orvan::pdfobj::read_raw_value;
using orvan::pdfobj::skip_space;
using Kind = CrossReference::Kind;

namespace {

constexpr std::size_t longest_number = 20;  // some readers cut off digits

class TableReader {
  public:
    TableReader(std::string_view file, std::size_t at) : file_(file), at_(at) {}

    std::optional<CrossReferenceSection> read() {
        section_.begin = at_;
        at_ += 4;
        take_gap();
        while (at_ < file_.size() && is_digit(file_[at_])) {
            if (!take_run()) return std::nullopt;
        }
        if (!file_.substr(at_).starts_with("trailer")) return std::nullopt;
        at_ += 7;
        if (!file_.substr(at_).starts_with("<<")) take_gap();
        const auto trailer = read_raw_value(file_, at_);
        if (!trailer) return std::nullopt;
        section_.trailer = *trailer;
        section_.end = trailer->end;
        return std::move(section_);
    }

  private:
    std::optional<std::uint64_t> next_number() {
        const std::size_t begin = at_;
        const auto number = read_number(file_, at_, &at_);
        section_.exact = section_.exact && at_ - begin <= longest_number;
        return number;
    }

    void take_gap() {
        const std::size_t next = skip_space(file_, at_);
        section_.exact = section_.exact && is_plain_gap(file_.substr(at_, next - at_));
        at_ = next;
    }

    bool take_run() {
        const auto first = next_number();
        take_gap();
        const auto count = next_number();
        take_gap();
        if (!first || !count || *first + *count > largest_object_number + 1) return false;
        for (std::uint64_t i = 0; i < *count; ++i) {
            if (!take_row(static_cast<std::uint32_t>(*first + i))) return false;
        }
        return true;
    }

    bool take_row(std::uint32_t number) {
        const std::size_t begin = at_;
        const bool is_exact = has_exact_row();
        const auto place = next_number();
        const auto generation = next_number();
        at_ = skip_space(file_, at_);
        const char kind = at_ < file_.size() ? file_[at_] : '\0';
        if (!place || !generation || (kind != 'n' && kind != 'f')) return false;
        if (kind == 'n' && *generation > 65535) return false;
        section_.rows.push_back({number,
                                 {kind == 'n' ? Kind::Offset : Kind::Free, *place,
                                  static_cast<std::uint32_t>(*generation)}});
        at_ = skip_space(file_, at_ + 1);
        section_.exact = section_.exact && is_exact && is_next_after(begin + 20);
        return true;
    }

    // Some writers leave a line empty before the trailer, which no reader minds.
    bool is_next_after(std::size_t row_end) const {
        const bool is_last = file_.substr(at_).starts_with("trailer");
        const std::string_view between = file_.substr(row_end, at_ - row_end);
        return between.empty() || (is_last && between.find_first_not_of("\r\n") == between.npos);
    }

    // "0000000017 00000 n" and two bytes that end the line.
    bool has_exact_row() const {
        const std::string_view row = file_.substr(at_, 20);
        if (row.size() < 20 || row[10] != ' ' || row[16] != ' ') return false;
        const std::string_view end = row.substr(18);
        return std::ranges::all_of(row.substr(0, 10), is_digit) &&
               std::ranges::all_of(row.substr(11, 5), is_digit) &&
               (end == "\r\n" || end == " \n" || end == " \r");
    }

    std::string_view file_;
    std::size_t at_;
    CrossReferenceSection section_;
};

std::optional<std::vector<std::uint64_t>> read_numbers(std::string_view array) {
    if (!array.starts_with('[')) return std::nullopt;
    std::vector<std::uint64_t> numbers;
    for (std::size_t at = skip_space(array, 1); array.substr(at, 1) != "]";
         at = skip_space(array, at)) {
        const auto number = read_number(array, at, &at);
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
    if (at >= file.size()) return std::nullopt;
    at = skip_space(file, at);
    if (file.substr(at).starts_with("xref")) return TableReader(file, at).read();
    const auto no_length = [](std::uint32_t) { return std::nullopt; };
    const auto stream = read_raw_object(file, at, no_length);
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
    constexpr std::string_view word = "startxref", marker = "%%EOF";
    const std::size_t begin = file.rfind(word);
    if (begin == file.npos) return std::nullopt;
    const std::size_t number = skip_space(file, begin + word.size());
    std::size_t end = number;
    const auto startxref = read_number(file, number, &end);
    const std::size_t last = orvan::pdfobj::skip_white_space(file, end);
    if (!startxref || end - number > longest_number || file.substr(last) != marker ||
        !is_plain_gap(file.substr(end, last - end)) ||
        !is_plain_gap(file.substr(begin + word.size(), number - begin - word.size()))) {
        return std::nullopt;
    }
    return FileEnd{begin, *startxref};
}

}  // namespace morvel
