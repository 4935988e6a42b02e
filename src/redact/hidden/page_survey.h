#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pdf/pdfium_document.h"
#include "pdfobj/page_painting.h"

namespace orvan::redact {

// Written, but not to be seen: as scans have their recognised text. Letters through which something
// is seen that is painted later are no such text.
bool is_invisible(const pdfobj::PaintedText& text);

// The box that a page is cropped to; none when it shows all that it has. Half a point is no crop.
std::optional<Rect> crop_of(QPDFObjectHandle page);

struct InvisibleTexts {
    std::size_t count = 0;
    std::vector<std::string> samples;
};

// What a page's content holds that the page does not show.
struct PageSurvey {
    InvisibleTexts own;
    InvisibleTexts in_forms;  // that it draws
    bool is_scan = false;     // invisible text is what makes it searchable
    bool is_whole = true;     // false when its content breaks off
    bool forms_are_whole = true;
    bool exceeds_crop = false;
};

class PageSurveyor {
  public:
    PageSurveyor(const pdf::PdfiumDocument& document, pdfobj::FontTable& fonts)
        : document_(document), fonts_(fonts) {}

    PageSurvey survey(QPDFObjectHandle page, std::size_t index);

  private:
    struct Form {
        InvisibleTexts texts;
        bool is_whole = true;
    };
    const Form& read_form(QPDFObjectHandle form, QPDFObjectHandle resources);

    const pdf::PdfiumDocument& document_;
    pdfobj::FontTable& fonts_;
    std::map<pdfobj::ObjectId, Form> forms_;  // a letterhead is read once for all pages
};

}  // namespace orvan::redact
