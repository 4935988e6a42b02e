#include "annotation_changes.h"

#include <array>
#include <cmath>
#include <optional>

#include "object_equality.h"
#include "object_uses.h"

namespace morvel {

using orvan::pdfobj::number_of;

namespace {

enum Flag : long long {
    hidden = 0x02,
    print = 0x04,
    no_view = 0x20,
    toggle_no_view = 0x100,
};

bool has_zero_size(QPDFObjectHandle annotation) {
    QPDFObjectHandle rect = annotation.getKey("/Rect");
    if (!rect.isArray() || rect.getArrayNItems() != 4) return false;
    std::array<double, 4> sides{};
    for (int i = 0; i < 4; ++i) {
        const std::optional<double> side = number_of(rect.getArrayItem(i));
        if (!side) return false;
        sides[static_cast<std::size_t>(i)] = *side;
    }
    return std::abs(sides[2] - sides[0]) <= 0.001 && std::abs(sides[3] - sides[1]) <= 0.001;
}

double border_width(QPDFObjectHandle annotation) {
    QPDFObjectHandle border = annotation.getKey("/Border");
    if (border.isArray() && border.getArrayNItems() >= 3) {
        return number_of(border.getArrayItem(2)).value_or(1);
    }
    QPDFObjectHandle style = annotation.getKey("/BS");
    return style.isDictionary() ? number_of(style.getKey("/W")).value_or(1) : 1;
}

bool has_subtype(QPDFObjectHandle annotation, const char* name) {
    QPDFObjectHandle subtype = annotation.getKey("/Subtype");
    return subtype.isName() && subtype.getName() == name;
}

}  // namespace

bool is_unseen_annotation(QPDFObjectHandle annotation) {
    if (!annotation.isDictionary()) return false;
    if (annotation.hasKey("/AA")) return false;  // scripts that run when the page opens

    QPDFObjectHandle flag_value = annotation.getKey("/F");
    const long long flags = flag_value.isInteger() ? flag_value.getIntValue() : 0;
    // The Invisible flag hides only types that a viewer does not know, and an annotation without
    // a view may still print.
    if (flags & hidden) return true;
    if ((flags & no_view) && !(flags & (print | toggle_no_view))) return true;

    if (annotation.hasKey("/AP")) return false;
    if (has_subtype(annotation, "/Popup")) return true;
    if (!has_zero_size(annotation)) return false;
    if (has_subtype(annotation, "/Link") && border_width(annotation) == 0) return true;
    return !(flags & print);
}

bool may_add_annotation(QPDFObjectHandle annotation, bool revision_is_signed) {
    return (revision_is_signed && is_field(annotation)) || is_unseen_annotation(annotation);
}

bool may_extend_list(QPDFObjectHandle before, QPDFObjectHandle after, bool revision_is_signed) {
    return extends_array(before, after, [&](QPDFObjectHandle annotation) {
        return may_add_annotation(annotation, revision_is_signed);
    });
}

bool extends_array(QPDFObjectHandle before, QPDFObjectHandle after,
                   const std::function<bool(QPDFObjectHandle)>& may_add) {
    if (!before.isNull() && !before.isArray()) return false;
    if (!after.isArray()) return before.isNull() && after.isNull();
    const int count = before.isNull() ? 0 : before.getArrayNItems();
    int next = 0;
    for (const QPDFObjectHandle& item : after.getArrayAsVector()) {
        if (next < count && objects_equal(before.getArrayItem(next), item)) {
            ++next;
        } else if (!may_add(item)) {
            return false;
        }
    }
    return next == count;
}

}  // namespace morvel
