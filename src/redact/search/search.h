#pragma once

#include <string>
#include <variant>
#include <vector>

#include "pdf/engine.h"
#include "redact/patterns/patterns.h"
#include "redact/reading/page_kind.h"
#include "search_hit.h"

namespace orvan::redact {

// What is to be found and blacked out: words or sentences, or a kind of personal data.
struct SearchSpec {
    std::variant<std::vector<std::string>, PatternId> query;
    bool whole_word = false;  // both for words only
    bool case_sensitive = false;
};

SearchSpec read_search_spec(const nlohmann::json& value);  // throws ValueError

struct SearchResult {
    std::vector<SearchHit> hits;  // by page and place in the text
    std::vector<PageNature> pages;
    std::vector<std::string> missing;  // words that were looked for and stand nowhere
};

// Finds what people can read on the pages, whatever it is made of. `annotated_id` is the document
// whose annotations are read: the same, or a copy that has more of them. Throws AppError.
SearchResult search(pdf::Engine& engine, const std::string& document_id, const SearchSpec& spec,
                    const std::string& annotated_id);

// Each rectangle of a hit becomes one in the answer.
void write_search_result(JsonWriter& json, const SearchResult& result);

}  // namespace orvan::redact
