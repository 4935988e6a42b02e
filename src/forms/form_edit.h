#pragma once

#include <functional>

#include "appearance.h"
#include "known_form.h"

namespace orvan::forms {

// Throws AppError for a form in a language of its own that people fill in instead of this one.
void refuse_full_xfa(pdf::EngineDocument& document);
bool is_full_xfa(pdf::EngineDocument& document);

// Changes a form: for everything that does. `edit` answers the widgets that need a new appearance;
// what it throws leaves the document as it was. Engine thread only, inside a changing request.
void edit_form(pdf::EngineDocument& document,
               const std::function<std::vector<QPDFObjectHandle>(const pdfobj::Document&)>& edit);

// The annotation with this index (see pdfobj::page_annot_refs). Throws AppError when the page, or
// on it the annotation, does not exist.
QPDFObjectHandle annotation_at(const pdfobj::Document& document, std::size_t page,
                               std::size_t annot_index);

// The same, for what has to be the widget of a field. Comments and the like are refused.
struct AddressedWidget {
    QPDFObjectHandle widget;
    QPDFObjectHandle field;
};
AddressedWidget widget_at(const pdfobj::Document& document, std::size_t page,
                          std::size_t annot_index);

}  // namespace orvan::forms
