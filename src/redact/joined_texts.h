#pragma once

#include <functional>

#include "pdf/text/search_hit.h"
#include "search.h"

namespace orvan::redact {

using PageHits = std::vector<pdf::SearchHit>;

// Finds what begins in one text of a page and goes on in another. Each text gets a hit of its own.
class JoinedTexts {
  public:
    using HitsOfPage = std::function<PageHits&(std::size_t page)>;

    JoinedTexts(const SearchSpec& spec, HitsOfPage hits) : spec_(spec), hits_(std::move(hits)) {}

    // A word that is broken where a page or column ends has its rest somewhere at the beginning of
    // a paragraph. Which one that is shows only by the word.
    void look_for_rest(std::size_t page, const pdf::TextBlock& begun, std::size_t next_page,
                       const pdf::PageTextLayout& next) const;

    // Names that stand on several lines of a cell, a label or an address.
    void look_below(std::size_t page, const pdf::PageTextLayout& text) const;

  private:
    struct Part {
        std::size_t page;
        const pdf::TextBlock* block;
    };

    void look_in(const std::vector<Part>& parts) const;
    void add(const pdf::SearchHit& hit) const;

    const SearchSpec& spec_;
    HitsOfPage hits_;
};

}  // namespace orvan::redact
