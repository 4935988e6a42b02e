#include "document_answers.h"

#include <array>

#include "base/path_text.h"

namespace orvan::commands {

void write_opened_document(JsonWriter& json, const OpenedDocument& document) {
    json.begin_object();
    json.key("id").value(document.id);
    json.key("path").value(text_of_path(document.path));
    json.key("pageCount").value(document.page_sizes.size());
    write_page_sizes_field(json, document.page_sizes);
    json.key("title").value(document.title);
    json.key("author").value(document.author);
    json.key("encrypted").value(document.encrypted);
    // Nobody looks for signatures before somebody asks for them.
    json.key("signatureCount").value(0);
    json.key("signatureInspectionComplete").value(false);
    json.key("signatures").begin_array().end_array().end_object();
}

void write_document_meta(JsonWriter& json, const std::vector<pdf::PageSize>& pages) {
    json.begin_object();
    write_page_sizes_field(json, pages);
    json.end_object();
}

void write_page_sizes_field(JsonWriter& json, const std::vector<pdf::PageSize>& pages) {
    json.key("pageSizes").begin_array();
    for (const pdf::PageSize& page : pages) {
        json.begin_object();
        json.key("width").value(page.width);
        json.key("height").value(page.height);
        json.end_object();
    }
    json.end_array();
}

void write_losses_field(JsonWriter& json, const pdf::TakenLosses& losses) {
    json.key("losses").begin_array();
    if (const auto missing = text_of(losses.missing)) json.value(*missing);
    if (losses.signatures) json.value("signatures");
    json.end_array();
}

std::optional<std::string_view> text_of(pdf::FileLoss loss) {
    constexpr std::array<std::optional<std::string_view>, 4> names{{{}, "end", "pages", "parts"}};
    return names.at(static_cast<std::size_t>(loss));
}

}  // namespace orvan::commands
