#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/json_values.h"
#include "base/json_writer.h"
#include "base/packed_values.h"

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

}  // namespace orvan::redact
