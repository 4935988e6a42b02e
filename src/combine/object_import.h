#pragma once

#include <deque>
#include <map>
#include <utility>

#include "pdfobj/document.h"

namespace orvan::combine {

// Copies objects from one document to another, each once, with all they refer to. QPDF's own copy
// turns every link to another page into null.
class ObjectImport {
  public:
    ObjectImport(const pdfobj::Document& target, const pdfobj::Document& source);

    // References to `original` become `copy`; null leaves such references out.
    void set_copy(QPDFObjectHandle original, QPDFObjectHandle copy);

    // The object in the target document. What it refers to is only there after finish().
    QPDFObjectHandle copy(QPDFObjectHandle original);

    // The copy of an object that was copied; null otherwise.
    QPDFObjectHandle copied(QPDFObjectHandle original) const;

    void finish();

  private:
    QPDFObjectHandle copy_contents(QPDFObjectHandle original);
    QPDFObjectHandle copy_stream(QPDFObjectHandle original);

    const pdfobj::Document& target_;
    std::map<pdfobj::ObjectId, QPDFObjectHandle> copies_;
    std::deque<std::pair<QPDFObjectHandle, QPDFObjectHandle>> unfinished_;  // original, copy
};

}  // namespace orvan::combine
