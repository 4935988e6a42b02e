/*
 * Reads the texts of annotations apart from this process and gives their blocks ids of their own.
 * read_texts() reads one page or all of them there; read_annotation_texts() then puts what is told
 * before what is drawn.
 */
#include "annotation_texts.h"

#include <limits>

#include "pdf/object_edit.h"

namespace orvan::redact {

namespace {

constexpr const char* reading_failure = "Could not inspect page text.";

// Far above those of a page's own texts, and apart for each annotation.
constexpr std::uint64_t ids_for_each = std::uint64_t{1} << 40;

// In a copy of the process.
std::vector<pdf::AnnotationText> read_texts(pdf::EngineDocument& document,
                                            std::optional<std::size_t> page) {
    // One past the last page wanted: page 4 gives 4 to 5, no page gives 0 to the largest number.
    const std::size_t end = page ? *page + 1 : std::numeric_limits<std::size_t>::max();
    return pdf::read_annotation_texts(pdf::read_objects(document, reading_failure),
                                      page.value_or(0), end, pdf::CharBoxes::Room);
}

}  // namespace

std::vector<AnnotationText> read_annotation_texts(pdf::Engine& engine,
                                                  const std::string& document_id,
                                                  std::optional<std::size_t> page) {
    std::vector<AnnotationText> texts;
    for (pdf::AnnotationText& shown : engine.request_apart(
             pdf::RequestKind::ReadDocument, document_id, reading_failure, read_texts, page)) {
        AnnotationText text{shown.page, std::move(shown.drawn), shown.whole};
        if (!shown.told.empty()) {
            pdf::TextBlock told;
            // The last id of a span, so the first annotation's told block ends up as 2^41 - 1.
            told.id = ids_for_each - 1;
            told.runs.emplace_back().text = shown.told;
            text.text.insert(text.text.begin(), std::move(told));
        }
        // Counts the annotations stored so far, so this must come before push_back(): the first is
        // shifted by 2^40, the second by 2^41.
        for (pdf::TextBlock& block : text.text)
            block.id += ids_for_each * (texts.size() + 1);
        texts.push_back(std::move(text));
    }
    return texts;
}

}  // namespace orvan::redact
