#include "drawn_fields.h"

#include "appearance.h"
#include "drawn_values.h"
#include "form_edit.h"
#include "pdf/object_edit.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"

namespace orvan::forms {

namespace {

constexpr const char* drawing_failure = "Could not draw the form's fields.";

void draw_opened(pdf::EngineDocument& document) {
    pdfobj::Document before = pdf::read_objects(document, drawing_failure, true);
    const bool states_parents = pdfobj::states_parents(before);
    if (!states_parents) {
        before = pdf::read_objects(document, drawing_failure);
        pdfobj::state_parents(before);
    }
    std::vector<pdfobj::ObjectId> stale;
    for (const QPDFObjectHandle& widget : stale_widgets(before))
        stale.push_back(pdfobj::id_of(widget));
    if (stale.empty() && !lets_viewers_draw(before)) {
        pdf::note_redaction_marks(document, before);
        return document.leave_unchanged();
    }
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

SharedBytes with_drawn_fields(const SharedBytes& file) {
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
        if (!form.isDictionary()) return file;
        pdfobj::state_parents(document);
        const std::vector<QPDFObjectHandle> stale = stale_widgets(document);
        if (stale.empty() && !lets_viewers_draw(document)) return file;
        AppearanceWriter(document).draw(stale);
        form.removeKey("/NeedAppearances");
        return share(pdfobj::write_document(document));
    } catch (const pdfobj::PdfError&) {
        return file;  // whoever takes its pages tells what is wrong with it
    }
}

void draw_opened_fields(pdf::Engine& engine, const std::string& document_id) {
    constexpr int no_form = 0;
    bool is_damaged = false;  // then its file is no copy of it, however it is drawn
    const bool is_to_be_drawn = engine.request(
        pdf::RequestKind::ReadDocument, document_id, [&](pdf::EngineDocument& document) {
            is_damaged = document.is_file_stale();
            return !is_full_xfa(document) &&
                   pdf::FPDF_GetFormType(document.pdfium().get()) != no_form;
        });
    if (!is_to_be_drawn) return;
    try {
        engine.change_soon(pdf::RequestKind::DrawFields, document_id, draw_opened);
        engine.request(pdf::RequestKind::ReadDocument, document_id,
                       [&](pdf::EngineDocument& document) {
                           if (is_damaged) return document.set_written(document.version());
                           document.count_as_opened();
                       });
    } catch (const AppError&) {
        // A form that is too broken for it can be read all the same, as its file shows it.
    }
}

}  // namespace orvan::forms
