/*
 * Finds the empty signature field on a page into which the box of a new signature was laid. The
 * page's widgets are tried in order, and the first that is a plain empty field and holds the box
 * wins. The result carries the box trimmed to that field, or is empty when none fits.
 */
#include "asked_field.h"

#include <algorithm>
#include <cmath>

#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/widgets.h"

namespace orvan::sign {

namespace {

bool is_empty_signature_field(QPDFObjectHandle widget) {
    // A widget apart from its field would have to be changed as well.
    const bool is_field = pdfobj::is_widget(widget) && widget.hasKey("/T");
    const auto attribute = [&](const char* key) {
        // Type and value may stand on a field above the widget, so they are looked up with
        // inheritance.
        return pdfobj::inherited_field_attribute(widget, key);
    };
    return is_field && attribute("/FT").isNameAndEquals("/Sig") && attribute("/V").isNull() &&
           attribute("/Lock").isNull() && attribute("/SV").isNull();
}

// Boxes are rounded on their way from the window.
bool holds(const Rect& one, const Rect& other) {
    // Slack on each side: a box that begins at 99 still lies in a field that begins at 100, as 100
    // - 2 <= 99.
    constexpr double points = 2;
    return one.left - points <= other.left && one.bottom - points <= other.bottom &&
           other.right <= one.right + points && other.top <= one.top + points;
}

}  // namespace

std::optional<AskedField> find_asked_field(const pdfobj::Document& document, std::size_t page,
                                           const morvel::RectPlacement& box, bool fills_it) {
    const Rect place{box.x1, box.y1, box.x2, box.y2};
    for (const auto& [position, widget] :
         pdfobj::page_annot_refs(pdfobj::page_at(document, page))) {
        if (!is_empty_signature_field(widget)) continue;
        const auto rect = pdfobj::read_rect(QPDFObjectHandle(widget).getKey("/Rect"));
        const auto name = pdfobj::qualified_field_name(widget);
        if (!rect || !name) continue;
        const Rect field = rect->normalised(), inside = place.intersected(field);
        // With fills_it each has to hold the other, so no edge may differ by more than the slack.
        if (!holds(field, place) || (fills_it && !holds(place, field))) continue;
        const auto side = [](double value) { return static_cast<float>(value); };
        return AskedField{
            pdfobj::id_of(widget),
            *name,
            {side(inside.left), side(inside.bottom), side(inside.right), side(inside.top)}};
    }
    return std::nullopt;
}

}  // namespace orvan::sign
