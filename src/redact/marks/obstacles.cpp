/*
 * Works out which annotations lie across the edge of a redaction mark, and either tells of them or
 * deletes them. Both ways turn the document's marks into areas, find the pages these lie on and
 * ask annotations_across_marks() about each page. Telling goes through request_apart(), while
 * deleting edits the objects of the document itself. Signature fields are told of with can_go
 * false and stay when the others are deleted.
 */
#include "obstacles.h"

#include "base/app_error.h"
#include "base/packed_values.h"
#include "base/unicode.h"
#include "marked_annotations.h"
#include "marks.h"
#include "pdf/object_edit.h"
#include "pdf/redaction_marks.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::redact {

namespace {

std::vector<MarkedPage> marked_pages(const pdfobj::Document& objects, const Marks& marks) {
    std::vector<Area> areas;
    for (const pdfobj::RedactionMark& mark : marks)
        areas.push_back({mark.page, mark.rect});
    return find_marked_pages(objects, areas);
}

Obstacle describe(QPDFObjectHandle annotation, const MarkedPage& page) {
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page);
    // value() throws without a readable /Rect, so an annotation has to have a place to come here.
    const Rect area = pdfobj::read_rect(annotation.getKey("/Rect")).value().normalised();
    // QPDF keeps the slash of a name, so "/Link" has to lose its first character. A /Subtype that
    // is no name gives an empty kind.
    QPDFObjectHandle kind = annotation.getKey("/Subtype");
    return {static_cast<std::uint16_t>(page.index), pdfobj::pdf_rect_to_norm(frame, area),
            kind.isName() ? repaired_utf8(kind.getName().substr(1)) : "",
            !is_signature_field(annotation)};
}

// In a copy of the process: only what an annotation draws tells whether it is in the way.
std::vector<Obstacle> find_in(pdf::EngineDocument& document) {
    const Marks& marks = pdf::redaction_marks(document);
    const pdfobj::Document objects = pdf::read_objects(document, removal_failure);
    std::vector<Obstacle> obstacles;
    for (const MarkedPage& page : marked_pages(objects, marks)) {
        for (const QPDFObjectHandle& annotation : annotations_across_marks(page))
            obstacles.push_back(describe(annotation, page));
    }
    return obstacles;
}

}  // namespace

std::vector<Obstacle> find_obstacles(pdf::Engine& engine, const std::string& document_id) {
    return engine.request_apart(pdf::RequestKind::ReadDocument, document_id, removal_failure,
                                find_in);
}

void delete_obstacles(pdf::EngineDocument& document) {
    const Marks marks = pdf::redaction_marks(document);
    pdf::edit_objects(document, removal_failure, [&](const pdfobj::Document& objects) {
        std::vector<QPDFObjectHandle> pages;
        pdfobj::ObjectSet obstacles;
        // All pages are searched before anything is removed, so each search sees the annotations
        // as they were.
        for (const MarkedPage& page : marked_pages(objects, marks)) {
            pages.push_back(page.page);
            for (const QPDFObjectHandle& found : annotations_across_marks(page))
                if (!is_signature_field(found)) obstacles.insert(pdfobj::id_of(found));
        }
        remove_annotations(objects, pages, std::move(obstacles));
    });
}

}  // namespace orvan::redact
