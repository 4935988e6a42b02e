#pragma once

#include <filesystem>
#include <vector>

namespace orvan::create {

// Each answers the temporary file of a new document. Throw AppError.
std::filesystem::path create_blank_pdf(float width, float height);  // in points
std::filesystem::path create_pdf_from_image(const std::filesystem::path& image);
// The files of scanned pages, which stay.
std::filesystem::path create_pdf_from_scan(const std::vector<std::filesystem::path>& pages);

}  // namespace orvan::create
