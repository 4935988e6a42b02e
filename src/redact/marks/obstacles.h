#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "marks.h"
#include "pdf/engine.h"

namespace orvan::redact {

// An annotation or form field that crosses the edge of a mark, so that nothing can be blacked out.
struct Obstacle {
    std::uint16_t page = 0;
    NormRect rect;       // of the visible box as displayed, as marks are
    std::string kind;    // "Link", as the file has it
    bool can_go = true;  // a signature field can't
};

std::vector<Obstacle> find_obstacles(pdf::Engine& engine, const std::string& document_id);

// Deletes all that can go, with what answers them. Inside a changing request.
void delete_obstacles(pdf::EngineDocument& document);

}  // namespace orvan::redact
