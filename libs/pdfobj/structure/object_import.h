#pragma once

#include <deque>
#include <functional>
#include <map>
#include <utility>

#include "../document.h"

namespace orvan::pdfobj {

// Copies objects from one document to another, each once, with all they refer to. QPDF's own copy
// turns every link to another page into null. Data of streams is read when the target is written:
// the source has to live until then.
class ObjectImport {
  public:
    // What `stays_behind` says is not copied; references to it are left out.
    ObjectImport(const Document& target, std::function<bool(ObjectId original)> stays_behind)
        : target_(target), stays_behind_(std::move(stays_behind)) {}

    // The object in the target document. What it refers to is only there after finish().
    QPDFObjectHandle copy(QPDFObjectHandle original);

    // Fills an empty dictionary that the target has already.
    void copy_into(QPDFObjectHandle existing, QPDFObjectHandle original);

    bool has_copied(QPDFObjectHandle original) const;

    void finish();

  private:
    QPDFObjectHandle copy_contents(QPDFObjectHandle original);
    void copy_entries(QPDFObjectHandle copy, QPDFObjectHandle original);
    void copy_items(QPDFObjectHandle copy, QPDFObjectHandle original);

    const Document& target_;
    std::function<bool(ObjectId)> stays_behind_;
    std::map<ObjectId, QPDFObjectHandle> copies_;
    std::deque<std::pair<QPDFObjectHandle, QPDFObjectHandle>> unfinished_;  // original, copy
};

}  // namespace orvan::pdfobj
