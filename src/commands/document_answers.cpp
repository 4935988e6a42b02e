/*
 * Writes the JSON objects that describe an opened document and its pages, and puts the losses of a
 * damaged or signed file into words. The page sizes are written by the same function in both
 * objects, so they look alike everywhere.
 */
#include "document_answers.h"

#include <array>

#include "base/path_text.h"

namespace orvan::commands {

void write_opened_document(JsonWriter& json, const OpenedDocument& document) {
    json.object({{"id", document.id},
                 {"path", text_of_path(document.path)},
                 {"pageCount", document.page_sizes.size()},
                 {"pageSizes", document.page_sizes, write_page_size},
                 {"title", document.title},
                 {"author", document.author},
                 {"encrypted", document.encrypted},
                 // Nobody looks for signatures before somebody asks for them.
                 {"signatureCount", 0},
                 {"signatureInspectionComplete", false},
                 {"signatures", std::vector<int>()}});
}

void write_document_meta(JsonWriter& json, const std::vector<pdf::PageSize>& pages) {
    json.object({{"pageSizes", pages, write_page_size}});
}

void write_page_size(JsonWriter& json, const pdf::PageSize& page) {
    json.object({{"width", page.width}, {"height", page.height}});
}

// With pages missing and signatures lost this gives "pages", then "signatures"; with no loss the
// list is empty.
std::vector<std::string_view> texts_of(const pdf::TakenLosses& losses) {
    std::vector<std::string_view> texts;
    if (const auto missing = text_of(losses.missing)) texts.push_back(*missing);
    if (losses.signatures) texts.emplace_back("signatures");
    return texts;
}

std::optional<std::string_view> text_of(pdf::FileLoss loss) {
    // The value of the enumeration is the index, so the order here has to follow that of FileLoss.
    // Value 0 has no text; a value above 3 makes at() throw.
    constexpr std::array<std::optional<std::string_view>, 4> names{{{}, "end", "pages", "parts"}};
    return names.at(static_cast<std::size_t>(loss));
}

}  // namespace orvan::commands
