#include "widget_look.h"

#include <algorithm>

#include "base/numbers.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

// The widget's own /MK: other widgets may share the one that it refers to.
QPDFObjectHandle own_characteristics(QPDFObjectHandle widget) {
    QPDFObjectHandle shared = widget.getKey("/MK");
    return widget.replaceKeyAndGetNew(
        "/MK", shared.isDictionary() ? shared.shallowCopy() : QPDFObjectHandle::newDictionary());
}

}  // namespace

bool has_appearance(const pdfobj::Glance& widget) {
    return !pdfobj::entry_of(widget.entry("/AP"), "/N").isNull();
}

std::optional<DrawnColor> read_mk_colour(const pdfobj::Glance& widget, const char* key) {
    QPDFObjectHandle list = pdfobj::entry_of(widget.entry("/MK"), key);
    if (!list.isArray()) return std::nullopt;
    std::vector<float> parts;
    for (const QPDFObjectHandle& item : list.aitems()) {
        const std::optional<double> part = pdfobj::number_of(item);
        if (part) parts.push_back(static_cast<float>(*part));
    }
    switch (parts.size()) {
        case 1:
            return DrawnColor{parts[0], parts[0], parts[0]};
        case 3:
            return DrawnColor{parts[0], parts[1], parts[2]};
        case 4:
            return DrawnColor{1 - std::min(parts[0] + parts[3], 1.0f),
                              1 - std::min(parts[1] + parts[3], 1.0f),
                              1 - std::min(parts[2] + parts[3], 1.0f)};
        default:
            return std::nullopt;
    }
}

std::optional<std::string> read_mk_caption(const pdfobj::Glance& widget) {
    return pdfobj::pdf_object_text(pdfobj::entry_of(widget.entry("/MK"), "/CA"));
}

void set_mk_colour(QPDFObjectHandle widget, const char* key, const std::vector<float>& colour) {
    QPDFObjectHandle characteristics = own_characteristics(widget);
    if (colour.empty()) return characteristics.removeKey(key);
    QPDFObjectHandle list = QPDFObjectHandle::newArray();
    for (const float part : colour) {
        std::string number;
        append_pdf_real(number, part);
        list.appendItem(QPDFObjectHandle::newReal(number));
    }
    characteristics.replaceKey(key, list);
}

void set_mk_caption(QPDFObjectHandle widget, const std::string& caption) {
    own_characteristics(widget).replaceKey("/CA", pdfobj::text_object(caption));
}

}  // namespace orvan::forms
