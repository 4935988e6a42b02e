#pragma once

#include <any>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <typeindex>

#include "base/bytes.h"
#include "document_copies.h"
#include "document_info.h"
#include "pdfium_document.h"
#include "pdfobj/amendment.h"
#include "pdfobj/protection.h"
#include "redaction_marks.h"

namespace orvan::pdf {

class PageTextCache;

// What a change made of a document.
struct NewContents {
    SharedBytes bytes;
    // The pages are the same in the same order, and so are the fields of the form.
    bool keeps_trees = false;
    // And of the same sizes.
    bool keeps_page_sizes = false;
    pdfobj::ChangedObjects changed = {};  // only when the trees are kept
};

// What somebody has read of the document, and all that has changed in it since.
template <typename Reading>
struct Kept {
    std::shared_ptr<const Reading> reading;  // null when it has to be read
    pdfobj::ChangedObjects changed;
};

// What is missing in a file, from which more may be rescued than the engine finds.
enum class FileLoss {
    None,
    End,    // it breaks off, perhaps before further pages
    Pages,  // it has fewer than it states
    Parts,  // some that its pages use are damaged
};

// What is known of a file that is opened.
struct FileFacts {
    DocumentInfo info;
    bool has_signatures = false;
    bool lets_viewers_draw = true;  // its fields, as far as is known
    // The owner forbids something to whoever opens the file with this password.
    bool is_restricted = false;
    pdfobj::Permissions permissions;
    // Of an encrypted file. Null also for one that opens without the password that its attachments
    // need: these are carried on as they are.
    std::shared_ptr<const pdfobj::Protection> protection;
    FileLoss loss = FileLoss::None;
};

// The engine's record of one open document. Engine thread only.
//
// A protected document is worked on in the clear, in memory: bytes for editing, undo and reloading
// never carry its protection. Only file() is as it stands on the disk. The password is not kept:
// the protection holds what is needed to write the file under it again.
class EngineDocument {
  public:
    // `file` is what the user opened, `readable` what PDFium reads: the same, or a repaired copy.
    EngineDocument(SharedBytes file, SharedBytes readable, PdfiumDocument pdfium,
                   const FileFacts& facts);

    ~EngineDocument() { copies_->close(); }
    EngineDocument(const EngineDocument&) = delete;
    EngineDocument& operator=(const EngineDocument&) = delete;

    // To read from only: the document is changed with edit_objects() and replace().
    PdfiumDocument& pdfium();

    // See collect_page_sizes(), which looks at every page: kept until one may have got another.
    const std::vector<PageSize>& page_sizes();
    void know_page_sizes(std::vector<PageSize> sizes) { page_sizes_ = std::move(sizes); }

    // On the way to a page PDFium reads the entries of all others before it. Copies of the process
    // find what has been read here, so the engine goes on with it whenever nobody needs it. False
    // when there is nothing left to read.
    bool read_more_pages();

    // The document as it was before the running request touched it: the undo snapshot of a change,
    // and what a failed change is put back to (see Engine::request). Free when nothing has changed
    // since it was last taken. Throws AppError with the given text.
    SharedBytes snapshot(const char* failure = "Could not snapshot the document.");

    // The same for the present moment, in the middle of a change.
    SharedBytes present_bytes(const char* failure = "Could not snapshot the document.");

    // The present document as PDFium writes it: for what it can read and others cannot.
    SharedBytes written_by_pdfium(const char* failure);

    // Puts other contents in place: an earlier snapshot, or one whose objects were edited outside
    // of PDFium. They are kept as they are, for the next snapshot and for saving. Throws
    // InvalidPdf, and then nothing has happened.
    void replace(NewContents contents);
    void replace(SharedBytes bytes) { replace(NewContents{std::move(bytes)}); }

    // As replace() would read them, for whoever looks at them first.
    PdfiumDocument load(const NewContents& contents);

    // The page objects of the present state, when somebody has looked for them since pages came,
    // went or moved. The object model finds the same ones as PDFium.
    const pdfobj::PageList& known_pages() const { return pages_; }
    void know_pages(pdfobj::PageList pages) { pages_ = std::move(pages); }

    // For who reads much of the document and wants to read only what has changed the next time.
    // Each type has a place of its own. Nothing is kept once pages or form fields have come, gone
    // or moved, nor while the page objects are not known.
    template <typename Reading>
    Kept<Reading> kept() const {
        const auto found = kept_.find(typeid(Reading));
        if (found == kept_.end()) return {};
        const auto& [reading, changed] = found->second;
        return {std::static_pointer_cast<const Reading>(reading), changed};
    }
    template <typename Reading>
    void keep(std::shared_ptr<const Reading> reading) {
        if (pages_) kept_[typeid(Reading)] = {std::move(reading), {}};
    }

    // Another document, with these contents but what else is known of this one, as if they were a
    // change to it. Throws InvalidPdf.
    std::unique_ptr<EngineDocument> with_contents(const SharedBytes& bytes) const;

