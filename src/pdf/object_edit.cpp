/*
 * Lets callers read and change a document's PDF objects through QPDF while PDFium holds the same
 * document. A change first goes through `amend`, which adds to the present bytes; where that
 * cannot be done, `edit_whole` runs the edit again on a full copy and writes all of it. Both hand
 * back new contents together with the objects, and `amend_objects` and `edit_objects` then put the
 * contents into the document. As QPDF and PDFium can understand a broken file differently, their
 * page counts are compared before objects are used.
 */
#include "object_edit.h"

#include <algorithm>

#include "base/app_error.h"
#include "pdfium_writer.h"
#include "pdfobj/amendment.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/number_room.h"
#include "pdfobj/page_tree.h"

namespace orvan::pdf {

namespace {

// For a file that PDFium has just written. Unlike the next function it remembers nothing, as the
// object numbers need not be those of the present bytes.
bool has_pages_of_pdfium(const pdfobj::Document& objects, EngineDocument& document) {
    return pdfobj::read_pages(objects).size() ==
           static_cast<std::size_t>(document.pdfium().page_count());
}

// The same for the document's own objects. It remembers the pages.
bool finds_pages_of_pdfium(const pdfobj::Document& objects, EngineDocument& document) {
    if (document.known_pages()) return true;
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    if (pages.size() != static_cast<std::size_t>(document.pdfium().page_count())) return false;
    std::vector<pdfobj::ObjectId> ids;
    for (const QPDFObjectHandle& page : pages)
        ids.push_back(pdfobj::id_of(page));
    // A page that is written directly into the tree has no number of its own. The counts still
    // agree then, but there is no full list to remember.
    const bool are_objects = std::ranges::find(ids, pdfobj::ObjectId{}) == ids.end();
    if (are_objects) {
        document.know_pages(std::make_shared<const std::vector<pdfobj::ObjectId>>(std::move(ids)));
    }
    return true;
}

// Whether QPDF reads all objects without errors, over which it may drop some that PDFium still
// shows. Writing the document needs them anyway.
bool reads_whole(const pdfobj::Document& objects) {
    // QPDF reads objects when they are first used, so asking for the type is what brings damage to
    // light.
    for (const pdfobj::ObjectId& id : objects.listed())
        objects.object(id).getTypeCode();
    return !objects.has_damage();
}

pdfobj::Document open_objects(EngineDocument& document, const char* failure, bool to_write,
                              bool is_only_read = false) {
    const pdfobj::Document::Options options{.leave_attachments_locked = true,
                                            .is_only_read = is_only_read};
    // The present bytes are preferred. If they cannot be opened, are damaged before a write, or
    // have another number of pages, PDFium's own rewriting of the file takes their place.
    try {
        auto objects = pdfobj::Document::open(document.present_bytes(failure), options);
        if ((!to_write || reads_whole(objects)) && finds_pages_of_pdfium(objects, document)) {
            if (!to_write) objects.know_pages(document.known_pages());
            return objects;
        }
    } catch (const pdfobj::PdfError&) {
        // What PDFium makes of the file below can be read.
    }
    auto objects = pdfobj::Document::open(document.written_by_pdfium(failure), options);
    if (!has_pages_of_pdfium(objects, document)) throw AppError(failure);
    return objects;
}

using Edit = std::function<void(const pdfobj::Document&, const pdfobj::Document&)>;

// The edit gets the same document twice, so what it reads from the second one after a change is
// already changed. In `amend` the two are separate.
AmendedDocument edit_whole(EngineDocument& document, const char* failure, const Edit& edit) {
    try {
        pdfobj::Document objects = open_objects(document, failure, true);
        edit(objects, objects);
        SharedBytes bytes = share(pdfobj::write_document(objects, {.keeps_numbers = true}));
        return {{std::move(bytes)}, std::move(objects)};
    } catch (const AppError&) {
        throw;
    } catch (const std::exception&) {  // the object model's words are not for the user
        throw AppError(failure);
    }
}

// None where the document has to be written as a whole, maybe since it turned out to be damaged.
std::optional<AmendedDocument> amend(EngineDocument& document, const char* failure,
                                     const Edit& edit) {
    // Each empty result from here on makes `amended_document` run the edit a second time on the
    // whole document. Edits therefore must not count on running once, for instance when they add
    // to a list of the caller's.
    auto amendment = pdfobj::Amendment::begin(document.present_bytes(failure));
    if (!amendment || !finds_pages_of_pdfium(amendment->original(), document)) return std::nullopt;
    amendment->know_pages(document.known_pages());
    try {
        edit(amendment->objects(), amendment->original());
        std::optional<Bytes> bytes = amendment->finish();
        if (!bytes) return std::nullopt;
        // These answers are taken from the amendment before `take_objects` moves its objects out.
        NewContents contents{share(std::move(*bytes)), amendment->keeps_trees(),
                             amendment->keeps_page_sizes(), amendment->changed()};
        return AmendedDocument{std::move(contents), amendment->take_objects()};
    } catch (const NeedsWholeDocument&) {
        return std::nullopt;
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception& error) {
        // If the file proves unsound, the error may come from its damage, and the whole document
        // gets a try. Otherwise it is the edit's own: an `AppError` goes on as it is, others
        // become `failure`.
        if (!amendment->is_sound()) return std::nullopt;
        if (dynamic_cast<const AppError*>(&error) != nullptr) throw;
        throw AppError(failure);
    }
}

}  // namespace

pdfobj::Document read_objects(EngineDocument& document, const char* failure, bool is_only_read) {
    try {
        return open_objects(document, failure, false, is_only_read);
    } catch (const pdfobj::PdfError&) {
        throw AppError(failure);
    }
}

pdfobj::Document read_objects(const PdfiumDocument& document) {
    const SharedBytes& bytes = document.bytes();
    try {
        return pdfobj::Document::open(bytes);
    } catch (const pdfobj::PdfError& error) {
        // PDFium already has the document open, so it can write a copy without encryption for
        // QPDF. Other errors go to the caller.
        if (error.kind() != pdfobj::PdfError::Kind::PasswordNeeded) throw;
    }
    const SharedBytes clear =
        write_pdfium_document(document.get(), FPDF_REMOVE_SECURITY, bytes->size());
    if (!clear) throw pdfobj::PdfError(pdfobj::PdfError::Kind::Unsupported, "encrypted");
    return pdfobj::Document::open(clear);
}

SharedBytes written_anew(const SharedBytes& contents) {
    try {
        const auto objects = pdfobj::Document::open(
            contents, {.leave_attachments_locked = true, .is_only_read = true});
        SharedBytes anew = share(pdfobj::write_document(objects));
        // Asked after writing, which reads the objects and so can still find damage. A null result
        // tells the caller to keep what it has.
        return objects.has_damage() ? nullptr : anew;
    } catch (const pdfobj::PdfError&) {
        return nullptr;
    }
}

SharedBytes with_findable_objects(const SharedBytes& contents) {
    const SharedBytes anew = pdfobj::lacks_room(*contents) ? written_anew(contents) : nullptr;
    return anew ? anew : contents;
}

pdfobj::Document amend_objects(EngineDocument& document, const char* failure,
                               const std::function<void(const pdfobj::Document&)>& edit) {
    return amend_objects(
        document, failure,
        [&](const pdfobj::Document& objects, const pdfobj::Document&) { edit(objects); });
}

pdfobj::Document amend_objects(
    EngineDocument& document, const char* failure,
    const std::function<void(const pdfobj::Document&, const pdfobj::Document&)>& edit) {
    AmendedDocument amended = amended_document(document, failure, edit);
    // Where there were no marks, only what has changed can be some now.
    RedactionMarks& marks = document.redaction_marks();
    // Has to be worked out before `replace`, which changes the present bytes and takes the
    // contents. It holds if the list of marks is empty, belongs to the old bytes, and no changed
    // object is a mark.
    const bool has_none = marks.marks.empty() && marks.are_of(document.present_bytes()) &&
                          amended.contents.keeps_trees &&
                          std::ranges::none_of(amended.contents.changed.all, [&](const auto& id) {
                              return pdfobj::holds_redaction_mark(amended.objects.object(id));
                          });
    document.replace(std::move(amended.contents));
    // The empty list now counts for the new bytes too, so the document need not be searched again.
    if (has_none) marks.read_from = document.present_bytes();
    return std::move(amended.objects);
}

// Leaves the document's contents as they are; putting the new ones in is up to the caller.
AmendedDocument amended_document(EngineDocument& document, const char* failure, const Edit& edit) {
    std::optional<AmendedDocument> amended = amend(document, failure, edit);
    return amended ? std::move(*amended) : edit_whole(document, failure, edit);
}

// Goes straight to a full rewrite, without trying an amendment. There is no list of changes to
// judge by, so the marks are noted from the edited objects.
void edit_objects(EngineDocument& document, const char* failure,
                  const std::function<void(const pdfobj::Document&)>& edit) {
    AmendedDocument edited = edit_whole(
        document, failure, [&](const pdfobj::Document& objects, auto&&) { edit(objects); });
    document.replace(std::move(edited.contents));
    note_redaction_marks(document, edited.objects);
}

}  // namespace orvan::pdf
