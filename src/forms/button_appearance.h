#pragma once

#include <string>

#include "pdfobj/document.h"

namespace orvan::forms {

// How new check boxes, radio buttons and push buttons look. Sizes are those of the widget, in
// points; fonts are objects of the document.

std::string checkbox_appearance_content(bool on, float width, float height);
std::string radio_appearance_content(bool on, float width, float height);

// For either of them: `font` is ZapfDingbats.
QPDFObjectHandle zadb_appearance_xobject(const pdfobj::Document& document,
                                         const std::string& content, QPDFObjectHandle font,
                                         float width, float height);

// `font` is Helvetica. A caption with letters that it lacks is left out.
QPDFObjectHandle push_button_appearance_xobject(const pdfobj::Document& document,
                                                const std::string& caption, QPDFObjectHandle font,
                                                float width, float height, float font_size);

// Throws AppError for the name of the other state.
void check_export_value(const std::string& on_state);

// "Choice3" for a group's third button. After others were deleted that may be taken, and two
// buttons with the same state are ticked together.
std::string free_on_state(QPDFObjectHandle group);

// Renames the state that ticks the widget, also where the field's value names it.
void rename_on_state(QPDFObjectHandle widget, QPDFObjectHandle field, const std::string& name);

}  // namespace orvan::forms
