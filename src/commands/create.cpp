#include "create.h"

#include "create/clipboard_picture.h"
#include "create/new_documents.h"
#include "create/temp_files.h"

namespace orvan::commands {

namespace {

Answer path_answer(const std::filesystem::path& path) {
    JsonWriter json;
    json.value(text_of_path(path.string()));
    return json_answer(json);
}

}  // namespace

Answer create_blank_pdf(AppState&, const Arguments& arguments) {
    const float width = arguments.real("widthPts");
    const float height = arguments.real("heightPts");
    return path_answer(create::create_blank_pdf(width, height));
}

Answer create_pdf_from_image(AppState&, const Arguments& arguments) {
    return path_answer(create::create_pdf_from_image(arguments.path("path")));
}

Answer create_pdf_from_scan(AppState&, const Arguments& arguments) {
    const std::vector<std::string> paths = arguments.paths("paths");
    return path_answer(create::create_pdf_from_scan({paths.begin(), paths.end()}));
}

Answer clipboard_image_preview(AppState& state, const Arguments&) {
    JsonWriter json;
    json.value(create::clipboard_image_preview(state.platform.clipboard_picture()));
    return json_answer(json);
}

Answer clipboard_image_to_pdf(AppState& state, const Arguments&) {
    return path_answer(create::clipboard_image_to_pdf(state.platform.clipboard_picture()));
}

Answer discard_temp_pdf(AppState&, const Arguments& arguments) {
    create::discard_temp_pdf(arguments.path("path"));
    return null_answer();
}

}  // namespace orvan::commands
