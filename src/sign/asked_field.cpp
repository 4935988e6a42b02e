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
        return pdfobj::inherited_field_attribute(widget, key);
    };
    return is_field && attribute("/FT").isNameAndEquals("/Sig") && attribute("/V").isNull() &&
           attribute("/Lock").isNull() && attribute("/SV").isNull();
}

bool is_over(const morvel::RectPlacement& box, const Rect& field) {
    constexpr double points = 2;  // boxes are rounded on their way from the window
    const auto is_near = [](double a, double b) { return std::abs(a - b) <= points; };
    return is_near(box.x1, field.left) && is_near(box.y1, field.bottom) &&
           is_near(box.x2, field.right) && is_near(box.y2, field.top);
}

}  // namespace

std::optional<AskedField> find_asked_field(const pdfobj::Document& document, std::size_t page,
                                           const morvel::RectPlacement& box) {
    for (const auto& [position, widget] :
         pdfobj::page_annot_refs(pdfobj::page_at(document, page))) {
        if (!is_empty_signature_field(widget)) continue;
        const auto rect = pdfobj::read_rect(QPDFObjectHandle(widget).getKey("/Rect"));
        const auto name = pdfobj::qualified_field_name(widget);
        if (!rect || !name || !is_over(box, *rect)) continue;
        const auto side = [](double value) { return static_cast<float>(value); };
        return AskedField{
            pdfobj::id_of(widget),
            *name,
            {side(rect->left), side(rect->bottom), side(rect->right), side(rect->top)}};
    }
    return std::nullopt;
}

}  // namespace orvan::sign
