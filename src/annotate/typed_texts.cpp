#include "typed_texts.h"

#include "drawings.h"
#include "pdf/text/annotation_texts.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::annotate {

namespace {

// Apart from those of the document's own annotations.
constexpr std::uint64_t typed_ids = std::uint64_t{1} << 51;

// Empty pages as large as those that were typed on, and nothing else of the document.
std::vector<pdf::PageTextLayout> read_on_blank_pages(
    const std::map<std::size_t, pdf::PageSize>& sizes,
    const std::vector<AnnotationInput>& drawings) {
    const auto document = pdfobj::Document::create_empty();
    std::map<std::size_t, QPDFObjectHandle> pages;
    std::vector<QPDFObjectHandle> list;
    for (const auto& [index, size] : sizes) {
        QPDFObjectHandle page = QPDFObjectHandle::parse("<</Type/Page/Resources<<>>>>");
        page.replaceKey("/MediaBox", pdfobj::rect_array_object({0, 0, size.width, size.height}));
        list.push_back(pages[index] = document.qpdf().makeIndirectObject(page));
    }
    pdfobj::set_pages(document, list);
    for (const AnnotationInput& drawing : drawings)
        add_drawing(document, pages.at(drawing.page), drawing);
    std::vector<std::vector<pdf::AnnotationText>> texts(list.size());
    for (pdf::AnnotationText& text :
         pdf::read_annotation_texts(document, 0, list.size(), pdf::CharBoxes::Ink))
        texts[text.page].push_back(std::move(text));
    std::vector<pdf::PageTextLayout> layouts;
    for (std::vector<pdf::AnnotationText>& page : texts)
        layouts.push_back(pdf::with_annotation_texts({}, std::move(page)));
    return layouts;
}

}  // namespace

std::map<std::size_t, pdf::PageTextLayout> read_typed_texts(
    pdf::Engine& engine, const std::string& document_id,
    const std::vector<AnnotationInput>& drawings) {
    std::vector<AnnotationInput> typed;
    std::map<std::size_t, pdf::PageSize> sizes;
    engine.request(pdf::RequestKind::ReadDocument, document_id, [&](pdf::EngineDocument& document) {
        for (const AnnotationInput& drawing : drawings) {
            const auto size = document.pdfium().page_size(drawing.page);
            if (drawing.kind != "text" || !size) continue;
            sizes.emplace(drawing.page, *size);
            typed.push_back(drawing);
        }
    });
    std::map<std::size_t, pdf::PageTextLayout> texts;
    if (typed.empty()) return texts;
    std::vector<pdf::PageTextLayout> layouts;
    engine.work_apart(
        {.failure = "Could not inspect page text.", .page_count = sizes.size()},
        [&] { layouts = read_on_blank_pages(sizes, typed); }, layouts);
    auto layout = layouts.begin();
    for (const auto& [index, size] : sizes) {
        texts[index] = std::move(*layout++);
        for (pdf::TextBlock& block : texts[index])
            block.id += typed_ids;
    }
    return texts;
}

}  // namespace orvan::annotate
