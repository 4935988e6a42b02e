#include "finding.h"

#include "base/json_records.h"

namespace orvan::redact {

namespace {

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
    return place < names.size() ? names.begin()[place] : std::string_view();
}

}  // namespace

std::vector<HiddenDataCategory> read_hidden_data_categories(const nlohmann::json& value) {
    return read_list(value, [](const nlohmann::json& name) {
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

}  // namespace orvan::redact
