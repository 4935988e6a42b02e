/*
 * Moves what cut annotations show onto pages appended to the document, and later moves what is
 * left of it back. The constructor makes one stage page for each annotation, empties the
 * annotation and adds the marks' areas for the new page, so that the caller's cutting reaches it.
 * put_back() reads the stages again, makes their content the appearance and drops these pages. The
 * two are tied by the object ids in staged_ and by the stages being the last pages, so nothing may
 * be appended or reordered in between.
 */
#include "staged_annotations.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/boxes.h"
#include "marked_annotations.h"
#include "pdf/object_edit.h"
#include "pdf/text/annotation_texts.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_order.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;

// Makes `content` all that the annotation shows. The whole /AP is replaced, so appearances for
// other states, such as /D and /R, go too.
void show(QPDFObjectHandle annotation, const pdfobj::Document& document, QPDFObjectHandle resources,
          const std::string& content) {
    QPDFObjectHandle form = pdfobj::new_stream(document, as_bytes(content));
    QPDFObjectHandle entries = form.getDict();
    entries.replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
    entries.replaceKey("/Subtype", QPDFObjectHandle::newName("/Form"));
    // With /BBox equal to /Rect and no /Matrix, viewers neither move nor scale the form: its
    // content is in the coordinates of the page, as it is on a stage.
    entries.replaceKey("/BBox", annotation.getKey("/Rect"));
    // Some viewers draw highlights anew that have no such settings.
    pdfobj::dictionary_in(resources, "/ExtGState");
    entries.replaceKey("/Resources", resources);
    annotation.replaceKey("/AP", QPDFObjectHandle::newDictionary({{"/N", form}}));
}

// As viewers do.
void draw_highlight(const pdfobj::Document& document, QPDFObjectHandle annotation) {
    pdfobj::DrawnColor color{1, 1, 0};
    QPDFObjectHandle stated = annotation.getKey("/C");
    // Only three numbers are read as RGB. An absent /C or one of another length leaves the yellow
    // above.
    if (stated.isArray() && stated.getArrayNItems() == 3) {
        for (int i = 0; i < 3; ++i)
            color[i] = static_cast<float>(pdfobj::number_of(stated.getArrayItem(i)).value_or(0));
    }
    const double opacity = pdfobj::number_of(annotation.getKey("/CA")).value_or(1);
    pdfobj::set_appearance(
        annotation,
        pdfobj::new_highlight_form(
            document, pdfobj::read_rect(annotation.getKey("/Rect")).value().normalised(),
            pdfobj::read_quads(annotation.getKey("/QuadPoints")), color,
            static_cast<float>(opacity)));
}

// Some viewers draw by these places, whatever the annotation shows.
void cut_places(QPDFObjectHandle annotation, const Boxes& marks) {
    std::vector<Rect> areas = pdfobj::read_quads(annotation.getKey("/QuadPoints"));
    if (areas.empty()) return;
    // Each mark cuts what the marks before it have left. An area from 0 to 100 under a mark from
    // 40 to 60 of full height becomes two, 0 to 40 and 60 to 100.
    for (const Rect& mark : marks) {
        std::vector<Rect> left;
        for (const Rect& area : areas) {
            // An area that the mark doesn't touch is kept whole, or it would be split along the
            // mark's edges for nothing.
            const bool is_cut = overlaps(area, {mark});
            for (const Rect& side : is_cut ? margins_of(mark) : Boxes{area})
                if (const Rect part = area.intersected(side); !part.empty()) left.push_back(part);
        }
        areas = std::move(left);
    }
    if (areas.empty()) {
        annotation.removeKey("/QuadPoints");
        return;
    }
    // What it draws lies in the rectangle as it is.
    const QPDFObjectHandle place = annotation.getKey("/Rect");
    pdfobj::set_areas(annotation, areas, true);
    annotation.replaceKey("/Rect", place);
}

void forget_words(QPDFObjectHandle comment, const Words& words) {
    const std::string said = pdfobj::pdf_object_text(comment.getKey("/Contents")).value_or("");
    // Without a result there is nothing to black out, and both /Contents and /RC stay as they are.
    const std::optional<std::string> left = blackened(said, words);
    if (!left) return;
    comment.replaceKey("/Contents", pdfobj::text_object(*left));
    comment.removeKey("/RC");  // the same with its looks
}

