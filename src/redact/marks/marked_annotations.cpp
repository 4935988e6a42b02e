/*
 * Decides for the annotations of a marked page whether they lie beside, across or under the marks,
 * and removes what has to go. The rectangles are compared first, and a crossing one is then judged
 * by what it draws or where it leads. What lies under marks goes with its answers, popups and
 * field values; what lies across is split into annotations that can be cut and ones that block the
 * redaction. Annotations are told apart by object id, so they have to be objects of their own,
 * which find_marked_pages sees to.
 */
#include "marked_annotations.h"

#include <algorithm>
#include <initializer_list>
#include <set>

#include "base/app_error.h"
#include "base/unicode.h"
#include "pdf/drawn_fonts.h"
#include "pdf/text/annotation_texts.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/redaction_marks.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/text_string.h"
#include "redact/cutting/content_cut.h"
#include "redact/traces/traces.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::ObjectSet;

// An annotation may reach this far over the edge of a mark, or into it, without counting as
// crossing.
constexpr double touching = 0.5;  // points

[[noreturn]] void refuse_unreadable() {
    throw AppError(
        "An annotation on a marked page could not be read, so this redaction was refused.");
}

// Throws when there is no readable rectangle, since nothing could then tell whether the annotation
// lies under a mark. The corners of a /Rect may come in any order, so they are normalised.
Rect area_of(QPDFObjectHandle annotation) {
    if (!annotation.isDictionary()) refuse_unreadable();
    const std::optional<Rect> rect = pdfobj::read_rect(annotation.getKey("/Rect"));
    if (!rect) refuse_unreadable();
    return rect->normalised();
}

[[noreturn]] void refuse_crossing(QPDFObjectHandle annotation) {
    if (is_signature_field(annotation)) {
        const std::string name = pdfobj::qualified_field_name(annotation).value_or("unnamed");
        throw AppError(
            "The signature field \"" + name +
            "\" on this page crosses the edge of a marked region. Deleting it would break the "
            "signature workflow that placed it, and keeping it draws its appearance over the "
            "redaction, so this redaction was refused. Move the mark clear of the field, or cover "
            "the whole of it.");
    }
    // A name begins with a slash and may hold any bytes. The slash goes and the rest is made valid
    // UTF-8, so /Square gives "Square annotation".
    QPDFObjectHandle kind = annotation.getKey("/Subtype");
    const std::string name =
        kind.isName() ? repaired_utf8(kind.getName().substr(1)) + " annotation" : "annotation";
    throw AppError("A " + name +
                   " on this page crosses the edge of a marked region. It cannot be removed "
                   "without deleting content outside the mark, and it cannot be kept without "
                   "drawing over the redaction, so this redaction was refused. Move the mark to "
                   "cover the whole annotation, or delete the annotation first.");
}

enum class Lies { Beside, Across, Under };

Lies where(QPDFObjectHandle annotation, const MarkedPage& page) {
    Rect area = area_of(annotation);
    // What reaches over the edge of the page shows only on it: a mark can't cover more.
    const Rect visible = area.intersected(pdfobj::displayed_visible_frame(page.page).box);
    // An annotation wholly outside the visible page keeps its own rectangle, as an empty one has
    // no place to compare.
    if (!visible.empty()) area = visible;
    Boxes wide, narrow;
    // A mark from 100 to 200 counts as 99.5 to 200.5 for Under and as 100.5 to 199.5 for Across.
    // So an annotation from 99.7 to 200.3 is under it, one from 199.8 to 250 is beside it, and one
    // from 190 to 250 is across.
    for (const Rect& mark : page.marks) {
        wide.push_back({mark.left - touching, mark.bottom - touching, mark.right + touching,
                        mark.top + touching});
        narrow.push_back({mark.left + touching, mark.bottom + touching, mark.right - touching,
                          mark.top - touching});
    }
    // Has to be asked first: what lies within the wide boxes mostly overlaps the narrow ones too.
    if (lies_within(area, wide)) return Lies::Under;
    return overlaps(area, narrow) ? Lies::Across : Lies::Beside;
}

bool is_one_of(QPDFObjectHandle annotation, std::initializer_list<const char*> kinds) {
    QPDFObjectHandle kind = entry_of(annotation, "/Subtype");
    return kind.isName() && std::ranges::find(kinds, kind.getName()) != kinds.end();
}

// Popup and comment can be tied from either side, by the popup's /Parent or by the comment's
// /Popup, so both are tried.
bool has_comment(QPDFObjectHandle popup, QPDFObjectHandle page) {
    if (popup.getKey("/Parent").isDictionary()) return true;
    return std::ranges::any_of(
        pdfobj::page_annot_refs(page), [&](const pdfobj::PageAnnotation& annotation) {
            return id_of(entry_of(annotation.object, "/Popup")) == id_of(popup);
        });
}

