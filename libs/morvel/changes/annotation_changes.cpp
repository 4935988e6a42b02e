#include "annotation_changes.h"

#include <algorithm>
#include <cmath>

#include "../verify/form_field.h"
#include "field_value.h"
#include "pdfobj/page_tree.h"
#include "places.h"

namespace morvel {

using orvan::pdfobj::id_of;
using orvan::pdfobj::number_of;

namespace {

enum Flag : long long {
    hidden = 0x02,
    print = 0x04,
    read_only = 0x40,
    locked = 0x80,
    locked_contents = 0x200,
};

bool has_zero_size(QPDFObjectHandle annotation) {
    const auto rect = orvan::pdfobj::read_rect(annotation.getKey("/Rect"));
    return rect && std::abs(rect->right - rect->left) <= 0.001 &&
           std::abs(rect->top - rect->bottom) <= 0.001;
}

double border_width(QPDFObjectHandle annotation) {
    QPDFObjectHandle border = annotation.getKey("/Border");
    if (border.isArray() && border.getArrayNItems() >= 3) {
        return number_of(border.getArrayItem(2)).value_or(1);
    }
    QPDFObjectHandle style = annotation.getKey("/BS");
    return style.isDictionary() ? number_of(style.getKey("/W")).value_or(1) : 1;
}

// NoZoom and NoRotate
bool has_changing_size(QPDFObjectHandle annotation) {
    QPDFObjectHandle flags = annotation.getKey("/F");
    return flags.isInteger() && (flags.getIntValue() & (0x08 | 0x10));
}

// To one of these fields with their widgets. A widget may know its field, be known to it, or both.
bool belongs_to(const std::set<orvan::pdfobj::ObjectId>& fields, QPDFObjectHandle annotation) {
    if (!annotation.isIndirect() || !is_field(annotation)) return false;
    return fields.contains(id_of(annotation)) ||
           (is_pure_widget(annotation) && fields.contains(id_of(annotation.getKey("/Parent"))));
}

// It or something above it.
bool inherits_from(const std::set<orvan::pdfobj::ObjectId>& objects, QPDFObjectHandle object) {
    constexpr int most_parents = 500;
    if (objects.empty()) return false;
    for (int depth = 0; depth < most_parents && object.isDictionary(); ++depth) {
        if (objects.contains(id_of(object))) return true;
        object = object.getKey("/Parent");
    }
    return false;
}

// To viewers, whatever it calls itself: what an annotation is counts for little in a form.
bool belongs_to_form(QPDFObjectHandle annotation) {
    return is_field(annotation) || annotation.hasKey("/V") ||
           !inherited_entry(annotation, "/FT").isNull();
}

// Not just a group of others.
bool is_last_of_its_name(QPDFObjectHandle field) {
    QPDFObjectHandle kids = field.getKey("/Kids");
    return !kids.isArray() || kids.getArrayNItems() == 0 ||
           !kids.getArrayItem(0).getKeyIfDict("/T").isString();
}

// A click on it may run a script, hide what was signed, or lead elsewhere than the link below it.
bool acts_on_click(QPDFObjectHandle annotation) {
    return !annotation.getKey("/A").isNull() || !annotation.getKey("/Dest").isNull();
}

// Some viewers draw it there, others nowhere.
bool takes_its_place_from_parent(QPDFObjectHandle annotation) {
    return !annotation.hasKey("/Rect") && !inherited_entry(annotation, "/Rect").isNull();
}

// Far beyond any paper some viewers cut numbers down until they lie on the page again.
bool is_place(QPDFObjectHandle value) {
    constexpr double farthest = 1e6;
    const auto rect = orvan::pdfobj::read_rect(value);
    return rect && std::max({std::abs(rect->left), std::abs(rect->right), std::abs(rect->bottom),
                             std::abs(rect->top)}) < farthest;
}

// Some viewers draw no page at all when they meet a value of another kind, or draw something at a
// place with too few or too many numbers.
bool is_well_formed(QPDFObjectHandle annotation) {
    QPDFObjectHandle state = annotation.getKey("/AS"), look = annotation.getKey("/AP");
    QPDFObjectHandle value = annotation.getKey("/V"), place = annotation.getKey("/Rect");
    return (place.isNull() || is_place(place)) && (state.isNull() || state.isName()) &&
           (look.isNull() || look.isDictionary()) &&
           (value.isNull() || value.isString() || value.isName() || value.isArray() ||
            value.isStream() || is_signature_field(annotation));
}

// Some viewers draw what others have no room or no look for.
bool is_drawn_by_some(QPDFObjectHandle widget) {
    QPDFObjectHandle looks = widget.getKey("/AP");
    if (has_blank_look(widget)) return false;
    QPDFObjectHandle normal = looks.getKeyIfDict("/N");
    if (normal.isNull()) return true;
    constexpr double least_side = 0.001;
    const auto has_room = [](QPDFObjectHandle box) {
        const auto rect = orvan::pdfobj::read_rect(box);
        return rect && std::abs(rect->right - rect->left) > least_side &&
               std::abs(rect->top - rect->bottom) > least_side;
    };
    return !has_room(widget.getKey("/Rect")) &&
           (!normal.isStream() || has_room(normal.getDict().getKey("/BBox")));
}

// Shows nothing, though others may find it on the page. A field without a rectangle has no place on
// any.
bool takes_no_room(QPDFObjectHandle annotation) {
    const bool has_place = annotation.hasKey("/Rect") || annotation.hasKey("/Kids");
    return (has_zero_size(annotation) || !has_place) && has_blank_look(annotation);
}

// Left by a reader for others, and known to all viewers as that.
bool is_comment(QPDFObjectHandle annotation) {
    static const std::set<std::string> kinds{"/Text",     "/FreeText",  "/Highlight", "/Underline",
                                             "/Squiggly", "/StrikeOut", "/Line",      "/Square",
                                             "/Circle",   "/Polygon",   "/PolyLine",  "/Ink",
                                             "/Stamp",    "/Caret",     "/Popup"};
    QPDFObjectHandle subtype = annotation.getKey("/Subtype");
    return annotation.isIndirect() && !belongs_to_form(annotation) && subtype.isName() &&
           kinds.contains(subtype.getName());
}

// Without a look all know where an icon or a marker goes, but not what else looks like.
bool is_drawn_in_many_ways(QPDFObjectHandle comment) {
    static const std::set<std::string> plain{"/Text",      "/Popup",     "/Highlight",
                                             "/Underline", "/StrikeOut", "/Squiggly"};
    return shown_look(comment).isNull() && !plain.contains(comment.getKey("/Subtype").getName());
}

// Whatever fields of other kinds do not bring themselves, viewers draw.
bool shows_nothing(QPDFObjectHandle widget) {
    if (is_unseen_annotation(widget)) return true;
    const bool has_look = widget.hasKey("/AP") || widget.hasKey("/MK");
    return is_signature_field(widget) && (!has_look || takes_no_room(widget));
}

}  // namespace

bool is_unseen_annotation(QPDFObjectHandle annotation) {
    if (!annotation.isDictionary()) return false;
    if (annotation.hasKey("/AA")) return false;  // scripts that run when the page opens

    // Readers make different things of a number that is too large.
    constexpr long long all_flags = 0xFFFF;
    QPDFObjectHandle flag_value = annotation.getKey("/F");
    if (!flag_value.isNull() && !flag_value.isInteger()) return false;
    const long long flags = flag_value.isInteger() ? flag_value.getIntValue() : 0;
    if (flags < 0 || flags > all_flags) return false;
    // The Invisible flag hides only types that a viewer does not know, and some show those with
    // NoView.
    if (flags & hidden) return true;

    if (annotation.hasKey("/AP")) return false;
    QPDFObjectHandle subtype = annotation.getKey("/Subtype"), open = annotation.getKey("/Open");
    if (subtype.isNameAndEquals("/Popup")) return !open.isBool() || !open.getBoolValue();
    if (!has_zero_size(annotation)) return false;
    // The rectangle says nothing of the others: notes have an icon, lines their own places.
    const bool is_link = subtype.isNameAndEquals("/Link") && !annotation.hasKey("/QuadPoints");
    if (!is_link && !is_field(annotation)) return false;
    return (is_link && border_width(annotation) == 0) || !(flags & print);
}

AnnotationJudge::AnnotationJudge(RevisionInfo& revision, const orvan::pdfobj::Document& before,
                                 const orvan::pdfobj::Document& after)
    : revision_(revision),
      before_(before),
      after_(after),
      own_(with_widgets(revision.signed_fields)),
      open_(with_widgets(revision.open_fields)) {}

std::set<orvan::pdfobj::ObjectId> AnnotationJudge::with_widgets(
    std::span<const ObjectId> fields) const {
    std::set<ObjectId> ids;
    for (const ObjectId id : fields) {
        if (id == ObjectId()) continue;
        ids.insert(id);
        QPDFObjectHandle kids = after_.object(id).getKeyIfDict("/Kids");
        if (!kids.isArray()) continue;
        for (const QPDFObjectHandle& kid : kids.getArrayAsVector()) {
            if (kid.isIndirect() && is_pure_widget(kid)) ids.insert(id_of(kid));
        }
    }
    return ids;
}

bool AnnotationJudge::is_own(QPDFObjectHandle annotation) const {
    return belongs_to(own_, annotation);
}

// Viewers take all fields of one name for one field, and show the value of any of them.
bool AnnotationJudge::may_join_form(QPDFObjectHandle annotation) {
    if (!belongs_to_form(annotation)) return true;
    if (annotation.hasKey("/T")) new_names_.insert(field_name(annotation));
    if (is_own(annotation)) return true;
    // A script that was signed can show a hidden field by its name.
    if (is_unseen_annotation(annotation) && !has_blank_look(annotation)) return false;
    return is_signature_field(annotation) || !has_value(annotation);
}

bool AnnotationJudge::may_add(QPDFObjectHandle annotation, int depth) {
    constexpr int largest_depth = 20;
    constexpr std::size_t most_additions = 1'000'000;  // branches can lead to the same kids
    if (++addition_count_ > most_additions || depth > largest_depth) return false;
    if (!annotation.isDictionary() || !is_well_formed(annotation)) return false;
    if (annotation.isIndirect()) revision_.new_annotations.insert(id_of(annotation));
    if (!may_join_form(annotation)) return false;
    const bool is_own = this->is_own(annotation);
    const auto may_add_kids = [&] {
        QPDFObjectHandle kids = annotation.getKey("/Kids");
        return !kids.isArray() ||
               std::ranges::all_of(kids.getArrayAsVector(), [&](const QPDFObjectHandle& kid) {
                   return may_add(kid, depth + 1);
               });
    };
    if (is_unseen_annotation(annotation)) {
        if (!is_own) revision_.only_preserves = false;
        return may_add_kids();
    }
    if (annotation.hasKey("/AA")) return false;
    if (acts_on_click(annotation) || takes_its_place_from_parent(annotation)) return false;
    if (takes_no_room(annotation) && (is_own || belongs_to(open_, annotation))) return true;
    if (!is_by_an_authority() && is_comment(annotation)) {
        revision_.only_preserves = false;
        comments_.insert(id_of(annotation));
        return true;
    }
    if (!is_by_a_person()) return false;
    revision_.only_preserves = false;
    // Notes and frames can stand below a signature field too, and viewers draw those.
    const bool is_place_for_others = is_field(annotation) && is_signature_field(annotation) &&
                                     has_blank_look(annotation) && !annotation.hasKey("/MK") &&
                                     !annotation.hasKey("/V");
    if (is_own || is_place_for_others) {
        if (annotation.hasKey("/Rect")) revision_.new_fields.push_back(field_name(annotation));
        return true;
    }
    // A node of the field tree, which shows nothing itself.
    return !annotation.hasKey("/Subtype") && annotation.getKey("/Kids").isArray() && may_add_kids();
}

bool AnnotationJudge::may_fill_in(ObjectId id) {
    if (filled_.contains(id)) return true;
    QPDFObjectHandle field = before_.object(id);
    if (!field.isDictionary() || (is_filled_in(field) && !is_calculated(field))) return false;
    const bool is_own = this->is_own(field);
    if (is_signature_field(field) && !is_own) return false;
    if (is_by_an_authority()) {
        return is_own && has_blank_look(field) && has_blank_look(after_.object(id));
    }
    fill_in("the field " + quoted_name(field_name(field)) + " was changed");
    revision_.filled_fields.push_back({field_name(field), !is_own});
    filled_.insert(id);
    return true;
}

bool AnnotationJudge::fill_in(const std::string& what) {
    if (is_by_an_authority()) return true;
    revision_.only_preserves = false;
    if (!is_by_a_person()) revision_.fill_without_signature(what);
    return true;
}

bool AnnotationJudge::may_change_entry(const std::string& key, QPDFObjectHandle before,
                                       QPDFObjectHandle after) {
    if (!is_field(before)) return false;
    const auto only_sets = [&](long long flags) {
        QPDFObjectHandle former = before.getKey(key), present = after.getKey(key);
        if (!former.isNull() && !former.isInteger()) return false;
        const long long set = former.isNull() ? 0 : former.getIntValue();
        return present.isInteger() && (present.getIntValue() & ~flags) == (set & ~flags) &&
               (set & ~present.getIntValue()) == 0;
    };
    const auto becomes_empty = [&] {  // which says nothing
        QPDFObjectHandle present = after.getKey(key);
        return before.getKey(key).isNull() && present.isDictionary() && present.getKeys().empty();
    };
    const bool may_change = key == "/M" || (key == "/MK" && becomes_empty()) ||
                            (key == "/F" && only_sets(read_only | locked | locked_contents)) ||
                            (key == "/Ff" && only_sets(1));  // read-only
    return may_change && fill_in("the field " + quoted_name(field_name(before)) + " was changed");
}

void AnnotationJudge::finish(std::span<const ObjectId> annotations) {
    if (new_names_.empty() && filled_.empty()) return;
    for (const ObjectId id : filled_) {
        QPDFObjectHandle field = after_.object(id);
        if (!is_well_formed(field))
            revision_.object_to(quoted_name(field_name(field)) + " is no field any more");
        if (shows_its_options(before_.object(id)) && !shows_its_options(field)) {
            revision_.object_to("the list " + quoted_name(field_name(field)) +
                                " shows other options");
        }
    }
    for (const ObjectId id : with_widgets(std::vector(filled_.begin(), filled_.end()))) {
        if (says_other_than_its_value(after_.object(id))) {
            revision_.object_to("the field " + quoted_name(field_name(after_.object(id))) +
                                " shows something else than its value");
        }
    }
    for (const ObjectId id : annotations) {
        QPDFObjectHandle field = before_.object(id);
        if (!field.isDictionary() || !belongs_to_form(field)) continue;
        const std::string name = field_name(field);
        if (is_last_of_its_name(field) && std::ranges::any_of(new_names_, [&](const auto& added) {
                return names_field(added, name) || names_field(name, added);
            })) {
            revision_.object_to("another field came for " + quoted_name(name));
        }
        if (inherits_from(filled_, field) && !is_own(field) && is_filled_in(field) &&
            !is_calculated(field)) {
            revision_.object_to("the field " + quoted_name(name) + " was changed");
        }
    }
}

void AnnotationJudge::note_drawn_pages() {
    std::set<ObjectId> drawn = with_widgets(std::vector(filled_.begin(), filled_.end()));
    if (is_by_a_person()) drawn.insert(own_.begin(), own_.end());
    if (drawn.empty() && comments_.empty()) return;
    std::size_t index = 0, signature_count = 0;
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(after_)) {
        DrawnPage drawn_page{index++};
        QPDFObjectHandle annotations = page.getKey("/Annots");
        for (const QPDFObjectHandle& annotation : annotations.isArray()
                                                      ? annotations.getArrayAsVector()
                                                      : std::vector<QPDFObjectHandle>()) {
            if (comments_.contains(id_of(annotation))) {
                drawn_page.looks.push_back({id_of(annotation), true});
                revision_.note_comment(drawn_page.page);
                if (is_drawn_in_many_ways(annotation)) {
                    revision_.doubt = "only some viewers draw a comment on page " +
                                      std::to_string(drawn_page.page + 1);
                }
                continue;
            }
            if (!belongs_to(drawn, annotation) || shows_nothing(annotation)) continue;
            if (has_changing_size(annotation)) {
                revision_.object_to("the size of the field " + quoted_name(field_name(annotation)) +
                                    " depends on how the page is shown");
            }
            if (is_drawn_by_some(annotation)) {
                revision_.object_to("only some viewers draw the field " +
                                    quoted_name(field_name(annotation)));
            }
            // People are shown one place of each signature, and take all else for the document.
            if (is_own(annotation) && ++signature_count > revision_.signed_fields.size()) {
                revision_.object_to("the signature " + quoted_name(field_name(annotation)) +
                                    " stands in several places");
            }
            drawn_page.looks.push_back({id_of(annotation)});
        }
        if (!drawn_page.looks.empty()) revision_.drawn_pages.push_back(std::move(drawn_page));
    }
    for (const ObjectId id : filled_) {
        QPDFObjectHandle field = before_.object(id);
        if (!is_filled_in(field)) continue;
        revision_.object_to("the field " + quoted_name(field_name(field)) + " was changed",
                            Liberty::FillIn);
    }
}

}  // namespace morvel
