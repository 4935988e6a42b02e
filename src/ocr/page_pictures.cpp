/*
 * Draws pages for the recognition and sorts them by what they contain. Both public functions pass
 * their work on through read_pages_apart or request_apart, so find_kind and draw run on the
 * EngineDocument there and hand back plain data. For a drawing, a scale is chosen, the stamps are
 * switched off, and PDFium paints straight into the pixels of the image that is returned.
 * draw_page then checks the result on its own side before anybody uses it.
 */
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

double scale_for(const Size& page) {
    constexpr double resolution = 300;  // readers of scans are trained on it
    constexpr double most_pixels = 150'000'000;
    constexpr double longest_side = 32'767;  // Tesseract refuses more
    return std::min({resolution / 72, std::sqrt(most_pixels / (page.width * page.height)),
                     longest_side / std::max(page.width, page.height)});
}

// Their words are in the document already.
void hide_stamps(const pdf::Page& page) {
    // Switched off and not removed, so that the indices of the loop stay valid.
    for (int i = 0; i < pdf::FPDFPage_CountObjects(page.get()); ++i) {
        pdf::FPDF_PAGEOBJECT object = pdf::FPDFPage_GetObject(page.get(), i);
        if (pdf::is_stamp(object)) pdf::FPDFPageObj_SetIsActive(object, false);
    }
}

PagePicture draw(EngineDocument& document, std::size_t index, bool in_colour) {
    const pdf::Page page = document.pdfium().load_page(index);
    if (!page) throw AppError("That page does not exist.");
    PagePicture picture{
        .page = {pdf::FPDF_GetPageWidthF(page.get()), pdf::FPDF_GetPageHeightF(page.get())},
        .quarter_turns = pdf::FPDFPage_GetRotation(page.get())};
    hide_stamps(page);
    const double scale = scale_for(picture.page);
    // Put this way round so that NaN fails as well.
    if (!(scale > 0)) throw AppError(drawing_failure);
    const auto pixels = [&](double length) {
        return static_cast<std::uint32_t>(std::max(1L, std::lround(length * scale)));
    };
    Image& image = picture.image;
    image = {pixels(picture.page.width), pixels(picture.page.height), in_colour ? 3U : 1U, {}};
    pdf::allow_drawing_memory(page.get(), static_cast<double>(image.width) * image.height);
    const std::size_t stride = image.view().stride;
    // White to begin with, as PDFium paints only what the page contains.
    image.pixels.resize(stride * image.height, 255);
    const auto width = static_cast<int>(image.width), height = static_cast<int>(image.height);
    // Works on the memory of image.pixels, which must not be resized while this bitmap exists.
    const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(
        width, height, in_colour ? pdf::FPDFBitmap_BGR : pdf::FPDFBitmap_Gray, image.pixels.data(),
        static_cast<int>(stride)));
    if (!bitmap) throw AppError(drawing_failure);
    // Without FPDF_ANNOT PDFium leaves annotations out. The reversed byte order turns BGR into
    // RGB.
    pdf::FPDF_RenderPageBitmap(bitmap.get(), page.get(), 0, 0, width, height, 0,
                               in_colour ? pdf::FPDF_REVERSE_BYTE_ORDER : 0);
    return picture;
}

PageKind find_kind(EngineDocument& document, std::size_t index) {
    const pdf::Page page = document.pdfium().load_page(index);
    if (!page) throw AppError(no_such_page);
    // The flag for stamps is cleared before the page is classified, and counts as has_annotations
    // instead.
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
    PagePicture drawn = engine.request_apart(RequestKind::ReadDocument, document_id,
                                             drawing_failure, draw, std::size_t{page}, in_colour);
    // An evil file may have taken the copy over that drew it.
    const Image& image = drawn.image;
    // Dividing the size cannot overflow as a product could, and the conditions before it keep both
    // divisors from being zero.
    const bool is_whole = image.width > 0 && image.height > 0 &&
                          image.channels == (in_colour ? 3U : 1U) && drawn.page.width > 0 &&
                          drawn.page.height > 0 &&
                          image.pixels.size() / image.channels / image.width == image.height;
    if (!is_whole) throw AppError(drawing_failure);
    return drawn;
}

}  // namespace orvan::ocr
