#pragma once

#include <map>
#include <optional>

#include "pdfobj/document.h"

namespace morvel {

// Tells whether a signature locks all form fields. That claim makes other changes look impossible,
// so every trace of doubt about which field is meant speaks against it.
class FieldLocks {
  public:
    explicit FieldLocks(const orvan::pdfobj::Document& document);

    // The field to which a field object or one of its widgets belongs; none in an ambiguous tree.
    std::optional<orvan::pdfobj::ObjectId> owner_of(QPDFObjectHandle node) const;

    // `node` holds or inherits the signature as its value.
    bool locks_all(QPDFObjectHandle node, QPDFObjectHandle signature) const;

  private:
    const orvan::pdfobj::Document& document_;
    bool recognised_ = false;  // field locks exist from PDF 1.5 on
    std::map<orvan::pdfobj::ObjectId, orvan::pdfobj::ObjectId> owners_;
};

}  // namespace morvel
