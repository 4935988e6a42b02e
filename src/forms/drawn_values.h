#pragma once

#include "field_records.h"
#include "pdfobj/page_painting.h"

namespace orvan::forms {

// Whether people can read in a field what was filled in there. Other programs leave out letters
// that their font lacks, change a value and not its drawing, or leave all drawing to viewers.
class DrawnValues {
  public:
    // `is_draft`: the document asks viewers to draw its fields anew (/NeedAppearances).
    explicit DrawnValues(bool is_draft);

    // Of a text field or combo box. True where nobody can tell what it has to show: its script may
    // write the value in a way of its own.
    bool shows_value(QPDFObjectHandle widget, FormFieldKind kind);

  private:
    const bool is_draft_;
    pdfobj::FontTable fonts_;
};

}  // namespace orvan::forms
