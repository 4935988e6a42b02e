/*
 * Walks from the catalog and records, as bits for each object number, the uses in which an object
 * is reached. update queues steps, run takes them off the stack, and follow pushes the entries of
 * a value with the use that use_of_entry derives from their key. Links wait on a second stack
 * until no steps are left. The recorded uses and fields outlast a call, so each revision adds to
 * what the earlier ones reached.
 */
#include "object_uses.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;

namespace {

constexpr std::uint8_t every_use = 0xFF;

bool contains(auto&& keys, std::string_view key) {
    return std::ranges::find(keys, key) != std::ranges::end(keys);
}

// Entries that name another object without making it a part of this one: the page of an
// annotation, the annotation that a structure element tags. Only annotations need the difference,
// since they alone may change.
bool is_link(std::string_view key) {
    constexpr std::array<std::string_view, 10> links{"/Parent", "/P", "/Pg", "/Popup", "/IRT",
                                                     "/Obj",    "/T", "/AN", "/TA",    "/CO"};
    return contains(links, key);
}

// A signed signature field is as fixed as the page.
bool is_signed_field(QPDFObjectHandle field) {
    // The bound ends a /Parent chain that runs in a circle. /FT and /V may come from different
    // ancestors, since fields inherit both.
    constexpr int largest_depth = 50;
    bool signature = false;
    bool has_value = false;
    for (int depth = 0; depth < largest_depth && field.isDictionary(); ++depth) {
        QPDFObjectHandle type = field.getKey("/FT");
        signature = signature || (type.isName() && type.getName() == "/Sig");
        has_value = has_value || field.hasKey("/V");
        field = field.getKey("/Parent");
    }
    return signature && has_value;
}

std::uint8_t use_in_structure(std::string_view key) {
    if (key == "/Annots" || key == "/Fields") return used_as_annotation;
    if (key == "/Resources" || key == "/Contents" || key == "/AP") return used_in_content;
    return used_in_structure;
}

// The look of a form field counts as used_by_field, while the /AP of another annotation falls
// through to the structure rules and becomes content.
std::uint8_t use_in_annotation(std::string_view key, bool field) {
    if (key == "/Kids" || key == "/Parent" || key == "/Popup") return used_as_annotation;
    if (!field) return use_in_structure(key);
    constexpr std::array<std::string_view, 6> shown{"/AP", "/MK", "/V", "/DV", "/RV", "/Opt"};
    return contains(shown, key) ? used_by_field : used_in_structure;
}

std::uint8_t use_in_form(std::string_view key) {
    if (key == "/DR") return used_as_form_resources;
    return use_in_structure(key);
}

std::uint8_t use_in_tags(std::string_view key) {
    constexpr std::array<std::string_view, 4> nodes{"/K", "/ParentTree", "/Kids", "/Nums"};
    if (contains(nodes, key)) return used_as_tags;
    return use_in_structure(key);
}

// What the catalog uses the value of one of its entries for; nothing for what may change freely.
std::uint8_t use_in_catalog(std::string_view key) {
    if (key == "/DSS" || key == "/Metadata" || key == "/Extensions") return 0;
    if (key == "/AcroForm") return used_as_form;
    if (key == "/StructTreeRoot") return used_as_tags;
    return used_in_structure;
}

// The use that a dictionary with this use makes of the value of one of its entries.
std::uint8_t use_of_entry(std::uint8_t use, std::string_view key, bool field) {
    // Expects a single bit, not a mix. Form resources take two levels to become content: /DR in
    // the form gives used_as_form_resources, /Font in it used_as_form_resource_list, and a font in
    // that used_in_content. Content and field values hand their own use down unchanged.
    switch (use) {
        case used_in_structure:
            return use_in_structure(key);
        case used_as_annotation:
            return use_in_annotation(key, field);
        case used_as_form:
            return use_in_form(key);
        case used_as_form_resources:
            return used_as_form_resource_list;
        case used_as_form_resource_list:
            return used_in_content;
        case used_as_tags:
            return use_in_tags(key);
        default:
            return use;
    }
}

}  // namespace

bool is_field(QPDFObjectHandle object) {
    if (!object.isDictionary()) return false;
    QPDFObjectHandle subtype = object.getKey("/Subtype");
    // A /Subtype decides alone; the other keys count only for a dictionary without one, such as a
    // parent field that merely has a name and kids.
    if (subtype.isName()) return subtype.getName() == "/Widget";
    return object.hasKey("/FT") || (object.hasKey("/T") && object.hasKey("/Kids"));
}

std::uint8_t ObjectUses::uses(std::uint32_t number) const {
    const auto found = uses_.find(number);
    return found == uses_.end() ? 0 : found->second;
}

std::optional<ObjectUses::FieldId> ObjectUses::field_of(std::uint32_t number) const {
    const auto found = fields_.find(number);
    if (found == fields_.end() || found->second == FieldId()) return std::nullopt;
    return found->second;
}

// Whether that says something new about the object.
bool ObjectUses::add_field(std::uint32_t number, FieldId field) {
    // An object goes from no field to one, then to {0, 0} for several, and stays there. It can
    // thus report news at most twice, which lets run end.
    const auto [known, is_new] = fields_.try_emplace(number, field);
    if (is_new) return true;
    if (known->second == field || known->second == FieldId()) return false;
    known->second = {};
    return true;
}

