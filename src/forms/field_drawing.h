#pragma once

#include <optional>
#include <string>

#include "field_records.h"
#include "field_text.h"
#include "widget_frame.h"

namespace orvan::forms {

struct FieldDrawing {
    WidgetFrame frame;
    Rect area;           // nothing is drawn outside of it
    std::string ground;  // content behind the letters
    std::string colour;  // the operator that sets theirs
    TextDrawing text;
    std::optional<std::string> shortcoming;  // what people can't see of the value, in words for them
};

// Draws the text of widgets, each as its field wants it.
class FieldTexts {
  public:
    explicit FieldTexts(const pdfobj::Document& document) : document_(document), fonts_(document) {}

    // For a text field, combo box, list box or push button.
    FieldDrawing draw(QPDFObjectHandle widget, FormFieldKind kind);

    // From then on the letters can be seen.
    void finish() { fonts_.finish(); }

  private:
    TextStyle style_of(QPDFObjectHandle widget, std::string_view text);
    FieldDrawing new_drawing(QPDFObjectHandle widget);
    FieldDrawing draft_value(QPDFObjectHandle widget, FormFieldKind kind);
    FieldDrawing draft_caption(QPDFObjectHandle widget);
    FieldDrawing draft_list(QPDFObjectHandle widget);

    const pdfobj::Document& document_;
    FieldFonts fonts_;
};

}  // namespace orvan::forms
