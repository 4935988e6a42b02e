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

bool is_settled(const pdfobj::Document& document) {
    return pdfobj::states_parents(document) && !lets_viewers_draw(document) &&
           stale_widgets(document).empty();
}

void settle(const pdfobj::Document& document) {
    pdfobj::state_parents(document);
    AppearanceWriter(document).draw(stale_widgets(document));
    pdfobj::form_of(document).removeKey("/NeedAppearances");
}

void draw_opened(pdf::EngineDocument& document) {
    const pdfobj::Document objects = pdf::read_objects(document, drawing_failure, true);
    if (!is_settled(objects)) {
        pdf::amend_objects(document, drawing_failure, settle);
        return;
    }
    pdf::note_redaction_marks(document, objects);
    document.leave_unchanged();
}

}  // namespace

SharedBytes with_drawn_fields(const SharedBytes& file) {
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        const bool has_form = document.catalog().getKey("/AcroForm").isDictionary();
        if (!has_form || is_settled(document)) return file;
        settle(document);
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
