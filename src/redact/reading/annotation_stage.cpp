/*
 * Turns what annotations draw into pages of their own, so that it can be read as page content is.
 * drawings_of_annotations() goes through the pages in order and has stage_of() build one page for
 * each annotation with a shown appearance. load_stages() then makes these the only pages of that
 * same document, writes it and loads the bytes into PDFium.
 */
#include "annotation_stage.h"

#include <algorithm>
#include <array>

#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::redact {

bool is_mere_drawing(QPDFObjectHandle annotation) {
    static constexpr std::array kinds{"/FreeText", "/Stamp", "/Watermark"};
    QPDFObjectHandle kind = pdfobj::entry_of(annotation, "/Subtype");
    return kind.isName() && std::ranges::find(kinds, kind.getName()) != kinds.end() &&
           pdfobj::shown_appearance(annotation).has_value();
}

QPDFObjectHandle stage_of(const pdfobj::Document& document, QPDFObjectHandle page,
                          const pdfobj::ShownAppearance& shown) {
    QPDFObjectHandle stage = QPDFObjectHandle::parse("<</Type/Page/Resources<</XObject<<>>>>>>");
    QPDFObjectHandle box = pdfobj::rect_array_object(pdfobj::visible_box(page));
    // Both are the visible box of the annotation's page, so places read on the stage are places on
    // that page.
    for (const char* key : {"/MediaBox", "/CropBox"})
        stage.replaceKey(key, box);
    stage.replaceKey("/Rotate", QPDFObjectHandle::newInteger(pdfobj::quarter_turns(page) * 90));
    // The content stream below draws the form by this name, so the two must agree.
    stage.getKey("/Resources").getKey("/XObject").replaceKey("/Shown", shown.form);
    stage.replaceKey("/Contents",
                     pdfobj::new_stream(document, as_bytes(pdfobj::drawing_of(shown, "/Shown"))));
    return document.qpdf().makeIndirectObject(stage);
}

pdf::PdfiumDocument load_stages(const pdfobj::Document& document,
                                const std::vector<QPDFObjectHandle>& stages) {
    // Outlines, form fields and the like could still lead to the old pages, which would then be
    // written along.
    QPDFObjectHandle catalog = document.catalog();
    for (const std::string& key : catalog.getKeys())
        if (key != "/Type" && key != "/Pages") catalog.removeKey(key);
    pdfobj::set_pages(document, stages);
    return pdf::PdfiumDocument::load(share(pdfobj::write_document(document)));
}

std::optional<pdf::PdfiumDocument> drawings_of_annotations(const pdfobj::Document& document) {
    std::vector<QPDFObjectHandle> stages;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        pdfobj::make_objects_of_annotations(document, page);
        for (pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page)) {
            if (!annotation.object.isDictionary()) continue;
            // A page with three drawn annotations gives three stages, so a stage's number isn't
            // that of its page.
            if (const auto shown = pdfobj::shown_appearance(annotation.object))
                stages.push_back(stage_of(document, page, *shown));
        }
    }
    // Leaves a document whose annotations draw nothing with its pages and catalog.
    if (stages.empty()) return std::nullopt;
    return load_stages(document, stages);
}

}  // namespace orvan::redact
