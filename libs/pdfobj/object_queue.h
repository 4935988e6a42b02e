#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// The objects that something refers to, each once, in the order in which they were met.
class ObjectQueue {
  public:
    struct Item {
        ObjectId id;  // in the new file
        QPDFObjectHandle object;
    };

    // Objects keep their numbers, or are counted from 1.
    ObjectQueue(const Document& document, bool numbers_anew)
        : document_(document), numbers_anew_(numbers_anew) {}

    // What the reference becomes in the new file. An object that does not exist comes out as null,
    // to hold its number. None where it would be one that no reader takes, which would spoil the
    // file.
    std::optional<ObjectId> add(QPDFObjectHandle reference);

    // Whether a reference that reads as null leads to an object after all.
    bool finds(const QPDFObjectHandle& null) const {
        return null.isIndirect() && !live_object(null).object.isNull();
    }

    bool empty() const { return next_ == items_.size(); }
    Item next() { return std::move(items_[next_++]); }
    std::uint32_t highest_number() const { return highest_number_; }

  private:
    Item live_object(const QPDFObjectHandle& reference) const;

    const Document& document_;
    bool numbers_anew_;
    std::vector<Item> items_;
    std::size_t next_ = 0;
    std::uint32_t highest_number_ = 0;
    std::unordered_map<std::uint32_t, std::uint32_t> numbers_;  // new ones by the old
};

}  // namespace orvan::pdfobj
