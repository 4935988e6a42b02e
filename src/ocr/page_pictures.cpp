#include "page_pictures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pdf/handlers/rendering.h"
#include "pdf/pages_apart.h"

namespace orvan::ocr {

namespace {

using pdf::EngineDocument;
using pdf::RequestKind;

constexpr const char* no_such_page = "Page index out of range.";
constexpr const char* drawing_failure = "Failed to render this page.";

double scale_for(double width, double height) {
    constexpr double resolution = 300;  // readers of scans are trained on it
    constexpr double most_pixels = 150'000'000;
    constexpr double longest_side = 32'767;  // Tesseract refuses more
    return std::min({resolution / 72, std::sqrt(most_pixels / (width * height)),
                     longest_side / std::max(width, height)});
}

// Stands before the pixels.
struct PictureHead {
    float page_width = 0;
    float page_height = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t channels = 0;
    std::int32_t quarter_turns = 0;
};

// Their words are in the document already.
void hide_stamps(const pdf::Page& page) {
    for (int i = 0; i < pdf::FPDFPage_CountObjects(page.get()); ++i) {
        pdf::FPDF_PAGEOBJECT object = pdf::FPDFPage_GetObject(page.get(), i);
        if (pdf::is_stamp(object)) pdf::FPDFPageObj_SetIsActive(object, false);
    }
}

Bytes draw(EngineDocument& document, std::size_t index, bool in_colour) {
    const pdf::Page page = document.pdfium().load_page(index);
    if (!page) throw AppError("That page does not exist.");
    PictureHead head{.page_width = pdf::FPDF_GetPageWidthF(page.get()),
                     .page_height = pdf::FPDF_GetPageHeightF(page.get()),
                     .channels = in_colour ? 3U : 1U,
                     .quarter_turns = pdf::FPDFPage_GetRotation(page.get())};
    hide_stamps(page);
    const double scale = scale_for(head.page_width, head.page_height);
    if (!(scale > 0)) throw AppError(drawing_failure);
    head.width = static_cast<std::uint32_t>(std::max(1L, std::lround(head.page_width * scale)));
    head.height = static_cast<std::uint32_t>(std::max(1L, std::lround(head.page_height * scale)));
    pdf::allow_drawing_memory(page.get(), static_cast<double>(head.width) * head.height);

    const std::size_t stride = std::size_t{head.width} * head.channels;
    Bytes out(sizeof head + stride * head.height, 255);
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(&head);
    std::copy(bytes, bytes + sizeof head, out.begin());
    const auto width = static_cast<int>(head.width);
    const auto height = static_cast<int>(head.height);
    const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(
        width, height, in_colour ? pdf::FPDFBitmap_BGR : pdf::FPDFBitmap_Gray,
        out.data() + sizeof head, static_cast<int>(stride)));
    if (!bitmap) throw AppError(drawing_failure);
    pdf::FPDF_RenderPageBitmap(bitmap.get(), page.get(), 0, 0, width, height, 0,
                               in_colour ? pdf::FPDF_REVERSE_BYTE_ORDER : 0);
    return out;
}

PageKind find_kind(EngineDocument& document, std::size_t index) {
    const pdf::Page page = document.pdfium().load_page(index);
    if (!page) throw AppError(no_such_page);
    pdf::PageContentTally found = pdf::walk_page_objects(page);
    // A scan with a page number is still a scan.
    const bool has_stamps = std::exchange(found.has_stamped_text, false);
    return {pdf::classify_page_content(found), found.image_count == 1,
            pdf::FPDFPage_GetAnnotCount(page.get()) > 0 || has_stamps};
}

}  // namespace

std::vector<PageKind> find_page_kinds(pdf::Engine& engine, const std::string& document_id,
                                      const std::vector<std::uint16_t>& pages) {
    return pdf::read_pages_apart(
        engine, RequestKind::ReadDocument, document_id, "Could not read this page.",
        {pages.begin(), pages.end()},
        [](EngineDocument& document, std::size_t page) { return find_kind(document, page); });
}

PagePicture draw_page(pdf::Engine& engine, const std::string& document_id, std::uint16_t page,
                      bool in_colour) {
    Bytes drawn = engine.request_apart(
        RequestKind::ReadDocument, document_id, drawing_failure,
        [](EngineDocument& document, std::size_t index, bool colour) {
            return draw(document, index, colour);
        },
        std::size_t{page}, in_colour);
    PictureHead head;
    if (drawn.size() < sizeof head) throw AppError(drawing_failure);
    std::copy_n(drawn.begin(), sizeof head, reinterpret_cast<std::uint8_t*>(&head));
    drawn.erase(drawn.begin(), drawn.begin() + sizeof head);
    const bool is_whole = head.width > 0 && head.height > 0 &&
                          head.channels == (in_colour ? 3U : 1U) && head.page_width > 0 &&
                          drawn.size() / head.channels / head.width == head.height;
    if (!is_whole) throw AppError(drawing_failure);
    return {.image = {head.width, head.height, head.channels, std::move(drawn)},
            .page = {head.page_width, head.page_height},
            .scale = head.width / double{head.page_width},
            .rotation = (head.quarter_turns & 3) * 90};
}

}  // namespace orvan::ocr
