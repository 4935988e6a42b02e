#include "document_answers.h"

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
    json.key("signatureCount").value(document.signatures.size());
    json.key("signatureInspectionComplete").value(document.signature_inspection_complete);
    write_signature_summaries(json.key("signatures"), document.signatures);
    json.end_object();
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

}  // namespace orvan::commands
