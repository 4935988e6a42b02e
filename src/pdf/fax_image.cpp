/*
 * Wraps a CCITT or JBIG2 image in a one-page PDF built in memory, lets PDFium decode it, and packs
 * the pixels into rows of one bit each. The encoded data goes in untouched, together with its
 * filters and copies of their parameters, so no decoding of these formats happens here. Any other
 * image, and any result that is not gray or not of the stated size, gives nullopt.
 */
#include "fax_image.h"

#include <algorithm>

#include "pdfium_document.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"

namespace orvan::pdf {

namespace {

bool is_fax(const pdfobj::PackedStream& image) {
    return std::ranges::any_of(image.filters, [](pdfobj::StreamFilter filter) {
        return filter.name.isNameAndEquals("/CCITTFaxDecode") ||
               filter.name.isNameAndEquals("/JBIG2Decode");
    });
}

// What pages share of their letters' shapes is a stream of its own.
QPDFObjectHandle copied(const pdfobj::Document& target, QPDFObjectHandle parameters) {
    QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
    // A filter without parameters still gets an empty dictionary, so that the two arrays of
    // document_of stay in step: entry n of one belongs to entry n of the other.
    if (!parameters.isDictionary()) return copy;
    for (auto& [key, value] : parameters.getDictAsMap()) {
        Bytes data;
        // The new stream holds decoded data, so it needs no filter of its own. A stream that fails
        // to decode is left out, as are arrays and dictionaries.
        if (value.isStream() && pdfobj::append_decoded_data(data, value)) {
            copy.replaceKey(key, pdfobj::new_stream(target, data));
        } else if (value.isScalar()) {
            // Written out and parsed again, a value loses any reference into the document it came
            // from, which would mean nothing in the new one.
            copy.replaceKey(key, QPDFObjectHandle::parse(value.unparseResolved()));
        }
    }
    return copy;
}

// A document that shows the plain samples of the image, and nothing else.
Bytes document_of(const pdfobj::PackedStream& image, pdfobj::PixelSize size) {
    const auto document = pdfobj::Document::create_empty();
    QPDFObjectHandle filters = QPDFObjectHandle::newArray();
    QPDFObjectHandle parameters = QPDFObjectHandle::newArray();
    for (const pdfobj::StreamFilter& filter : image.filters) {
        filters.appendItem(QPDFObjectHandle::newName(QPDFObjectHandle(filter.name).getName()));
        parameters.appendItem(copied(document, filter.parameters));
    }
    QPDFObjectHandle picture = QPDFObjectHandle::newStream(&document.qpdf());
    picture.replaceDict(QPDFObjectHandle::parse(
        "<</Type/XObject/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 1/Width " +
        std::to_string(size.width) + "/Height " + std::to_string(size.height) + ">>"));
    picture.replaceStreamData(std::string(as_text(image.data)), filters, parameters);
    QPDFObjectHandle page = document.qpdf().makeIndirectObject(
        QPDFObjectHandle::parse("<</Type/Page/MediaBox[0 0 9 9]/Resources<</XObject<<>>>>>>"));
    page.getKey("/Resources").getKey("/XObject").replaceKey("/X", picture);
    // The image is the only thing drawn, which is why read_fax_samples can take object 0 of the
    // page.
    page.replaceKey("/Contents", pdfobj::new_stream(document, as_bytes("9 0 0 9 0 0 cm /X Do")));
    QPDFObjectHandle root = document.catalog().getKey("/Pages");
    page.replaceKey("/Parent", root);
    root.replaceKey("/Kids", QPDFObjectHandle::newArray({page}));
    root.replaceKey("/Count", QPDFObjectHandle::newInteger(1));
    return pdfobj::write_document(document);
}

}  // namespace

std::optional<pdfobj::StoredSamples> read_fax_samples(const pdfobj::PackedStream& image,
                                                      pdfobj::PixelSize size) {
    if (!is_fax(image)) return std::nullopt;
    const PdfiumDocument document = PdfiumDocument::load(share(document_of(image, size)));
    const Page page = document.load_page(0);
    const FPDF_PAGEOBJECT object = page ? FPDFPage_GetObject(page.get(), 0) : nullptr;
    const Bitmap bitmap(object ? FPDFImageObj_GetBitmap(object) : nullptr);
    // The loops below index by `size` and read one byte per pixel, so a bitmap of another shape or
    // format must not reach them.
    if (!bitmap || FPDFBitmap_GetFormat(bitmap.get()) != FPDFBitmap_Gray ||
        FPDFBitmap_GetWidth(bitmap.get()) != static_cast<int>(size.width) ||
        FPDFBitmap_GetHeight(bitmap.get()) != static_cast<int>(size.height)) {
        return std::nullopt;
    }
    pdfobj::StoredSamples samples{size, 1, 1, {}};
    samples.rows.resize(samples.stride() * size.height);
    const auto* pixels = static_cast<const std::uint8_t*>(FPDFBitmap_GetBuffer(bitmap.get()));
    // PDFium may pad its rows, so the step between them can exceed the width.
    const auto from_row_to_row = static_cast<std::size_t>(FPDFBitmap_GetStride(bitmap.get()));
    for (std::size_t y = 0; y < size.height; ++y) {
        const std::uint8_t* in = pixels + y * from_row_to_row;
        std::uint8_t* out = samples.rows.data() + y * samples.stride();
        // The leftmost pixel takes the highest bit: x = 10 sets 0x20 in byte 1. Zero pixels write
        // nothing and leave their bit clear.
        for (std::size_t x = 0; x < size.width; ++x)
            if (in[x] != 0) out[x / 8] |= static_cast<std::uint8_t>(0x80 >> x % 8);
    }
    return samples;
}

}  // namespace orvan::pdf
