/*
 * Keeps the redaction marks of a document and finds the annotations that are in their way. A
 * change to the marks takes the whole list, alters this copy and writes it back through keep,
 * which also returns it as the new state. Marks that aren't the program's own can be listed but
 * not deleted. Obstacles are worked out from the marks each time: find_obstacles reports them from
 * a copy of the process, and delete_obstacles removes them from the document itself.
 */
#include "marks.h"

#include <algorithm>
#include <map>

#include "base/app_error.h"
#include "base/json_records.h"
#include "base/packed_values.h"
#include "base/unicode.h"
#include "marked_annotations.h"
#include "pdf/object_edit.h"
#include "pdf/redaction_marks.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::redact {

namespace {

using pdf::EngineDocument;

Obstacle describe(QPDFObjectHandle annotation, const MarkedPage& page) {
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page);
    // The value is there: annotations_across_marks has already read this rectangle and throws
    // where it can't.
    const Rect area = pdfobj::read_rect(annotation.getKey("/Rect")).value().normalised();
    QPDFObjectHandle kind = annotation.getKey("/Subtype");
    // The last member is false for signature fields, which delete_obstacles leaves in place.
    return {static_cast<std::uint16_t>(page.index), pdfobj::pdf_rect_to_norm(frame, area),
            kind.isName() ? repaired_utf8(kind.getName().substr(1)) : "",
            !is_signature_field(annotation)};
}

// In a copy of the process: only what an annotation draws tells whether it is in the way.
std::vector<Obstacle> find_in(EngineDocument& document) {
    const Marks& marks = pdf::redaction_marks(document);
    const pdfobj::Document objects = pdf::read_objects(document, removal_failure);
    std::vector<Obstacle> obstacles;
    for (const MarkedPage& page : find_marked_pages(objects, areas_of(marks))) {
        for (const QPDFObjectHandle& annotation : annotations_across_marks(page))
            obstacles.push_back(describe(annotation, page));
    }
    return obstacles;
}

[[noreturn]] void refuse_foreign_mark() {
    throw AppError(
        "This redaction mark was created in another app, so OrvanPDF can't change it. Remove it in "
        "the app that made it.");
}

Area read_area(const nlohmann::json& value) {
    return read_members(value, "struct RedactionMark", Member{"page", &Area::page, read_u16},
                        Member{"rect", &Area::rect, read_norm_rect});
}

// The marks are taken by value, as the caller gets the same list back after it is stored.
Marks keep(EngineDocument& document, Marks marks) {
    pdf::set_redaction_marks(document, marks);
    return marks;
}

}  // namespace

std::vector<Area> read_areas(const nlohmann::json& value) {
    return read_list(value, read_area);
}

std::vector<Area> areas_of(const Marks& marks) {
    std::vector<Area> areas;
    for (const pdfobj::RedactionMark& mark : marks)
        areas.push_back({mark.page, mark.rect});
    return areas;
}

void write_mark(JsonWriter& json, const pdfobj::RedactionMark& mark) {
    json.object({{"id", mark.id},
                 {"page", mark.page},
                 {"rect", mark.rect, write_norm_rect},
                 {"fill", mark.fill},
                 {"owned", mark.is_own()}});
}

// Page indexes start at 0, so with 3 pages index 2 passes and 3 throws. find_marked_pages relies
// on such a check, as it takes pages by index.
void require_pages(EngineDocument& document, const std::vector<Area>& areas) {
    for (const Area& area : areas) {
        if (area.page < document.pdfium().page_count()) continue;
        throw AppError("Page index " + std::to_string(area.page) + " is out of range.");
    }
}

Marks add_marks(EngineDocument& document, const std::vector<Area>& areas) {
    // Checked before the list is touched, so one bad area means that none is added. No areas leave
    // the document unwritten.
    require_pages(document, areas);
    Marks marks = pdf::redaction_marks(document);
    if (areas.empty()) return marks;
    for (const Area& area : areas)
        marks.push_back(pdfobj::new_redaction_mark(area.page, area.rect));
    return keep(document, std::move(marks));
}

