#pragma once

#include <optional>
#include <string>

#include "field_records.h"
#include "field_text.h"

namespace orvan::forms {

struct FieldDrawing;

// Draws the text of widgets, each as its field wants it.
class FieldTexts {
  public:
    explicit FieldTexts(const pdfobj::Document& document) : document_(document), fonts_(document) {}

    // For a text field, combo box, list box or push button. Answers what people can't see of the
    // value, in words for them.
    std::optional<std::string> draw(QPDFObjectHandle widget, FormFieldKind kind);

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
