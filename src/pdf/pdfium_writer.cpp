#include "pdfium_writer.h"

#include <algorithm>
#include <charconv>

namespace orvan::pdf {

namespace {

struct Writer : FPDF_FILEWRITE {
    Writer() { WriteBlock = write; }

    static int write(FPDF_FILEWRITE* self, const void* data, unsigned long size) {
        append(static_cast<Writer*>(self)->bytes, {static_cast<const std::uint8_t*>(data), size});
        return 1;
    }

    Bytes bytes;
};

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

// PDFium states the old file's /Size, although the last objects may be gone from its copy.
void correct_size(Bytes& file) {
    constexpr std::size_t row_size = 20;
    const std::string_view text = as_text(file);
    const std::size_t table = text.rfind("\nxref\r\n");
    const std::size_t trailer = text.rfind("trailer\r\n");
    if (table == std::string_view::npos || trailer == std::string_view::npos) return;
    std::size_t size = 0;
    for (std::size_t at = table + 7; at < trailer;) {
        const std::size_t first = read_number(text, at);
        const std::size_t count = read_number(text, at);
        size = first + count;
        at += 2 + count * row_size;
    }
    std::size_t digits = text.find("/Size ", trailer);
    if (digits == std::string_view::npos) return;
    digits += 6;
    std::size_t end = digits;
    if (read_number(text, end) <= size) return;
    std::string number = std::to_string(size);
    number.resize(end - digits, ' ');
    std::ranges::copy(number, file.begin() + static_cast<std::ptrdiff_t>(digits));
}

}  // namespace

std::optional<Bytes> write_pdfium_document(FPDF_DOCUMENT document, FPDF_DWORD security,
                                           std::size_t expected_size) {
    Writer writer;
    // Growing by steps would copy a large document several times.
    writer.bytes.reserve(expected_size + expected_size / 8);
    if (!FPDF_SaveAsCopy(document, &writer, security)) return std::nullopt;
    int version = 0;
    if (FPDF_GetFileVersion(document, &version)) correct_version(writer.bytes, version);
    correct_size(writer.bytes);
    return std::move(writer.bytes);
}

}  // namespace orvan::pdf
