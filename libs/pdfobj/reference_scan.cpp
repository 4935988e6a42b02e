/*
 * Finds references by their text instead of parsing: from each R it reads backwards over the
 * generation and the number. find_dead_references does so for the bytes of the file and the
 * decoded object streams, then strikes out the numbers that the document lists. find_free_numbers
 * goes through what is left to find numbers above the highest in use that no leftover reference
 * already points to.
 */
#include "reference_scan.h"

#include "object_streams.h"
#include "stream_data.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

// More than one update usually adds. Numbers beyond the references of damaged files, which lead far
// up, would make some readers reserve much memory.
constexpr std::uint32_t room = 1000;

// Reads backwards.
class ReferenceReader {
  public:
    ReferenceReader(std::string_view text, bool skips_comments)
        : text_(text), skips_comments_(skips_comments) {}

    // What ends with the R at `at`.
    std::optional<WrittenReference> read_before(std::size_t at);

    // Whether a comment could have ended between its parts.
    bool has_met_line_break() const { return has_met_line_break_; }

  private:
    std::size_t space_before(std::size_t at);
    std::size_t digits_before(std::size_t at) const;

    std::string_view text_;
    bool skips_comments_;
    bool has_met_line_break_ = false;
};

// Where comments are skipped, each line break leads to the first % of the line before it, and the
// loop goes on from there. In "12 % a\n0 R", going back from the 0 ends right behind the 12.
std::size_t ReferenceReader::space_before(std::size_t at) {
    while (at > 0 && is_white_space(text_[at - 1])) {
        --at;
        if (text_[at] != '\n' && text_[at] != '\r') continue;
        has_met_line_break_ = true;
        // At 0 there is no line before, and `at - 1` would wrap around.
        if (!skips_comments_ || at == 0) continue;
        const std::size_t line = text_.find_last_of("\r\n", at - 1) + 1;  // 0 in the first one
        const std::size_t comment = text_.substr(line, at - line).find('%');
        if (comment != text_.npos) at = line + comment;
    }
    return at;
}

std::size_t ReferenceReader::digits_before(std::size_t at) const {
    // The highest number of 19 digits still fits 64 bits, so parsing cannot overflow. Of a longer
    // run only the last 19 digits are taken.
    constexpr std::size_t most_digits = 19;
    std::size_t begin = at;
    while (begin > 0 && at - begin < most_digits && is_digit(text_[begin - 1]))
        --begin;
    return begin;
}

std::optional<WrittenReference> ReferenceReader::read_before(std::size_t at) {
    if (at == 0 || !is_white_space(text_[at - 1])) return std::nullopt;
    std::size_t end = space_before(at);
    std::size_t begin = digits_before(end);
    const auto generation = parse_number<std::uint16_t>(text_.substr(begin, end - begin));
    if (!generation) return std::nullopt;
    end = space_before(begin);
    // Two digit runs need something between them; this also refuses a generation whose run was cut
    // at the limit.
    if (end == begin) return std::nullopt;
    begin = digits_before(end);
    const auto number = parse_number<std::uint64_t>(text_.substr(begin, end - begin));
    if (!number || *number == 0) return std::nullopt;
    return WrittenReference{*number, *generation, begin, end, at};
}

}  // namespace

void find_references(std::string_view text, std::size_t begin, std::size_t end,
                     const std::function<void(const WrittenReference&)>& visit) {
    // Only the end is cut off. A reference whose digits stand before `begin` is still read whole
    // when its R stands behind it.
    text = text.substr(0, end);
    for (std::size_t at = text.find('R', begin); at != text.npos; at = text.find('R', at + 1)) {
        ReferenceReader reader(text, false);
        if (const auto reference = reader.read_before(at)) visit(*reference);
        // A % may belong to a string or to binary data, so both readings count. In "5 0 % 7 0\nR"
        // the first finds object 7, the second object 5. Without a line break both would be the
        // same.
        if (!reader.has_met_line_break()) continue;
        if (const auto reference = ReferenceReader(text, true).read_before(at)) visit(*reference);
    }
}

// Parsing all objects would take seconds where there are many.
std::set<std::uint64_t> find_dead_references(const Document& document) {
    std::set<std::uint64_t> numbers;
    const auto note = [&](const WrittenReference& reference) { numbers.insert(reference.number); };
    find_references(as_text(document.bytes()), 0, document.bytes().size(), note);
    Bytes objects;
    for (const int number : object_streams(document)) {
        QPDFObjectHandle stream = document.qpdf().getObject(number, 0);
        if (!stream.isStream()) continue;
        objects.clear();
        append_decoded_data(objects, stream);
        find_references(as_text(objects), 0, objects.size(), note);
    }
    // The generation is not compared: a reference to a listed number with another generation is
    // not dead.
    for (const ObjectId id : document.listed())
        numbers.erase(id.number);
    return numbers;
}

// The set ascends, so each dead number either lies close and is stepped over, or leaves a gap wide
// enough to use. With 50 as the highest and dead references to 53 and 2000, the answer is 53 and
// 2000, as 1947 is more than `room`.
FreeNumbers find_free_numbers(const Document& document, std::uint32_t highest) {
    FreeNumbers free{highest};
    for (const std::uint64_t number : find_dead_references(document)) {
        if (number <= highest) continue;
        if (number > largest_object_number) break;
        const auto taken = static_cast<std::uint32_t>(number);
        if (taken - free.above > room) return {free.above, taken};
        free.above = taken;
    }
    return free;
}

}  // namespace orvan::pdfobj
