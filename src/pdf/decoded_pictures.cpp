/*
 * Gets the samples of one picture by wrapping it into a document of a single page and reading back
 * the bitmap that PDFium makes of it. decode_jpeg2000 and decode_as_seen do both steps inside a
 * ForkedServer, so that only packed samples, or none, come back to the caller. read_fax_samples
 * decodes in the process that calls it and packs the grey pixels into rows of one bit each. On the
 * way, page_around builds the page, decode loads it and samples_of copies the bitmap.
 */
#include "decoded_pictures.h"

#include <algorithm>
#include <functional>
#include <map>

#include "base/forked_server.h"
#include "base/main_process.h"
#include "base/packed_values.h"
#include "base/process.h"
#include "pdfium_document.h"
#include "pdfium_owners.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_import.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::pdf {

namespace {

constexpr std::chrono::seconds longest_decoding(60);

// PDFium reads pictures only as parts of a page.
Bytes page_around(const pdfobj::Document& document, QPDFObjectHandle image) {
    QPDFObjectHandle page =
        QPDFObjectHandle::parse("<</Type /Page /MediaBox [0 0 9 9] /Resources <</XObject <<>>>>>>");
    page.getKey("/Resources").getKey("/XObject").replaceKey("/Picture", image);
    // The name has to match the key above. No matrix is set, since FPDFImageObj_GetBitmap ignores
    // where and how large the image stands on the page.
    page.replaceKey("/Contents", pdfobj::new_stream(document, as_bytes("/Picture Do")));
    pdfobj::set_pages(document, {document.qpdf().makeIndirectObject(page)});
    return pdfobj::write_document(document);
}

Bytes page_around(const pdfobj::Jpeg2000& picture) {
    const auto document = pdfobj::Document::create_empty();
    QPDFObjectHandle image = document.qpdf().newStream(std::string(as_text(picture.data)));
    // Size and channels are those that the picture has stated; decode_jpeg2000 compares them with
    // what comes out.
    image.replaceDict(QPDFObjectHandle::parse(
        "<</Type /XObject /Subtype /Image /BitsPerComponent 8 /Filter /JPXDecode /Width " +
        std::to_string(picture.size.width) + " /Height " + std::to_string(picture.size.height) +
        " /ColorSpace " + (picture.channels == 1 ? "/DeviceGray" : "/DeviceRGB") + ">>"));
    return page_around(document, image);
}

// Masks would change what it looks like.
Bytes page_around(QPDFObjectHandle image, std::map<std::string, QPDFObjectHandle> other = {}) {
    const auto document = pdfobj::Document::create_empty();
    pdfobj::ObjectImport import(document, [](pdfobj::ObjectId) { return false; });
    QPDFObjectHandle copy = import.copy(image);
    import.finish();
    // QPDF removes a key whose new value is null. insert() leaves alone what the caller has given,
    // so a mask in `other` would win over these.
    other.insert({{"/SMask", QPDFObjectHandle::newNull()}, {"/Mask", QPDFObjectHandle::newNull()}});
    for (const auto& [key, value] : other)
        copy.getDict().replaceKey(key, value);
    return page_around(document, copy);
}

Image samples_of(FPDF_BITMAP bitmap) {
    const int format = FPDFBitmap_GetFormat(bitmap);
    // What is neither grey nor BGR has four bytes for a pixel; the fourth is skipped, as three
    // channels are kept.
    const std::size_t bytes = format == FPDFBitmap_Gray ? 1 : format == FPDFBitmap_BGR ? 3 : 4;
    Image image{static_cast<std::uint32_t>(FPDFBitmap_GetWidth(bitmap)),
                static_cast<std::uint32_t>(FPDFBitmap_GetHeight(bitmap)),
                bytes == 1 ? 1u : 3u,
                {}};
    // Multiplied as std::size_t, because 70000 by 70000 pixels would overflow 32 bits.
    image.pixels.reserve(std::size_t{image.width} * image.height * image.channels);
    const auto* row = static_cast<const std::uint8_t*>(FPDFBitmap_GetBuffer(bitmap));
    for (std::uint32_t y = 0; y < image.height; ++y) {
        for (std::uint32_t x = 0; x < image.width; ++x) {
            const std::uint8_t* pixel = row + x * bytes;
            // The bytes 10 20 30 of a BGR pixel are stored as 30 20 10; of a grey pixel there is
            // index 0 alone.
            for (std::uint32_t channel = image.channels; channel-- > 0;)  // from blue to red
                image.pixels.push_back(pixel[channel]);
        }
        // Rows can end in padding, so a step of width times bytes would drift.
        row += FPDFBitmap_GetStride(bitmap);
    }
    return image;
}

std::optional<Image> decode(Bytes page_with_picture) {
    const PdfiumDocument document = PdfiumDocument::load(share(std::move(page_with_picture)));
    const Page page = document.load_page(0);
    // The page draws one picture, so with any other count PDFium has not made of it what was
    // asked.
    if (!page || FPDFPage_CountObjects(page.get()) != 1) return std::nullopt;
    const Bitmap bitmap(FPDFImageObj_GetBitmap(FPDFPage_GetObject(page.get(), 0)));
    return bitmap ? std::optional(samples_of(bitmap.get())) : std::nullopt;
}

// `page` is called in the copy of the process.
std::optional<Image> decode_apart(const std::function<Bytes()>& page) {
    MainProcess::must_not_be_here();
    if (FPDF_LoadMemDocument64 == nullptr) return std::nullopt;  // there is no PDFium
    const auto serve = [&](ByteView) { return packed(decode(page())); };
    try {
        const std::optional<Bytes> answer = ForkedServer(serve).ask({}, longest_decoding);
        return answer ? Unpacker(*answer).take<std::optional<Image>>() : std::nullopt;
    } catch (const std::runtime_error&) {  // it stays as it is, then
        return std::nullopt;
    }
}

}  // namespace