// In its place, without what it says and where it leads.
QPDFObjectHandle mere_drawing(const pdfobj::Document& document, QPDFObjectHandle page,
                              QPDFObjectHandle annotation) {
    QPDFObjectHandle drawing = QPDFObjectHandle::parse("<</Type/Annot/Subtype/Stamp>>");
    // Only these keys are carried over. Whatever else the annotation holds, such as /Contents, /A
    // or /Parent, stays behind with the old object.
    for (const char* key : {"/Rect", "/F", "/P", "/OC", "/BM", "/CA"})
        if (annotation.hasKey(key)) drawing.replaceKey(key, annotation.getKey(key));
    // It needs an object id of its own, by which put_back() finds it again.
    drawing = document.qpdf().makeIndirectObject(drawing);
    std::vector<QPDFObjectHandle> list = page.getKey("/Annots").getArrayAsVector();
    // Goes right before the old annotation, which is removed later, so the order in which
    // annotations cover each other stays.
    const auto place = std::ranges::find(list, id_of(annotation), pdfobj::id_of);
    list.insert(place, drawing);
    page.replaceKey("/Annots", QPDFObjectHandle::newArray(list));
    return drawing;
}

}  // namespace

StagedAnnotations::StagedAnnotations(pdf::EngineDocument& document, std::vector<Area>& areas)
    : document_(document) {
    const auto has_none = [](const MarkedPage& page) { return annotations_to_cut(page).empty(); };
    const pdfobj::Document present = pdf::read_objects(document, removal_failure);
    // Looks first without editing: when no annotation is to be cut, the document stays untouched,
    // staged_ stays empty and put_back() does nothing.
    if (std::ranges::all_of(find_marked_pages(present, areas), has_none)) return;
    pdf::edit_objects(document, removal_failure, [&](const pdfobj::Document& objects) {
        std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(objects), changed;
        // Gathered apart, because `areas` is being walked below and growing it there would
        // invalidate the iterators.
        std::vector<Area> marks;
        pdfobj::ObjectSet replaced;
        for (const MarkedPage& page : find_marked_pages(objects, areas)) {
            for (QPDFObjectHandle annotation : annotations_to_cut(page)) {
                if (is_text_markup(annotation)) {
                    // Has to come before cut_places(), as the highlight is drawn from the
                    // /QuadPoints, which that shortens or removes.
                    if (!annotation.hasKey("/AP")) draw_highlight(objects, annotation);
                    cut_places(annotation, page.marks);
                }
                // Read before the annotation is swapped below, since a mere drawing has no /AP
                // yet.
                const auto shown = pdfobj::shown_appearance(annotation);
                if (!shown) throw AppError(removal_failure);
                if (!is_signature_field(annotation) && !is_text_markup(annotation)) {
                    replaced.insert(id_of(annotation));
                    annotation = mere_drawing(objects, page.page, annotation);
                }
                // pages.size() is the index the stage is about to get: behind 10 pages the first
                // stage is page 10, the next one 11. The rect is taken over unchanged, which
                // relies on the stage having the same visible box as its page.
                for (const Area& area : areas)
                    if (area.page == page.index)
                        marks.push_back({static_cast<std::uint16_t>(pages.size()), area.rect});
                pages.push_back(pdf::stage_of(objects, page.page, *shown));
                staged_.push_back({id_of(annotation), id_of(pages.back())});
                // Once the stage holds the content, the annotation shows nothing, so the page
                // doesn't go on showing what is to be cut.
                show(annotation, objects, QPDFObjectHandle::newDictionary(), "");
            }
            changed.push_back(page.page);
        }
        areas.insert(areas.end(), marks.begin(), marks.end());
        remove_annotations(objects, changed, std::move(replaced));
        pdfobj::set_pages(objects, pages);
    });
}

void StagedAnnotations::put_back(const Words& words) const {
    if (staged_.empty()) return;
    pdf::edit_objects(document_, removal_failure, [&](const pdfobj::Document& objects) {
        std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(objects);
        // Cuts the stages off the end by their count: 12 pages with 2 stages become 10.
        pages.resize(pages.size() - staged_.size(), QPDFObjectHandle::newNull());
        pdfobj::ObjectSet stages;
        for (const Staged& staged : staged_) {
            QPDFObjectHandle stage = objects.object(staged.stage);
            QPDFObjectHandle annotation = objects.object(staged.annotation);
            show(annotation, objects, stage.getKey("/Resources"), pdfobj::page_content(stage).text);
            // Other annotations that were staged lost their /Contents when they became mere
            // drawings, except signature fields, which are left as they are.
            if (is_text_markup(annotation)) forget_words(annotation, words);
            stages.insert(staged.stage);
        }
        // The stages leave the page list before their objects are erased, so that the list never
        // names an erased page.
        pdfobj::set_pages(objects, pages);
        pdfobj::erase_objects(objects, stages);
    });
}

}  // namespace orvan::redact
