/*
 * Turns /Redact annotations into RedactionMark values and back, with areas relative to the visible
 * frame of the page. Reading lists the marks of all programs, one for each area; writing replaces
 * only those whose /NM begins with own_prefix. That prefix is all that tells own marks from
 * others, in the document as in the id of a mark, so new names have to begin with it.
 */
#include "redaction_marks.h"

#include <algorithm>
#include <limits>
#include <set>

#include "../appearances/form.h"
#include "../page_tree.h"
#include "../text_string.h"
#include "annotation_places.h"
#include "base/app_error.h"
#include "base/numbers.h"
#include "base/uuid.h"
#include "dictionary_parts.h"
#include "object_set.h"
#include "page_annotations.h"
#include "page_frame.h"

namespace orvan::pdfobj {

namespace {

constexpr std::string_view own_prefix = "orvanpdf-redact-";
constexpr std::array<float, 3> outline_color = {0.859F, 0.204F, 0.145F};
constexpr double outline_margin = 1.5;  // so that the outline stands around the area

std::string name_of(QPDFObjectHandle annotation) {
    return pdf_object_text(annotation.getKey("/NM")).value_or("");
}

std::string number_text(QPDFObjectHandle annotation) {
    const ObjectId id = id_of(annotation);
    return std::to_string(id.number) + "-" + std::to_string(id.generation);
}

// Without a name the object's number serves: object 12 of generation 0 becomes "12-0".
std::string id_text(QPDFObjectHandle annotation) {
    return pdf_object_text(annotation.getKey("/NM")).value_or(number_text(annotation));
}

// One for each quadrilateral, else the whole rectangle.
std::vector<Rect> areas_of(QPDFObjectHandle annotation) {
    QPDFObjectHandle quads = annotation.getKey("/QuadPoints");
    std::vector<Rect> areas = read_quads(quads);
    // Each quadrilateral takes 8 numbers, so 2 areas need an array of exactly 16. If any part of
    // the array is unreadable, the whole /Rect is taken instead, and nothing that was marked is
    // left out.
    const bool is_whole =
        quads.isArray() && areas.size() * 8 == static_cast<std::size_t>(quads.getArrayNItems());
    if (is_whole && !areas.empty()) return areas;
    const std::vector<double> rect = numbers_in(annotation.getKey("/Rect"));
    if (rect.size() != 4) {
        throw AppError(
            "A redaction mark in this document has no readable area, so the marks could not be "
            "listed.");
    }
    return {{rect[0], rect[1], rect[2], rect[3]}};
}

// One number is a grey, three are RGB and four are CMYK: 0, 1, 1, 0.2 gives a `light` of 0.8 and
// so 0.8, 0, 0. Black is the answer for all else: no colour, one with parts that are no numbers,
// or a mark with an overlay in /RO.
std::array<float, 3> fill_of(QPDFObjectHandle annotation) {
    QPDFObjectHandle color = annotation.getKey("/IC");
    const std::vector<double> n = numbers_in(color);
    if (annotation.hasKey("/RO") || !color.isArray() ||
        n.size() != static_cast<std::size_t>(color.getArrayNItems())) {
        return {};
    }
    const auto rgb = [](double r, double g, double b) {
        return std::array{static_cast<float>(r), static_cast<float>(g), static_cast<float>(b)};
    };
    if (n.size() == 1) return rgb(n[0], n[0], n[0]);
    if (n.size() == 3) return rgb(n[0], n[1], n[2]);
    if (n.size() != 4) return {};
    const double light = 1 - n[3];
    return rgb((1 - n[0]) * light, (1 - n[1]) * light, (1 - n[2]) * light);
}

std::string new_name() {
    return std::string(own_prefix) + random_uuid();
}

// A red line around the area.
QPDFObjectHandle appearance(const Document& document, const Rect& around) {
    const double width = around.right - around.left;
    const double height = around.top - around.bottom;
    // A line is drawn half to each side of its path, so the path keeps 0.5 from the edges. For an
    // area 100 wide the form is 103 wide and the path runs from 0.5 to 102.5, which makes the line
    // fill 0 to 103 and leaves 0.5 free around the area.
    const std::string content = drawn_color(outline_color, "RG") + "1 w 0.5 0.5 " +
                                drawn_number(width - 1) + drawn_number(height - 1) + "re S";
    return new_form_xobject(document, QPDFObjectHandle::newDictionary(), content,
                            static_cast<float>(width), static_cast<float>(height));
}

QPDFObjectHandle new_annotation(const Document& document, const RedactionMark& mark,
                                const Rect& area) {
    // Only /Rect and the picture have the margin. /QuadPoints holds the exact area, and areas_of()
    // prefers it, so a mark does not grow each time it is read and written.
    const Rect around{area.left - outline_margin, area.bottom - outline_margin,
                      area.right + outline_margin, area.top + outline_margin};
    // The flag: it is printed.
    QPDFObjectHandle annotation = QPDFObjectHandle::parse("<</Type/Annot/Subtype/Redact/F 4>>");
    annotation.replaceKey("/NM", QPDFObjectHandle::newString(mark.id));
    annotation.replaceKey("/Rect",
                          number_array({around.left, around.bottom, around.right, around.top}));
    // Upper left, upper right, lower left, lower right. With just one quadrilateral the mark is
    // read back under its plain id, without "#q".
    annotation.replaceKey("/QuadPoints",
                          number_array({area.left, area.top, area.right, area.top, area.left,
                                        area.bottom, area.right, area.bottom}));
    annotation.replaceKey("/IC", number_array({mark.fill[0], mark.fill[1], mark.fill[2]}));
    annotation.replaceKey("/C",
                          number_array({outline_color[0], outline_color[1], outline_color[2]}));
    annotation.replaceKey("/AP",
                          QPDFObjectHandle::newDictionary({{"/N", appearance(document, around)}}));
    return document.qpdf().makeIndirectObject(annotation);
}

// The ids are collected first, and the page lets go of the marks before their objects are erased,
// so that /Annots does not name objects that are gone. A picture that stands directly in its mark
// needs no erasing of its own.
void remove_own_marks(const Document& document, QPDFObjectHandle page) {
    ObjectSet marks, appearances;
    for (PageAnnotation& annotation : page_annot_refs(page)) {
        if (!is_own_redaction_mark(annotation.object)) continue;
        marks.insert(id_of(annotation.object));
        QPDFObjectHandle picture = entry_of(annotation.object.getKey("/AP"), "/N");
        if (picture.isIndirect()) appearances.insert(id_of(picture));
    }
    if (marks.empty()) return;
    remove_annots_from_page(page, marks);
    erase_objects(document, marks);
    erase_objects(document, appearances);
}

}  // namespace

bool is_redaction(QPDFObjectHandle annotation) {
    return entry_of(annotation, "/Subtype").isNameAndEquals("/Redact");
}

bool is_own_redaction_mark(std::string_view name) {
    return name.starts_with(own_prefix);
}

bool is_own_redaction_mark(QPDFObjectHandle annotation) {
    return is_redaction(annotation) && is_own_redaction_mark(name_of(annotation));
}

bool RedactionMark::is_own() const {
    return is_own_redaction_mark(id);
}

RedactionMark new_redaction_mark(std::uint16_t page, const NormRect& rect) {
    return {new_name(), page, rect, {}};
}

std::vector<RedactionMark> read_redaction_marks(const Document& document) {
    std::vector<RedactionMark> marks;
    std::set<std::string> ids;
    std::vector<QPDFObjectHandle> pages = read_pages(document);
    // Pages beyond the last one that a mark can name can't be marked here either.
    pages.resize(std::min<std::size_t>(pages.size(), std::numeric_limits<std::uint16_t>::max()));
    for (std::size_t index = 0; index < pages.size(); ++index) {
        const Glance page(pages[index], document.stored());
        for (const PageAnnotation& annotation : page_annot_refs(page)) {
            QPDFObjectHandle object = annotation.object;
            const Glance glance = page.beside(object);
            if (!glance.is_dictionary()) {
                if (object.isNull()) continue;
                // It might be a mark, so the list could be incomplete without anyone noticing.
                // Entries that are null are no annotations and are passed over above.
                throw AppError(
                    "A page annotation could not be read, so the redaction marks in this document "
                    "could not be listed.");
            }
            if (!glance.entry("/Subtype").isNameAndEquals("/Redact")) continue;
            const PageFrame frame = displayed_visible_frame(pages[index]);
            // Ids have to differ within the whole document. If "a" is taken, object 12 gets
            // "a-12-0", and the number is added again until the id is new. The beginning stays the
            // same, so is_own() is not affected.
            std::string id = id_text(object);
            while (!ids.insert(id).second)
                id += "-" + number_text(object);
            const std::array<float, 3> fill = fill_of(object);
            const std::vector<Rect> areas = areas_of(object);
            for (std::size_t n = 0; n < areas.size(); ++n) {
                // A mark with two areas becomes two, "a#q0" and "a#q1", with the same fill.
                marks.push_back({areas.size() == 1 ? id : id + "#q" + std::to_string(n),
                                 static_cast<std::uint16_t>(index),
                                 pdf_rect_to_norm(frame, areas[n]), fill});
            }
        }
    }
    return marks;
}

// Takes a page, a list of annotations or a single annotation: the object itself is looked at as
// well as what it holds.
bool holds_redaction_mark(QPDFObjectHandle object) {
    std::vector<QPDFObjectHandle> annotations =
        object.isArray() ? object.getArrayAsVector() : values_under(object, "/Annots");
    annotations.push_back(object);
    return std::ranges::any_of(annotations, is_redaction);
}

// The new names have the same prefix, so the marks stay own ones, but no longer share their ids
// with those of a page that this one was copied from.
void rename_redaction_marks(QPDFObjectHandle page) {
    for (PageAnnotation& annotation : page_annot_refs(page)) {
        QPDFObjectHandle mark = annotation.object;
        if (!is_own_redaction_mark(mark)) continue;
        mark.replaceKey("/NM", QPDFObjectHandle::newString(new_name()));
    }
}

// `marks` is the full new state: own marks that are not in it are gone afterwards, and an empty
// list removes them all. Marks of other programs may be in the list, as read_redaction_marks()
// gives them; they are skipped because their annotations were never removed.
void write_redaction_marks(const Document& document, const std::vector<RedactionMark>& marks) {
    std::vector<QPDFObjectHandle> pages = read_pages(document);
    for (QPDFObjectHandle& page : pages)
        remove_own_marks(document, page);
    for (const RedactionMark& mark : marks) {
        if (!mark.is_own()) continue;
        if (mark.page >= pages.size())
            throw AppError("Mark refers to a page that no longer exists.");
        QPDFObjectHandle page = pages[mark.page];
        // The same frame as in reading, so that an area comes back to where it was.
        const Rect area = norm_rect_to_pdf(displayed_visible_frame(page), mark.rect);
        append_page_annots(page, new_annotation(document, mark, area));
    }
}

}  // namespace orvan::pdfobj
