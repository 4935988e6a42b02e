#include "option_list.h"

#include <algorithm>
#include <limits>

#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

std::uint32_t to_index(double number) {
    constexpr double most = std::numeric_limits<std::uint32_t>::max();
    return static_cast<std::uint32_t>(std::clamp(number, 0.0, most));
}

std::vector<std::string> texts_in(QPDFObjectHandle value) {
    std::vector<std::string> texts;
    for (const QPDFObjectHandle& item :
         value.isArray() ? value.getArrayAsVector() : std::vector{value}) {
        if (const auto text = pdfobj::pdf_object_text(item)) texts.push_back(*text);
    }
    return texts;
}

}  // namespace

QPDFObjectHandle option_entries(const std::vector<FormFieldOption>& options) {
    QPDFObjectHandle entries = QPDFObjectHandle::newArray();
    for (const auto& [label, export_value] : options) {
        entries.appendItem(
            label == export_value
                ? pdfobj::text_object(label)
                : QPDFObjectHandle::newArray(std::vector<QPDFObjectHandle>{
                      pdfobj::text_object(export_value), pdfobj::text_object(label)}));
    }
    return entries;
}

std::vector<std::string> option_exports(const std::vector<FormFieldOption>& options) {
    std::vector<std::string> exports;
    for (const FormFieldOption& option : options)
        exports.push_back(option.export_value);
    return exports;
}

std::vector<std::string> values_among_exports(QPDFObjectHandle value,
                                              const std::vector<std::string>& exports) {
    std::vector<std::string> found = texts_in(value);
    std::erase_if(found, [&](const std::string& text) {
        return std::ranges::find(exports, text) == exports.end();
    });
    return found;
}

QPDFObjectHandle text_string_objects(const std::vector<std::string>& texts) {
    if (texts.size() == 1) return pdfobj::text_object(texts.front());
    QPDFObjectHandle list = QPDFObjectHandle::newArray();
    for (const std::string& text : texts)
        list.appendItem(pdfobj::text_object(text));
    return list;
}

QPDFObjectHandle selected_option_indexes(const std::vector<std::string>& selected,
                                         const std::vector<std::string>& exports) {
    QPDFObjectHandle indexes = QPDFObjectHandle::newArray();
    for (const std::string& text : selected) {
        const auto found = std::ranges::find(exports, text);
        if (found != exports.end()) {
            indexes.appendItem(QPDFObjectHandle::newInteger(found - exports.begin()));
        }
    }
    return indexes;
}

std::vector<std::uint32_t> read_selected_options(
    QPDFObjectHandle widget, const std::optional<std::vector<FormFieldOption>>& options) {
    std::vector<std::uint32_t> indexes;
    QPDFObjectHandle chosen = pdfobj::inherited_field_attribute(widget, "/I");
    for (const QPDFObjectHandle& item :
         chosen.isArray() ? chosen.getArrayAsVector() : std::vector<QPDFObjectHandle>()) {
        const std::optional<double> index = pdfobj::number_of(item);
        if (index) indexes.push_back(to_index(*index));
    }
    if (!options) return indexes;
    const std::vector<std::string> texts =
        texts_in(pdfobj::inherited_field_attribute(widget, "/V"));
    const auto is_chosen = [&](std::uint32_t i) {
        return i < options->size() &&
               std::ranges::find(texts, (*options)[i].export_value) != texts.end();
    };
    // The indexes tell equal options apart. Some programs change the value and forget them.
    if (indexes.size() == texts.size() && std::ranges::all_of(indexes, is_chosen)) return indexes;
    std::vector<std::uint32_t> selected;
    for (std::uint32_t i = 0; i < options->size(); ++i) {
        if (is_chosen(i)) selected.push_back(i);
    }
    return selected.empty() ? indexes : selected;
}

}  // namespace orvan::forms
