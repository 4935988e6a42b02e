#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/engine_document.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::edit {

// The words of a page and of those around it. They tell whether the hyphen at the end of a line
// only broke a word or belongs to it ("well-known"): a page holds nothing else about that.
class NearbyWords {
  public:
    // Reads the pages around this one when it is first asked. Where the document is may not change
    // until then.
    NearbyWords(pdf::EngineDocument& document, std::size_t page)
        : document_(&document), page_(page) {}

    // Whether a line's end broke a word: `text` is the line's last one, with the hyphen, and `next`
    // what the next line begins with. Not where a part is a word of its own, where the whole
    // stands elsewhere with the hyphen, or where the writer never lets words be broken.
    bool is_broken(std::u32string_view text, std::u32string_view next);

    // The same for lines of Korean, which need no hyphen.
    bool is_one_word(std::u32string_view text, std::u32string_view next);

    // The document says of a hyphen that it only breaks a word.
    void expect_broken_words() { breaks_words_ = true; }

  private:
    struct Halves {
        std::u32string first, second;
    };
    void read();
    void add(const pdf::TextBlock& block, std::vector<Halves>& broken);
    bool has(const std::u32string& word) const { return words_.contains(word); }
    bool is_word(const Halves& halves) const;

    pdf::EngineDocument* document_;
    std::size_t page_;
    std::set<std::u32string> words_;  // in small letters; those with hyphens as well
    bool breaks_words_ = false;
};

}  // namespace orvan::edit