void ObjectUses::update(const Document& document, const StoredObjects& stored,
                        std::span<const std::uint32_t> changed) {
    QPDFObjectHandle catalog = document.catalog();
    // With the bits set beforehand, a structural reference back to the catalog is not followed,
    // which would bring in the entries that use_in_catalog leaves out.
    uses_[id_of(catalog).number] = every_use;
    for (const std::uint32_t number : changed) {
        const std::uint8_t former = uses(number);
        // Zero means that nothing has referred to this number yet, as run records uses even for
        // objects that do not exist. If the new revision refers to it, the walk gets there by
        // itself. On the first call this skips each number.
        if (former == 0 || former == every_use) continue;
        // run passes over known bits, so they are cleared and queued again one by one to make it
        // read the new value.
        uses_[number] = 0;
        for (const StoredObject& object : stored.find(number)) {
            QPDFObjectHandle value = document.object({number, object.generation});
            for (int bit = 1; bit < every_use; bit <<= 1) {
                if (!(former & bit)) continue;
                steps_.push_back(
                    {value, static_cast<std::uint8_t>(bit), field_of(number).value_or(FieldId())});
            }
        }
        // One that has been removed stays in use by whatever refers to it.
        if (stored.find(number).empty()) uses_[number] = former;
    }
    start_at_catalog(catalog);
    run(document, stored);

    // An object is noted once for each step that fails to read it, and std::ranges::unique drops
    // only neighbours.
    std::ranges::sort(unreadable_);
    const auto repeated = std::ranges::unique(unreadable_);
    unreadable_.erase(repeated.begin(), repeated.end());
}

void ObjectUses::start_at_catalog(QPDFObjectHandle catalog) {
    for (auto [key, value] : catalog.getDictAsMap()) {
        if (const std::uint8_t use = use_in_catalog(key)) steps_.push_back({value, use});
    }
}

void ObjectUses::run(const Document& document, const StoredObjects& stored) {
    // Links wait until the steps run out, so that an annotation gets its use from /Annots or
    // /Fields before a mere link could mark it as structure. Each link followed may bring new
    // steps, which again go first.
    while (!steps_.empty() || !links_.empty()) {
        if (steps_.empty()) {
            follow_link();
            continue;
        }
        Step step = steps_.back();
        steps_.pop_back();
        // A direct value has no number to record a use under; its entries are queued right away.
        if (!step.value.isIndirect()) {
            follow(step.value, step.use, step.field);
            continue;
        }
        const std::uint32_t number = id_of(step.value).number;
        std::uint8_t& uses = uses_[number];
        // A second field must travel down through objects whose bit is already set, or they would
        // still pass for the first field's own.
        const bool has_new_field = step.use == used_by_field && add_field(number, step.field);
        if ((uses & step.use) == step.use && !has_new_field) continue;
        uses |= step.use;
        // Many readers look only at the number of a reference, not at its generation.
        for (const StoredObject& object : stored.find(number)) {
            QPDFObjectHandle value = document.object({number, object.generation});
            if (value.isNull()) unreadable_.push_back(number);
            if (step.use == used_as_annotation && is_signed_field(value)) uses |= used_in_structure;
            // An annotation becomes the owner of what lies below it; other uses pass on the owner
            // they came with.
            follow(value, step.use, step.use == used_as_annotation ? id_of(value) : step.field);
        }
    }
}

// What only links reach is a part of the document all the same.
void ObjectUses::follow_link() {
    Step link = links_.back();
    links_.pop_back();
    const std::uint32_t number = id_of(link.value).number;
    // A link adds no use to an object that already has one. Number 0 stands for a direct value,
    // which has no record to look up.
    if (number != 0 && uses(number) != 0) return;
    if (!link.value.isArray()) {
        steps_.push_back(link);
        return;
    }
    if (number != 0) uses_[number] = link.use;
    // The items of a linked array are links too: a field listed in /CO keeps its annotation use
    // and does not become structure.
    for (const QPDFObjectHandle& item : link.value.getArrayAsVector()) {
        links_.push_back({item, link.use});
    }
}

// Queues just one level; run does the rest, so deep nesting costs no call stack.
void ObjectUses::follow(QPDFObjectHandle value, std::uint8_t use, FieldId owner) {
    if (value.isArray()) {
        for (const QPDFObjectHandle& item : value.getArrayAsVector())
            steps_.push_back({item, use, owner});
        return;
    }
    QPDFObjectHandle dictionary = value.isStream() ? value.getDict() : value;
    if (!dictionary.isDictionary()) return;
    const bool field = use == used_as_annotation && is_field(dictionary);
    // From here the entries follow the structure rules: /Kids becomes structure, /AP content, and
    // /Parent a link.
    if (field && is_signed_field(dictionary)) use = used_in_structure;
    for (auto [key, entry] : dictionary.getDictAsMap()) {
        // Scalars lead to no other object.
        const bool scalar = !entry.isIndirect() && !entry.isArray() && !entry.isDictionary();
        if (scalar) continue;
        const std::uint8_t entry_use = use_of_entry(use, key, field);
        // The use is checked too, because /Parent of an annotation is a proper step to another
        // field, whereas its /P is only a link to the page.
        const bool link = entry_use == used_in_structure && is_link(key);
        (link ? links_ : steps_).push_back({entry, entry_use, owner});
    }
}

}  // namespace morvel
