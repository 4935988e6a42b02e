#pragma once

#include "phrase_search.h"
#include "search.h"

namespace orvan::redact {

struct FoundOnPage {
    std::set<FoundPhrase> places;
    std::set<std::size_t> phrases;  // of those that were looked for, the ones that stand there
};

// What is searched for, on one page.
FoundOnPage find_on_page(const SearchSpec& spec, const pdf::PageTextLayout& page);

}  // namespace orvan::redact
