/*
 * Puts drawings on the pages of an open document and makes new file contents of the result. An
 * Original is gathered from the engine first: the bytes to start from and what has to be kept
 * about them. add_to() then picks one of two ways: extend() appends an update behind signed bytes,
 * and rewrite() writes the whole document anew. The public functions differ in how they get the
 * Original and in where the result goes: to the caller, to a path, back into the engine or into
 * its table under another id.
 */
#include "annotated_copy.h"

#include "base/file.h"
#include "drawings.h"
#include "pdf/handlers/saving.h"
#include "pdf/object_edit.h"
#include "pdf/redaction_marks.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/incremental_update.h"
#include "pdfobj/page_tree.h"

namespace orvan::annotate {

namespace {

struct Original {
    // Null within plain_original() while the document still has to be saved.
    SharedBytes file;
    // As PDFium counts them, to check what QPDF reads against.
    std::size_t page_count = 0;
    // Chooses extend(). It is not set for a protected document, as extend() opens the bytes
    // without a password.
    bool is_signed = false;
    // Both the key for opening the file and what the copy is written with; null means neither is
    // needed.
    std::shared_ptr<const pdfobj::Protection> protection;
};

// `file` was just made of the document.
Original saved_original(pdf::Engine& engine, const std::string& document_id, SharedBytes file) {
    return engine.request(
        pdf::RequestKind::AddDrawings, document_id, [&](pdf::EngineDocument& document) {
            // Neither way serves both: rewriting would spoil the signatures, and extending works
            // without a password.
            if (document.has_signatures() && document.is_protected()) {
                throw AppError(AppError::SignedDocumentReadOnly);
            }
            return Original{std::move(file),
                            static_cast<std::size_t>(document.pdfium().page_count()),
                            document.has_signatures(), document.protection()};
        });
}

// In the clear: as the engine works on it, or as it is saved where the signatures are to stay good.
Original plain_original(pdf::Engine& engine, pdf::RequestKind kind, const std::string& document_id,
                        bool keeps_signatures) {
    auto original = engine.request(kind, document_id, [&](pdf::EngineDocument& document) {
        // Has to come first, as the signature check and the snapshot below take the document as
        // this leaves it.
        pdf::flush_redaction_marks(document);
        // A document that is signed and protected counts as unsigned here: it is rewritten from
        // the snapshot, in the clear.
        const bool is_signed =
            keeps_signatures && document.has_signatures() && !document.is_protected();
        return Original{is_signed ? nullptr : document.snapshot(),
                        static_cast<std::size_t>(document.pdfium().page_count()), is_signed,
                        nullptr};
    });
    // Saving takes the engine and not the document at hand, so it waits until the request above is
    // over.
    if (!original.file) original.file = pdf::engine_save_document(engine, document_id);
    return original;
}

// Drawings name their pages by index, so a reading that lost a page would put them on the wrong
// ones.
bool has_all_pages(const pdfobj::Document& document, const Original& original) {
    return pdfobj::read_pages(document).size() == original.page_count;
}

pdfobj::Document open_original(pdf::Engine& engine, const std::string& document_id,
                               const Original& original) {
    pdfobj::Document::Options options{.leave_attachments_locked = true};
    if (original.protection) options.password = original.protection->key();
    try {
        auto document = pdfobj::Document::open(original.file, options);
        // A wrong page count ends up in the same fallback as an error: if PDFium counts 12 pages
        // and QPDF finds 11, the objects are read through the engine instead.
        if (has_all_pages(document, original)) return document;
    } catch (const pdfobj::PdfError&) {
        // So damaged that only PDFium makes sense of it.
    }
    return engine.request(pdf::RequestKind::ReadDocument, document_id,
                          [](pdf::EngineDocument& document) {
                              return pdf::read_objects(document, "Could not save the document.");
                          });
}

// Fills `changed_pages` in page order with each page once, however many drawings it got. Drawings
// for pages 1, 0 and 1 give a count of 3 and two changed pages.
std::size_t add_drawings(const pdfobj::Document& document,
                         const std::vector<AnnotationInput>& drawings,
                         std::vector<QPDFObjectHandle>& changed_pages) {
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    std::vector<bool> has_drawings(pages.size());
    std::size_t count = 0;
    for (const AnnotationInput& drawing : drawings) {
        // Pages count from 0, so in a document of three pages a drawing for page 3 is left out.
        if (drawing.page >= pages.size()) continue;
        if (!add_drawing(document, pages[drawing.page], drawing)) continue;
        ++count;
        has_drawings[drawing.page] = true;
    }
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (has_drawings[i]) changed_pages.push_back(pages[i]);
    }
    return count;
}

// The signed bytes stay as they are, and the drawings follow them.
AnnotatedCopy extend(const Original& original, const std::vector<AnnotationInput>& drawings) {
    // The first opening just finds the highest number in use; the second is told it, as the border
    // between old objects and new ones.
    const std::uint32_t highest = pdfobj::Document::open(original.file).highest_number();
    const auto document = pdfobj::Document::open(original.file, {.highest_old_number = highest});
    // No fallback to PDFium's reading here: that would be a new file, without the signed bytes.
    if (!has_all_pages(document, original)) throw AppError(AppError::InvalidPdf);
    pdfobj::IncrementalUpdate update = pdfobj::new_incremental_update(document);
    std::vector<QPDFObjectHandle> changed_pages;
    const std::size_t count = add_drawings(document, drawings, changed_pages);
    // Nothing was drawn, so the very same bytes are returned, without an empty update behind them.
    if (count == 0) return {original.file, 0};
    // A changed page keeps its number, and in an incremental update the later object replaces the
    // earlier one.
    for (const QPDFObjectHandle& page : changed_pages)
        update.push_pending_object(pdfobj::id_of(page), pdfobj::from_qpdf(page));
    const std::size_t new_count = document.qpdf().getObjectCount();
    // Everything above the old border came with the drawings. With 40 as the highest old number
    // and a count of 43 now, objects 41, 42 and 43 are written.
    for (std::size_t number = highest + 1; number <= new_count; ++number) {
        const pdfobj::ObjectId id{static_cast<std::uint32_t>(number), 0};
        update.push_pending_object(id, pdfobj::from_qpdf(document.object(id)));
    }
    return {share(pdfobj::write_incremental_update(update)), count};
}

// Without protection the result is in the clear. The document is written even if nothing could be
// drawn.
AnnotatedCopy rewrite(const pdfobj::Document& document,
                      const std::vector<AnnotationInput>& drawings,
                      const pdfobj::Protection* protection) {
    std::vector<QPDFObjectHandle> changed_pages;
    const std::size_t count = add_drawings(document, drawings, changed_pages);
    return {share(pdfobj::write_document(document, {.protection = protection})), count};
}

// Callers see unreadable PDFs as an AppError; one thrown further down passes through unchanged.
AnnotatedCopy add_to(pdf::Engine& engine, const std::string& document_id, const Original& original,
                     const std::vector<AnnotationInput>& drawings) {
    try {
        if (original.is_signed) return extend(original, drawings);
        return rewrite(open_original(engine, document_id, original), drawings,
                       original.protection.get());
    } catch (const pdfobj::PdfError&) {
        throw AppError(AppError::InvalidPdf);
    }
}

// With its signatures good where nothing protects it.
SharedBytes annotated_contents(pdf::Engine& engine, const std::string& document_id,
                               const std::vector<AnnotationInput>& drawings) {
    const Original original =
        plain_original(engine, pdf::RequestKind::AddDrawings, document_id, true);
    return add_to(engine, document_id, original, drawings).file;
}

}  // namespace

