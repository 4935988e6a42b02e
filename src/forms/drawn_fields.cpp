#include "drawn_fields.h"

#include "appearance.h"
#include "form_edit.h"
#include "pdf/object_edit.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"

namespace orvan::forms {

namespace {

constexpr const char* drawing_failure = "Could not draw the form's fields.";

void draw_opened(pdf::EngineDocument& document) {
    const pdfobj::Document before = pdf::read_objects(document, drawing_failure);
    const bool states_parents = pdfobj::states_parents(before);
    if (!states_parents) pdfobj::state_parents(before);
    std::vector<pdfobj::ObjectId> stale;
    for (const QPDFObjectHandle& widget : stale_widgets(before))
        stale.push_back(pdfobj::id_of(widget));
    if (stale.empty() && !lets_viewers_draw(before)) return document.leave_unchanged();
    pdf::amend_objects(document, drawing_failure, [&](const pdfobj::Document& objects) {
        if (!states_parents) pdfobj::state_parents(objects);
        std::vector<QPDFObjectHandle> widgets;
        for (const pdfobj::ObjectId& id : stale)
            widgets.push_back(objects.object(id));
        AppearanceWriter(objects).draw(widgets);
        pdfobj::form_of(objects).removeKey("/NeedAppearances");
    });
}

}  // namespace

bool draw_fields(const pdfobj::Document& document) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary()) return false;
    pdfobj::state_parents(document);
    const std::vector<QPDFObjectHandle> stale = stale_widgets(document);
    if (stale.empty() && !lets_viewers_draw(document)) return false;
    AppearanceWriter(document).draw(stale);
    form.removeKey("/NeedAppearances");
    return true;
}

SharedBytes with_drawn_fields(const SharedBytes& file) {
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        return draw_fields(document) ? share(pdfobj::write_document(document)) : file;
    } catch (const pdfobj::PdfError&) {
        return file;  // whoever takes its pages tells what is wrong with it
    }
}

void draw_opened_fields(pdf::Engine& engine, const std::string& document_id) {
    constexpr int no_form = 0;
    const bool is_to_be_drawn = engine.request(
        pdf::RequestKind::ReadDocument, document_id, [](pdf::EngineDocument& document) {
            return !document.has_signatures() && !is_full_xfa(document) &&
                   pdf::FPDF_GetFormType(document.pdfium().get()) != no_form;
        });
    if (!is_to_be_drawn) return;
    try {
        engine.change_soon(pdf::RequestKind::DrawFields, document_id, draw_opened);
        engine.request(pdf::RequestKind::ReadDocument, document_id,
                       [](pdf::EngineDocument& document) { document.count_as_opened(); });
    } catch (const AppError&) {
        // A form that is too broken for it can be read all the same, as its file shows it.
    }
}

}  // namespace orvan::forms