Marks add_page_marks(EngineDocument& document, std::vector<std::uint16_t> pages) {
    // unique drops only equal neighbours, so the pages have to be sorted first: 3, 1, 3 becomes 1,
    // 3 and gives two marks.
    std::sort(pages.begin(), pages.end());
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    std::vector<Area> areas;
    // In page-relative coordinates this rectangle starts at a corner and has width and height 1,
    // so it covers the whole page.
    for (const std::uint16_t page : pages)
        areas.push_back({page, {0, 0, 1, 1}});
    return add_marks(document, areas);
}

Marks delete_mark(EngineDocument& document, const std::string& id) {
    Marks marks = pdf::redaction_marks(document);
    const auto has_id = [&](const pdfobj::RedactionMark& mark) { return mark.id == id; };
    const auto found = std::find_if(marks.begin(), marks.end(), has_id);
    if (found == marks.end()) {
        throw AppError("That redaction mark is no longer on this document.");
    }
    // Asked before the erasing, so a foreign mark stays and the document isn't written.
    if (!found->is_own()) refuse_foreign_mark();
    std::erase_if(marks, has_id);
    return keep(document, std::move(marks));
}

Marks clear_marks(EngineDocument& document, std::optional<std::uint16_t> page) {
    Marks marks = pdf::redaction_marks(document);
    // Without a page, the marks of all pages are in scope.
    const auto in_scope = [&](const pdfobj::RedactionMark& mark) {
        return !page || mark.page == *page;
    };
    const bool has_any = std::any_of(marks.begin(), marks.end(), in_scope);
    const std::size_t removed = std::erase_if(
        marks, [&](const pdfobj::RedactionMark& mark) { return in_scope(mark) && mark.is_own(); });
    // If own and foreign marks are mixed, the own ones go and the foreign ones stay without an
    // error. Only when nothing could be removed does a foreign mark lead to a refusal. With no
    // marks in scope the list comes back unchanged.
    if (removed > 0) return keep(document, std::move(marks));
    if (has_any) refuse_foreign_mark();
    return marks;
}

std::vector<Obstacle> find_obstacles(pdf::Engine& engine, const std::string& document_id) {
    return engine.request_apart(pdf::RequestKind::ReadDocument, document_id, removal_failure,
                                find_in);
}

void delete_obstacles(EngineDocument& document) {
    const Marks marks = pdf::redaction_marks(document);
    pdf::edit_objects(document, removal_failure, [&](const pdfobj::Document& objects) {
        std::vector<QPDFObjectHandle> pages;
        pdfobj::ObjectSet obstacles;
        // Uses the same test as find_in, so what is deleted here is what was reported, except
        // signature fields. Ids are collected over all pages first and removed in one go, with
        // their answers and field values. The marks themselves stay.
        for (const MarkedPage& page : find_marked_pages(objects, areas_of(marks))) {
            pages.push_back(page.page);
            for (const QPDFObjectHandle& found : annotations_across_marks(page))
                if (!is_signature_field(found)) obstacles.insert(pdfobj::id_of(found));
        }
        remove_annotations(objects, pages, std::move(obstacles));
    });
}

std::vector<MarkedPage> find_marked_pages(const pdfobj::Document& objects,
                                          const std::vector<Area>& areas) {
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    std::map<std::size_t, MarkedPage> marked;
    for (const Area& area : areas) {
        // The first area of a page creates its entry and later ones add to its marks. Index, page
        // and frame are set again with the same values.
        MarkedPage& page = marked[area.page];
        page.document = &objects;
        page.index = area.page;
        // Throws std::out_of_range for a page that doesn't exist.
        page.page = pages.at(area.page);
        page.frame = pdfobj::displayed_visible_frame(page.page);
        page.marks.push_back(pdfobj::norm_rect_to_pdf(page.frame, area.rect));
    }
    std::vector<MarkedPage> list;
    for (auto& [index, page] : marked) {
        // Done once for each page, before anybody gets the list: later steps compare annotations
        // by object id, which direct objects don't have.
        pdfobj::make_objects_of_annotations(objects, page.page);
        list.push_back(std::move(page));
    }
    return list;
}

}  // namespace orvan::redact
