/*
 * Builds a PDF with one page for each picture, and loads files that may be either PDFs or images.
 * In ImageDocument, add_file splits a file into pictures, add_picture decodes each and settles its
 * scale and orientation, and add_page writes the page and keeps it in `pages_`. finish comes last
 * and needs at least one page. read_pdf_or_image returns a PDF's bytes as they are and sends
 * images through build_pdf_from_image_file.
 */
#include "image_pages.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>

#include "base/app_error.h"
#include "base/file.h"
#include "base/images/photo_marks.h"
#include "base/numbers.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/pictures/new_picture.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::create {

namespace {

// 96 pixels make one inch, which is 72 points.
constexpr double points_per_pixel = 72.0 / 96.0;

// Lower case and without the dot, the form in which file_type returns them.
constexpr std::array image_file_types{"jpg", "jpeg", "png", "tif", "tiff", "bmp", "webp"};

// Files from the web or a scanner often lack the ending.
bool begins_as_pdf(const std::filesystem::path& path) {
    // The zeros stay when the file is shorter or cannot be opened, so the comparison then fails.
    char start[5]{};
    std::ifstream(path, std::ios::binary).read(start, sizeof start);
    return std::string_view(start, sizeof start) == "%PDF-";
}

// How the picture lies in the page's unit square, and the page's rotation, for each orientation.
struct Turn {
    const char* mirroring;
    int rotation;
};

Turn turn_of(int orientation) {
    // One entry for each EXIF orientation from 1 to 8, which is the range the argument must keep
    // to. The matrix maps x to 1 - x and so mirrors within the unit square; orientation 6, for
    // example, is not mirrored and is turned by 90 degrees.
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
    // At 204 dots by 98 lines to the inch, a pixel is about 2.08 times as high as it is wide.
    // Ratios beyond five either way, also from a zero, count as square.
    const double shape = resolution.x / resolution.y;
    return shape <= longest && shape >= 1 / longest ? shape : 1;
}

// Whether a scan or a fax of this size, in pixels, was a sheet as offices use them, upright or not.
bool is_sheet(double width, double height, const images::PhotoMarks::Resolution& resolution) {
    // 39 pixels to the centimetre are 99.06 to the inch, which a limit of 100 would refuse.
    constexpr double least = 99;  // a hundred to the inch, in whole pixels to the centimetre
    if (std::max(resolution.x, resolution.y) < least) return false;
    // Scanners and faxes reach over the edge.
    const auto is_about = [](double inches, double side) {
        return std::abs(inches - side) < 0.03 * side;
    };
    // Sorting the sides lets a sheet lying on its side match too. 2480 by 3508 pixels at 300 to
    // the inch are 8.27 by 11.69 inches, an A4 sheet.
    const auto [shorter, longer] = std::minmax({width / resolution.x, height / resolution.y});
    struct Sheet {
        double width, height;  // in inches
    };
    constexpr Sheet a3{11.69, 16.54}, a4{8.27, 11.69}, a5{5.83, 8.27};
    constexpr Sheet letter{8.5, 11}, legal{8.5, 14};
    return std::ranges::any_of(std::array{a3, a4, a5, letter, legal}, [&](const Sheet& sheet) {
        return is_about(shorter, sheet.width) && is_about(longer, sheet.height);
    });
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
    pages_.push_back(page);
}

void ImageDocument::add_file(ByteView file, PixelSize pixel_size) {
    for_each_picture(file, [&](ByteView picture) { add_picture(picture, pixel_size); });
}

void ImageDocument::add_picture(ByteView file, PixelSize pixel_size) {
    // Decoded in any case: a broken picture has to be found now, not by whoever reads the document.
    const Image image = decode_image(file);
    const images::PhotoMarks marks = images::read_photo_marks(file);
    Place place{image.width, image.height, points_per_pixel, points_per_pixel, marks.orientation};
    // A photo of 3000 by 2000 pixels at 300 to the inch is no sheet, so it gets 2250 by 1500
    // points, or 720 by 480 if the file's own scale is asked for.
    const bool is_to_scale =
        marks.resolution && (pixel_size == PixelSize::AsTheFileSays ||
                             is_sheet(image.width, image.height, *marks.resolution));
    if (is_to_scale) {
        place.horizontal = 72 / marks.resolution->x;
        place.vertical = 72 / marks.resolution->y;
    } else if (marks.resolution) {
        // Only the height is adjusted, so pixels that are not square keep their shape although the
        // stated size is not used.
        place.vertical *= pixel_shape(*marks.resolution);
    }
    add_page(pdfobj::new_picture_from_file(document_, file, image), place);
}

Bytes ImageDocument::finish() {
    if (pages_.empty()) throw AppError("Nothing to convert.");
    pdfobj::set_pages(document_, pages_);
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
    // The extension comes with its dot: ".JPG" becomes "jpg".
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
    const bool is_image = is_image_file_type(type);
    // The content is looked at only when the ending says nothing useful. A PDF without an ending
    // is accepted that way, but an image without one is refused.
    if (!is_image && type != "pdf" && !begins_as_pdf(path)) {
        throw AppError("Unsupported file type. Add a PDF or image.");
    }
    Bytes file = [&] {
        try {
            return read_file(path);
        } catch (const FileError& error) {
            throw AppError(std::string("Could not read file: ") + error.what());
        }
    }();
    return is_image ? build_pdf_from_image_file(file) : file;
}

}  // namespace orvan::create