std::optional<Image> decode_jpeg2000(const pdfobj::Jpeg2000& picture) {
    auto image = decode_apart([&] { return page_around(picture); });
    // Samples of another size or number of channels than the picture has stated would be misread
    // by the caller, so they count as none.
    const bool is_whole = image && image->width == picture.size.width &&
                          image->height == picture.size.height &&
                          image->channels == picture.channels;
    return is_whole ? std::move(image) : std::nullopt;
}

std::optional<Image> decode_as_seen(QPDFObjectHandle image) {
    return decode_apart([&] { return page_around(image); });
}

std::optional<pdfobj::StoredSamples> read_fax_samples(QPDFObjectHandle image) {
    const auto is_fax = [](QPDFObjectHandle filter) {
        return filter.isNameAndEquals("/CCITTFaxDecode") || filter.isNameAndEquals("/JBIG2Decode");
    };
    if (std::ranges::none_of(pdfobj::values_under(image.getDict(), "/Filter"), is_fax))
        return std::nullopt;
    // Read as plain one-bit grey without /Decode, so that a 0 in the data comes out as 0 and a 1
    // as 255, whatever colours the image itself gives them.
    const auto plain =
        decode(page_around(image, {{"/ColorSpace", QPDFObjectHandle::newName("/DeviceGray")},
                                   {"/BitsPerComponent", QPDFObjectHandle::newInteger(1)},
                                   {"/Decode", QPDFObjectHandle::newNull()},
                                   {"/ImageMask", QPDFObjectHandle::newNull()}}));
    const auto size = pdfobj::pixel_size(image.getDict().getDictAsMap());
    // An absent size is unequal too, so `size` can be dereferenced below, and equal sizes keep the
    // indices within the rows.
    if (!plain || plain->channels != 1 || size != pdfobj::PixelSize{plain->width, plain->height})
        return std::nullopt;
    pdfobj::StoredSamples samples{*size, 1, 1, {}};
    samples.rows.resize(samples.stride() * size->height);
    for (std::size_t i = 0; i < plain->pixels.size(); ++i) {
        // With a width of 10, pixel 13 is x = 3, y = 1: bit 0x80 >> 3 = 0x10 in the first byte of
        // the second row.
        const std::size_t x = i % size->width, y = i / size->width;
        if (plain->pixels[i] != 0)
            samples.rows[y * samples.stride() + x / 8] |= static_cast<std::uint8_t>(0x80 >> x % 8);
    }
    return samples;
}

}  // namespace orvan::pdf
