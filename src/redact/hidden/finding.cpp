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

void write_findings(JsonWriter& json, const std::vector<HiddenDataFinding>& findings) {
    json.begin_array();
    for (const HiddenDataFinding& finding : findings) {
        json.begin_object();
        json.key("category").value(name_of(finding.category));
        json.key("count").value(finding.count);
        json.key("detail").value(finding.detail);
        json.key("removable").value(finding.removable);
        json.key("checked").value(finding.checked);
        json.end_object();
    }
    json.end_array();
}

}  // namespace orvan::redact
