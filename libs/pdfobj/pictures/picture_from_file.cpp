/*
 * Puts a picture file's own compressed data into a new PDF stream where PDF has a filter for it.
 * JPEG files go in whole, while PNG files give their joined IDAT content, which Flate and a PNG
 * predictor undo. A null object from the PNG path means that this was not possible, and the
 * decoded image is then packed anew.
 */
#include "base/images/jpeg.h"
#include "new_picture.h"

namespace orvan::pdfobj {

namespace {

// A PNG file's picture data can stand in a PDF as it is, palette included. None for what needs its
// pixels looked at: transparency, 16 bits, one bit (which packs better otherwise), several passes.
QPDFObjectHandle copied_png(const Document& document, ByteView file) {
    const QPDFObjectHandle none = QPDFObjectHandle::newNull();
    // PNG puts the highest byte first: 00 00 01 00 is 256. Four bytes must follow the offset.
    const auto number = [&](std::size_t at) {
        return std::uint32_t{file[at]} << 24 | std::uint32_t{file[at + 1]} << 16 |
               std::uint32_t{file[at + 2]} << 8 | file[at + 3];
    };
    // The signature takes 8 bytes and the IHDR chunk 25, so the fixed offsets up to 28 read below
    // lie within the file.
    constexpr std::size_t header_end = 33;
    if (!as_text(file).starts_with("\x89PNG") || file.size() < header_end) return none;
    const std::uint32_t width = number(16), height = number(20);
    const int bits = file[24], kind = file[25];
    constexpr int grey = 0, rgb = 2, indexed = 3;
    if ((kind != grey && kind != rgb && kind != indexed) || bits == 1 || bits == 16 ||
        file[28] != 0) {
        return none;
    }
    std::string data, colors;
    for (std::size_t at = 8; at + 12 <= file.size();) {
        const std::size_t size = number(at);
        // The loop condition leaves at least 12 bytes here, so the subtraction cannot wrap, and a
        // length that runs past the end is caught.
        if (size > file.size() - at - 12) return none;
        const std::string_view name = as_text(file.subspan(at + 4, 4));
        const std::string_view content = as_text(file.subspan(at + 8, size));
        if (name == "tRNS") return none;
        if (name == "PLTE") colors = content;
        if (name == "IDAT") data += content;
        // Length, name and checksum take 4 bytes each, so a chunk with 13 bytes of content is 25
        // long.
        at += 12 + size;
    }
    QPDFObjectHandle picture = QPDFObjectHandle::newStream(&document.qpdf(), data);
    describe_picture(picture, width, height, kind == rgb ? 3 : 1);
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(bits));
    entries.replaceKey("/Filter", QPDFObjectHandle::newName("/FlateDecode"));
    entries.replaceKey(
        "/DecodeParms",
        QPDFObjectHandle::parse("<</Predictor 15/Colors " + std::to_string(kind == rgb ? 3 : 1) +
                                "/BitsPerComponent " + std::to_string(bits) + "/Columns " +
                                std::to_string(width) + ">>"));
    if (kind == indexed) {
        // PDF wants the highest index, not the count: 768 bytes of palette are 256 colours and
        // give 255.
        const auto last = static_cast<long long>(colors.size() / 3) - 1;
        entries.replaceKey(
            "/ColorSpace",
            QPDFObjectHandle::newArray(
                {QPDFObjectHandle::newName("/Indexed"), QPDFObjectHandle::newName("/DeviceRGB"),
                 QPDFObjectHandle::newInteger(last), QPDFObjectHandle::newString(colors)}));
    }
    return picture;
}

QPDFObjectHandle copied_jpeg(const Document& document, ByteView file) {
    const images::JpegHeader header = images::read_jpeg_header(file);
    QPDFObjectHandle picture =
        QPDFObjectHandle::newStream(&document.qpdf(), std::string(as_text(file)));
    describe_picture(picture, header.width, header.height, header.channels);
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/Filter", QPDFObjectHandle::newName("/DCTDecode"));
    if (header.channels == 4) {
        entries.replaceKey("/ColorSpace", QPDFObjectHandle::newName("/DeviceCMYK"));
        // The samples are decoded here just to learn of the marker; their pixels are not used.
        if (images::decode_jpeg_samples(file, 1).has_adobe_marker) {  // no ink is the full value
            entries.replaceKey("/Decode", QPDFObjectHandle::parse("[1 0 1 0 1 0 1 0]"));
        }
    }
    return picture;
}

}  // namespace

QPDFObjectHandle new_picture_from_file(const Document& document, ByteView file,
                                       const Image& image) {
    if (image_format(file) == ImageFormat::Jpeg) return copied_jpeg(document, file);
    QPDFObjectHandle copy = copied_png(document, file);
    return copy.isStream() ? copy : new_compact_picture(document, image);
}

}  // namespace orvan::pdfobj
