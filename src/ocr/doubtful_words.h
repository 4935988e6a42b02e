#pragma once

#include "base/page_values.h"
#include "pdf/engine.h"

namespace orvan::ocr {

// A word of a scan that may have been misread, and that nobody has checked yet.
struct DoubtfulWord {
    std::uint16_t page = 0;
    NormRect place;              // on the page as people see it
    std::string text;            // empty where nobody could read the ink
    bool becomes_typed = false;  // once it is checked, in place of its ink
};

// As these pages have them, in the order in which people go through a table, whoever recognised
// them and when. Throws AppError.
std::vector<DoubtfulWord> find_doubtful_words(pdf::Engine& engine, const std::string& document_id,
                                              const std::vector<std::uint16_t>& pages);

}  // namespace orvan::ocr
