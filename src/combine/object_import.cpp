/*
 * Copies object graphs between documents without recursing along references. copy() hands out an
 * empty object at once and queues it, and finish() fills the queue's objects, which may queue
 * more. The map from original ids to copies makes shared objects stay shared and lets loops end.
 * set_copy() must come before the copying of whatever refers to its original.
 */
#include "object_import.h"

#include "pdfobj/stream_data.h"

namespace orvan::combine {

using pdfobj::id_of;

ObjectImport::ObjectImport(const pdfobj::Document& target, const pdfobj::Document& source)
    : target_(target) {
    // Nothing of a page drags the page tree along.
    set_copy(source.catalog(), QPDFObjectHandle::newNull());
    set_copy(source.catalog().getKey("/Pages"), QPDFObjectHandle::newNull());
}

void ObjectImport::set_copy(QPDFObjectHandle original, QPDFObjectHandle copy) {
    // Direct objects have no id to be found by, so nothing is recorded for them.
    if (original.isIndirect()) copies_.insert_or_assign(id_of(original), copy);
}

QPDFObjectHandle ObjectImport::copied(QPDFObjectHandle original) const {
    const auto entry = copies_.find(id_of(original));
    return entry == copies_.end() ? QPDFObjectHandle::newNull() : entry->second;
}

QPDFObjectHandle ObjectImport::copy(QPDFObjectHandle original) {
    if (!original.isIndirect()) return copy_contents(original);
    const auto entry = copies_.find(id_of(original));
    // Looked up before the null test and before any copying, so that replacements given to
    // set_copy() win, null ones included.
    if (entry != copies_.end()) return entry->second;
    if (original.isNull()) return QPDFObjectHandle::newNull();

    // Dictionaries and arrays are filled later: chains of references can be endless, the stack is
    // not.
    QPDFObjectHandle empty = original.isStream()       ? copy_stream(original)
                             : original.isDictionary() ? QPDFObjectHandle::newDictionary()
                             : original.isArray()      ? QPDFObjectHandle::newArray()
                                                       : copy_contents(original);
    // A new stream already belongs to the target as an indirect object; the other kinds must be
    // made one first.
    QPDFObjectHandle copy = original.isStream() ? empty : target_.qpdf().makeIndirectObject(empty);
    // Recorded while still empty: an object that leads back to itself finds this copy instead of
    // starting another.
    copies_.emplace(id_of(original), copy);
    unfinished_.emplace_back(original, copy);
    return copy;
}

void ObjectImport::finish() {
    while (!unfinished_.empty()) {
        auto [original, copy] = unfinished_.front();
        unfinished_.pop_front();
        if (original.isStream()) {
            QPDFObjectHandle entries = copy.getDict();
            for (const auto& [key, value] : original.getDict().getDictAsMap()) {
                // The copy was created from its own data and has its own length. The other
                // entries, filters among them, must come along to describe the stored bytes.
                if (key != "/Length") entries.replaceKey(key, this->copy(value));
            }
        } else if (original.isDictionary()) {
            for (const auto& [key, value] : original.getDictAsMap())
                copy.replaceKey(key, this->copy(value));
        } else if (original.isArray()) {
            // A null copy is appended like any other item, so the items after it keep their
            // positions.
            for (QPDFObjectHandle item : original.aitems())
                copy.appendItem(this->copy(item));
        }
    }
}

QPDFObjectHandle ObjectImport::copy_stream(QPDFObjectHandle original) {
    Bytes data;
    pdfobj::append_stored_data(data, original);
    QPDFObjectHandle copy =
        QPDFObjectHandle::newStream(&target_.qpdf(), std::string(as_text(data)));
    return copy;
}

// Direct objects nest no deeper than the parser allows.
QPDFObjectHandle ObjectImport::copy_contents(QPDFObjectHandle original) {
    // Recursion through copy() goes on only into direct values; an indirect one returns at once,
    // empty or already known.
    if (original.isDictionary()) {
        QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
        for (const auto& [key, value] : original.getDictAsMap())
            copy.replaceKey(key, this->copy(value));
        return copy;
    }
    if (original.isArray()) {
        std::vector<QPDFObjectHandle> items;
        for (QPDFObjectHandle item : original.aitems())
            items.push_back(this->copy(item));
        return QPDFObjectHandle::newArray(items);
    }
    return original.isStream() ? QPDFObjectHandle::newNull() : original.shallowCopy();
}

}  // namespace orvan::combine
