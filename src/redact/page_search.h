#pragma once

#include "phrase_search.h"
#include "search.h"

namespace orvan::redact {

// What is searched for, on one page.
std::set<FoundPhrase> find_on_page(const SearchSpec& spec, const pdf::PageTextLayout& page,
                                   Blocks blocks);

}  // namespace orvan::redact
