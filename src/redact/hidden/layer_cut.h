#pragma once

#include <set>
#include <string>

#include "pdfobj/page_painting.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// A page or form whose content can name layers.
struct LayerHolder {
    QPDFObjectHandle object;      // the page, or the form's stream
    QPDFObjectHandle resources;   // by which its names go
    std::size_t page_number = 0;  // from 1; where it is first drawn
};

// The content without what hidden layers paint, as it looks the same. Adds the numbers that the
// document's structure has for these parts. Throws AppError when one can't be taken out alone.
std::string without_hidden_layers(const std::string& content, const LayerHolder& holder,
                                  const pdfobj::ObjectSet& hidden, pdfobj::FontTable& fonts,
                                  std::set<long long>& numbers);

[[noreturn]] void refuse_layers(const std::string& reason);
[[noreturn]] void refuse_unreadable_layers(std::size_t page_number);

}  // namespace orvan::redact
