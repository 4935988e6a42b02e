#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json_values.h"
#include "base/json_writer.h"
#include "base/packed_values.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// What a document can carry besides that which its pages show, in the report's order.
enum class HiddenDataCategory : std::uint8_t {
    Metadata,
    FileAttachments,
    Bookmarks,
    SearchIndex,
    Comments,
    FormFields,
    HiddenText,
    HiddenLayers,
    DeletedOrCroppedContent,
    LinksActionsJavaScript,
    OverlappingObjects,
    // Only told when there are some.
    EarlierVersions,
    Descriptions,
};

std::vector<HiddenDataCategory> read_hidden_data_categories(const nlohmann::json& value);

// A row of the report.
struct HiddenDataFinding {
    HiddenDataCategory category{};
    std::uint64_t count = 0;
    std::string detail = "Nothing found.";
    bool removable = true;  // by removing the category
    bool checked = true;    // false: nobody has looked
};

void write_finding(JsonWriter& json, const HiddenDataFinding& finding);

// How the report words what it has found.

// On one line, and cut off behind this many characters.
std::string shortened(std::string_view text, std::size_t most_characters = 48);

// The first four, and a sign that there are more.
std::string sample_list(const std::vector<std::string>& items);

// "3 layers (A, B, C)" and what follows it, or that there is nothing.
HiddenDataFinding found_items(HiddenDataCategory category, const std::vector<std::string>& items,
                              const char* one, const char* several, const char* rest);

// "1 layer", "3 layers".
std::string counted(std::size_t count, const char* one, const char* several);

std::string quoted(const std::string& text);

// The text of a string or name in which there is anything to read.
std::optional<std::string> readable_text(QPDFObjectHandle object);

// A key or name as people may read it, without its slash.
std::string shown_name(const std::string& name);

}  // namespace orvan::redact
