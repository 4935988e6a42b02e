#include "document_bytes.h"

#include "forms/drawn_fields.h"
#include "morvel/changes/revisions.h"
#include "morvel/core/errors.h"
#include "pdf/handlers/saving.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/incremental_update.h"
#include "pdfobj/structure/shown_annotations.h"
#include "pdfobj/structure/shown_layers.h"
#include "signable.h"

namespace orvan::sign {

namespace {

// So that others can sign it, too, without any doubt about what the first one has signed.
bool has_sound_table(const SharedBytes& file) {
    try {
        pdfobj::require_sound_table(file);
        return !morvel::has_trap(file);
    } catch (const pdfobj::PdfError&) {
        return false;
    } catch (const morvel::CoreError&) {
        return false;
    }
}

// Readers draw fields without a look, and show layers that leave it to them, each in their own way,
// and some things stand on the screen or on paper alone. What is signed is what the person sees.
SharedBytes as_it_looks(const SharedBytes& file) {
    const SharedBytes drawn = forms::with_drawn_fields(file);
    const auto document = pdfobj::Document::open(drawn);
    const bool has_new_layers = pdfobj::settle_layers(document);
    const bool is_changed = pdfobj::settle_annotations(document) || has_new_layers;
    return is_changed ? share(pdfobj::write_document(document)) : drawn;
}

}  // namespace

SharedBytes document_to_sign(pdf::Engine& engine, const std::string& document_id) {
    const SharedBytes file = pdf::engine_save_document(engine, document_id);
    require_unprotected(file);
    const bool is_signed =
        engine.request(pdf::RequestKind::ReadDocument, document_id,
                       [](pdf::EngineDocument& document) { return document.has_signatures(); });
    if (is_signed) return file;
    if (has_sound_table(file)) return as_it_looks(file);
    // Readers repair a damaged file each in their own way, too.
    return as_it_looks(engine.request(
        pdf::RequestKind::ReadDocument, document_id, [](pdf::EngineDocument& document) {
            return document.written_by_pdfium("Could not save the document.");
        }));
}

}  // namespace orvan::sign
