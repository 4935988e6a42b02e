#include "image_pages.h"

#include <algorithm>
#include <array>

#include "base/app_error.h"
#include "base/file.h"
#include "base/images/jpeg.h"
#include "base/images/photo_marks.h"
#include "base/numbers.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/pictures/new_picture.h"
#include "pdfobj/stream_data.h"

namespace orvan::create {

namespace {

constexpr double points_per_pixel = 72.0 / 96.0;

constexpr std::array image_file_types{"jpg", "jpeg", "png", "tif", "tiff", "bmp", "webp"};

// A PNG file's picture data can stand in a PDF as it is, palette included. None for what needs its
// pixels looked at: transparency, 16 bits, one bit (which packs better otherwise), several passes.
QPDFObjectHandle copied_png(const pdfobj::Document& document, ByteView file) {
    const QPDFObjectHandle none = QPDFObjectHandle::newNull();
    const auto number = [&](std::size_t at) {
        return std::uint32_t{file[at]} << 24 | std::uint32_t{file[at + 1]} << 16 |
               std::uint32_t{file[at + 2]} << 8 | file[at + 3];
    };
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
        if (size > file.size() - at - 12) return none;
        const std::string_view name = as_text(file.subspan(at + 4, 4));
        const std::string_view content = as_text(file.subspan(at + 8, size));
        if (name == "tRNS") return none;
        if (name == "PLTE") colors = content;
        if (name == "IDAT") data += content;
        at += 12 + size;
    }
    QPDFObjectHandle picture = QPDFObjectHandle::newStream(&document.qpdf(), data);
    pdfobj::describe_picture(picture, width, height, kind == rgb ? 3 : 1);
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(bits));
    entries.replaceKey("/Filter", QPDFObjectHandle::newName("/FlateDecode"));
    entries.replaceKey(
        "/DecodeParms",
        QPDFObjectHandle::parse("<</Predictor 15/Colors " + std::to_string(kind == rgb ? 3 : 1) +
                                "/BitsPerComponent " + std::to_string(bits) + "/Columns " +
                                std::to_string(width) + ">>"));
    if (kind == indexed) {
        const auto last = static_cast<long long>(colors.size() / 3) - 1;
        entries.replaceKey(
            "/ColorSpace",
            QPDFObjectHandle::newArray(
                {QPDFObjectHandle::newName("/Indexed"), QPDFObjectHandle::newName("/DeviceRGB"),
                 QPDFObjectHandle::newInteger(last), QPDFObjectHandle::newString(colors)}));
    }
    return picture;
}

QPDFObjectHandle copied_jpeg(const pdfobj::Document& document, ByteView file) {
    const images::JpegHeader header = images::read_jpeg_header(file);
    QPDFObjectHandle picture =
        QPDFObjectHandle::newStream(&document.qpdf(), std::string(as_text(file)));
    pdfobj::describe_picture(picture, header.width, header.height, header.channels);
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/Filter", QPDFObjectHandle::newName("/DCTDecode"));
    if (header.channels == 4) {
        entries.replaceKey("/ColorSpace", QPDFObjectHandle::newName("/DeviceCMYK"));
        if (images::decode_jpeg_samples(file, 1).has_adobe_marker) {  // no ink is the full value
            entries.replaceKey("/Decode", QPDFObjectHandle::parse("[1 0 1 0 1 0 1 0]"));
        }
    }
    return picture;
}

// How the picture lies in the page's unit square, and the page's rotation, for each orientation.
struct Turn {
    const char* mirroring;
    int rotation;
};

Turn turn_of(int orientation) {
    constexpr Turn turns[] = {{"", 0},
                              {"-1 0 0 1 1 0 cm ", 0},
                              {"", 180},
                              {"-1 0 0 1 1 0 cm ", 180},
                              {"-1 0 0 1 1 0 cm ", 270},
                              {"", 90},
                              {"-1 0 0 1 1 0 cm ", 90},
                              {"", 270}};
    return turns[orientation - 1];
}

