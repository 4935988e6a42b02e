#pragma once

#include <set>
#include <string>
#include <vector>

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// A page or form whose content can name layers.
struct LayerHolder {
    QPDFObjectHandle object;      // the page, or the form's dictionary
    QPDFObjectHandle resources;   // by which its names go
    std::size_t page_number = 0;  // from 1; where it is first drawn
};

struct LayerCut {
    std::string content;          // without the parts of hidden layers
    std::set<long long> numbers;  // of marked content in these, as the structure has them
    bool is_changed = false;
};

// Throws AppError when a part can't be taken out alone.
LayerCut cut_hidden_layers(const std::string& content, const LayerHolder& holder,
                           const pdfobj::ObjectSet& hidden);

[[noreturn]] void refuse_layers(const std::string& reason);
[[noreturn]] void refuse_unreadable_layers(std::size_t page_number);

}  // namespace orvan::redact
