#pragma once

#include <set>
#include <string>
#include <string_view>

#include "page_text_layout.h"
#include "pdf/pdfium_document.h"

namespace orvan::pdf {

// The words of a page and of those around it. They tell whether the hyphen at the end of a line
// only broke a word or belongs to it ("well-known"): a page holds nothing else about that.
class NearbyWords {
  public:
    // Reads the pages around this one when it is first asked. Where the document is may not change
    // until then.
    NearbyWords(const PdfiumDocument& document, std::size_t page)
        : document_(&document), page_(page) {}

    // The word that a line's end broke, whole and in small letters: `text` ends with the hyphen,
    // and `next` is what the next line begins with. Empty when the hyphen has to stay: where
    // both parts are words, or the whole stands elsewhere with it.
    std::u32string broken_word(std::u32string_view text, std::u32string_view next);

  private:
    void read();
    void add(const PageTextLayout& blocks);
    bool has(const std::u32string& word) const { return words_.contains(word); }

    const PdfiumDocument* document_;
    std::size_t page_;
    std::set<std::u32string> words_;  // in small letters; those with hyphens as well
};

}  // namespace orvan::pdf
