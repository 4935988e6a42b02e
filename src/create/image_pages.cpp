#include "image_pages.h"

#include <algorithm>
#include <array>

#include "base/app_error.h"
#include "base/file.h"
#include "base/images/jpeg.h"
#include "base/numbers.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/pictures/new_picture.h"
#include "pdfobj/stream_data.h"

namespace orvan::create {

namespace {

constexpr double points_per_pixel = 72.0 / 96.0;

constexpr std::array image_file_types{"jpg", "jpeg", "png", "tif", "tiff", "bmp", "webp"};

class ImageDocument {
  public:
    void add(const Image& image) {
        add_page(pdfobj::new_picture(document_, image), image.width, image.height);
    }

    void add_jpeg(ByteView file, const images::JpegHeader& header) {
        QPDFObjectHandle picture =
            QPDFObjectHandle::newStream(&document_.qpdf(), std::string(as_text(file)));
        pdfobj::describe_picture(picture, header.width, header.height, header.channels);
        picture.getDict().replaceKey("/Filter", QPDFObjectHandle::newName("/DCTDecode"));
        add_page(picture, header.width, header.height);
    }

    Bytes finish() {
        QPDFObjectHandle root = document_.catalog().getKey("/Pages");
        root.replaceKey("/Kids", QPDFObjectHandle::newArray(pages_));
        root.replaceKey("/Count",
                        QPDFObjectHandle::newInteger(static_cast<long long>(pages_.size())));
        return pdfobj::write_document(document_);
    }

  private:
    void add_page(QPDFObjectHandle picture, std::uint32_t width, std::uint32_t height) {
        const std::string shown_width = pdf_real(width * points_per_pixel);
        const std::string shown_height = pdf_real(height * points_per_pixel);
        const std::string content =
            "q " + shown_width + " 0 0 " + shown_height + " 0 0 cm /Im0 Do Q\n";
        QPDFObjectHandle page = document_.qpdf().makeIndirectObject(QPDFObjectHandle::parse(
            "<</Type/Page/MediaBox[0 0 " + shown_width + " " + shown_height + "]>>"));
        QPDFObjectHandle pictures = QPDFObjectHandle::newDictionary({{"/Im0", picture}});
        page.replaceKey("/Resources", QPDFObjectHandle::newDictionary({{"/XObject", pictures}}));
        page.replaceKey("/Contents", pdfobj::new_stream(document_, as_bytes(content)));
        page.replaceKey("/Parent", document_.catalog().getKey("/Pages"));
        pages_.push_back(page);
    }

    pdfobj::Document document_ = pdfobj::Document::create_empty();
    std::vector<QPDFObjectHandle> pages_;
};

}  // namespace

Bytes build_pdf_from_images(std::span<const Image> images) {
    if (images.empty()) throw AppError("Nothing to convert.");
    ImageDocument document;
    for (const Image& image : images)
        document.add(image);
    return document.finish();
}

Bytes build_pdf_from_image_file(ByteView file) {
    // Decoded in any case: a broken picture has to be found now, not by whoever reads the document.
    const Image image = [&] {
        try {
            return decode_image(file);
        } catch (const ImageError&) {
            throw AppError("Could not read this image.");
        }
    }();
    if (image_format(file) == ImageFormat::Jpeg) {
        const images::JpegHeader header = images::read_jpeg_header(file);
        if (header.channels != 4 && header.width == image.width) {
            ImageDocument document;
            document.add_jpeg(file, header);
            return document.finish();
        }
    }
    return build_pdf_from_images({&image, 1});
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
