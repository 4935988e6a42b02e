#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/page_values.h"
#include "pdf/engine_document.h"

namespace orvan::ocr {

struct Correction {
    std::uint16_t page = 0;
    NormRect place;  // of the word, on the page as people see it
    std::string text;
    std::optional<bool> removes{};  // nothing is written there: the word goes
};

// Gives recognised words another text, in their places. All or none; part of a changing request.
// Throws AppError.
void correct_words(pdf::EngineDocument& document, const std::vector<Correction>& corrections);

}  // namespace orvan::ocr
