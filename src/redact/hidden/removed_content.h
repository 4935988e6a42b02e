#pragma once

#include <string>

#include "redact/cutting/content_cut.h"
#include "redact/traces/traces.h"

namespace orvan::redact {

// Takes out of the contents of pages and forms what they do not show, and sees to it that nothing
// goes on telling of it. Everything else stays in its place.
class RemovedContent {
  public:
    RemovedContent(const pdfobj::Document& document, pdfobj::FontTable& fonts)
        : document_(document), fonts_(fonts) {}

    // Both throw AppError when a page can't be read whole, with its number, from 1.

    void remove_invisible_text(QPDFObjectHandle page, std::size_t page_number);
    // The crop then is all that there is of the page, unless something had to be kept that may show
    // more.
    void remove_cropped_content(QPDFObjectHandle page, std::size_t page_number);

    // Of a page or form out of which others have cut something. `numbers` are those that the
    // document's structure has for it.
    void replace_content(QPDFObjectHandle holder, const std::string& content,
                         const std::set<long long>& numbers);
    // To be called once at the end. Many programs also take images and forms off a page and go on
    // listing them; what is still drawn somewhere stays.
    void remove_traces() const;

  private:
    void run(ContentCut& cut, QPDFObjectHandle page, std::size_t page_number);

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    CroppedObjects cropped_;
    pdfobj::ObjectSet used_fonts_;
    StructureNumbers numbers_;
};

}  // namespace orvan::redact
