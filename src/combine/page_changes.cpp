/*
 * Carries out page operations on an open document: delete, move, duplicate, insert and replace.
 * Indexes are checked against the page count first; then edit_objects() opens a snapshot in the
 * object model, runs the change there and hands the written bytes back to the document. Removed
 * pages are captured as files of their own before the change, while they still exist. Most changes
 * are expressed as a list of old page indexes in their new order, and new pages go in through
 * put_pages_at().
 */
#include "page_changes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/numbers.h"
#include "base/parallel.h"
#include "new_files.h"
#include "page_import.h"
#include "page_labels.h"
#include "page_order.h"
#include "pdf/app_error.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"

namespace orvan::combine {

namespace {

constexpr std::size_t max_pages = 65535;  // that page indexes can name

std::size_t page_count(pdf::EngineDocument& document) {
    return static_cast<std::size_t>(document.pdfium().page_count());
}

// Changes the document's objects outside of PDFium, which then loads the result.
template <typename Edit>
void edit_objects(pdf::EngineDocument& document, const char* failure, Edit edit) {
    Bytes changed;
    try {
        const auto objects = pdfobj::Document::open(document.snapshot(failure));
        // Only then do the indexes mean the same pages to both.
        if (pdfobj::read_pages(objects).size() != page_count(document)) throw AppError(failure);
        edit(objects);
        changed = pdfobj::write_document(objects);
    } catch (const AppError&) {
        // Passed on as it is, since the edit chose this message itself, as put_pages_at() does for
        // a full document.
        throw;
    } catch (const std::exception&) {  // the object model's words are not for the user
        throw AppError(failure);
    }
    // Reached only after the edit and the writing have succeeded, so a failure up to here leaves
    // the document as it was.
    document.replace(share(std::move(changed)));
}

std::vector<std::size_t> all_pages(std::size_t count) {
    std::vector<std::size_t> order(count);
    std::iota(order.begin(), order.end(), std::size_t{0});
    return order;
}

// Each once, ascending.
std::vector<std::uint16_t> distinct_pages(pdf::EngineDocument& document,
                                          std::vector<std::uint16_t> indices) {
    std::ranges::sort(indices);
    // unique() drops neighbours only, hence the sorting: 4, 1, 4 becomes 1, 4.
    indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
    // After sorting, the last index is the largest, so one comparison covers them all.
    if (!indices.empty() && indices.back() >= page_count(document)) {
        throw AppError("Page index out of range.");
    }
    return indices;
}

std::vector<RemovedPage> capture_pages(pdf::EngineDocument& document,
                                       const std::vector<std::uint16_t>& indices) {
    const SharedBytes file = document.snapshot("Could not capture page.");
    std::vector<RemovedPage> pages(indices.size());
    try {
        // All pages are taken from the same snapshot. Each task writes its own slot, which keeps
        // the result in the order of `indices`.
        run_parallel(indices.size(), [&](std::size_t i, std::size_t) {
            pages[i] = {indices[i], share(extract_pages(file, {indices[i]}))};
        });
    } catch (const pdfobj::PdfError&) {
        throw AppError("Could not capture page.");
    }
    return pages;
}

pdfobj::Document open_source(const SharedBytes& file) {
    try {
        // Callers open the source before they edit, so an unreadable file is reported while the
        // document is still untouched.
        return pdfobj::Document::open(file);
    } catch (const pdfobj::PdfError&) {
        throw AppError(AppError::InvalidPdf);
    }
}

// Puts pages between the ones that are there, whose labels they push along.
void put_pages_at(const pdfobj::Document& objects, std::size_t at_index,
                  const std::vector<QPDFObjectHandle>& new_pages) {
    std::vector<QPDFObjectHandle> pages = free_pages(objects);
    // An index equal to the page count is allowed and appends.
    if (at_index > pages.size() || pages.size() + new_pages.size() > max_pages) {
        throw AppError("Could not insert the page.");
    }
    // The labels are read before set_pages() changes the pages they belong to.
    const std::vector<PageLabel> labels = read_page_labels(objects, pages.size());
    const auto place = static_cast<std::ptrdiff_t>(at_index);
    pages.insert(pages.begin() + place, new_pages.begin(), new_pages.end());
    set_pages(objects, pages);
    if (labels.empty()) return;
    std::vector<std::optional<PageLabel>> new_labels(labels.begin(), labels.end());
    // The new pages get no label of their own. With labels i, ii, 1 and two pages put in at index
    // 1, the list becomes i, none, none, ii, 1.
    new_labels.insert(new_labels.begin() + place, new_pages.size(), std::nullopt);
    write_page_labels(objects, new_labels);
}

}  // namespace

std::vector<RemovedPage> delete_pages(pdf::EngineDocument& document,
                                      const std::vector<std::uint16_t>& indices) {
    const std::vector<std::uint16_t> doomed = distinct_pages(document, indices);
    const std::size_t count = page_count(document);
    // `doomed` holds no duplicates, so the sizes compare properly: asking twice for page 0 of a
    // document with two pages removes one and is allowed.
    if (count <= doomed.size()) throw AppError("Cannot delete every page.");
    if (doomed.empty()) return {};
    std::vector<RemovedPage> removed = capture_pages(document, doomed);
    std::vector<std::size_t> order;
    // Both inputs must be ascending, which all_pages() and distinct_pages() provide. Five pages
    // without 1 and 3 leave 0, 2, 4.
    std::ranges::set_difference(all_pages(count), doomed, std::back_inserter(order));
    edit_objects(document, "Could not delete the page.",
                 [&](const pdfobj::Document& objects) { set_page_order(objects, order); });
    return removed;
}

void move_pages(pdf::EngineDocument& document, const std::vector<std::uint16_t>& new_order) {
    const std::size_t count = page_count(document);
    if (new_order.size() != count) throw AppError("Order must list every page once.");
    std::vector<bool> seen(count);
    for (const std::uint16_t index : new_order) {
        // With the right length, no index out of range and none seen twice, every page must occur
        // exactly once. The range test comes first, as `seen` has no place for a larger index.
        if (index >= count || seen[index]) throw AppError("Invalid page order.");
        seen[index] = true;
    }
    edit_objects(document, "Could not reorder pages.", [&](const pdfobj::Document& objects) {
        set_page_order(objects, {new_order.begin(), new_order.end()});
    });
}

std::vector<std::uint16_t> duplicate_pages(pdf::EngineDocument& document,
                                           const std::vector<std::uint16_t>& indices) {
    if (indices.empty()) throw AppError("No pages selected.");
    const std::vector<std::uint16_t> originals = distinct_pages(document, indices);
    // Checked before the loop, so the new indexes fit into 16 bits when they are narrowed there.
    if (page_count(document) + originals.size() > max_pages) {
        throw AppError("Could not duplicate page.");
    }
    std::vector<std::size_t> order;
    std::vector<std::uint16_t> inserted;
    for (std::size_t page = 0; page < page_count(document); ++page) {
        order.push_back(page);
        if (!std::ranges::binary_search(originals, page)) continue;
        // The original is already in `order`, so its size is the index that the copy is about to
        // take. Duplicating 0 and 2 of three pages gives the order 0, 0, 1, 2, 2 and returns 1 and
        // 4.
        inserted.push_back(static_cast<std::uint16_t>(order.size()));
        order.push_back(page);
    }
    edit_objects(document, "Could not duplicate page.",
                 [&](const pdfobj::Document& objects) { set_page_order(objects, order); });
    return inserted;
}

void insert_blank_page(pdf::EngineDocument& document, std::uint16_t at_index, float width,
                       float height) {
    static constexpr const char* failure = "Could not insert a blank page.";
    // Infinity would pass the comparison with zero, so finiteness is tested separately before the
    // numbers are written into the page.
    const bool has_size = std::isfinite(width) && std::isfinite(height) && width > 0 && height > 0;
    if (!has_size || at_index > page_count(document)) throw AppError(failure);
    edit_objects(document, failure, [&](const pdfobj::Document& objects) {
        put_pages_at(objects, at_index,
                     {objects.qpdf().makeIndirectObject(
                         QPDFObjectHandle::parse("<</Type/Page/MediaBox[0 0 " + pdf_real(width) +
                                                 " " + pdf_real(height) + "]/Resources<<>>>>"))});
    });
}

std::uint16_t insert_pages(pdf::EngineDocument& document, std::uint16_t at_index,
                           const SharedBytes& file) {
    const pdfobj::Document source = open_source(file);
    std::size_t count = 0;
    edit_objects(document, "Could not insert the page.", [&](const pdfobj::Document& objects) {
        // import_pages() alters the source while it prepares it, so `source` is opened for this
        // call alone.
        const std::vector<QPDFObjectHandle> pages = import_pages(objects, source);
        count = pages.size();
        put_pages_at(objects, at_index, pages);
    });
    // Nothing is cut off here: put_pages_at() has thrown if the total went beyond max_pages.
    return static_cast<std::uint16_t>(count);
}

void check_replaced_range(pdf::EngineDocument& document, std::uint16_t start, std::uint16_t count) {
    if (count == 0) throw AppError("Nothing selected to replace.");
    // The end may equal the page count: start 3 with count 2 needs at least five pages.
    if (std::size_t{start} + count > page_count(document)) {
        throw AppError("Page range out of bounds.");
    }
}

Replacement replace_pages(pdf::EngineDocument& document, std::uint16_t start, std::uint16_t count,
                          const SharedBytes& file) {
    check_replaced_range(document, start, count);
    const pdfobj::Document source = open_source(file);
    std::vector<std::uint16_t> doomed(count);
    std::iota(doomed.begin(), doomed.end(), start);
    Replacement replacement{capture_pages(document, doomed)};
    edit_objects(document, "Could not insert the page.", [&](const pdfobj::Document& objects) {
        // The document still has its old pages at this point, as edit_objects() replaces it only
        // after this edit returns.
        std::vector<std::size_t> order = all_pages(page_count(document));
        // Removal leaves the pages before `start` in place, so the new ones can go in at the same
        // index. With start 2 and count 3 of six pages, 0, 1, 5 remain and the new pages land
        // between 1 and 5.
        order.erase(order.begin() + start, order.begin() + start + count);
        set_page_order(objects, order);
        const std::vector<QPDFObjectHandle> pages = import_pages(objects, source);
        // Narrowed before the limit is checked, but for too many pages put_pages_at() throws and
        // the number is not returned.
        replacement.inserted_count = static_cast<std::uint16_t>(pages.size());
        put_pages_at(objects, start, pages);
    });
    return replacement;
}

}  // namespace orvan::combine
