#pragma once

#include <unordered_set>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// The objects that something refers to, each once, in the order in which they were met.
class ObjectQueue {
  public:
    struct Item {
        ObjectId id;
        QPDFObjectHandle object;
    };

    explicit ObjectQueue(const Document& document) : document_(document) {}

    // An object that does not exist comes out as null, to hold its number. False where it would
    // be one that no reader takes, which would spoil the file.
    bool add(QPDFObjectHandle reference);

    bool empty() const { return next_ == items_.size(); }
    Item next() { return std::move(items_[next_++]); }
    std::uint32_t highest_number() const { return highest_number_; }

  private:
    Item live_object(const QPDFObjectHandle& reference) const;

    const Document& document_;
    std::vector<Item> items_;
    std::size_t next_ = 0;
    std::uint32_t highest_number_ = 0;
    std::unordered_set<std::uint32_t> met_;  // numbers
};

}  // namespace orvan::pdfobj
