#include "annotation_changes.h"

#include <algorithm>
#include <cmath>

#include "../verify/form_field.h"
#include "field_value.h"
#include "parts.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/widgets.h"

namespace morvel {

using orvan::pdfobj::id_of;
using orvan::pdfobj::inherited;
using orvan::pdfobj::values_under;

namespace {

std::string title_of(QPDFObjectHandle field) {
    return "the field " + quoted_name(field_name(field));
}

// To one of these fields with their widgets. A widget may know its field, be known to it, or both.
bool belongs_to(const std::set<orvan::pdfobj::ObjectId>& fields, QPDFObjectHandle annotation) {
    if (!annotation.isIndirect() || !is_field(annotation)) return false;
    return fields.contains(id_of(annotation)) ||
           (is_pure_widget(annotation) && fields.contains(id_of(annotation.getKey("/Parent"))));
}

// It or something above it.
bool inherits_from(const std::set<orvan::pdfobj::ObjectId>& objects, QPDFObjectHandle object) {
    return std::ranges::any_of(orvan::pdfobj::with_parents(object), [&](const auto& holder) {
        return objects.contains(id_of(holder.object()));
    });
}

// To viewers, whatever it calls itself: what an annotation is counts for little in a form.
bool belongs_to_form(QPDFObjectHandle annotation) {
    return is_field(annotation) || annotation.hasKey("/V") ||
           !inherited(annotation, "/FT").isNull();
}

// Not just a group of others.
bool is_last_of_its_name(QPDFObjectHandle field) {
    const std::vector<QPDFObjectHandle> kids = values_under(field, "/Kids");
    return kids.empty() || !QPDFObjectHandle(kids[0]).getKeyIfDict("/T").isString();
}

// Far beyond any paper some viewers cut numbers down until they lie on the page again.
bool is_place(QPDFObjectHandle value) {
    constexpr double farthest = 1e6;
    const auto rect = orvan::pdfobj::read_rect(value);
    return rect && std::max({std::abs(rect->left), std::abs(rect->right), std::abs(rect->bottom),
                             std::abs(rect->top)}) < farthest;
}

// A click or the opening of the page may run a script, hide what was signed, or lead elsewhere than
// the link below.
bool acts(QPDFObjectHandle annotation) {
    return annotation.hasKey("/AA") || annotation.hasKey("/A") || annotation.hasKey("/Dest");
}

// Only boxes have several looks. Where viewers find none, they draw something themselves.
bool has_plain_look(QPDFObjectHandle annotation) {
    QPDFObjectHandle looks = annotation.getKey("/AP"), state = annotation.getKey("/AS");
    if (!looks.isDictionary()) return looks.isNull();
    QPDFObjectHandle shown = looks.getKey("/N");
    return shown.isStream() ||
           (shown.isDictionary() && inherited(annotation, "/FT").isNameAndEquals("/Btn") &&
            (!state.isName() || state.getName() == "/Off" || shown.hasKey(state.getName())));
}

// Some viewers draw no page at all when they meet a value of another kind, or draw something at a
// place that has other numbers, comes from the parent or belongs to a kid as well.
bool is_well_formed(QPDFObjectHandle annotation) {
    QPDFObjectHandle state = annotation.getKey("/AS"), value = annotation.getKey("/V");
    QPDFObjectHandle place = annotation.getKey("/Rect");
    return (place.isNull() ? inherited(annotation, "/Rect").isNull()
                           : is_place(place) && !annotation.hasKey("/Kids")) &&
           (state.isNull() || state.isName()) && has_plain_look(annotation) &&
           (value.isNull() || value.isString() || value.isName() || value.isArray() ||
            value.isStream() || is_signature_field(annotation));
}

// Shows nothing, though others may find it on the page.
bool takes_no_room(QPDFObjectHandle annotation) {
    constexpr double least_side = 0.001;
    const auto rect = orvan::pdfobj::read_rect(annotation.getKey("/Rect"));
    const bool has_room =
        rect && std::min(std::abs(rect->width()), std::abs(rect->height())) > least_side;
    return !has_room && !annotation.hasKey("/Kids") && has_blank_look(annotation);
}

// Left by a reader for others, and known to all viewers as that.
bool is_comment(QPDFObjectHandle annotation) {
    static const std::set<std::string> kinds{"/Text",     "/FreeText",  "/Highlight", "/Underline",
                                             "/Squiggly", "/StrikeOut", "/Line",      "/Square",
                                             "/Circle",   "/Polygon",   "/PolyLine",  "/Ink",
                                             "/Stamp",    "/Caret",     "/Popup"};
    return annotation.isIndirect() && !belongs_to_form(annotation) &&
           kinds.contains(annotation.getKey("/Subtype").unparseResolved());
}

// A field of a form, with nothing in it that some viewer may know and we do not. One that no page
// shows has no place and no look: others draw whatever has them.
bool is_known_kind(QPDFObjectHandle annotation) {
    static const std::set<std::string> of_fields{"/DA",   "/DR", "/FT", "/Ff",     "/Kids",
                                                 "/Lock", "/Q",  "/SV", "/T",      "/TM",
                                                 "/TU",   "/V",  "/DV", "/Parent", "/Type"};
    static const std::set<std::string> of_widgets{
        "/AP", "/AS", "/BS",   "/Border",       "/C",      "/F", "/H", "/M", "/MK",
        "/NM", "/P",  "/Rect", "/StructParent", "/Subtype"};
    const bool is_shown = annotation.getKey("/Subtype").isNameAndEquals("/Widget");
    return is_field(annotation) &&
           std::ranges::all_of(annotation.getKeys(), [&](const std::string& key) {
               return of_fields.contains(key) || (is_shown && of_widgets.contains(key));
           });
}

// Whatever fields of other kinds do not bring themselves, viewers draw.
bool shows_nothing(QPDFObjectHandle widget) {
    if (is_unseen_annotation(widget)) return true;
    const bool has_look = widget.hasKey("/AP") || widget.hasKey("/MK");
    return is_signature_field(widget) && (!has_look || takes_no_room(widget));
}

}  // namespace

bool is_unseen_annotation(QPDFObjectHandle annotation) {
    // Readers make different things of a number that is too large.
    constexpr long long all_flags = 0xFFFF, hidden = 0x02;
    QPDFObjectHandle flags = annotation.getKey("/F"), open = annotation.getKey("/Open");
    if (flags.isInteger() && flags.getIntValue() >= 0 && flags.getIntValue() <= all_flags &&
        (flags.getIntValue() & hidden)) {
        return true;
    }
    return annotation.getKey("/Subtype").isNameAndEquals("/Popup") && !annotation.hasKey("/AP") &&
           (!open.isBool() || !open.getBoolValue());
}

AnnotationJudge::AnnotationJudge(RevisionInfo& revision, const orvan::pdfobj::Document& before,
                                 const orvan::pdfobj::Document& after)
    : revision_(revision),
      before_(before),
      after_(after),
      own_(with_widgets(revision.signed_fields)) {}

std::set<orvan::pdfobj::ObjectId> AnnotationJudge::with_widgets(
    std::span<const ObjectId> fields) const {
    std::set<ObjectId> ids;
    for (const ObjectId id : fields) {
        if (id == ObjectId()) continue;
        ids.insert(id);
        for (const QPDFObjectHandle& kid : values_under(after_.object(id), "/Kids")) {
            if (kid.isIndirect() && is_pure_widget(kid)) ids.insert(id_of(kid));
        }
    }
    return ids;
}

bool AnnotationJudge::may_add(QPDFObjectHandle annotation, int depth) {
    constexpr int largest_depth = 20;
    constexpr std::size_t most_additions = 1'000'000;  // branches can lead to the same kids
    if (++addition_count_ > most_additions || depth > largest_depth) return false;
    if (!annotation.isDictionary() || !is_well_formed(annotation) || acts(annotation)) return false;
    if (annotation.isIndirect()) revision_.new_annotations.insert(id_of(annotation));
    if (is_comment(annotation)) {
        // One that was there does not become new by being listed elsewhere.
        if (!before_.object(id_of(annotation)).isNull()) return may_correct(id_of(annotation));
        if (revision_.is_by_an_authority()) return false;
        comments_.insert(id_of(annotation));
        return true;
    }
    if (!is_known_kind(annotation)) return false;
    const bool is_own = belongs_to(own_, annotation);
    const bool is_seen = !is_unseen_annotation(annotation) && !takes_no_room(annotation);
    if (!is_seen && is_own) return true;
    if (revision_.is_by_an_authority()) return false;
    revision_.deeds.push_back({title_of(annotation) + " came", Liberty::None});
    if (annotation.hasKey("/Rect")) revision_.deeds.back().field = field_name(annotation);
    // Viewers take all fields of one name for one field, and show the value of any of them.
    if (annotation.hasKey("/T")) new_names_.insert(field_name(annotation));
    // Notes and frames can stand below a signature field too, and viewers draw those.
    const bool is_place_for_others = is_signature_field(annotation) && has_blank_look(annotation) &&
                                     !annotation.hasKey("/MK") && !annotation.hasKey("/V");
    if (is_place_for_others && is_seen) places_.insert(id_of(annotation));
    if (is_place_for_others || (is_own && is_by_a_person())) return true;
    QPDFObjectHandle kids = annotation.getKey("/Kids");
    return !annotation.hasKey("/Subtype") && kids.isArray() &&
           std::ranges::all_of(kids.getArrayAsVector(), [&](const QPDFObjectHandle& kid) {
               return may_add(kid, depth + 1);
           });
}

bool AnnotationJudge::may_correct(ObjectId annotation) {
    if (revision_.is_by_an_authority() || !revision_.comments.contains(annotation)) return false;
    comments_.insert(annotation);
    revision_.deeds.push_back(
        {.what = "a comment was changed", .liberty = Liberty::Comment, .comment = annotation});
    return true;
}

bool AnnotationJudge::may_fill_in(ObjectId id) {
    if (filled_.contains(id)) return true;
    QPDFObjectHandle field = before_.object(id);
    if (!field.isDictionary() || is_filled_in(field)) return false;
    const bool is_own = belongs_to(own_, field);
    if (is_signature_field(field) && !is_own) return false;
    if (revision_.is_by_an_authority()) {
        return is_own && has_blank_look(field) && has_blank_look(after_.object(id));
    }
    revision_.deeds.push_back(
        {title_of(field) + " was changed", Liberty::FillIn, field_name(field), !is_own});
    filled_.insert(id);
    return true;
}

void AnnotationJudge::finish(std::span<const ObjectId> annotations) {
    const std::set<ObjectId> filled = with_widgets(std::vector(filled_.begin(), filled_.end()));
    for (const ObjectId id : filled) {
        QPDFObjectHandle field = after_.object(id);
        if (!is_well_formed(field) || says_other_than_its_value(field))
            revision_.object_to(title_of(field) + " shows something else than its value");
    }
    if (new_names_.empty() && filled.empty()) annotations = {};
    for (const ObjectId id : annotations) {
        QPDFObjectHandle field = before_.object(id);
        if (!field.isDictionary() || !belongs_to_form(field)) continue;
        const std::string name = field_name(field);
        if (is_last_of_its_name(field) && std::ranges::any_of(new_names_, [&](const auto& added) {
                return names_field(added, name) || names_field(name, added);
            })) {
            revision_.object_to("another field came for " + quoted_name(name));
        }
        if (inherits_from(filled_, field) && !belongs_to(own_, field) && is_filled_in(field))
            revision_.object_to("the field " + quoted_name(name) + " was changed");
    }
    if (revision_.objection.empty()) note_drawn_pages(filled);
}

void AnnotationJudge::note_drawn_pages(std::set<ObjectId> drawn) {
    revision_.comments.insert(comments_.begin(), comments_.end());
    if (is_by_a_person()) drawn.insert(own_.begin(), own_.end());
    if (drawn.empty() && comments_.empty() && places_.empty()) return;
    constexpr long long no_zoom_or_rotation = 0x08 | 0x10;
    std::size_t index = 0, signature_count = 0;
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(after_)) {
        DrawnPage drawn_page{index++};
        for (const auto& [position, annotation] : orvan::pdfobj::page_annot_refs(page)) {
            if (comments_.contains(id_of(annotation))) {
                if (!is_unseen_annotation(annotation))
                    drawn_page.looks.push_back({id_of(annotation), true});
                revision_.deeds.push_back(
                    {.what = "a comment came to page " + std::to_string(index),
                     .liberty = Liberty::Comment,
                     .page = drawn_page.page});
                continue;
            }
            if (places_.contains(id_of(annotation)))  // which viewers show in a colour of theirs
                drawn_page.looks.push_back({id_of(annotation)});
            if (!belongs_to(drawn, annotation) || shows_nothing(annotation)) continue;
            QPDFObjectHandle flags = QPDFObjectHandle(annotation).getKey("/F");
            if (flags.isInteger() && (flags.getIntValue() & no_zoom_or_rotation)) {
                revision_.object_to("the size of " + title_of(annotation) +
                                    " depends on how the page is shown");
            }
            if (belongs_to(own_, annotation) &&
                ++signature_count > revision_.signed_fields.size()) {
                revision_.object_to("the signature " + quoted_name(field_name(annotation)) +
                                    " stands in several places");
            }
            drawn_page.looks.push_back({id_of(annotation)});
        }
        if (!drawn_page.looks.empty()) revision_.drawn_pages.push_back(std::move(drawn_page));
    }
    if (revision_.is_open && !revision_.drawn_pages.empty()) {
        revision_.doubt = "the signature that came with something on page " +
                          std::to_string(revision_.drawn_pages[0].page + 1) + " cannot be checked";
    }
}

}  // namespace morvel
