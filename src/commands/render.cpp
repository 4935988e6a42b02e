/*
 * Reads the arguments of the commands that draw pages, export text or images and report page
 * places, and hands the work to the PDF and page code with the shared engine. The small readers at
 * the top turn JSON into an export format or a pixel area and throw on a format they do not know.
 * The results come back as an image, a list of paths, ready JSON text or null.
 */
#include "base/file.h"
#include "command.h"
#include "pages/page_places.h"
#include "pdf/handlers/rendering.h"
#include "pdf/handlers/text_export.h"

namespace orvan::commands {

namespace {

// The match is exact and in lower case: `jpg` gives Jpeg, while `JPG` and `jpeg` both end in the
// ValueError.
pdf::ExportFormat read_export_format(const nlohmann::json& value) {
    const std::string& name = read_text(value);
    if (name == "png") return pdf::ExportFormat::Png;
    if (name == "jpg") return pdf::ExportFormat::Jpeg;
    if (name == "tiff") return pdf::ExportFormat::Tiff;
    throw ValueError("unknown variant `" + name + "`, expected one of `png`, `jpg`, `tiff`");
}

// Braces are evaluated from left to right, so the sides are read in the order of the PixelArea
// members.
pdf::PixelArea read_pixel_area(const nlohmann::json& value) {
    const auto side = [&](const char* name) { return read_i32(required_member(value, name)); };
    return {side("left"), side("top"), side("width"), side("height")};
}

}  // namespace

Answer render_page(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t index = arguments.unsigned_number("index");
    const float scale = arguments.real("scale");
    const auto area = arguments.read_optional("area", read_pixel_area);
    return pdf::render_page_png(state.engine, document_id, index, scale, area);
}

// The whole text is made before write_file is called, so an export that throws leaves the file at
// that path as it was.
Answer export_document_text(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string path = arguments.path("outputPath");
    write_file(path, as_bytes(pdf::export_document_text(state.engine, document_id)));
    return null_answer();
}

Answer export_pages_to_image(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    pdf::ImageExport request;
    request.pages = arguments.page_indices("indices");
    request.format = arguments.read("format", read_export_format);
    request.dpi = arguments.real("dpi");
    request.folder = arguments.path("outputDir");
    request.base_name = arguments.path("baseName");
    request.by_page = arguments.read_optional("byPage", read_flag).value_or(false);
    return paths_answer(pdf::export_pages_to_image(state.engine, document_id, request));
}

// The text from pages::page_places is passed on as JSON and not written a second time.
Answer page_places(AppState& state, const Arguments& arguments) {
    return JsonText{pages::page_places(state.engine, arguments.text("documentId")), {}};
}

}  // namespace orvan::commands
