/*
 * Looks up, adds and copies entries of resource dictionaries, and reads matrices from arrays and
 * operands. asked_resource turns an operation into a group and a name, the pair that `resource`
 * looks up. add_resource writes into the dictionary it finds, while own_resources first copies and
 * then puts the copy into the holder.
 */
#include "resources.h"

#include <algorithm>
#include <array>
#include <map>

#include "operand.h"
#include "page_tree.h"
#include "structure/dictionary_parts.h"

namespace orvan::pdfobj {

QPDFObjectHandle resource(QPDFObjectHandle resources, const char* group, std::string_view name) {
    QPDFObjectHandle entries = resources.isDictionary() ? resources.getKey(group) : resources;
    if (!entries.isDictionary() || !name.starts_with('/')) return QPDFObjectHandle::newNull();
    return entries.getKey(name_operand(name));
}

std::string add_resource(QPDFObjectHandle page, const char* group, QPDFObjectHandle object) {
    QPDFObjectHandle resources = inherited(page, "/Resources");
    if (!resources.isDictionary()) resources = dictionary_in(page, "/Resources");
    QPDFObjectHandle entries = dictionary_in(resources, group);
    for (const auto& [name, entry] : entries.getDictAsMap()) {
        // Only an indirect object can be known again by its id; a direct one gets a new entry with
        // each call.
        if (object.isIndirect() && id_of(entry) == id_of(object)) return name;
    }
    std::string name;
    // Counting from the number of entries mostly hits a free name at once: with three entries it
    // tries "/Orvan3", then "/Orvan4" if that is taken. The empty name makes the loop run at least
    // once.
    for (std::size_t number = entries.getKeys().size(); name.empty() || entries.hasKey(name);)
        name = "/Orvan" + std::to_string(number++);
    entries.replaceKey(name, object);
    return name;
}

std::optional<AskedResource> asked_resource(const Operation& operation) {
    static const std::map<std::string_view, const char*> groups{
        {"Do", "/XObject"},    {"Tf", "/Font"},        {"gs", "/ExtGState"}, {"cs", "/ColorSpace"},
        {"CS", "/ColorSpace"}, {"BI", "/ColorSpace"},  {"scn", "/Pattern"},  {"SCN", "/Pattern"},
        {"sh", "/Shading"},    {"BDC", "/Properties"}, {"DP", "/Properties"}};
    const auto group = groups.find(operation.name);
    const std::vector<std::string_view>& operands = operation.operands;
    if (group == groups.end()) return std::nullopt;
    // The name usually comes last. Without operands this wraps around to a huge place, which the
    // range check below turns away; the same goes for a Tf with a single operand. In "/F1 12 Tf"
    // the size comes last, so the place moves from 1 to 0.
    std::size_t place = operands.size() - 1;
    if (operation.name == "Tf") --place;
    if (operation.name == "BI") {
        const auto space = std::ranges::find_if(operands, [](std::string_view operand) {
            return operand == "/CS" || operand == "/ColorSpace";
        });
        // The value stands behind its key. Where there is no such key, the place lies beyond the
        // operands.
        place = static_cast<std::size_t>(space - operands.begin()) + 1;
    }
    // "0.5 scn" sets a plain colour and BDC may carry a dictionary in place: neither names a
    // resource.
    if (place >= operands.size() || !operands[place].starts_with('/')) return std::nullopt;
    return AskedResource{group->second, operands[place]};
}

void own_resources(QPDFObjectHandle holder) {
    QPDFObjectHandle resources = inherited(holder, "/Resources");
    resources =
        resources.isDictionary() ? resources.shallowCopy() : QPDFObjectHandle::newDictionary();
    // Groups that are indirect objects would still be shared after the copy above, so each gets
    // its own copy. The fonts, images and other objects they lead to stay shared.
    for (const char* group : {"/XObject", "/Font", "/Properties", "/Pattern", "/ExtGState",
                              "/Shading", "/ColorSpace"}) {
        QPDFObjectHandle entries = resources.getKey(group);
        if (entries.isDictionary()) resources.replaceKey(group, entries.shallowCopy());
    }
    holder.replaceKey("/Resources", resources);
}

Matrix matrix_of(QPDFObjectHandle array) {
    if (!array.isArray() || array.getArrayNItems() != 6) return {};
    double n[6];
    // An item that is no number counts as 0 and does not void the matrix.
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
