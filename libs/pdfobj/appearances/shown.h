#pragma once

#include <optional>
#include <string>

#include "../document.h"
#include "base/geometry.h"

namespace orvan::pdfobj {

// The appearance of the annotation's present state; null when it has none.
QPDFObjectHandle shown_look(QPDFObjectHandle annotation);

// What a form field shows on its page, ready to become a part of that.
struct ShownAppearance {
    QPDFObjectHandle form;
    Matrix place;  // of the form on the page
};

// None for a widget that shows nothing.
std::optional<ShownAppearance> shown_appearance(QPDFObjectHandle widget);

// The operations that draw it, under the name that the form has among the page's resources.
std::string drawing_of(const ShownAppearance& appearance, const std::string& name);

// What people read in an appearance; nothing when nobody can tell.
std::string text_in_look(QPDFObjectHandle look);

}  // namespace orvan::pdfobj
