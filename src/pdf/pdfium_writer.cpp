#include "pdfium_writer.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "base/large_bytes.h"

namespace orvan::pdf {

namespace {

constexpr std::size_t npos = std::string_view::npos;

// PDFium knows no major version but 1: it calls a copy of a PDF 2.0 file "1.0".
void correct_version(Bytes& file, int version) {
    constexpr std::size_t major = 5;  // "%PDF-1.7"
    if (version >= 20 && file.size() > major) {
        file[major] = static_cast<std::uint8_t>('0' + version / 10);
    }
}

std::size_t read_number(std::string_view text, std::size_t& at) {
    std::size_t number = 0;
    at = std::min(text.find_first_not_of(" \r\n", at), text.size());
    const char* end = std::from_chars(text.data() + at, text.data() + text.size(), number).ptr;
    at = static_cast<std::size_t>(end - text.data());
    return number;
}

// Where the parts of the cross-reference table stand, as PDFium writes it.
struct Table {
    std::vector<std::size_t> rows;  // each begins with ten digits, the object's offset
    std::size_t size = 0;           // one more than the last object's number
    std::size_t trailer = npos;     // npos: there is no such table
};

Table find_table(std::string_view file) {
    constexpr std::string_view start = "\nxref\r\n";
    constexpr std::size_t row_size = 20;
    Table table;
    std::size_t at = file.rfind(start);
    const std::size_t trailer = file.rfind("trailer\r\n");
    if (at == npos || trailer == npos || trailer < at) return table;
    table.trailer = trailer;
    for (at += start.size(); at < trailer;) {
        const std::size_t first = read_number(file, at);
        const std::size_t count = read_number(file, at);
        at += 2;
        for (std::size_t i = 0; i < count && at < trailer; ++i, at += row_size)
            table.rows.push_back(at);
        table.size = first + count;
    }
    return table;
}

// PDFium states the old file's /Size, although the last objects may be gone from its copy.
void correct_size(Bytes& file, const Table& table) {
    constexpr std::string_view key = "/Size ";
    const std::string_view text = as_text(file);
    std::size_t digits = text.find(key, table.trailer);
    if (digits == npos) return;
    digits += key.size();
    std::size_t end = digits;
    if (read_number(text, end) <= table.size) return;
    std::string number = std::to_string(table.size);
    number.resize(end - digits, ' ');
    std::ranges::copy(number, file.begin() + static_cast<std::ptrdiff_t>(digits));
}

bool is_deflated(std::string_view data) {
    if (data.size() < 2) return false;
    const auto first = static_cast<unsigned char>(data[0]);
    const auto second = static_cast<unsigned char>(data[1]);
    return (first & 0x0F) == 8 && (first * 256 + second) % 31 == 0;
}

// PDFium leaves metadata unpacked for search programs to read. But where it was packed, it only
// drops the filter's name and keeps the packed data. Gives the places where the name is missing;
// Flate is the one filter that is in use for metadata.
std::vector<std::size_t> find_lost_filters(std::string_view file) {
    constexpr std::string_view type = "/Type/Metadata";
    constexpr std::string_view stream = ">>stream\r\n";
    std::vector<std::size_t> places;
    for (std::size_t at = file.find(type); at != npos; at = file.find(type, at + 1)) {
        const std::size_t object = file.rfind(" obj\r\n", at);
        const std::size_t data = file.find(stream, at);
        if (object == npos || data == npos) continue;
        const std::string_view dictionary = file.substr(object, data - object);
        if (dictionary.find("endobj") != npos || dictionary.find("/Filter") != npos) continue;
        if (is_deflated(file.substr(data + stream.size(), 2))) places.push_back(at);
    }
    return places;
}

// Inserts `entry` at each place and moves the offsets behind it along.
void insert_everywhere(Bytes& file, const Table& table, const std::vector<std::size_t>& places,
                       std::string_view entry) {
    const auto moved = [&](std::size_t offset) {
        const auto before = std::ranges::lower_bound(places, offset) - places.begin();
        return offset + static_cast<std::size_t>(before) * entry.size();
    };
    for (const std::size_t row : table.rows) {
        std::size_t at = row;
        std::string digits = std::to_string(moved(read_number(as_text(file), at)));
        digits.insert(0, 10 - std::min<std::size_t>(digits.size(), 10), '0');
        std::ranges::copy(digits, file.begin() + static_cast<std::ptrdiff_t>(row));
    }
    const std::string_view text = as_text(file);
    const std::size_t end = text.rfind("startxref");
    std::size_t number = end + 9;
    const std::size_t start = read_number(text, number);

    Bytes corrected;
    corrected.reserve(file.size() + places.size() * entry.size() + 16);
    std::size_t copied = 0;
    for (const std::size_t place : places) {
        append(corrected, text.substr(copied, place - copied));
        append(corrected, entry);
        copied = place;
    }
    append(corrected, text.substr(copied, end - copied));
    append(corrected, "startxref\r\n" + std::to_string(moved(start)) + "\r\n%%EOF\r\n");
    file = std::move(corrected);
}

// Puts right what PDFium gets wrong in a file that it has just written. `version` is that of the
// document as it was opened, 17 for PDF 1.7; 0 when it is not known.
void correct_pdfium_file(Bytes& file, int version) {
    correct_version(file, version);
    const Table table = find_table(as_text(file));
    if (table.trailer == npos) return;
    correct_size(file, table);
    const std::vector<std::size_t> places = find_lost_filters(as_text(file));
    if (!places.empty()) insert_everywhere(file, table, places, "/Filter/FlateDecode");
}

struct Writer : FPDF_FILEWRITE {
    Writer() { WriteBlock = write; }

    static int write(FPDF_FILEWRITE* self, const void* data, unsigned long size) {
        append(static_cast<Writer*>(self)->bytes, {static_cast<const std::uint8_t*>(data), size});
        return 1;
    }

    Bytes bytes;
};

}  // namespace

std::optional<Bytes> write_pdfium_document(FPDF_DOCUMENT document, FPDF_DWORD security,
                                           std::size_t expected_size) {
    Writer writer;
    // Growing by steps would copy a large document several times.
    reserve_for_file(writer.bytes, expected_size + expected_size / 8);
    if (!FPDF_SaveAsCopy(document, &writer, security)) return std::nullopt;
    int version = 0;
    FPDF_GetFileVersion(document, &version);
    correct_pdfium_file(writer.bytes, version);
    return std::move(writer.bytes);
}

}  // namespace orvan::pdf