// Most links draw nothing, not even a line around them.
bool is_unseen_link(QPDFObjectHandle annotation) {
    if (!annotation.getKey("/Subtype").isNameAndEquals("/Link") || annotation.hasKey("/AP")) {
        return false;
    }
    // The width in /BS comes before the one in /Border, where it is the third item. Without a /BS
    // width, [0 0 0] makes the link unseen and [0 0 1] doesn't.
    QPDFObjectHandle border = annotation.getKey("/Border");
    QPDFObjectHandle width = entry_of(annotation.getKey("/BS"), "/W");
    if (width.isNull() && border.isArray() && border.getArrayNItems() > 2) {
        width = border.getArrayItem(2);
    }
    return pdfobj::number_of(width) == 0.0;
}

// Whether any of its drawing goes with what lies under the marks: not that of a frame around them.
bool draws_under_marks(QPDFObjectHandle annotation, const MarkedPage& page) {
    const auto shown = pdfobj::shown_appearance(annotation);
    if (!shown) return true;  // viewers have drawings of their own
    // This is a trial: the shown appearance is put on a stage page and cut there with the marks.
    // If the stage has the same contents object afterwards, the cut took nothing away.
    QPDFObjectHandle stage = pdf::stage_of(*page.document, page.page, *shown);
    const pdfobj::ObjectId content = id_of(stage.getKey("/Contents"));
    pdfobj::FontTable fonts(pdf::drawn_letters);
    try {
        ContentCut(*page.document, stage, page.marks, fonts, {}).run();
    } catch (const AppError&) {
        // What can't be cut can't be judged, so it counts as drawing under the marks.
        return true;
    }
    return id_of(stage.getKey("/Contents")) != content;
}

Lies place_of(QPDFObjectHandle annotation, const MarkedPage& page) {
    const Lies place = where(annotation, page);
    if (place != Lies::Across) return place;
    // Where a word leads goes with it, also when more words lead there: an address can tell the
    // word.
    if (is_unseen_link(annotation)) return Lies::Under;
    // A link that shows stays Across without a trial, because its drawing doesn't tell which words
    // it belongs to. Other annotations become Beside when the trial takes nothing from them, as
    // with a large square drawn around a mark.
    const bool leads_away = annotation.getKey("/Subtype").isNameAndEquals("/Link");
    return leads_away || draws_under_marks(annotation, page) ? Lies::Across : Lies::Beside;
}

std::vector<QPDFObjectHandle> annotations_that_lie(Lies place, const MarkedPage& page) {
    std::vector<QPDFObjectHandle> found;
    for (pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page.page)) {
        // The marks are annotations of the page too, and would be found under themselves.
        if (annotation.object.isNull() || pdfobj::is_redaction(annotation.object)) continue;
        if (is_one_of(annotation.object, {"/Popup"})) {
            // The window of a comment stays or goes with it, wherever it was dragged to. Without a
            // comment nothing shows it, and nobody knows what it says.
            const bool is_lost = !has_comment(annotation.object, page.page);
            if (place == Lies::Under && is_lost) found.push_back(annotation.object);
            continue;
        }
        if (place_of(annotation.object, page) == place) found.push_back(annotation.object);
    }
    return found;
}

// Answers, answers to these, and notes that open go with what they belong to. A field stays that is
// not under a mark itself.
void add_followers(QPDFObjectHandle page, ObjectSet& removed) {
    std::size_t before = 0;
    // Repeats until a pass adds nothing, since an answer can stand in the page's list before what
    // it answers. If C answers B and B answers A, and the list is C, B, A, the first pass adds B,
    // the second adds C and the third ends the loop.
    while (before != removed.size()) {
        before = removed.size();
        for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page)) {
            QPDFObjectHandle object = annotation.object;
            // The /Parent of a widget is its field and not a comment, so widgets are left out
            // here.
            if (!object.isDictionary() || pdfobj::is_widget(object)) continue;
            QPDFObjectHandle above = object.getKey("/IRT");
            if (!above.isIndirect()) above = object.getKey("/Parent");
            if (above.isIndirect() && removed.contains(id_of(above))) removed.insert(id_of(object));
        }
    }
    // Finds the popups that only their comment points to. It runs after the loop, when all answers
    // are in the set and their popups can be found too.
    for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page)) {
        QPDFObjectHandle popup = entry_of(annotation.object, "/Popup");
        if (popup.isIndirect() && removed.contains(id_of(annotation.object)) &&
            !pdfobj::is_widget(popup)) {
            removed.insert(id_of(popup));
        }
    }
}

