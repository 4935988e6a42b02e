/*
 * Deletes, moves, copies, inserts and replaces pages of an open document. The first three come
 * down to a list of old page indexes in their new order, which set_order applies. Insertion and
 * replacement go through put_pages, which empties a range and fills it with pages that its caller
 * makes; only when every page is replaced may the new file take the place of the whole document.
 * Pages about to be lost are captured from a snapshot on another thread while the change runs, so
 * the snapshot has to be taken before the change begins.
 */
#include "page_changes.h"

#include <algorithm>
#include <cmath>
#include <future>
#include <numeric>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "base/short_reading.h"
#include "pdf/document_info.h"
#include "pdf/object_edit.h"
#include "pdf/redaction_marks.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/outline_pruning.h"
#include "pdfobj/structure/page_extract.h"
#include "pdfobj/structure/page_labels.h"
#include "pdfobj/structure/page_order.h"
#include "pdfobj/structure/page_removal.h"
#include "pdfobj/structure/page_source.h"
#include "pdfobj/structure/tag_order.h"
#include "pdfobj/structure/whole_copy.h"

namespace orvan::pages {

using pdf::edit_objects;

namespace {

// With 65535 pages the last index is 65534, and the count itself still fits in 16 bits.
constexpr std::size_t max_pages = 65535;  // that page indexes can name

std::size_t page_count(pdf::EngineDocument& document) {
    return static_cast<std::size_t>(document.pdfium().page_count());
}

std::vector<std::size_t> all_pages(std::size_t count) {
    std::vector<std::size_t> order(count);
    std::iota(order.begin(), order.end(), std::size_t{0});
    return order;
}

// Each once, ascending.
std::vector<std::uint16_t> distinct_pages(pdf::EngineDocument& document,
                                          std::vector<std::uint16_t> indices) {
    // Sorting comes first because unique() drops only equal neighbours, and because the last entry
    // is then the largest, so that one comparison checks the whole range. {4, 1, 4} becomes {1,
    // 4}.
    std::ranges::sort(indices);
    indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
    if (!indices.empty() && indices.back() >= page_count(document)) {
        throw AppError("Page index out of range.");
    }
    return indices;
}

// Entry i of `order` is the old index of the page that will stand at i. Pages may be left out, as
// delete_pages does, or come twice, as duplicate_pages does: of three pages, {0, 2, 2} drops page
// 1 and doubles page 2.
void set_order(pdf::EngineDocument& document, const std::vector<std::size_t>& order,
               const char* failure) {
    const std::vector<pdf::PageSize> sizes = document.page_sizes();
    // Sizes are read before the edit, while they still belong to the old indexes. They can be
    // carried over to the new order only if there is one for every page; otherwise none are handed
    // on.
    const bool are_known = sizes.size() == page_count(document);
    edit_objects(document, failure,
                 [&](const pdfobj::Document& objects) { pdfobj::set_page_order(objects, order); });
    if (!are_known) return;
    std::vector<pdf::PageSize> new_sizes;
    for (const std::size_t page : order)
        new_sizes.push_back(sizes[page]);
    document.know_page_sizes(std::move(new_sizes));
}

std::vector<RemovedPage> capture_pages(const SharedBytes& file,
                                       const std::vector<std::uint16_t>& indices) {
    std::vector<RemovedPage> pages;
    try {
        const pdfobj::PageSource source(file);
        pdfobj::ExtractOptions options;
        // Each file holds one page, but the extraction is told of all the pages that leave in the
        // same change.
        options.leaving_with.assign(indices.begin(), indices.end());
        for (const std::uint16_t index : indices)
            pages.push_back({index, share(pdfobj::extract_part(source, {index}, options))});
    } catch (const AppError&) {
        throw;
    } catch (const std::exception&) {
        throw AppError("Could not capture page.");
    }
    return pages;
}

// Beside the change that removes them, as both go over the whole document.
std::future<std::vector<RemovedPage>> begin_capture(pdf::EngineDocument& document,
                                                    std::vector<std::uint16_t> indices) {
    // The capture is evaluated on the calling thread, so the worker helps with the caller's
    // reading and not with one of its own.
    const auto capture = [reading = ShortReading::current()](const SharedBytes& file,
                                                             const auto& pages) {
        const ShortReading::Help help(reading);
        return capture_pages(file, pages);
    };
    // The snapshot is taken here, before the caller changes anything, and the worker never touches
    // the document itself. If the change throws, the destructor of this future still waits for the
    // worker to end.
    return std::async(std::launch::async, capture, document.snapshot("Could not capture page."),
                      std::move(indices));
}

// Called before the document is touched, so a file that is locked, broken or empty leaves it as it
// was. A missing password is told apart from every other PdfError, for which the file counts as
// invalid.
pdfobj::PageSource open_source(const SharedBytes& file) {
    try {
        pdfobj::PageSource source(file);
        if (source.page_count() == 0) throw AppError("The document has no pages.");
        return source;
    } catch (const pdfobj::PdfError& error) {
        const bool is_locked = error.kind() == pdfobj::PdfError::Kind::PasswordNeeded;
        throw AppError(is_locked ? AppError::PasswordRequired : AppError::InvalidPdf);
    }
}

// Puts new pages in the place of `count` others; these are gone from the document, but what leads
// to them leads to the new ones. `make` answers the new pages, and may fill the emptied ones that
// it gets. All other pages keep their labels.
template <typename MakePages>
void put_pages(const pdfobj::Document& objects, std::size_t start, std::size_t count,
               std::size_t new_count, MakePages make) {
    std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(objects);
    // Only `start` is compared with the end here. That `count` pages follow it is for the caller
    // to ensure, as replace_pages does with check_replaced_range(). A start equal to the number of
    // pages appends.
    if (start > pages.size() || pages.size() - count + new_count > max_pages) {
        throw AppError("Could not insert the page.");
    }
    const std::vector<pdfobj::PageLabel> labels = pdfobj::read_page_labels(objects, pages.size());
    const auto first = pages.begin() + static_cast<std::ptrdiff_t>(start);
    const auto last = first + static_cast<std::ptrdiff_t>(count);
    const auto middle = first + static_cast<std::ptrdiff_t>(std::min(count, new_count));
    // Old pages are reused as far as new ones need a place: 2 pages for 3 refill two and remove
    // one, 3 pages for 1 refill one and remove none. Both lists are copies, as the erase below
    // ends the use of the iterators.
    const std::vector<QPDFObjectHandle> refilled(first, middle);
    const std::vector<QPDFObjectHandle> removed(middle, last);
    pages.erase(first, last);
    // From here on `pages` holds only those that stay.
    pdfobj::clear_pages(objects, pages, refilled);
    pdfobj::remove_pages(objects, pages, removed);
    // The new pages are made only after the old ones are cleared and removed, so that the clearing
    // cannot touch what is filled in.
    const std::vector<QPDFObjectHandle> new_pages = make(refilled);
    pages.insert(pages.begin() + static_cast<std::ptrdiff_t>(start), new_pages.begin(),
                 new_pages.end());
    pdfobj::set_pages(objects, pages);
    if (labels.empty()) return;
    std::vector<std::optional<pdfobj::PageLabel>> new_labels(labels.begin(), labels.end());
    // A refilled page keeps the label of its predecessor; the labels of removed pages go, and
    // additional pages get none. With start 2, three pages for one leave label 2 and put two empty
    // entries at 3; one page for three erases the labels 3 and 4.
    const auto place = new_labels.begin() + static_cast<std::ptrdiff_t>(start + refilled.size());
    new_labels.insert(new_labels.erase(place, place + static_cast<std::ptrdiff_t>(removed.size())),
                      new_count - refilled.size(), std::nullopt);
    pdfobj::write_page_labels(objects, new_labels);
}

// Between those of the pages around them.
void add_bookmarks(const pdfobj::Document& objects, std::size_t first_page,
                   const std::vector<pdfobj::BookmarkNode>& bookmarks) {
    if (bookmarks.empty()) return;
    std::vector<pdfobj::BookmarkNode> outline = pdfobj::read_outline(objects);
    // The outline is read when the new pages are already in place, so its page numbers are those
    // of the new order. After two pages are inserted at 3, the old page 3 is 5, and a bookmark to
    // it comes behind the new ones. If no bookmark leads that far, they go to the end.
    const auto next = std::ranges::find_if(
        outline, [&](const pdfobj::BookmarkNode& node) { return node.page >= first_page; });
    outline.insert(next, bookmarks.begin(), bookmarks.end());
    pdfobj::write_outline(objects, outline);
}

// Where new pages have none of their own, they are found under those of the pages before them.
void remove_bookmarks_to(const pdfobj::Document& objects, std::size_t start, std::size_t count) {
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    pdfobj::ObjectSet replaced;
    // For a plain insertion `count` is 0, the set stays empty and no bookmark is removed.
    for (std::size_t page = start; page < std::min(start + count, pages.size()); ++page)
        replaced.insert(pdfobj::id_of(pages[page]));
    pdfobj::Destinations destinations(objects);
    if (!replaced.empty()) pdfobj::remove_bookmarks(objects, destinations, replaced);
}

Insertion put_pages_of(pdf::EngineDocument& document, std::size_t start, std::size_t count,
                       const pdfobj::PageSource& source, const TakeAlong& take_along) {
    // The cast loses nothing in a change that succeeds, as put_pages refuses a total above 65535
    // pages.
    Insertion insertion{static_cast<std::uint16_t>(source.page_count())};
    edit_objects(document, "Could not insert the page.", [&](const pdfobj::Document& objects) {
        // Asked before any page comes in, while each document still tells only of itself;
        // settle_tags() needs the answer after the pages are joined.
        const pdfobj::Tagged tagged =
            pdfobj::together(pdfobj::is_tagged(source.document()), pdfobj::is_tagged(objects));
        const std::vector<pdfobj::BookmarkNode> bookmarks =
            source.bookmarks_to(all_pages(source.page_count()), start);
        // This has to come before put_pages, since the old pages stand at `start` only until then.
        // The new bookmarks are added at the end, when the pages they lead to are there.
        if (!bookmarks.empty()) remove_bookmarks_to(objects, start, count);
        put_pages(objects, start, count, source.page_count(), [&](const auto& emptied) {
            return source.import_pages(objects, all_pages(source.page_count()), emptied);
        });
        pdfobj::settle_tags(objects, tagged);
        take_along(source.document(), objects);
        add_bookmarks(objects, start, bookmarks);
        insertion.ends_standards_claim = pdf::withdraw_standards_claim(objects);
    });
    return insertion;
}

// When no page stays, nothing else may: title and attachments told of what is gone, and others
// belong to what is there now.
void become(pdf::EngineDocument& document, const SharedBytes& file) {
    try {
        // Everything of the new file is written out as the new content, and the redaction marks
        // are noted from the same copy.
        const pdfobj::Document whole = pdfobj::whole_copy(file);
        document.replace(share(pdfobj::write_document(whole)));
        pdf::note_redaction_marks(document, whole);
    } catch (const pdfobj::PdfError&) {
        throw AppError("Could not insert the page.");
    }
}

}  // namespace

std::vector<RemovedPage> delete_pages(pdf::EngineDocument& document,
                                      const std::vector<std::uint16_t>& indices) {
    const std::vector<std::uint16_t> doomed = distinct_pages(document, indices);
    const std::size_t count = page_count(document);
    // Compared after repeated indexes are gone: {0, 0} in a document of two pages deletes one page
    // and is allowed.
    if (count <= doomed.size()) throw AppError("Cannot delete every page.");
    if (doomed.empty()) return {};
    std::future<std::vector<RemovedPage>> removed = begin_capture(document, doomed);
    std::vector<std::size_t> order;
    // set_difference needs both lists ascending, which all_pages and distinct_pages provide. Five
    // pages without {1, 3} leave {0, 2, 4}.
    std::ranges::set_difference(all_pages(count), doomed, std::back_inserter(order));
    set_order(document, order, "Could not delete the page.");
    return removed.get();
}

void move_pages(pdf::EngineDocument& document, const std::vector<std::uint16_t>& new_order) {
    const std::size_t count = page_count(document);
    if (new_order.size() != count) throw AppError("Order must list every page once.");
    // As there are as many entries as pages, none out of range and none twice, every page must be
    // listed; no search for missing ones is needed.
    std::vector<bool> seen(count);
    for (const std::uint16_t index : new_order) {
        if (index >= count || seen[index]) throw AppError("Invalid page order.");
        seen[index] = true;
    }
    set_order(document, {new_order.begin(), new_order.end()}, "Could not reorder pages.");
}

std::vector<std::uint16_t> duplicate_pages(pdf::EngineDocument& document,
                                           const std::vector<std::uint16_t>& indices) {
    if (indices.empty()) throw AppError("No pages selected.");
    const std::vector<std::uint16_t> originals = distinct_pages(document, indices);
    // Checked before the loop, so that every place of a copy fits into the 16 bits it is cast to.
    if (page_count(document) + originals.size() > max_pages) {
        throw AppError("Could not duplicate page.");
    }
    std::vector<std::size_t> order;
    std::vector<std::uint16_t> inserted;
    for (std::size_t page = 0; page < page_count(document); ++page) {
        order.push_back(page);
        if (!std::ranges::binary_search(originals, page)) continue;
        // The size before the copy is added is the place where the copy will stand. Of three
        // pages, copying 0 and 2 gives the order 0, 0, 1, 2, 2 and the answer {1, 4}.
        inserted.push_back(static_cast<std::uint16_t>(order.size()));
        order.push_back(page);
    }
    set_order(document, order, "Could not duplicate page.");
    return inserted;
}

void insert_blank_page(pdf::EngineDocument& document, std::uint16_t at_index, float width,
                       float height) {
    static constexpr const char* failure = "Could not insert a blank page.";
    // Infinity would pass the comparison with 0, so finiteness is asked for as well. An index
    // equal to the page count is allowed below and puts the page last.
    const bool has_size = std::isfinite(width) && std::isfinite(height) && width > 0 && height > 0;
    if (!has_size || at_index > page_count(document)) throw AppError(failure);
    const std::string page = "<</Type/Page/MediaBox[0 0 " + pdf_real(width) + " " +
                             pdf_real(height) + "]/Resources<<>>>>";
    edit_objects(document, failure, [&](const pdfobj::Document& objects) {
        // Nothing is replaced, so no emptied page is handed over. The page is made an indirect
        // object because the page tree refers to its pages by reference.
        put_pages(objects, at_index, 0, 1, [&](const auto&) {
            return std::vector{objects.qpdf().makeIndirectObject(QPDFObjectHandle::parse(page))};
        });
    });
}

Insertion insert_pages(pdf::EngineDocument& document, std::uint16_t at_index,
                       const SharedBytes& file, const TakeAlong& take_along) {
    return put_pages_of(document, at_index, 0, open_source(file), take_along);
}

void check_replaced_range(pdf::EngineDocument& document, std::uint16_t start, std::uint16_t count) {
    if (count == 0) throw AppError("Nothing selected to replace.");
    // Summed as std::size_t: 65000 and 1000 are compared as 66000.
    if (std::size_t{start} + count > page_count(document)) {
        throw AppError("Page range out of bounds.");
    }
}

Replacement replace_pages(pdf::EngineDocument& document, std::uint16_t start, std::uint16_t count,
                          const SharedBytes& file, const TakeAlong& take_along) {
    check_replaced_range(document, start, count);
    const pdfobj::PageSource source = open_source(file);
    std::vector<std::uint16_t> replaced(count);
    std::iota(replaced.begin(), replaced.end(), start);
    // Begun before either way of replacing, as the snapshot must still show the old pages.
    std::future<std::vector<RemovedPage>> removed = begin_capture(document, std::move(replaced));
    Insertion inserted{static_cast<std::uint16_t>(source.page_count())};
    // With every page replaced, the file becomes the document, unless it has locked attachments;
    // then its pages are put in like any others. In become() `take_along` is not called, and
    // ends_standards_claim stays false.
    if (count == page_count(document) && !source.document().has_locked_attachments()) {
        become(document, file);
    } else {
        inserted = put_pages_of(document, start, count, source, take_along);
    }
    return {removed.get(), inserted};
}

}  // namespace orvan::pages
