#include "annotation_texts.h"

#include <limits>

#include "base/packed_values.h"
#include "pdf/object_edit.h"
#include "pdf/text/packed_layout.h"

namespace orvan::redact {

namespace {

constexpr const char* reading_failure = "Could not inspect page text.";

// Far above those of a page's own texts, and apart for each annotation.
constexpr std::uint64_t ids_for_each = std::uint64_t{1} << 40;

struct PackedText {
    std::uint64_t page = 0;
    Bytes drawn;  // a layout
    std::string told;
    std::optional<NormRect> whole;
};

// In a copy of the process.
std::vector<PackedText> read_texts(pdf::EngineDocument& document, std::optional<std::size_t> page) {
    const std::size_t end = page ? *page + 1 : std::numeric_limits<std::size_t>::max();
    std::vector<PackedText> texts;
    for (pdf::AnnotationText& text :
         pdf::read_annotation_texts(pdf::read_objects(document, reading_failure), page.value_or(0),
                                    end, pdf::CharBoxes::Room))
        texts.push_back(
            {text.page, pdf::pack_layout(text.drawn), std::move(text.told), text.whole});
    return texts;
}

}  // namespace

std::vector<AnnotationText> read_annotation_texts(pdf::Engine& engine,
                                                  const std::string& document_id,
                                                  std::optional<std::size_t> page) {
    std::vector<AnnotationText> texts;
    for (const PackedText& packed : engine.request_apart(
             pdf::RequestKind::ReadDocument, document_id, reading_failure, read_texts, page)) {
        AnnotationText text{packed.page, pdf::unpack_layout(packed.drawn), packed.whole};
        if (!packed.told.empty()) {
            pdf::TextBlock told;
            told.id = ids_for_each - 1;
            told.runs.emplace_back().text = packed.told;
            text.text.insert(text.text.begin(), std::move(told));
        }
        for (pdf::TextBlock& block : text.text)
            block.id += ids_for_each * (texts.size() + 1);
        texts.push_back(std::move(text));
    }
    return texts;
}

}  // namespace orvan::redact