// As no signatures are kept, add_to() always takes the way of rewrite() here.
SharedBytes printable_copy(pdf::Engine& engine, const std::string& document_id,
                           const std::vector<AnnotationInput>& drawings) {
    // Written anew: what was deleted is nobody's business.
    const Original original =
        plain_original(engine, pdf::RequestKind::ReadDocument, document_id, false);
    return add_to(engine, document_id, original, drawings).file;
}

// The file is written last, so a failure while drawing leaves the output path untouched.
AnnotatedCopy write_annotations_into_pdf(pdf::Engine& engine, const AnnotateRequest& request) {
    const std::string& id = request.document_id;
    const Original original = saved_original(engine, id, pdf::engine_save_document(engine, id));
    AnnotatedCopy copy = add_to(engine, id, original, request.annotations);
    try {
        write_file(request.output_path, *copy.file);
    } catch (const FileError& error) {
        throw AppError("Could not save the annotated PDF: " + std::string(error.what()));
    }
    return copy;
}

SharedBytes with_drawings(pdf::Engine& engine, const std::string& document_id, SharedBytes file,
                          const std::vector<AnnotationInput>& drawings) {
    return add_to(engine, document_id, saved_original(engine, document_id, std::move(file)),
                  drawings)
        .file;
}

std::vector<pdf::PageSize> lay_drawings_into(pdf::Engine& engine, const std::string& document_id,
                                             const std::vector<AnnotationInput>& drawings) {
    SharedBytes contents = annotated_contents(engine, document_id, drawings);
    return pdf::engine_restore_document(engine, document_id, std::move(contents));
}

void open_annotated_copy(pdf::Engine& engine, const std::string& document_id,
                         const std::vector<AnnotationInput>& drawings, const std::string& copy_id) {
    const SharedBytes contents = annotated_contents(engine, document_id, drawings);
    engine.request_table([&](pdf::DocumentTable& documents) {
        // Looked up only now, since the drawing above ran outside this request and the document
        // may have been closed meanwhile.
        const auto original = documents.find(document_id);
        if (original == documents.end()) throw AppError(AppError::DocumentNotFound);
        // Replaces a document that already stands under `copy_id`.
        documents.insert_or_assign(copy_id, original->second->with_contents(contents));
    });
}

}  // namespace orvan::annotate
