#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "pdfobj/document.h"

namespace orvan::combine {

// Where links and bookmarks of one document lead. Named destinations are looked up in the
// document's tables, which are read when the first name is met.
class Destinations {
  public:
    explicit Destinations(const pdfobj::Document& document) : document_(document) {}

    // The destination of an annotation or bookmark as an array that begins with the page; null for
    // one that leads nowhere in this document.
    QPDFObjectHandle of(QPDFObjectHandle linking);

  private:
    QPDFObjectHandle resolve(QPDFObjectHandle destination);
    void read_names();

    const pdfobj::Document& document_;
    std::optional<std::unordered_map<std::string, QPDFObjectHandle>> names_;
};

}  // namespace orvan::combine
