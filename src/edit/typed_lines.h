#pragma once

#include <cstdint>
#include <string>

#include "pdf/engine.h"

namespace orvan::edit {

// How a block would stand on its page with the text of this edit, for the window to show while
// people type. `asked` is the JSON of a TextEdit. Lengths are points, along the lines as they are
// read and across them. JSON:
//     {"origin": {"x", "y"}, where the first line began before, in fractions of the displayed page,
//      "turn": how far the lines are turned clockwise there, in degrees,
//      "lines": [{"baseline": below the origin,
//                 "texts": [{"text", "start" and "width": without blanks at the end,
//                            "rise": above its line, "letterSpacing"}]}],
//      "below": [{"top": in fractions of the displayed page, "shift": how far what stands there
//                 moves down}], from the top down}
// Throws AppError when the text cannot be written so.
std::string typed_lines(pdf::Engine& engine, const std::string& document_id, std::size_t page,
                        const std::string& asked);

}  // namespace orvan::edit
