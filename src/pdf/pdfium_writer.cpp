#include "pdfium_writer.h"

#include "base/large_bytes.h"
#include "pdfium_corrections.h"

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
