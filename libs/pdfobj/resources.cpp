#include "resources.h"

#include "operand.h"
#include "page_tree.h"

namespace orvan::pdfobj {

QPDFObjectHandle resource(QPDFObjectHandle resources, const char* group, std::string_view name) {
    QPDFObjectHandle entries = resources.isDictionary() ? resources.getKey(group) : resources;
    if (!entries.isDictionary() || !name.starts_with('/')) return QPDFObjectHandle::newNull();
    return entries.getKey(name_operand(name));
}

std::string add_resource(QPDFObjectHandle page, const char* group, QPDFObjectHandle object) {
    QPDFObjectHandle resources = inherited(page, "/Resources");
    if (!resources.isDictionary()) {
        resources = page.replaceKeyAndGetNew("/Resources", QPDFObjectHandle::newDictionary());
    }
    QPDFObjectHandle entries = resources.getKey(group);
    if (!entries.isDictionary()) {
        entries = resources.replaceKeyAndGetNew(group, QPDFObjectHandle::newDictionary());
    }
    for (const auto& [name, entry] : entries.getDictAsMap()) {
        if (object.isIndirect() && id_of(entry) == id_of(object)) return name;
    }
    std::string name;
    for (std::size_t number = entries.getKeys().size(); name.empty() || entries.hasKey(name);)
        name = "/Orvan" + std::to_string(number++);
    entries.replaceKey(name, object);
    return name;
}

Matrix matrix_of(QPDFObjectHandle array) {
    if (!array.isArray() || array.getArrayNItems() != 6) return {};
    double n[6];
    for (int i = 0; i < 6; ++i)
        n[i] = number_of(array.getArrayItem(i)).value_or(0);
    return {n[0], n[1], n[2], n[3], n[4], n[5]};
}

Matrix matrix_operand(const std::vector<std::string_view>& operands) {
    if (operands.size() < 6) return {};
    double n[6];
    for (std::size_t i = 0; i < 6; ++i)
        n[i] = number_operand(operands[i]);
    return {n[0], n[1], n[2], n[3], n[4], n[5]};
}

}  // namespace orvan::pdfobj
