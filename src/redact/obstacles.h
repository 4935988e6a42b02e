#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "marks.h"

namespace orvan::redact {

// An annotation or form field that crosses the edge of a mark, so that nothing can be blacked out.
struct Obstacle {
    std::uint32_t annotation = 0;  // its object, for as long as the document stays as it is
    std::uint16_t page = 0;
    NormRect rect;  // of the visible box as displayed, as marks are
    std::string kind;  // "Link", as the file has it
    bool can_go = true;  // a signature field can't
};

std::vector<Obstacle> find_obstacles(pdf::EngineDocument& document);

// Deletes it with what answers it. Inside a changing request. Throws AppError when there is no such
// obstacle any more.
void delete_obstacle(pdf::EngineDocument& document, std::uint32_t annotation);

}  // namespace orvan::redact
