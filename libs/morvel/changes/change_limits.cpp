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

// 1 forbids all changes, 2 leaves filling in to everybody, 3 comments as well.
double level_of(QPDFObjectHandle parameters) {
    return orvan::pdfobj::number_of(parameters.getKey("/P")).value_or(2);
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
            const double level = level_of(parameters);
            if (level == 1) limits.no_changes = true;
            if (level != 1) limits.liberty = level == 3 ? Liberty::Comment : Liberty::FillIn;
        } else if (method.isNameAndEquals("/FieldMDP")) {
            limits.locks.push_back(read_field_lock(parameters));
            limits.no_changes |= level_of(parameters) == 1;
        }
    }
    return limits;
}

}  // namespace morvel
