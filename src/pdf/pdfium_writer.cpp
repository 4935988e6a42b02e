#include "pdfium_writer.h"

#include "base/deflate.h"
#include "base/large_bytes.h"
#include "pdfobj/full_writer.h"

namespace orvan::pdf {

namespace {

// PDFium knows no major version but 1: it calls a copy of a PDF 2.0 file "1.0".
void correct_version(Bytes& file, int version) {
    constexpr std::size_t major = 5;  // "%PDF-1.7"
    if (version >= 20 && file.size() > major) {
        file[major] = static_cast<std::uint8_t>('0' + version / 10);
    }
}

// PDFium leaves metadata unpacked for search programs to read. But where it was packed, it only
// drops the filter's name and keeps the packed data. Flate is the one filter that is in use for
// metadata.
void name_lost_filter(QPDFObjectHandle object) {
    constexpr std::size_t largest = 1 << 28;
    if (!object.isStream()) return;
    QPDFObjectHandle entries = object.getDict();
    if (!entries.getKey("/Type").isNameAndEquals("/Metadata") || entries.hasKey("/Filter")) return;
    const auto data = object.getRawStreamData();
    if (inflate({data->getBuffer(), data->getSize()}, largest))
        entries.replaceKey("/Filter", QPDFObjectHandle::newName("/FlateDecode"));
}

// Puts right what PDFium gets wrong in a file that it has just written, such as its /Size. What the
// object model cannot read without loss stays as it is.
SharedBytes corrected(const SharedBytes& file) {
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        for (const pdfobj::ObjectId& id : document.listed())
            name_lost_filter(document.object(id));
        if (document.has_damage()) return file;
        return share(
            pdfobj::write_document(document, {.drop_unreachable = false, .keeps_numbers = true}));
    } catch (const pdfobj::PdfError&) {
        return file;
    }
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

SharedBytes write_pdfium_document(FPDF_DOCUMENT document, FPDF_DWORD security,
                                  std::size_t expected_size) {
    Writer writer;
    // Growing by steps would copy a large document several times.
    reserve_for_file(writer.bytes, expected_size + expected_size / 8);
    if (!FPDF_SaveAsCopy(document, &writer, security)) return nullptr;
    int version = 0;
    FPDF_GetFileVersion(document, &version);
    correct_version(writer.bytes, version);
    return corrected(share(std::move(writer.bytes)));
}

}  // namespace orvan::pdf
