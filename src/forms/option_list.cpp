/*
 * Writes the options of a combo or list box, and the choice among them, as the PDF objects that
 * its dictionary holds.
 */
#include "option_list.h"

#include <algorithm>

#include "pdfobj/text_string.h"

namespace orvan::forms {

QPDFObjectHandle option_entries(const std::vector<FormFieldOption>& options) {
    QPDFObjectHandle entries = QPDFObjectHandle::newArray();
    for (const auto& [label, export_value] : options) {
        // In a pair the export value comes first and the label second, the other way round than in
        // FormFieldOption.
        entries.appendItem(
            label == export_value
                ? pdfobj::text_object(label)
                : QPDFObjectHandle::newArray(std::vector<QPDFObjectHandle>{
                      pdfobj::text_object(export_value), pdfobj::text_object(label)}));
    }
    return entries;
}

QPDFObjectHandle text_string_objects(const std::vector<std::string>& texts) {
    if (texts.size() == 1) return pdfobj::text_object(texts.front());
    QPDFObjectHandle list = QPDFObjectHandle::newArray();
    for (const std::string& text : texts)
        list.appendItem(pdfobj::text_object(text));
    return list;
}

QPDFObjectHandle selected_option_indexes(const std::vector<std::string>& selected,
                                         const std::vector<FormFieldOption>& options) {
    QPDFObjectHandle indexes = QPDFObjectHandle::newArray();
    for (const std::string& text : selected) {
        // Matched by export value, not by label; when two options share one, the first counts.
        // With the export values a, b and c, a selection of c and x gives [2].
        const auto found = std::ranges::find(options, text, &FormFieldOption::export_value);
        if (found != options.end())
            indexes.appendItem(QPDFObjectHandle::newInteger(found - options.begin()));
    }
    return indexes;
}

}  // namespace orvan::forms
