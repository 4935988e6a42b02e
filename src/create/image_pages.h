#pragma once

#include <filesystem>

#include "base/image.h"
#include "pdfobj/document.h"

namespace orvan::create {

// What a pixel is on paper.
enum class PixelSize {
    OfAScreen,     // 96 to the inch; but what says that it is a sheet of paper becomes that sheet
    AsTheFileSays  // for scans; of a screen when it says nothing
};

// A new document out of pictures, each of which fills a page. Files are stored as they are where a
// PDF can hold them, else without loss, and a picture that was taken sideways stands upright.
class ImageDocument {
  public:
    // Throws ImageError for what is no picture or a broken one. A fax of several pages stays one.
    void add_file(ByteView file, PixelSize pixel_size = PixelSize::OfAScreen);

    Bytes finish();

  private:
    struct Place {
        std::uint32_t width = 0;  // in pixels
        std::uint32_t height = 0;
        double horizontal = 0;  // points to the pixel
        double vertical = 0;
        int orientation = 1;
    };
    void add_picture(ByteView file, PixelSize pixel_size);
    void add_page(QPDFObjectHandle picture, const Place& place);

    pdfobj::Document document_ = pdfobj::Document::create_empty();
    std::vector<QPDFObjectHandle> pages_;
};

// One file alone. Throws AppError.
Bytes build_pdf_from_image_file(ByteView file);

// "pdf", "png" ...: what stands after the name's last dot, in lower case.
std::string file_type(const std::filesystem::path& path);
bool is_image_file_type(const std::string& type);

// The bytes of a PDF file, or of one made of an image file. Images are known by the name's ending.
// Throws AppError.
Bytes read_pdf_or_image(const std::filesystem::path& path);

}  // namespace orvan::create
