#include "document_bytes.h"

#include "base/app_error.h"
#include "morvel/changes/revisions.h"
#include "morvel/core/errors.h"
#include "pdf/handlers/saving.h"
#include "pdf/handlers/signed_look.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/plain_pages.h"
#include "pdfobj/structure/shown_annotations.h"
#include "pdfobj/structure/shown_layers.h"
#include "signable.h"

namespace orvan::sign {

namespace {

// So that others can sign it, too, without any doubt about what the first one has signed.
bool has_sound_table(const SharedBytes& file) {
    try {
        return !pdfobj::Document::open(file).has_lost_table() && !morvel::has_trap(file);
    } catch (const pdfobj::PdfError&) {
        return false;
    } catch (const morvel::CoreError&) {
        return false;
    }
}

// The file itself when its pages leave no doubt; none where a name in it cannot be written.
std::optional<SharedBytes> with_plain_pages(pdf::Engine& engine, const SharedBytes& file) {
    Bytes settled;
    engine.work_apart(
        {.failure = "This document takes too much time or memory to be signed.",
         .size = file->size()},
        [&] {
            const auto pages = pdfobj::Document::open(file, {.leave_attachments_locked = true});
            if (pdfobj::settle_pages(pages)) settled = pdfobj::write_document(pages);
        },
        settled);
    constexpr std::string_view lost_name = "/QPDFFake";
    if (as_text(settled).find(lost_name) != std::string_view::npos) return std::nullopt;
    return settled.empty() ? file : share(std::move(settled));
}

// Readers differ in what they make of odd, damaged and ambiguous files. They show layers that
// leave it to them, each in their own way, and some things stand on the screen or on paper alone.
// What is signed says plainly what the person sees in the open document, which was saved as
// `saved`. None when the window would show something else in it.
std::optional<SharedBytes> written_as_shown(pdf::Engine& engine, const std::string& document_id,
                                            const SharedBytes& saved, const SharedBytes& file) {
    const auto plain = with_plain_pages(engine, file);
    if (!plain || (*plain != saved && !pdf::shows_same_pages(engine, document_id, *plain)))
        return std::nullopt;
    const auto document = pdfobj::Document::open(*plain, {.leave_attachments_locked = true});
    const bool has_new_layers = pdfobj::settle_layers(document);
    const bool has_new_notes = pdfobj::settle_annotations(document);
    const bool is_changed = has_new_layers || has_new_notes;
    return is_changed ? share(pdfobj::write_document(document)) : *plain;
}

// What others have signed cannot be written anew.
bool leaves_no_doubt(pdf::Engine& engine, const std::string& document_id, const SharedBytes& file) {
    const auto plain = with_plain_pages(engine, file);
    return plain &&
           pdfobj::has_plain_page_tree(
               pdfobj::Document::open(file, {.leave_attachments_locked = true})) &&
           (*plain == file || pdf::shows_same_pages(engine, document_id, *plain));
}

}  // namespace

SharedBytes document_to_sign(pdf::Engine& engine, const std::string& document_id) {
    const SharedBytes file = pdf::engine_save_document(engine, document_id);
    require_unprotected(file);
    const bool is_signed =
        engine.request(pdf::RequestKind::ReadDocument, document_id,
                       [](pdf::EngineDocument& document) { return document.has_signatures(); });
    if (is_signed) {
        if (pdfobj::Document::open(file).has_lost_table()) {
            throw AppError(
                "This file is damaged, and mending it would break the signatures in it. Ask for "
                "another copy of it, and sign that one.");
        }
        if (leaves_no_doubt(engine, document_id, file)) return file;
    } else {
        if (has_sound_table(file)) {
            if (const auto bytes = written_as_shown(engine, document_id, file, file)) return *bytes;
        }
        const SharedBytes repaired = engine.request(
            pdf::RequestKind::ReadDocument, document_id, [](pdf::EngineDocument& open) {
                return open.written_by_pdfium("Could not save the document.");
            });
        if (const auto bytes = written_as_shown(engine, document_id, file, repaired)) return *bytes;
    }
    throw AppError(
        "Other programs would show something else in this document than you see here. Print it "
        "into a new PDF, and sign that one.");
}

}  // namespace orvan::sign
