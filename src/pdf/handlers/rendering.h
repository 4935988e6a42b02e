#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/image.h"
#include "pdf/engine.h"

namespace orvan::pdf {

// For who draws pages in a copy of the process: large pictures are a good reason to take more
// memory than pages usually need.
void allow_drawing_memory(FPDF_PAGE page, double drawn_pixels);

// In pixels per point. Whatever else is asked for is drawn at the nearest of them.
constexpr float smallest_scale = 0.1F, largest_scale = 8, largest_scale_of_part = 32;

// In pixels of the whole page's picture, from its top left corner.
struct PixelArea {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;
};

// One page as the viewer shows it, on white, with annotations and form fields; or only a part of
// it, for sheets whose whole picture would be too large. What lies beyond the page's right or lower
// edge is white. Engine thread only. Throws AppError.
PngCanvas render_page(PdfiumDocument& document, std::size_t index, float scale,
                      const std::optional<PixelArea>& part = std::nullopt);

Bytes render_page_png(Engine& engine, const std::string& document_id, std::size_t index,
                      float scale, const std::optional<PixelArea>& part = std::nullopt);

enum class ExportFormat { Png, Jpeg, Tiff };

struct ImageExport {
    std::vector<std::uint16_t> pages;
    ExportFormat format = ExportFormat::Png;
    float dpi = 72;
    std::string folder;
    std::string base_name;
    bool by_page = false;  // each picture has the number of its page
};

// Writes each page into a file of its own, numbered by its place in the list unless it is to have
// the page's own number, and answers their paths. Files that were written before a failure stay.
std::vector<std::string> export_pages_to_image(Engine& engine, const std::string& document_id,
                                               const ImageExport& request);

}  // namespace orvan::pdf
