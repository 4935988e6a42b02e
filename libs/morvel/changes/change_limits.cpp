/*
 * Reads from a signature dictionary what may still change after signing, and tells whether a field
 * name is locked. read_change_limits takes the general level from DocMDP and one lock from each
 * FieldMDP, and locks_field later matches names against these locks through names_field.
 */
#include "change_limits.h"

#include <algorithm>

#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/text_string.h"

namespace morvel {

using orvan::pdfobj::values_under;

namespace {

ChangeLimits::FieldLock read_field_lock(QPDFObjectHandle parameters) {
    ChangeLimits::FieldLock lock;
    QPDFObjectHandle action = parameters.getKey("/Action");
    // Without a readable list nothing can be left open.
    lock.all_but = !action.isNameAndEquals("/Include");
    // With all_but set and no names listed, this lock covers every field.
    if (action.isNameAndEquals("/All")) return lock;
    for (QPDFObjectHandle field : values_under(parameters, "/Fields")) {
        if (field.isString()) {
            lock.fields.push_back(orvan::pdfobj::decode_text(field.getStringValue()));
        }
    }
    return lock;
}

}  // namespace

// The dot keeps siblings apart: "a" covers "a" and "a.b", but not "ab".
bool names_field(const std::string& listed, const std::string& field) {
    return field == listed || field.starts_with(listed + ".");
}

bool ChangeLimits::locks_field(const std::string& name) const {
    return std::ranges::any_of(locks, [&](const FieldLock& lock) {
        const bool named = std::ranges::any_of(
            lock.fields, [&](const std::string& listed) { return names_field(listed, name); });
        // One lock that applies is enough. If all_but is set and "a" is listed, "a.b" is named and
        // stays open, while "c" is not named and is locked.
        return named != lock.all_but;
    });
}

ChangeLimits read_change_limits(QPDFObjectHandle signature) {
    // Who just signs forbids nobody to add something, as nobody takes that for signed.
    ChangeLimits limits;
    limits.liberty = Liberty::Comment;
    for (QPDFObjectHandle reference : values_under(signature, "/Reference")) {
        QPDFObjectHandle method = reference.getKeyIfDict("/TransformMethod");
        QPDFObjectHandle parameters = reference.getKeyIfDict("/TransformParams");
        // An empty dictionary stands in for missing parameters: DocMDP then gets level 2, and
        // FieldMDP a lock on every field.
        if (!parameters.isDictionary()) parameters = QPDFObjectHandle::newDictionary();
        // 1 forbids all changes, 2 leaves filling in to everybody, 3 comments as well.
        const double level = orvan::pdfobj::number_of(parameters.getKey("/P")).value_or(2);
        if (method.isNameAndEquals("/DocMDP")) {
            if (level == 1) limits.no_changes = true;
            // Levels other than 1 and 3 count as 2.
            limits.liberty = level == 1   ? Liberty::None
                             : level == 3 ? Liberty::Comment
                                          : Liberty::FillIn;
        } else if (method.isNameAndEquals("/FieldMDP")) {
            limits.locks.push_back(read_field_lock(parameters));
            // Only an explicit 1 has an effect here, as a missing /P reads as 2.
            limits.no_changes |= level == 1;
        }
    }
    return limits;
}

}  // namespace morvel
