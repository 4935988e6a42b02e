#pragma once

#include <string>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// What has the entries: a stream's dictionary, or the object itself.
inline QPDFObjectHandle entries_of(QPDFObjectHandle object) {
    return object.isStream() ? object.getDict() : object;
}

// The value under a key; null also for what is no dictionary, about which QPDF complains.
inline QPDFObjectHandle entry_of(QPDFObjectHandle holder, const std::string& key) {
    return holder.isDictionary() ? holder.getKey(key) : QPDFObjectHandle::newNull();
}

// Where one thing may stand in place of a list of things.
inline std::vector<QPDFObjectHandle> items_of(QPDFObjectHandle value) {
    if (value.isArray()) return value.getArrayAsVector();
    return value.isNull() ? std::vector<QPDFObjectHandle>() : std::vector{value};
}
inline std::vector<QPDFObjectHandle> values_under(QPDFObjectHandle holder, const std::string& key) {
    return items_of(entry_of(holder, key));
}

// The dictionary or list that stands under a key, made when there is none.
inline QPDFObjectHandle dictionary_in(QPDFObjectHandle parent, const std::string& key) {
    QPDFObjectHandle value = parent.getKey(key);
    if (value.isDictionary()) return value;
    return parent.replaceKeyAndGetNew(key, QPDFObjectHandle::newDictionary());
}

inline QPDFObjectHandle array_in(QPDFObjectHandle parent, const std::string& key) {
    QPDFObjectHandle value = parent.getKey(key);
    if (value.isArray()) return value;
    return parent.replaceKeyAndGetNew(key, QPDFObjectHandle::newArray());
}

}  // namespace orvan::pdfobj