// A field's value stands in the field, and drawn in each of its widgets, wherever they are.
void remove_fields(const pdfobj::Document& document, const ObjectSet& marked) {
    const std::vector<pdfobj::FieldWidget> widgets = pdfobj::collect_widgets(document);
    ObjectSet cleared;
    std::set<std::string> names;
    // The ids and full names of the marked fields are collected before anything is cleared.
    // Objects with the same full name are one field with one value, so ids alone would miss some
    // of them.
    for (const pdfobj::FieldWidget& widget : widgets) {
        if (!marked.contains(id_of(widget.widget))) continue;
        cleared.insert(id_of(widget.field));
        if (const auto name = pdfobj::qualified_field_name(widget.field)) names.insert(*name);
    }
    if (cleared.empty()) return;
    const auto clear = [&](QPDFObjectHandle object) {
        const auto name = pdfobj::qualified_field_name(object);
        if (!cleared.contains(id_of(object)) && !(name && names.contains(*name))) return;
        // Besides the value, its default and its rich text, this takes the chosen options and the
        // drawing, which repeat it. If a field has widgets on pages 1 and 3 and only the first is
        // marked, the one on page 3 stays but is emptied.
        for (const char* key : {"/V", "/DV", "/AP", "/RV", "/I"})
            object.removeKey(key);
    };
    QPDFObjectHandle form = entry_of(document.catalog(), "/AcroForm");
    for (const pdfobj::FieldNode& node : pdfobj::read_field_tree(entry_of(form, "/Fields")))
        clear(node.object);
    for (const pdfobj::FieldWidget& widget : widgets) {
        clear(widget.field);
        clear(widget.widget);
    }
    pdfobj::remove_widgets(document, marked);
    // XFA holds form data of its own, in which the value could still be read.
    if (form.isDictionary()) pdfobj::remove_xfa(form);
}

// A line or the like to which nobody has written anything that would be lost.
bool is_bare_markup(QPDFObjectHandle annotation, QPDFObjectHandle page) {
    if (!is_one_of(annotation, {"/Line", "/Square", "/Circle", "/Polygon", "/PolyLine", "/Ink"})) {
        return false;
    }
    // Missing /Contents count as empty. Without a shown appearance there is no drawing to cut, so
    // the annotation doesn't pass.
    const std::string said = pdfobj::pdf_object_text(annotation.getKey("/Contents")).value_or("");
    if (!is_all_white_space(said) || !pdfobj::shown_appearance(annotation)) return false;
    // An annotation that somebody has answered is part of a conversation, so it isn't bare.
    return std::ranges::none_of(pdfobj::page_annot_refs(page),
                                [&](const pdfobj::PageAnnotation& other) {
                                    QPDFObjectHandle above = entry_of(other.object, "/IRT");
                                    return above.isIndirect() && id_of(above) == id_of(annotation);
                                });
}

// Many programs leave it to viewers to draw a highlight.
bool has_known_look(QPDFObjectHandle markup) {
    if (pdfobj::shown_appearance(markup)) return true;
    // A highlight without an appearance passes if it isn't hidden and has quads, which tell where
    // it is drawn. One that has /AP but no shown appearance doesn't pass.
    return is_one_of(markup, {"/Highlight"}) && !markup.hasKey("/AP") &&
           !pdfobj::is_hidden(markup) && !pdfobj::read_quads(markup.getKey("/QuadPoints")).empty();
}

// Splits what lies across marks: annotations_to_cut takes those for which this is true,
// annotations_across_marks the others, so no annotation is in both for crossing. Signature fields
// need a shown appearance, and text markup a known look, as there must be something to cut.
bool can_be_cut(QPDFObjectHandle annotation, const MarkedPage& page) {
    return pdf::can_join_page(annotation) || is_bare_markup(annotation, page.page) ||
           (is_signature_field(annotation) && pdfobj::shown_appearance(annotation)) ||
           (is_text_markup(annotation) && has_known_look(annotation));
}

void remove_marks(const pdfobj::Document& document, QPDFObjectHandle page) {
    ObjectSet marks;
    for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page)) {
        if (pdfobj::is_redaction(annotation.object)) marks.insert(id_of(annotation.object));
    }
    if (marks.empty()) return;
    // The page lets go of the marks before their objects are erased, so that its list doesn't lead
    // to erased objects.
    pdfobj::remove_annots_from_page(page, marks);
    pdfobj::erase_objects(document, marks);
}

