#pragma once

#include <map>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// The order of a document's structure, in which screen readers go through it.
class ReadingOrder {
  public:
    explicit ReadingOrder(const Document& document);

    // Where the structure tells of this annotation: its place on each level, from the top down.
    // What it does not tell of comes behind all others.
    std::vector<std::size_t> place_of(QPDFObjectHandle annotation);

  private:
    std::size_t place_within(QPDFObjectHandle parent, ObjectId part);

    QPDFObjectHandle root_;
    std::map<long long, QPDFObjectHandle> elements_;  // by the numbers that annotations have
    std::map<ObjectId, std::map<ObjectId, std::size_t>> parts_;  // of the elements seen so far
};

}  // namespace orvan::pdfobj
