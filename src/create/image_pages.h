#pragma once

#include <filesystem>
#include <span>

#include "base/image.h"

namespace orvan::create {

// A new document with one page for each image, which fills it at 96 pixels to the inch. Throws
// AppError.
Bytes build_pdf_from_images(std::span<const Image> images);

// The same for one image file. A JPEG is stored as it is: nothing is lost, and it stays small.
Bytes build_pdf_from_image_file(ByteView file);

// "pdf", "png" ...: what stands after the name's last dot, in lower case.
std::string file_type(const std::filesystem::path& path);
bool is_image_file_type(const std::string& type);

// The bytes of a PDF file, or of one made of an image file; the name's ending tells which. Throws
// AppError.
Bytes read_pdf_or_image(const std::filesystem::path& path);

}  // namespace orvan::create