    // What the last change made of the document: for whoever makes the same of another one.
    NewContents last_change() {
        return {snapshot(), made_.keeps_trees, made_.keeps_page_sizes, made_.changed};
    }

    // For a changing request that finds nothing to do. What it has tried is taken back.
    void leave_unchanged() { is_unchanged_ = true; }

    // Signed when it was opened: from then on it can be read and extended, not edited.
    bool has_signatures() const { return facts_.has_signatures; }

    // What people have chosen for this document as long as it is open. Each type has a place of its
    // own, and begins with its own value.
    template <typename Choice>
    Choice& choice() {
        std::any& place = choices_[typeid(Choice)];
        if (!place.has_value()) place = Choice();
        return *std::any_cast<Choice>(&place);
    }

    const std::shared_ptr<DocumentCopies>& copies() const { return copies_; }

    // The page texts that were read last; see text/page_texts.h.
    const std::shared_ptr<PageTextCache>& page_texts() const { return page_texts_; }

    // See redaction_marks.h, which keeps them.
    RedactionMarks& redaction_marks() { return redaction_marks_; }

    // Counts the changes, so that work done outside of the engine thread can tell which state of
    // the document it belongs to.
    std::uint64_t version() const { return version_; }

    // Two questions that are easily mixed up. Is there work that no file on the disk holds? And is
    // file() out of date, so that saving has to make new bytes?
    bool has_unsaved_work() const {
        return written_version_ != version_ || redaction_marks_.is_dirty;
    }
    // It is also for a damaged one, so that a copy of it is sound. A signed file stays as it is.
    bool is_file_stale() const {
        return file_version_ != version_ ||
               (facts_.loss != FileLoss::None && !facts_.has_signatures);
    }

    // Whether the file itself draws all that people see. Otherwise whoever makes another one of it
    // starts from the present state.
    bool is_file_complete() const { return is_file_complete_; }

    // The whole file as it was opened or last saved, with its protection.
    const SharedBytes& file() const { return file_; }
    FileLoss file_loss() const { return facts_.loss; }
    bool is_protected() const { return facts_.info.encrypted; }
    bool is_restricted() const { return facts_.is_restricted; }
    const pdfobj::Permissions& permissions() const { return facts_.permissions; }
    const std::shared_ptr<const pdfobj::Protection>& protection() const {
        return facts_.protection;
    }

    // Title and so on that were given when saving. PDFium cannot write them, so they go into every
    // further save.
    const PdfInfoUpdate& pending_info() const { return pending_info_; }

    // For when they are to be gone from the document. A snapshot that should still have them has to
    // get them first.
    void forget_pending_info() { pending_info_ = {}; }

    // New bytes for the file were made from the given version, with `info`, which is a change in
    // itself: answers the version that the bytes stand for.
    std::uint64_t set_file(SharedBytes file, std::uint64_t version, const PdfInfoUpdate& info);
    // They are on the disk.
    void set_written(std::uint64_t version) { written_version_ = version; }

    // What was changed so far is no work of people's, but how viewers are to show the file.
    void count_as_opened() {
        is_file_complete_ = version_ == file_version_;
        file_version_ = written_version_ = version_;
    }

  private:
    friend void run_as_change(EngineDocument&, const std::function<void()>&);
    void finish_change();
    void forget_pages();
    void measure_again(const std::vector<pdfobj::ObjectId>& changed);
    struct Replacement {
        SharedBytes bytes;
        bool keeps_trees = false;
    };
    void read(const Replacement& replacement);
    void undo_change();
    SharedBytes write(const PdfiumDocument& document, const char* failure) const;

    std::shared_ptr<DocumentCopies> copies_ = std::make_shared<DocumentCopies>();
    std::shared_ptr<PageTextCache> page_texts_;
    PdfiumDocument pdfium_;
    SharedBytes file_;
    SharedBytes snapshot_;  // null when nobody has written the document in the clear yet
    FileFacts facts_;
    PdfInfoUpdate pending_info_;
    std::map<std::type_index, std::any> choices_;
    pdfobj::PageList pages_;
    std::optional<std::vector<PageSize>> page_sizes_;
    std::vector<std::size_t> resized_pages_;  // since then
    std::size_t read_pages_ = 0;
    std::map<std::type_index, Kept<void>> kept_;
    RedactionMarks redaction_marks_;
    std::uint64_t version_ = 0;
    std::uint64_t file_version_ = 0;
    std::uint64_t written_version_ = 0;
    bool is_file_complete_ = true;

    // The running change:
    std::optional<PdfiumDocument> replaced_;  // as it was before, when another is in its place
    std::optional<Replacement> unread_;  // what pdfium_ should be, but nobody has looked at it yet
    SharedBytes replacement_;            // null when nothing has changed yet
    NewContents made_;                   // all replacements together, without their bytes
    bool is_unchanged_ = false;
};

// The frame around every change: `work` either completes or leaves nothing behind. Throws what it
// throws. Not inside another change.
void run_as_change(EngineDocument& document, const std::function<void()>& work);

}  // namespace orvan::pdf