// Height by width. Faxes have half as many lines as dots, or twice as many.
double pixel_shape(const images::PhotoMarks::Resolution& resolution) {
    constexpr double longest = 5;
    const double shape = resolution.x / resolution.y;
    return shape <= longest && shape >= 1 / longest ? shape : 1;
}

}  // namespace

void ImageDocument::add_page(QPDFObjectHandle picture, const Place& place) {
    const std::string width = pdf_real(place.width * place.horizontal);
    const std::string height = pdf_real(place.height * place.vertical);
    const Turn turn = turn_of(place.orientation);
    const std::string content =
        "q " + width + " 0 0 " + height + " 0 0 cm " + turn.mirroring + "/Im0 Do Q\n";
    QPDFObjectHandle page = document_.qpdf().makeIndirectObject(
        QPDFObjectHandle::parse("<</Type/Page/MediaBox[0 0 " + width + " " + height + "]>>"));
    if (turn.rotation != 0) {
        page.replaceKey("/Rotate", QPDFObjectHandle::newInteger(turn.rotation));
    }
    QPDFObjectHandle pictures = QPDFObjectHandle::newDictionary({{"/Im0", picture}});
    page.replaceKey("/Resources", QPDFObjectHandle::newDictionary({{"/XObject", pictures}}));
    page.replaceKey("/Contents", pdfobj::new_stream(document_, as_bytes(content)));
    page.replaceKey("/Parent", document_.catalog().getKey("/Pages"));
    pages_.push_back(page);
}

void ImageDocument::add(const Image& image) {
    add_page(pdfobj::new_compact_picture(document_, image),
             {image.width, image.height, points_per_pixel, points_per_pixel});
}

void ImageDocument::add_file(ByteView file, PixelSize pixel_size) {
    // Decoded in any case: a broken picture has to be found now, not by whoever reads the document.
    const Image image = decode_image(file);
    const images::PhotoMarks marks = images::read_photo_marks(file);
    Place place{image.width, image.height, points_per_pixel, points_per_pixel, marks.orientation};
    if (pixel_size == PixelSize::AsTheFileSays && marks.resolution) {
        place.horizontal = 72 / marks.resolution->x;
        place.vertical = 72 / marks.resolution->y;
    } else if (marks.resolution) {
        place.vertical *= pixel_shape(*marks.resolution);
    }
    QPDFObjectHandle picture = image_format(file) == ImageFormat::Jpeg
                                   ? copied_jpeg(document_, file)
                                   : copied_png(document_, file);
    if (!picture.isStream()) picture = pdfobj::new_compact_picture(document_, image);
    add_page(picture, place);
}

Bytes ImageDocument::finish() {
    if (pages_.empty()) throw AppError("Nothing to convert.");
    QPDFObjectHandle root = document_.catalog().getKey("/Pages");
    root.replaceKey("/Kids", QPDFObjectHandle::newArray(pages_));
    root.replaceKey("/Count", QPDFObjectHandle::newInteger(static_cast<long long>(pages_.size())));
    return pdfobj::write_document(document_);
}

Bytes build_pdf_from_image_file(ByteView file) {
    try {
        ImageDocument document;
        document.add_file(file);
        return document.finish();
    } catch (const ImageError&) {
        throw AppError("Could not read this image.");
    }
}

std::string file_type(const std::filesystem::path& path) {
    std::string type = path.extension().string();
    if (!type.empty()) type.erase(0, 1);
    std::ranges::transform(type, type.begin(), [](char c) {
        return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c;
    });
    return type;
}

bool is_image_file_type(const std::string& type) {
    return std::ranges::find(image_file_types, type) != image_file_types.end();
}

Bytes read_pdf_or_image(const std::filesystem::path& path) {
    const std::string type = file_type(path);
    if (type != "pdf" && !is_image_file_type(type)) {
        throw AppError("Unsupported file type. Add a PDF or image.");
    }
    Bytes file = [&] {
        try {
            return read_file(path);
        } catch (const FileError& error) {
            throw AppError(std::string("Could not read file: ") + error.what());
        }
    }();
    return type == "pdf" ? file : build_pdf_from_image_file(file);
}

}  // namespace orvan::create
