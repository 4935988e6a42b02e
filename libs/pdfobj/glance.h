#pragma once

#include "stored_objects.h"

namespace orvan::pdfobj {

// A look at an object for a few of its entries: the rest is not parsed for that when it comes with
// the stored objects of its document (see Document::stored).
class Glance {
  public:
    Glance(const QPDFObjectHandle& object, const StoredObjects* stored = nullptr);

    const QPDFObjectHandle& object() const { return object_; }
    bool is_dictionary() const;

    // Null when there is none, or the object is no dictionary.
    QPDFObjectHandle entry(const std::string& key) const;
    bool has(const std::string& key) const { return !entry(key).isNull(); }

    // A look at the entry's value.
    Glance follow(const std::string& key) const { return beside(entry(key)); }

    // A look at another object of the same document.
    Glance beside(const QPDFObjectHandle& object) const { return {object, stored_}; }

  private:
    QPDFObjectHandle object_;
    const StoredObjects* stored_;
    const RawValue* written_ = nullptr;  // null where QPDF has to read the object
};

}  // namespace orvan::pdfobj
