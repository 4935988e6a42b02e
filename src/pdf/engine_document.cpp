/*
 * Carries one open PDF through its changes, so that a failed one can be taken back.
 * run_as_change() frames the work: replace() inside it puts new bytes in place, read() loads them
 * and sets the first former document aside, then either finish_change() makes the new bytes the
 * snapshot and raises the version, or undo_change() brings the former document back. What was
 * learnt about pages and sizes lives across changes and is dropped only as far as a change touches
 * it. Version numbers tell whether the file still matches the document.
 */
#include "engine_document.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/forked_server.h"
#include "pdfium_writer.h"
#include "text/page_text_cache.h"

namespace orvan::pdf {

// When a protected file is read as it stands, its bytes are still encrypted, so the snapshot stays
// null until snapshot() has PDFium write one in the clear.
EngineDocument::EngineDocument(SharedBytes file, SharedBytes readable, PdfiumDocument pdfium,
                               const FileFacts& facts)
    : page_texts_(std::make_shared<PageTextCache>()),
      pdfium_(std::move(pdfium)),
      file_(std::move(file)),
      facts_(facts) {
    // Repaired copies are written in the clear.
    if (!facts_.protection || readable != file_) snapshot_ = std::move(readable);
}

namespace {

void add(pdfobj::ChangedObjects& changes, const pdfobj::ChangedObjects& more) {
    const auto merge = [](std::vector<pdfobj::ObjectId>& ids,
                          const std::vector<pdfobj::ObjectId>& others) {
        const auto middle = ids.insert(ids.end(), others.begin(), others.end());
        // Both lists have to come sorted, and the result stays so, which the binary search in
        // measure_again() relies on. Duplicates remain: {2, 5} and {3, 5} give {2, 3, 5, 5}.
        std::inplace_merge(ids.begin(), middle, ids.end());
    };
    merge(changes.all, more.all);
    merge(changes.form_parts, more.form_parts);
}

}  // namespace

SharedBytes EngineDocument::write(const PdfiumDocument& document, const char* failure) const {
    SharedBytes bytes = write_pdfium_document(
        document.get(), facts_.protection ? FPDF_REMOVE_SECURITY : FPDF_KEEP_SECURITY,
        file_->size());
    if (!bytes) throw AppError(failure);
    return bytes;
}

SharedBytes EngineDocument::written_by_pdfium(const char* failure) {
    return write(pdfium(), failure);
}

const std::vector<PageSize>& EngineDocument::page_sizes() {
    // The list is emptied as it is taken. One page that cannot be measured drops all sizes, and
    // the full collection below makes up for it.
    for (const std::size_t page : std::exchange(resized_pages_, {})) {
        const std::optional<PageSize> size = pdfium().page_size(page);
        if (size && page_sizes_ && page < page_sizes_->size())
            (*page_sizes_)[page] = *size;
        else
            page_sizes_.reset();
    }
    if (!page_sizes_) page_sizes_ = collect_page_sizes(pdfium());
    return *page_sizes_;
}

// Where nothing but pages has changed, the others are as large as before.
void EngineDocument::measure_again(const std::vector<pdfobj::ObjectId>& changed) {
    std::size_t found = 0;
    for (std::size_t page = 0; pages_ && page < pages_->size(); ++page) {
        if (!std::ranges::binary_search(changed, (*pages_)[page])) continue;
        resized_pages_.push_back(page);
        ++found;
    }
    // An object that is no known page may change what pages inherit, so all sizes go. With objects
    // 4 and 9 changed and only 4 a page, found is 1 of 2.
    if (found != changed.size()) page_sizes_.reset();
}

bool EngineDocument::read_more_pages() {
    constexpr std::size_t pages_at_once = 500, most_pages = 20'000;  // they take their room
    const auto count = static_cast<std::size_t>(std::max(pdfium().page_count(), 0));
    if (read_pages_ >= std::min(count, most_pages)) return false;
    // Asking for the last page of a step makes PDFium pass those before it: 1200 pages take steps
    // to 500, 1000 and 1200.
    read_pages_ = std::min(read_pages_ + pages_at_once, count);
    pdfium().page_size(read_pages_ - 1);
    return true;
}

SharedBytes EngineDocument::snapshot(const char* failure) {
    // Takes pdfium_ itself, not pdfium(), which would load the pending contents: in a change this
    // must still write the former state.
    if (!snapshot_) snapshot_ = write(replaced_ ? *replaced_ : pdfium_, failure);
    return snapshot_;
}

SharedBytes EngineDocument::present_bytes(const char* failure) {
    return replacement_ ? replacement_ : snapshot(failure);
}

void EngineDocument::forget_pages() {
    pages_.reset();
    page_sizes_.reset();
    resized_pages_.clear();
    kept_.clear();
}

void EngineDocument::read(const Replacement& replacement) {
    try {
        auto document = replacement.keeps_trees ? pdfium_.load_changed(replacement.bytes)
                                                : PdfiumDocument::load(replacement.bytes);
        // Swapped only after loading has succeeded, so a failure leaves pdfium_ as it was. Of
        // several replacements only the first puts its predecessor aside, since undoing goes back
        // to the start of the change.
        std::swap(pdfium_, document);
        read_pages_ = 0;
        if (!replaced_) replaced_ = std::move(document);
    } catch (const AppError&) {
        throw AppError(AppError::InvalidPdf);  // also for bytes under a foreign password
    }
}

PdfiumDocument& EngineDocument::pdfium() {
    if (unread_) read(*std::exchange(unread_, std::nullopt));
    return pdfium_;
}

void EngineDocument::replace(NewContents contents) {
    Replacement replacement{contents.bytes, contents.keeps_trees};
    // The pending contents are skipped unread, so pdfium_ is two states behind: its trees can be
    // carried over only if both steps kept them.
    if (unread_) replacement.keeps_trees &= unread_->keeps_trees;
    // Who makes a change in a copy of the process seldom looks at the document again, and the
    // engine will read it anyway.
    if (ForkedServer::is_here()) {
        unread_ = std::move(replacement);
    } else {
        read(replacement);
    }
    if (!contents.keeps_trees) forget_pages();
    if (!contents.keeps_page_sizes) measure_again(contents.changed.all);
    made_.keeps_trees &= contents.keeps_trees;
    made_.keeps_page_sizes &= contents.keeps_page_sizes;
    add(made_.changed, contents.changed);
    for (auto& [type, kept] : kept_)
        add(kept.changed, contents.changed);
    // Comes last, since a throwing read() must leave the earlier replacement in place.
    replacement_ = std::move(contents.bytes);
}

PdfiumDocument EngineDocument::load(const NewContents& contents) {
    return contents.keeps_trees ? pdfium().load_changed(contents.bytes)
                                : PdfiumDocument::load(contents.bytes);
}

std::unique_ptr<EngineDocument> EngineDocument::with_contents(const SharedBytes& bytes) const {
    const bool is_file = facts_.has_signatures && !facts_.protection;  // which was extended
    auto other = std::make_unique<EngineDocument>(is_file ? bytes : file_, bytes,
                                                  PdfiumDocument::load(bytes), facts_);
    other->snapshot_ = bytes;
    other->pending_info_ = pending_info_;
    // Now ahead of the file's version, so the document counts as unsaved and its file as stale.
    if (!is_file) ++other->version_;
    return other;
}

std::uint64_t EngineDocument::set_file(SharedBytes file, std::uint64_t version,
                                       const PdfInfoUpdate& info) {
    if (!info.empty()) {
        pending_info_ = pending_info_.merged_with(info);
        copies_->discard();  // they know the former one
        const bool nothing_came_between = version == version_;
        ++version_;
        // Bytes made from version 3 stand for 4 if nothing else happened. If another change had
        // already led to 4, the document is now at 5 and the bytes still stand for 3, so the file
        // stays stale.
        if (nothing_came_between) version = version_;
    }
    if (version >= file_version_) {  // not when a later state was saved meanwhile
        if (file != file_) {
            facts_.loss = FileLoss::None;
            is_file_complete_ = true;
        }
        file_ = std::move(file);
        file_version_ = version;
    }
    return version;
}

void EngineDocument::finish_change() {
    ++version_;
    copies_->discard();
    if (replacement_) snapshot_ = std::exchange(replacement_, nullptr);
    // A copy of the process shares the former document's memory with it, and would get its own of
    // all that it tidies up. It soon ends anyway.
    if (ForkedServer::is_here()) new std::optional<PdfiumDocument>(std::move(replaced_));
    replaced_.reset();
}

void EngineDocument::undo_change() {
    // Has to be asked before replacement_ is reset: what is known of pages may describe the
    // contents being dropped. The snapshot needs no undoing, as it shows the former state
    // throughout.
    if (replacement_) forget_pages();
    unread_.reset();
    if (replaced_) {
        pdfium_ = std::move(*replaced_);
        read_pages_ = 0;
    }
    replaced_.reset();
    replacement_.reset();
}

void run_as_change(EngineDocument& document, const std::function<void()>& work) {
    document.is_unchanged_ = false;
    // Both flags start true because replace() only ever narrows them: one replacement that moves
    // pages settles it for the whole change.
    document.made_ = {.bytes = nullptr, .keeps_trees = true, .keeps_page_sizes = true};
    try {
        work();
    } catch (...) {
        document.undo_change();
        throw;
    }
    if (document.is_unchanged_) {
        document.undo_change();
    } else {
        document.finish_change();
    }
}

}  // namespace orvan::pdf
