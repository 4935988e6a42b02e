/*
 * Finds and removes texts that stand in for content when a document is read out. Both functions
 * use the same walk over the dictionaries, so one rule decides what is reported and what is taken
 * away.
 */
#include "entry_removal.h"
#include "findings.h"
#include "wording.h"

namespace orvan::redact {

namespace {

template <typename Visit>
void for_each_description(const pdfobj::Document& document, const Visit& visit) {
    for_each_dictionary(document, [&](QPDFObjectHandle dictionary) {
        // A name under /S together with /P marks a structure element, where all three keys count.
        // Elsewhere only /Alt does.
        const bool is_element = dictionary.getKey("/S").isName() && dictionary.hasKey("/P");
        for (const char* key : {"/Alt", "/ActualText", "/E"}) {
            const bool may_describe = is_element || std::string_view(key) == "/Alt";
            // The loop goes over a fixed list of keys and not over the dictionary, so the visitor
            // may remove the entry it is given.
            if (may_describe && dictionary.getKey(key).isString()) visit(dictionary, key);
        }
    });
}

}  // namespace

std::optional<HiddenDataFinding> find_descriptions(const pdfobj::Document& document) {
    std::vector<std::string> texts;
    for_each_description(document, [&](QPDFObjectHandle dictionary, const char* key) {
        if (const auto text = readable_text(dictionary.getKey(key)))
            texts.push_back(quoted(shortened(*text)));
    });
    if (texts.empty()) return std::nullopt;
    return found_items(HiddenDataCategory::Descriptions, texts, "description", "descriptions",
                       ". Programs that read the document out say them in place of pictures.");
}

void remove_descriptions(const pdfobj::Document& document) {
    for_each_description(
        document, [](QPDFObjectHandle dictionary, const char* key) { dictionary.removeKey(key); });
}

}  // namespace orvan::redact