// Its choices show only to who opens it; those of other lists always.
bool is_drop_down(QPDFObjectHandle field) {
    // Bit 18 of the field flags, counted from 1 as the PDF standard does: 1 << 17 is 131072. The
    // flags may stand in a parent of the widget, hence the inherited lookup.
    constexpr long long drop_down = 1 << 17;
    QPDFObjectHandle flags = pdfobj::inherited_field_attribute(field, "/Ff");
    return flags.isInteger() && (flags.getIntValue() & drop_down) != 0;
}

}  // namespace

bool is_signature_field(QPDFObjectHandle annotation) {
    return pdfobj::is_widget(annotation) &&
           pdfobj::inherited_field_attribute(annotation, "/FT").isNameAndEquals("/Sig");
}

bool is_text_markup(QPDFObjectHandle annotation) {
    return is_one_of(annotation, {"/Highlight", "/Underline", "/StrikeOut", "/Squiggly"});
}

Words words_of_annotations(const MarkedPage& page) {
    Words words;
    for (const QPDFObjectHandle& annotation : annotations_that_lie(Lies::Under, page)) {
        const auto add = [&](const std::string& text) { words.merge(words_of(code_points(text))); };
        for (const char* key : {"/Contents", "/Subj", "/V"}) {
            // A widget often has its value in a parent field, so looking in the annotation alone
            // would miss it. What has no text adds no words.
            QPDFObjectHandle value = pdfobj::inherited_field_attribute(annotation, key);
            add(pdfobj::pdf_object_text(value).value_or(""));
        }
        if (is_drop_down(annotation)) continue;
        for (const pdfobj::FormFieldOption& option :
             pdfobj::read_field_options(annotation)
                 .value_or(std::vector<pdfobj::FormFieldOption>()))
            add(option.label);
    }
    return words;
}

std::vector<QPDFObjectHandle> annotations_across_marks(const MarkedPage& page) {
    std::vector<QPDFObjectHandle> found = annotations_that_lie(Lies::Across, page);
    std::erase_if(found, [&](const QPDFObjectHandle& one) { return can_be_cut(one, page); });
    return found;
}

std::vector<QPDFObjectHandle> annotations_to_cut(const MarkedPage& page) {
    std::vector<QPDFObjectHandle> found = annotations_that_lie(Lies::Across, page);
    std::erase_if(found, [&](const QPDFObjectHandle& one) { return !can_be_cut(one, page); });
    // Signature fields under a mark aren't removed, so what they show has to be cut like the
    // drawing of a crossing one.
    for (const QPDFObjectHandle& field : annotations_that_lie(Lies::Under, page)) {
        if (is_signature_field(field) && pdfobj::shown_appearance(field)) found.push_back(field);
    }
    return found;
}

void remove_annotations(const pdfobj::Document& document,
                        const std::vector<QPDFObjectHandle>& pages, ObjectSet annotations) {
    // Followers come first, so that the steps below work on the full set. They are looked for only
    // on the given pages.
    for (const QPDFObjectHandle& page : pages)
        add_followers(page, annotations);
    silence_structure(document, {}, annotations);
    ObjectSet widgets;
    for (const pdfobj::ObjectId& id : annotations) {
        if (pdfobj::is_widget(document.object(id))) widgets.insert(id);
    }
    if (!widgets.empty()) {
        // Full field names are made from the names of a field's parents, so the parents have to be
        // stated before remove_fields compares names.
        pdfobj::state_parents(document);
        remove_fields(document, widgets);
    }
    if (annotations.empty()) return;
    // All given pages drop the annotations before the objects are erased, as a page must not keep
    // a reference to an erased one.
    for (const QPDFObjectHandle& page : pages)
        pdfobj::remove_annots_from_page(page, annotations);
    pdfobj::erase_objects(document, annotations);
}

// All marked pages are tested before remove_annotations runs, so a crossing on the last page is
// refused before an annotation of the first is gone. Signature fields under marks are left out of
// the set here; annotations_to_cut hands them out for cutting instead.
void remove_marked_annotations(const pdfobj::Document& document,
                               const std::vector<MarkedPage>& marked) {
    std::vector<QPDFObjectHandle> pages;
    ObjectSet removed;
    for (const MarkedPage& page : marked) {
        const auto across = annotations_across_marks(page);
        if (!across.empty()) refuse_crossing(across.front());
        for (const QPDFObjectHandle& annotation : annotations_that_lie(Lies::Under, page)) {
            if (!is_signature_field(annotation)) removed.insert(id_of(annotation));
        }
        pages.push_back(page.page);
    }
    remove_annotations(document, pages, std::move(removed));
    // Goes over the whole document, since `pages` holds only those with areas and marks on others
    // have to go as well.
    for (QPDFObjectHandle& page : pdfobj::read_pages(document))
        remove_marks(document, page);
}

}  // namespace orvan::redact
