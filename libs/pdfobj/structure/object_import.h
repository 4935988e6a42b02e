#pragma once

#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// Copies objects from one document to another, each once, with all they refer to. QPDF's own copy
// turns every link to another page into null. Data of streams is read when the target is written:
// the source has to live until then.
class ObjectImport {
  public:
    // What `stays_behind` says is not copied; references to it are left out. Where several threads
    // take from one source, each has its `turn` there, and the data is read in one, too.
    ObjectImport(const Document& target, std::function<bool(ObjectId original)> stays_behind,
                 std::recursive_mutex* turn = nullptr)
        : target_(target), stays_behind_(std::move(stays_behind)), turn_(turn) {}

    // The object in the target document. What it refers to is only there after finish().
    QPDFObjectHandle copy(QPDFObjectHandle original);

    // Fills an empty dictionary that the target has already.
    void copy_into(QPDFObjectHandle existing, QPDFObjectHandle original);

    // Makes the object in the target out of other entries than the original has.
    QPDFObjectHandle copy_as(QPDFObjectHandle entries, QPDFObjectHandle original);

    // From now on references to the original lead to this object, which stays as it is. Null leaves
    // them out.
    void stand_in(QPDFObjectHandle existing, QPDFObjectHandle original);

    // What ties content to its place in the source's structure. It is left out of the copies, as
    // the numbers mean something else in the target.
    struct StructureNumber {
        QPDFObjectHandle holder;  // the copy
        std::string key;
        long long number = 0;
    };
    const std::vector<StructureNumber>& structure_numbers() const { return structure_numbers_; }

    bool has_copied(QPDFObjectHandle original) const { return copies_.contains(id_of(original)); }
    QPDFObjectHandle copy_of(ObjectId original) const;  // null when there is none

    void finish();

  private:
    QPDFObjectHandle copy_contents(QPDFObjectHandle original);
    void copy_entries(QPDFObjectHandle copy, QPDFObjectHandle original);
    void copy_items(QPDFObjectHandle copy, QPDFObjectHandle original);

    const Document& target_;
    std::function<bool(ObjectId)> stays_behind_;
    std::recursive_mutex* turn_;
    std::map<ObjectId, QPDFObjectHandle> copies_;
    std::vector<StructureNumber> structure_numbers_;
    std::deque<std::pair<QPDFObjectHandle, QPDFObjectHandle>> unfinished_;  // original, copy
};

}  // namespace orvan::pdfobj
