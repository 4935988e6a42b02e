/*
 * Reads entries from the stored text of an object where there is one, and through QPDF otherwise.
 * The constructor settles this once in written_, and is_dictionary() and entry() go by it.
 */
#include "glance.h"

#include "structure/dictionary_parts.h"

namespace orvan::pdfobj {

Glance::Glance(const QPDFObjectHandle& object, const StoredObjects* stored)
    : object_(object), stored_(stored) {
    if (stored_ != nullptr && object_.isIndirect()) written_ = stored_->dictionary(id_of(object_));
}

bool Glance::is_dictionary() const {
    return written_ != nullptr || QPDFObjectHandle(object_).isDictionary();
}

QPDFObjectHandle Glance::entry(const std::string& key) const {
    if (written_ == nullptr) return entry_of(object_, key);
    const std::optional<std::string_view> value = written_->find(key);
    return value ? stored_->value(*value) : QPDFObjectHandle::newNull();
}

}  // namespace orvan::pdfobj
