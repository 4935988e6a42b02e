#include "change_limits.h"

#include <algorithm>

#include "pdfobj/text_string.h"

namespace morvel {

namespace {

ChangeLimits::FieldLock read_field_lock(QPDFObjectHandle parameters) {
    ChangeLimits::FieldLock lock;
    QPDFObjectHandle action = parameters.getKey("/Action");
    // Without a readable list nothing can be left open.
    lock.all_but = !action.isNameAndEquals("/Include");
    QPDFObjectHandle fields = parameters.getKey("/Fields");
    if (action.isNameAndEquals("/All") || !fields.isArray()) return lock;
    for (QPDFObjectHandle field : fields.getArrayAsVector()) {
        if (field.isString()) {
            lock.fields.push_back(orvan::pdfobj::decode_text(field.getStringValue()));
        }
    }
    return lock;
}

}  // namespace

bool names_field(const std::string& listed, const std::string& field) {
    return field == listed || field.starts_with(listed + ".");
}

bool ChangeLimits::locks_field(const std::string& name) const {
    return std::ranges::any_of(locks, [&](const FieldLock& lock) {
        const bool named = std::ranges::any_of(
            lock.fields, [&](const std::string& listed) { return names_field(listed, name); });
        return named != lock.all_but;
    });
}

ChangeLimits read_change_limits(QPDFObjectHandle signature) {
    ChangeLimits limits;
    QPDFObjectHandle references = signature.getKey("/Reference");
    if (!references.isArray()) return limits;
    for (QPDFObjectHandle reference : references.getArrayAsVector()) {
        if (!reference.isDictionary()) continue;
        QPDFObjectHandle method = reference.getKey("/TransformMethod");
        QPDFObjectHandle parameters = reference.getKey("/TransformParams");
        if (!parameters.isDictionary()) parameters = QPDFObjectHandle::newDictionary();
        if (method.isNameAndEquals("/DocMDP")) {
            QPDFObjectHandle permission = parameters.getKey("/P");
            const bool is_final = permission.isInteger() && permission.getIntValue() == 1;
            (is_final ? limits.no_changes : limits.anybody_may_fill_in) = true;
            limits.anybody_may_comment |= permission.isInteger() && permission.getIntValue() == 3;
        } else if (method.isNameAndEquals("/FieldMDP")) {
            limits.locks.push_back(read_field_lock(parameters));
        }
    }
    return limits;
}

}  // namespace morvel
