/*
 * Puts drawings on their pages as annotations and later reads from these where they have gone.
 * LaidDrawings gives each page concerned a new list to add to, and holds the former one until
 * take_back puts it back. The handles in annotations_ refer to the dictionaries that were added to
 * the pages, so what is changed in them there shows when they are read.
 */
#include "base/app_error.h"
#include "base/json_records.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_frame.h"
#include "text_edits.h"

namespace orvan::edit {

namespace {

QPDFObjectHandle annotation_of(const HeldDrawing& drawing, const pdfobj::PageFrame& frame) {
    std::vector<Rect> quads;
    for (const NormRect& place : drawing.places)
        quads.push_back(pdfobj::norm_rect_to_pdf(frame, place));
    QPDFObjectHandle annotation = QPDFObjectHandle::newDictionary();
    annotation.replaceKey(
        "/Subtype", QPDFObjectHandle::newName(drawing.is_highlight ? "/Highlight" : "/Square"));
    pdfobj::set_areas(annotation, quads, drawing.is_highlight);
    return annotation;
}

}  // namespace

HeldDrawing read_held_drawing(const nlohmann::json& value) {
    auto drawing =
        read_members(value, "struct HeldDrawing", Member{"page", &HeldDrawing::page, read_u64},
                     Member{"isHighlight", &HeldDrawing::is_highlight, read_flag},
                     Member{"places", &HeldDrawing::places, list_of(read_norm_rect)});
    // Without a place there would be no area to give to the annotation, and none to read back.
    if (drawing.places.empty()) throw ValueError("expected a place");
    return drawing;
}

void write_places(JsonWriter& json, const std::vector<HeldDrawing>& drawings) {
    json.list(drawings, [](JsonWriter& list, const HeldDrawing& drawing) {
        list.list(drawing.places, write_norm_rect);
    });
}

LaidDrawings::LaidDrawings(const std::vector<QPDFObjectHandle>& pages,
                           std::vector<HeldDrawing> drawings)
    : pages_(pages), drawings_(std::move(drawings)) {
    for (const HeldDrawing& drawing : drawings_) {
        if (drawing.page >= pages_.size())
            throw AppError("Page index " + std::to_string(drawing.page) + " is out of range.");
        QPDFObjectHandle page = pages_[drawing.page];
        // Only the first drawing of a page saves its list. For a second one /Annots is already the
        // copy, and saving that would leave the drawings on the page.
        if (!lists_.contains(drawing.page)) {
            QPDFObjectHandle own = page.getKey("/Annots");
            lists_[drawing.page] = own;
            // A new array even where the page has one: appending to that would change the very
            // list that lists_ keeps.
            page.replaceKey("/Annots", QPDFObjectHandle::newArray(
                                           own.isArray() ? own.getArrayAsVector()
                                                         : std::vector<QPDFObjectHandle>()));
        }
        annotations_.push_back(annotation_of(drawing, pdfobj::displayed_visible_frame(page)));
        page.getKey("/Annots").appendItem(annotations_.back());
    }
}

std::vector<HeldDrawing> LaidDrawings::take_back() {
    for (std::size_t i = 0; i < drawings_.size(); ++i) {
        HeldDrawing& drawing = drawings_[i];
        const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(pages_[drawing.page]);
        std::vector<Rect> areas = pdfobj::read_quads(annotations_[i].getKey("/QuadPoints"));
        // What has no quads, as a square, is found by its rectangle.
        if (areas.empty()) areas.push_back(*pdfobj::read_rect(annotations_[i].getKey("/Rect")));
        drawing.places.clear();
        for (const Rect& area : areas)
            drawing.places.push_back(pdfobj::pdf_rect_to_norm(frame, area));
    }
    for (auto& [page, list] : lists_) {
        // A page that had no /Annots loses the key again.
        if (list.isNull()) {
            pages_[page].removeKey("/Annots");
        } else {
            pages_[page].replaceKey("/Annots", list);
        }
    }
    // This moves the drawings out, so it can be called only once.
    return std::move(drawings_);
}

}  // namespace orvan::edit
