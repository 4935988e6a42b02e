/*
 * Decodes a JPEG 2000 picture into plain gray or colour samples with PDFium, in a forked process
 * that has a time limit. The child wraps the data in a PDF of one page, loads that, takes the
 * bitmap of its only object and copies it row by row without padding. Runtime errors and empty
 * samples both end as no image, so the caller needs to handle just one kind of failure.
 */
#include "jpeg2000.h"

#include "base/forked_server.h"
#include "base/main_process.h"
#include "base/packed_values.h"
#include "base/process.h"
#include "pdfium_document.h"
#include "pdfium_owners.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"

namespace orvan::pdf {

namespace {

constexpr std::chrono::seconds time_limit(60);

// PDFium reads pictures only as parts of a page.
Bytes page_around(const pdfobj::Jpeg2000& picture) {
    const auto document = pdfobj::Document::create_empty();
    QPDFObjectHandle image = document.qpdf().newStream(std::string(as_text(picture.data)));
    image.replaceDict(QPDFObjectHandle::parse(
        "<</Type /XObject /Subtype /Image /BitsPerComponent 8 /Filter /JPXDecode /Width " +
        std::to_string(picture.size.width) + " /Height " + std::to_string(picture.size.height) +
        " /ColorSpace " + (picture.channels == 1 ? "/DeviceGray" : "/DeviceRGB") + ">>"));
    // The size of the page does not matter, as it is never drawn: only its image object is read.
    QPDFObjectHandle page =
        QPDFObjectHandle::parse("<</Type /Page /MediaBox [0 0 9 9] /Resources <</XObject <<>>>>>>");
    page.getKey("/Resources").getKey("/XObject").replaceKey("/Picture", image);
    // Draws the picture and nothing else, so the page has exactly one object, which decode()
    // relies on.
    page.replaceKey("/Contents", pdfobj::new_stream(document, as_bytes("/Picture Do")));
    document.qpdf().addPage(document.qpdf().makeIndirectObject(page), false);
    return pdfobj::write_document(document);
}

Bytes samples_of(FPDF_BITMAP bitmap, const pdfobj::Jpeg2000& picture) {
    const int format = FPDFBitmap_GetFormat(bitmap);
    // Formats other than gray and BGR are read as four bytes per pixel.
    const std::size_t bytes = format == FPDFBitmap_Gray ? 1 : format == FPDFBitmap_BGR ? 3 : 4;
    // The loops below trust the size and channels of the picture, so a bitmap that differs in
    // size, or is gray where colours are expected, gives no samples.
    if (FPDFBitmap_GetWidth(bitmap) != static_cast<int>(picture.size.width) ||
        FPDFBitmap_GetHeight(bitmap) != static_cast<int>(picture.size.height) ||
        (bytes == 1 && picture.channels != 1)) {
        return {};
    }
    Bytes samples;
    samples.reserve(std::size_t{picture.size.width} * picture.size.height * picture.channels);
    const auto* row = static_cast<const std::uint8_t*>(FPDFBitmap_GetBuffer(bitmap));
    for (std::uint32_t y = 0; y < picture.size.height; ++y) {
        for (std::uint32_t x = 0; x < picture.size.width; ++x) {
            const std::uint8_t* pixel = row + x * bytes;
            // Takes bytes 2, 1 and 0 for three channels, which turns BGR into RGB, and just byte 0
            // for one. A fourth byte is left out.
            for (std::uint32_t channel = picture.channels; channel-- > 0;)  // from blue to red
                samples.push_back(pixel[channel]);
        }
        // Rows may be padded: five BGR pixels take 15 bytes, but the next row may start at 16.
        row += FPDFBitmap_GetStride(bitmap);
    }
    return samples;
}

Bytes decode(const pdfobj::Jpeg2000& picture) {
    const PdfiumDocument document = PdfiumDocument::load(share(page_around(picture)));
    const Page page = document.load_page(0);
    if (!page || FPDFPage_CountObjects(page.get()) != 1) return {};
    const Bitmap bitmap(FPDFImageObj_GetBitmap(FPDFPage_GetObject(page.get(), 0)));
    return bitmap ? samples_of(bitmap.get(), picture) : Bytes();
}

}  // namespace

std::optional<Image> decode_jpeg2000(const pdfobj::Jpeg2000& picture) {
    MainProcess::must_not_be_here();
    if (FPDF_LoadMemDocument64 == nullptr) return std::nullopt;  // there is no PDFium
    std::optional<Bytes> samples;
    try {
        // The child has the picture from the fork, so the request itself is empty. This copy
        // serves one picture only.
        samples = ForkedServer([&](ByteView) { return decode(picture); }).ask({}, time_limit);
    } catch (const std::runtime_error&) {  // it stays as it is, then
        return std::nullopt;
    }
    // Empty samples are how the child tells that the page or its bitmap was not as expected.
    if (!samples || samples->empty()) return std::nullopt;
    return Image{picture.size.width, picture.size.height, picture.channels, std::move(*samples)};
}

}  // namespace orvan::pdf
