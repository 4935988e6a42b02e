#include "option_list.h"

#include <algorithm>

#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

QPDFObjectHandle text_object(const std::string& text) {
    return QPDFObjectHandle::newString(pdfobj::encode_text(text));
}

}  // namespace

QPDFObjectHandle option_entries(const std::vector<FormFieldOption>& options) {
    QPDFObjectHandle entries = QPDFObjectHandle::newArray();
    for (const auto& [label, export_value] : options) {
        entries.appendItem(label == export_value
                               ? text_object(label)
                               : QPDFObjectHandle::newArray(std::vector<QPDFObjectHandle>{
                                     text_object(export_value), text_object(label)}));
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
    std::vector<std::string> found;
    const auto take = [&](QPDFObjectHandle item) {
        const std::optional<std::string> text = pdfobj::pdf_object_text(item);
        if (text && std::ranges::find(exports, *text) != exports.end()) found.push_back(*text);
    };
    if (!value.isArray()) {
        take(value);
        return found;
    }
    for (const QPDFObjectHandle& item : value.aitems())
        take(item);
    return found;
}

QPDFObjectHandle text_string_objects(const std::vector<std::string>& texts) {
    if (texts.size() == 1) return text_object(texts.front());
    QPDFObjectHandle list = QPDFObjectHandle::newArray();
    for (const std::string& text : texts)
        list.appendItem(text_object(text));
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

}  // namespace orvan::forms
