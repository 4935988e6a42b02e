#pragma once

#include <string>

#include "../document.h"

namespace orvan::pdfobj {

// The value under a key; null also for what is no dictionary, about which QPDF complains.
inline QPDFObjectHandle entry_of(QPDFObjectHandle holder, const std::string& key) {
    return holder.isDictionary() ? holder.getKey(key) : QPDFObjectHandle::newNull();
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
