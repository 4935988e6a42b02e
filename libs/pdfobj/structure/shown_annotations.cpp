#include "shown_annotations.h"

#include <algorithm>
#include <functional>

#include "../appearances/comments.h"
#include "../page_tree.h"
#include "base/word_list.h"
#include "dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

bool is_field(QPDFObjectHandle annotation) {
    return entry_of(annotation, "/Subtype").isNameAndEquals("/Widget");
}

// Buttons, links and the signs of notes are there to be clicked on, and may keep off paper. What
// people have written is not, though many programs forget to say that it is to be printed.
bool is_to_be_clicked(QPDFObjectHandle annotation) {
    constexpr long long push_button = 1 << 16;  // no other field has this flag
    QPDFObjectHandle subtype = annotation.getKey("/Subtype"), flags = annotation.getKey("/Ff");
    if (flags.isNull()) flags = entry_of(annotation.getKey("/Parent"), "/Ff");
    return subtype.isNameAndEquals("/Link") || subtype.isNameAndEquals("/Text") ||
           subtype.isNameAndEquals("/Popup") ||
           (flags.isInteger() && (flags.getIntValue() & push_button) != 0);
}

// The window draws fields over everything else, others go by the order of the list.
bool settle_order(QPDFObjectHandle page) {
    std::vector<QPDFObjectHandle> annotations = values_under(page, "/Annots");
    if (std::ranges::is_partitioned(annotations, std::not_fn(is_field))) return false;
    std::ranges::stable_partition(annotations, std::not_fn(is_field));
    page.replaceKey("/Annots", QPDFObjectHandle::newArray(annotations));
    return true;
}

// The window draws no notes in their windows, of several looks only the one that is chosen, and
// what belongs to a layer whether or not that is shown. Others draw what they find.
bool settle_look(QPDFObjectHandle comment) {
    QPDFObjectHandle looks = entry_of(entry_of(comment, "/AP"), "/N");
    const bool is_window = comment.getKey("/Subtype").isNameAndEquals("/Popup");
    const bool is_open = looks.isDictionary() && !is_field(comment) && !comment.hasKey("/AS");
    if (!comment.hasKey("/OC") && !(is_window && comment.hasKey("/AP")) && !is_open) return false;
    comment.removeKey("/OC");
    if (is_window) comment.removeKey("/AP");
    if (is_open) comment.replaceKey("/AS", QPDFObjectHandle::newName("/Off"));
    return true;
}

// Without a look, most kinds have a shape or a sign that all know. Only some draw the frame of a
// link, which may be thick enough to hide what is below.
bool is_shown_by_all(QPDFObjectHandle comment) {
    constexpr double thickest_frame = 2;
    QPDFObjectHandle kind = comment.getKey("/Subtype"), frame = comment.getKey("/Border");
    if (kind.isNameAndEquals("/Popup")) return true;
    if (is_field(comment)) return false;
    if (!kind.isNameAndEquals("/Link")) {
        return has_usual_look(comment) ||
               (!comment.hasKey("/AP") && kind.isName() &&
                has_word("/Square /Circle /Redact /FileAttachment /Caret", kind.getName()));
    }
    QPDFObjectHandle width = entry_of(comment.getKey("/BS"), "/W");
    if (width.isNull() && frame.isArray() && frame.getArrayNItems() > 2)
        width = frame.getArrayItem(2);
    return !comment.hasKey("/AP") && number_of(width).value_or(1) <= thickest_frame;
}

}  // namespace

bool settle_annotations(const Document& document) {
    constexpr long long hidden = 2, printed = 4, not_on_screen = 32;
    bool has_changed = false;
    for (const QPDFObjectHandle& page : read_pages(document)) {
        has_changed |= settle_order(page);
        for (QPDFObjectHandle& annotation : values_under(page, "/Annots")) {
            if (!annotation.isDictionary()) continue;
            has_changed |= settle_look(annotation);
            QPDFObjectHandle entry = annotation.getKey("/F");
            const long long flags = entry.isInteger() ? entry.getIntValue() : 0;
            const bool is_shown = (flags & (hidden | not_on_screen)) == 0;
            const bool is_printed = (flags & printed) != 0 && (flags & hidden) == 0;
            if (is_shown == is_printed || (is_shown && is_to_be_clicked(annotation))) continue;
            annotation.replaceKey(
                "/F", QPDFObjectHandle::newInteger(is_shown ? flags | printed : hidden));
            has_changed = true;
        }
    }
    return has_changed;
}

bool settle_comments(const Document& document) {
    constexpr long long invisible = 1, hidden = 2;  // to some viewers, or to all
    bool has_changed = false;
    for (QPDFObjectHandle page : read_pages(document)) {
        std::vector<QPDFObjectHandle> links;
        for (QPDFObjectHandle& comment : values_under(page, "/Annots")) {
            if (comment.isDictionary()) has_changed |= settle_look(comment);
            // This window draws fields of a field, and others that one, too.
            if (!read_rect(entry_of(comment, "/Rect")) ||
                (is_field(comment) && !comment.hasKey("/Kids")))
                continue;
            QPDFObjectHandle entry = comment.getKey("/F");
            const long long flags = entry.isInteger() ? entry.getIntValue() : 0;
            const bool is_shown = (flags & hidden) != 0 || is_shown_by_all(comment);
            if (is_shown && (flags & invisible) == 0) continue;
            has_changed = true;
            if (!is_shown && comment.getKey("/Subtype").isNameAndEquals("/Link")) {
                links.push_back(document.qpdf().makeIndirectObject(comment.shallowCopy()));
                links.back().removeKey("/AP");
                links.back().removeKey("/BS");
                links.back().replaceKey("/Border", QPDFObjectHandle::parse("[0 0 0]"));
            }
            const bool is_seen = is_shown || comment.hasKey("/AP");
            comment.replaceKey("/F",
                               QPDFObjectHandle::newInteger(is_seen ? flags & ~invisible : hidden));
            if (!is_shown) comment.replaceKey("/Subtype", QPDFObjectHandle::newName("/Stamp"));
        }
        if (links.empty()) continue;
        QPDFObjectHandle all = page.getKey("/Annots").shallowCopy();
        for (const QPDFObjectHandle& link : links)
            all.appendItem(link);
        page.replaceKey("/Annots", all);
    }
    return has_changed;
}

bool hides_fields(const Document& document) {
    return std::ranges::any_of(read_pages(document), [](const QPDFObjectHandle& page) {
        std::vector<Rect> fields;  // so far
        for (const QPDFObjectHandle& annotation : values_under(page, "/Annots")) {
            const auto rect = read_rect(entry_of(annotation, "/Rect"));
            if (!rect || entry_of(annotation, "/AP").isNull()) continue;
            const Rect place = rect->normalised();
            if (is_field(annotation))
                fields.push_back(place);
            else if (std::ranges::any_of(fields, [&](const Rect& field) {
                         return !field.intersected(place).empty();
                     }))
                return true;
        }
        return false;
    });
}

}  // namespace orvan::pdfobj
