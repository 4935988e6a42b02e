#pragma once

#include "page_survey.h"
#include "removed_content.h"

namespace orvan::redact {

// Takes out of the contents of pages what they do not show. Everything else stays as it is written.
class PageCut {
  public:
    PageCut(const pdfobj::Document& document, pdfobj::FontTable& fonts, RemovedContent& removed)
        : document_(document), fonts_(fonts), removed_(removed) {}

    // Both throw AppError when a page can't be read whole, with its number, from 1.

    void remove_invisible_text(QPDFObjectHandle page, std::size_t page_number);

    // What lies outside the crop as a whole. The crop then is all that there is of the page, unless
    // something was kept of which nobody can tell how far it reaches.
    void remove_cropped_content(QPDFObjectHandle page, std::size_t page_number);

  private:
    template <typename Change>
    void rewrite(QPDFObjectHandle page, std::size_t page_number, Change change);
    bool is_measurable(QPDFObjectHandle page, const pdfobj::PaintedShape& shape) const;

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    RemovedContent& removed_;
};

}  // namespace orvan::redact
