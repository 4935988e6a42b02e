#pragma once

#include <memory>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::forms {

// Draws what widgets show, for all viewers alike: a text or choice field's value, formatted where
// the field says so, and buttons that have nothing yet. They follow border, ground, rotation,
// alignment, lines, comb, size and colour of the field, and use its own font where that has every
// letter, else one that goes into the file.
//
// Lives for one edit of a document: it remembers fonts.
class AppearanceWriter {
  public:
    explicit AppearanceWriter(const pdfobj::Document& document);
    ~AppearanceWriter();

    // Draws a text or choice field's widget anew, whatever it has. Buttons are drawn when they have
    // no appearance, others never. Does nothing for what is no widget of a field.
    void draw(QPDFObjectHandle widget);

    // To be called last in every edit of a form, with the widgets whose value, look or size has
    // changed. Draws them, and settles whether viewers are to draw all fields themselves
    // (/NeedAppearances): usually yes, but they lose letters that the field's own font lacks and
    // formats. Where a field shows such, every field gets its appearance here. Throws AppError
    // when there is no form.
    void finish(const std::vector<QPDFObjectHandle>& changed);

    // Draws every widget whose appearance is missing or not to be trusted: before pages are
    // flattened or printed.
    void draw_stale();

  private:
    class Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace orvan::forms
