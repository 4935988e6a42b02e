#pragma once

#include <vector>

#include "field_drawing.h"

namespace orvan::forms {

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
        : document_(document), texts_(document) {}

    // Text and choice fields are drawn anew whatever they have, buttons when they have nothing.
    void draw(const std::vector<QPDFObjectHandle>& widgets);

    // To be called last in every edit of a form, with the widgets whose value, look or size has
    // changed. Throws AppError when there is no form.
    void finish(const std::vector<QPDFObjectHandle>& changed);

    // What people can't see of the values that were drawn.
    const std::vector<FieldMessage>& shortcomings() const { return shortcomings_; }

  private:
    void draw_one(QPDFObjectHandle widget);
    void draw_text(QPDFObjectHandle widget, FormFieldKind kind);

    const pdfobj::Document& document_;
    FieldTexts texts_;
    std::vector<FieldMessage> shortcomings_;
};

}  // namespace orvan::forms
