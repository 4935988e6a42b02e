#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Around the texts of each header and footer that the program puts on a page, with a random id:
// "/OrvanHeaderFooter <</Id(...)>> BDC". Whatever changes a page's text keeps it.
constexpr const char* header_footer_mark = "/OrvanHeaderFooter";

// By the standard's own name, around what is no part of what a page says, such as watermarks.
constexpr const char* artifact_mark = "/Artifact";

// The link between a page's content and the document's structure, which screen readers follow: a
// sequence of content has a number, and the structure's elements list the numbers that they hold.
class MarkedContent {
  public:
    MarkedContent(const Document& document, QPDFObjectHandle page);

    // The content's letters have changed: what its element says in place of them is no longer true.
    void drop_replacement_text(int number);

  private:
    QPDFObjectHandle element_of(int number);

    QPDFObjectHandle elements_;  // by number; no array when the page has no structure
};

// Some of what an element of the document's structure holds has gone, and nothing may tell of it:
// neither the element nor those above.
void drop_element_descriptions(QPDFObjectHandle element, int most_levels = 500);

}  // namespace orvan::pdfobj
