#pragma once

#include <optional>
#include <string>
#include <vector>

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
    std::optional<std::string>
        shortcoming;  // what people can't see of the value, in words for them
};

// Draws what widgets show, for all viewers alike: a text or choice field's value, formatted where
// the field says so, and buttons that have nothing yet. The drawings follow border, ground,
// rotation, alignment, lines, comb, size and colour of the field. They use its own font where that
// has every letter, else one that goes into the file.
//
// Lives for one edit of a document, since it remembers fonts. Signature fields, and what is no
// widget of a field, it leaves alone.
class AppearanceWriter {
  public:
    explicit AppearanceWriter(const pdfobj::Document& document)
        : document_(document), fonts_(document) {}

    // Text and choice fields are drawn anew whatever they have, buttons when they have nothing.
    void draw(const std::vector<QPDFObjectHandle>& widgets);

    // A widget as a text field, combo box, list box or push button, whatever it is. Its letters can
    // be seen after the next call of draw().
    FieldDrawing draw_text(QPDFObjectHandle widget, FormFieldKind kind);

    // To be called last in every edit of a form, with the widgets whose value, look or size has
    // changed. Throws AppError when there is no form.
    void finish(const std::vector<QPDFObjectHandle>& changed);

    // What people can't see of the values that were drawn.
    const std::vector<FieldMessage>& shortcomings() const { return shortcomings_; }

  private:
    void draw_one(QPDFObjectHandle widget);
    void note(QPDFObjectHandle widget, const std::optional<std::string>& shortcoming);

    TextStyle style_of(QPDFObjectHandle widget, std::string_view text);
    FieldDrawing new_drawing(QPDFObjectHandle widget);
    FieldDrawing draft_value(QPDFObjectHandle widget, FormFieldKind kind);
    FieldDrawing draft_caption(QPDFObjectHandle widget);
    FieldDrawing draft_list(QPDFObjectHandle widget);

    const pdfobj::Document& document_;
    FieldFonts fonts_;
    std::vector<FieldMessage> shortcomings_;
};

}  // namespace orvan::forms
