#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "pdf/engine_document.h"

namespace orvan::pages {

// Engine thread only. All throw AppError with the document as it was.

// What pages bring along besides themselves, in the same change.
using TakeAlong =
    std::function<void(const pdfobj::Document& source, const pdfobj::Document& target)>;

struct RemovedPage {
    std::uint16_t index = 0;  // that it had
    SharedBytes bytes;        // a file with this page alone
};

std::vector<RemovedPage> delete_pages(pdf::EngineDocument& document,
                                      const std::vector<std::uint16_t>& indices);

// Entry i is the present index of the page that is to stand at place i.
void move_pages(pdf::EngineDocument& document, const std::vector<std::uint16_t>& new_order);

// Copies each page behind itself. Answers where the copies stand.
std::vector<std::uint16_t> duplicate_pages(pdf::EngineDocument& document,
                                           const std::vector<std::uint16_t>& indices);

void insert_blank_page(pdf::EngineDocument& document, std::uint16_t at_index, float width,
                       float height);

struct Insertion {
    std::uint16_t page_count = 0;       // of the file
    bool ends_standards_claim = false;  // of the document, see withdraw_standards_claim()
};
Insertion insert_pages(pdf::EngineDocument& document, std::uint16_t at_index,
                       const SharedBytes& file, const TakeAlong& take_along);

struct Replacement {
    std::vector<RemovedPage> removed;
    Insertion inserted;
};
// Throws when these pages are not there.
void check_replaced_range(pdf::EngineDocument& document, std::uint16_t start, std::uint16_t count);
Replacement replace_pages(pdf::EngineDocument& document, std::uint16_t start, std::uint16_t count,
                          const SharedBytes& file, const TakeAlong& take_along);

}  // namespace orvan::pages
