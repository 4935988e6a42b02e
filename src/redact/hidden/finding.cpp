/*
 * Turns categories and findings into the JSON of the report and back, and builds the wording that
 * findings carry. The searches pass their items to found_items(), which counts them all with
 * counted() and shows a few with sample_list(). The other helpers make text from the document fit
 * for one line of a report.
 */
#include "finding.h"

#include <unicode/uchar.h>

#include "base/json_records.h"
#include "base/unicode.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

// In the order of HiddenDataCategory, whose values serve as places in this list: Bookmarks is 2
// and so "bookmarks". A category put into one has to go to the same place in the other.
const std::initializer_list<std::string_view> names{"metadata",
                                                    "fileAttachments",
                                                    "bookmarks",
                                                    "searchIndex",
                                                    "comments",
                                                    "formFields",
                                                    "hiddenText",
                                                    "hiddenLayers",
                                                    "deletedOrCroppedContent",
                                                    "linksActionsJavaScript",
                                                    "overlappingObjects",
                                                    "earlierVersions",
                                                    "descriptions"};

std::string_view name_of(HiddenDataCategory category) {
    const auto place = static_cast<std::size_t>(category);
    // A value beyond the list gives an empty name instead of a read past its end.
    return place < names.size() ? names.begin()[place] : std::string_view();
}

}  // namespace

std::vector<HiddenDataCategory> read_hidden_data_categories(const nlohmann::json& value) {
    return read_list(value, [](const nlohmann::json& name) {
        // The reverse of name_of(): the place found in the list becomes the category.
        return static_cast<HiddenDataCategory>(read_variant(name, names, "HiddenDataCategory"));
    });
}

void write_finding(JsonWriter& json, const HiddenDataFinding& finding) {
    json.object({{"category", name_of(finding.category)},
                 {"count", finding.count},
                 {"detail", finding.detail},
                 {"removable", finding.removable},
                 {"checked", finding.checked}});
}

// Runs of white space become one space, which is written only when a character follows, so none is
// left at either end of a text that fits. With three characters allowed, "a  b c" becomes "a b…",
// while "a  b" stays whole as "a b".
std::string shortened(std::string_view text, std::size_t most_characters) {
    std::string line;
    std::size_t length = 0;
    bool has_gap = false;
    for (const char32_t code : code_points(text)) {
        if (u_isUWhiteSpace(static_cast<UChar32>(code))) {
            has_gap = length > 0;
            continue;
        }
        for (const char32_t next : {has_gap ? U' ' : U'\0', code}) {
            // Zero means that no gap is due; a zero character in the text is dropped with it.
            if (next == U'\0') continue;
            if (length++ == most_characters) return line + "…";
            append_utf8(line, next);
        }
        has_gap = false;
    }
    return line;
}

std::string sample_list(const std::vector<std::string>& items) {
    constexpr std::size_t most_items = 4;
    std::string list;
    for (std::size_t i = 0; i < std::min(items.size(), most_items); ++i)
        list += (i > 0 ? ", " : "") + items[i];
    // Five items A to E give "A, B, C, D, ...".
    return items.size() > most_items ? list + ", ..." : list;
}

HiddenDataFinding found_items(HiddenDataCategory category, const std::vector<std::string>& items,
                              const char* one, const char* several, const char* rest) {
    // The defaults of the finding say the rest: a count of 0 and "Nothing found."
    if (items.empty()) return {category};
    return {category, items.size(),
            counted(items.size(), one, several) + " (" + sample_list(items) + ")" + rest};
}

std::string counted(std::size_t count, const char* one, const char* several) {
    return std::to_string(count) + ' ' + (count == 1 ? one : several);
}

std::string quoted(const std::string& text) {
    return "“" + text + "”";
}

std::optional<std::string> readable_text(QPDFObjectHandle object) {
    std::optional<std::string> text = pdfobj::pdf_object_text(object);
    if (text && is_all_white_space(*text)) text.reset();
    return text;
}

std::string shown_name(const std::string& name) {
    return repaired_utf8(pdfobj::name_text(name));
}

}  // namespace orvan::redact
