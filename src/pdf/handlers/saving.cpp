/*
 * Builds the bytes that a document is saved as, writes them to the disk, and gives out and takes
 * back snapshots. take_draft collects in one engine request all that the writing needs, and save
 * works from that Draft: it either adds the changes behind signed bytes or makes a whole file with
 * its protection or document info. The draft's version travels along to set_file and set_written,
 * so that the document can tell which of its states the bytes belong to. save_document_to reports
 * the file as written only after the disk has taken it.
 */
#include "saving.h"

#include "base/file.h"
#include "pdf/object_edit.h"
#include "pdf/pdfium_writer.h"
#include "pdf/redaction_marks.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/incremental_update.h"
#include "pdfobj/object_comparison.h"

namespace orvan::pdf {

namespace {

// What the engine thread hands out, so that the file's bytes can be made beside it.
struct Draft {
    SharedBytes file;     // as opened or last saved
    SharedBytes changed;  // the present state in the clear; null when `file` will do
    bool is_stale;
    // Read in the same request as the bytes, so the two belong together even if the document
    // changes while the file is being made.
    std::uint64_t version;
    PdfInfoUpdate pending_info;
    bool is_signed;
    // Refuses new document info in finished_file; `protection`, where there is one, is what the
    // new file is written with.
    bool is_protected;
    std::shared_ptr<const pdfobj::Protection> protection;
};

struct SavedFile {
    SharedBytes bytes;
    std::uint64_t version;
};

const char* const saving_failure = "Could not save the document.";

// Whether a file that nobody has changed stays as it is, to the last byte.
enum class Unchanged { AsItIs, AsShown };

// Who has once got the document as it is shown must not lose letters by taking back a change.
struct GivenAway {
    // Set by the first request for the document as shown and not taken back here; later calls that
    // would take the file as it is find it too.
    bool as_shown = false;
};

Draft take_draft(Engine& engine, const std::string& document_id, Unchanged unchanged) {
    return engine.request(RequestKind::ReadDocument, document_id, [&](EngineDocument& document) {
        // Comes before the state is looked at, so that the version and the snapshot below include
        // whatever it changes.
        flush_redaction_marks_for_output(document, document_id, "save");
        bool& as_shown = document.choice<GivenAway>().as_shown;
        as_shown = as_shown || unchanged == Unchanged::AsShown;
        // Once the document has been asked for as shown, the bytes it was opened with will do only
        // if they are complete or signed. An incomplete file without signatures is then written
        // from a snapshot even though nobody has changed it.
        const bool may_stay = !as_shown || document.is_file_complete() || document.has_signatures();
        const bool is_as_wanted = !document.is_file_stale() && may_stay;
        return Draft{
            document.file(),          is_as_wanted ? nullptr : document.snapshot(saving_failure),
            document.is_file_stale(), document.version(),
            document.pending_info(),  document.has_signatures(),
            document.is_protected(),  document.protection()};
    });
}

SharedBytes protect(const SharedBytes& contents, const pdfobj::Protection& protection) {
    try {
        return share(
            pdfobj::write_document(pdfobj::Document::open(contents), {.protection = &protection}));
    } catch (const std::exception&) {
        throw AppError(saving_failure);
    }
}

// What was deleted while the document was worked on must not go out with the file.
SharedBytes without_the_past(Engine& engine, const SharedBytes& contents) {
    // Null means that the draft's file will do, and is passed on as such. A file without later
    // additions holds no former state and needs no rewriting.
    if (!contents || !pdfobj::is_amended(*contents)) return contents;
    // Null from here is no failure yet: PDFium then gets to write the file instead.
    if (SharedBytes whole = written_anew(contents)) return whole;
    // The table is not needed. PDFium must not be used by two threads at once, so this work goes
    // through the engine as a request.
    return engine.request_table([&](DocumentTable&) {
        const PdfiumDocument document = PdfiumDocument::load(contents);
        SharedBytes whole =
            write_pdfium_document(document.get(), FPDF_KEEP_SECURITY, contents->size());
        if (!whole) throw AppError(saving_failure);
        return whole;
    });
}

// The signed bytes stay as they are, and what has changed since follows them.
SharedBytes continued(const SharedBytes& file, const SharedBytes& present) {
    try {
        const auto before = pdfobj::Document::open(file), now = pdfobj::Document::open(present);
        pdfobj::IncrementalUpdate update = pdfobj::new_incremental_update(before);
        // Looks up each object of the present state under the same number in the signed file and
        // adds those that differ. If only object 12 has changed, the addition holds only that one.
        for (const pdfobj::ObjectId& id : now.listed()) {
            QPDFObjectHandle object = now.object(id);
            // Cross-reference and object streams describe how one file is laid out. Those of the
            // snapshot mean nothing behind the signed bytes.
            const bool is_part_of_file =
                object.isStreamOfType("/XRef") || object.isStreamOfType("/ObjStm");
            if (!is_part_of_file && !pdfobj::is_same_object(object, before.object(id)))
                update.push_pending_object(id, pdfobj::from_qpdf(object));
        }
        // With no difference the signed file itself is the answer, without an empty addition.
        return update.pending.empty() ? file : share(pdfobj::write_incremental_update(update));
    } catch (const pdfobj::PdfError&) {
        throw AppError(saving_failure);
    }
}

SharedBytes finished_file(const Draft& draft, const PdfInfoUpdate& info) {
    // Comes before anything is written. It also means that a protected document gets past the next
    // check only with `changed` set, which the call to protect relies on.
    if (!info.empty() && draft.is_protected) {
        throw AppError("Metadata cannot be edited on an encrypted document.");
    }
    if (!draft.changed && info.empty()) return draft.file;
    if (draft.protection) return protect(draft.changed, *draft.protection);
    const SharedBytes& contents = draft.changed ? draft.changed : draft.file;
    // Info from earlier saves goes in together with the new one, because the contents may come
    // from a state that does not have it yet.
    const PdfInfoUpdate whole_info = draft.pending_info.merged_with(info);
    if (!whole_info.empty()) return apply_info_update(contents, whole_info);
    return draft.changed ? with_findable_objects(contents) : contents;
}

SavedFile save(Engine& engine, const std::string& document_id, const PdfInfoUpdate& info,
               Unchanged unchanged) {
    Draft draft = take_draft(engine, document_id, unchanged);
    // It goes on counting as changed: what is filled in later replaces this addition.
    if (draft.is_signed && draft.changed && info.empty())
        return {continued(draft.file, draft.changed), draft.version};
    // Not reached for signed documents whose changes are merely added: their former bytes have to
    // stay, or the signatures would break.
    draft.changed = without_the_past(engine, draft.changed);
    SavedFile file{finished_file(draft, info), draft.version};
    // The file was up to date and nothing was added to it, so there is nothing for the document to
    // take over.
    if (!draft.is_stale && info.empty()) return file;
    // The user may have closed the document meanwhile: the bytes are good all the same.
    engine.request_table([&](DocumentTable& documents) {
        const auto entry = documents.find(document_id);
        if (entry == documents.end()) return;
        // The document takes the new bytes as its file. The version that it answers replaces the
        // draft's, and save_document_to later hands it to set_written.
        file.version = entry->second->set_file(file.bytes, draft.version, info);
    });
    return file;
}

}  // namespace

SharedBytes engine_save_document(Engine& engine, const std::string& document_id,
                                 const PdfInfoUpdate& info) {
    return save(engine, document_id, info, Unchanged::AsShown).bytes;
}

SharedBytes save_document_to(Engine& engine, const std::string& document_id,
                             const PdfInfoUpdate& info, const std::filesystem::path& path,
                             const std::function<SharedBytes(SharedBytes file)>& complete) {
    // With new info or a `complete` the file will differ from the opened one anyway, so there is
    // no point in keeping it to the last byte.
    const bool is_changed = !info.empty() || complete;
    const SavedFile file =
        save(engine, document_id, info, is_changed ? Unchanged::AsShown : Unchanged::AsItIs);
    // What `complete` adds goes to the disk and to the caller; the document has already taken over
    // the bytes without it.
    const SharedBytes written = complete ? complete(file.bytes) : file.bytes;
    // If this throws, set_written is not reached and the document does not count as saved.
    write_file(path, *written);
    engine.request_table([&](DocumentTable& documents) {
        const auto entry = documents.find(document_id);
        if (entry != documents.end()) entry->second->set_written(file.version);
    });
    return written;
}

SharedBytes engine_snapshot_document(Engine& engine, const std::string& document_id) {
    return engine.request(RequestKind::ReadDocument, document_id, [&](EngineDocument& document) {
        flush_redaction_marks(document);
        return document.snapshot();
    });
}

std::vector<PageSize> engine_restore_document(Engine& engine, const std::string& document_id,
                                              SharedBytes snapshot) {
    return engine.request(RequestKind::RestoreDocumentFromBytes, document_id,
                          [&](EngineDocument& document) {
                              document.replace(std::move(snapshot));
                              // Follows the replacement: marks remembered for the former state do
                              // not belong to the restored one.
                              forget_redaction_marks(document);
                              return document.page_sizes();
                          });
}

void engine_check_redaction_marks(Engine& engine, const std::string& document_id) {
    engine.request(RequestKind::ReadDocument, document_id, ensure_no_unapplied_redaction_marks);
}

}  // namespace orvan::pdf
