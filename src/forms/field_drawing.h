#pragma once

#include <optional>
#include <string>
#include <vector>

#include "field_records.h"
#include "field_text.h"
#include "widget_frame.h"

namespace orvan::forms {

// A widget that is laid out, but whose letters are not written yet.
struct FieldDrawing {
    QPDFObjectHandle widget;
    WidgetFrame frame;
    Rect area;           // nothing is drawn outside of it
    std::string ground;  // content behind the letters
    std::string colour;  // the operator that sets theirs
    TextDrawing text;
    std::optional<std::string>
        shortcoming;  // what people can't see of the value, in words for them
};

// Lays out the text of widgets, each as its field wants it.
class FieldDrafts {
  public:
    explicit FieldDrafts(const pdfobj::Document& document)
        : document_(document), fonts_(document) {}

    // Of a text field, combo box, list box or push button.
    FieldDrawing draft(QPDFObjectHandle widget, FormFieldKind kind);

    // Makes the drawings the widgets' appearances.
    void write(const std::vector<FieldDrawing>& drawings);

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
