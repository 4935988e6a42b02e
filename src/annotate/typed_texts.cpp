/*
 * Finds the layout of typed texts by adding them to the pages as annotations and reading these
 * back. read_typed_texts sends the drawings to read_drawn through request_apart, groups the texts
 * that come back by page and builds one layout for each page that has some.
 */
#include "typed_texts.h"

#include <algorithm>

#include "drawings.h"
#include "pdf/object_edit.h"
#include "pdf/text/annotation_texts.h"
#include "pdfobj/page_tree.h"

namespace orvan::annotate {

namespace {

constexpr const char* reading_failure = "Could not inspect page text.";

// Apart from those of the document's own annotations.
constexpr std::uint64_t typed_ids = std::uint64_t{1} << 51;

// In a copy of the process: the document has no other annotations there.
std::vector<pdf::AnnotationText> read_drawn(pdf::EngineDocument& document,
                                            std::vector<AnnotationInput> drawings) {
    const pdfobj::Document objects = pdf::read_objects(document, reading_failure);
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    for (QPDFObjectHandle page : pages)
        page.removeKey("/Annots");
    // A page number beyond the end is skipped, and the answer of add_drawing is not looked at: a
    // text that cannot be drawn is just missing from the result.
    for (const AnnotationInput& drawing : drawings)
        if (drawing.page < pages.size()) add_drawing(objects, pages[drawing.page], drawing);
    return pdf::read_annotation_texts(objects, 0, pages.size(), pdf::CharBoxes::Ink);
}

}  // namespace

std::map<std::size_t, pdf::PageTextLayout> read_typed_texts(pdf::Engine& engine,
                                                            const std::string& document_id,
                                                            std::vector<AnnotationInput> drawings) {
    std::erase_if(drawings, [](const AnnotationInput& drawing) { return drawing.kind != "text"; });
    std::map<std::size_t, pdf::PageTextLayout> texts;
    // Without typed texts the request is spared.
    if (drawings.empty()) return texts;
    std::map<std::size_t, std::vector<pdf::AnnotationText>> pages;
    for (pdf::AnnotationText& text : engine.request_apart(
             pdf::RequestKind::ReadDocument, document_id, reading_failure, read_drawn, drawings))
        pages[text.page].push_back(std::move(text));
    for (auto& [page, own] : pages) {
        texts[page] = pdf::with_annotation_texts({}, std::move(own));
        // Moves the ids into a range of their own: 3 becomes 2251799813685251.
        for (pdf::TextBlock& block : texts[page])
            block.id += typed_ids;
    }
    return texts;
}

}  // namespace orvan::annotate
