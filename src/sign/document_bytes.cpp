#include "document_bytes.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/uuid.h"
#include "morvel/changes/field_value.h"
#include "morvel/changes/revisions.h"
#include "morvel/core/errors.h"
#include "pdf/handlers/opening.h"
#include "pdf/handlers/saving.h"
#include "pdf/handlers/signed_look.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/plain_pages.h"
#include "pdfobj/structure/shown_annotations.h"
#include "pdfobj/structure/shown_layers.h"
#include "pdfobj/structure/widgets.h"
#include "signable.h"

namespace orvan::sign {

namespace {

// So that others can sign it, too, without any doubt about what the first one has signed.
bool has_sound_table(const SharedBytes& file) {
    try {
        return !pdfobj::Document::open(file).has_lost_table() && !morvel::has_trap(file);
    } catch (const std::runtime_error&) {  // of either library
        return false;
    }
}

// Apart from the open document, in which the window may have drawn fields.
struct LoadedFile {
    LoadedFile(pdf::Engine& opener, const SharedBytes& file) : engine(opener) {
        pdf::engine_load_document(engine, id, pdf::shown_file(engine, file, {}, file->size()).bytes,
                                  {});
    }
    ~LoadedFile() { engine.close_document(id); }

    pdf::Engine& engine;
    std::string id = random_uuid();
};

// Whether other viewers, which draw values anew where the form asks for it, show them as the window
// does. The next signature takes that out where all have looks: then these count for everybody, but
// what the others saw so far must not change by it.
bool looks_alike_to_all(const pdfobj::Document& document) {
    if (!pdfobj::lets_viewers_draw(document)) return true;
    const bool has_all_looks = morvel::has_all_looks(document);
    return std::ranges::all_of(
        pdfobj::collect_widgets(document), [&](const pdfobj::FieldWidget& field) {
            return has_all_looks ? !morvel::says_other_than_its_value(field.widget)
                                 : morvel::shows_its_value(field.widget);
        });
}

// Readers differ in what they make of odd, damaged and ambiguous files. They show layers that
// leave it to them, each in their own way, and some things stand on the screen or on paper alone.
// What is signed says plainly what the person sees in the open document, which was saved as
// `saved`. Null when the window would show something else in it. What others have signed cannot be
// written anew: that has to be plain as it is.
SharedBytes written_as_shown(pdf::Engine& engine, const std::string& document_id,
                             const SharedBytes& saved, const SharedBytes& file, bool is_signed) {
    bool is_damaged = false, is_ambiguous = false, has_new_pages = false;
    Bytes plain;
    engine.work_apart(
        {.failure = "This document takes too much time or memory to be signed.",
         .size = file->size()},
        [&] {
            const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
            is_damaged = document.has_lost_table();
            is_ambiguous = !pdfobj::has_plain_page_tree(document) || !looks_alike_to_all(document);
            bool is_odd = pdfobj::settle_drawings(document) | pdfobj::settle_comments(document);
            has_new_pages = pdfobj::settle_pages(document);
            is_odd |= pdfobj::settle_layers(document);
            has_new_pages |= is_odd;
            is_ambiguous |= is_odd || pdfobj::hides_fields(document);
            const bool has_new_notes = !is_signed && pdfobj::settle_annotations(document);
            if (has_new_pages || has_new_notes) plain = pdfobj::write_document(document);
        },
        is_damaged, is_ambiguous, has_new_pages, plain);
    if (is_signed && is_damaged) {
        throw AppError(
            "This file is damaged, and mending it would break the signatures in it. Ask for "
            "another copy of it, and sign that one.");
    }
    constexpr std::string_view lost_name = "/QPDFFake";  // for one that cannot be written
    if ((is_signed && is_ambiguous) || as_text(plain).find(lost_name) != std::string_view::npos)
        return nullptr;
    const SharedBytes result = plain.empty() ? file : share(std::move(plain));
    const bool may_differ = has_new_pages || file != saved;
    if (is_signed) {
        const bool is_same =
            !may_differ || pdf::shows_same_pages(engine, LoadedFile(engine, file).id, result);
        return is_same ? file : nullptr;
    }
    return !may_differ || pdf::shows_same_pages(engine, document_id, result) ? result : nullptr;
}

}  // namespace

SharedBytes document_to_sign(pdf::Engine& engine, const std::string& document_id) {
    const SharedBytes file = pdf::engine_save_document(engine, document_id);
    require_unprotected(file);
    const bool is_signed = engine.request(pdf::RequestKind::ReadDocument, document_id,
                                          [](pdf::EngineDocument& document) {
                                              if (document.page_sizes().empty())
                                                  throw AppError("The PDF has no pages.");
                                              return document.has_signatures();
                                          });
    const auto as_shown = [&](const SharedBytes& written) {
        return written_as_shown(engine, document_id, file, written, is_signed);
    };
    SharedBytes plain = is_signed || has_sound_table(file) ? as_shown(file) : nullptr;
    if (!plain && !is_signed) {
        plain = as_shown(engine.request(
            pdf::RequestKind::ReadDocument, document_id, [](pdf::EngineDocument& open) {
                return open.written_by_pdfium("Could not save the document.");
            }));
    }
    if (!plain) throw shown_otherwise();
    return plain;
}

}  // namespace orvan::sign
