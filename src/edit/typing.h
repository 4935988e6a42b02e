#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdf/engine.h"

namespace orvan::edit {

// The fonts of these texts of a page, as files that the window can load: people type in them what
// will then be written with the document's own. Made from what the fonts draw, as most of those in
// documents are no files that anybody else could use; letters that they lack look as the ones that
// will stand in for them. "brokenWords" names the texts whose hyphen at the end only broke a word.
// JSON:
//     {"fonts": [{"objects": [ids], "letters": all that the document's font can write,
//                 "standIn": "sans", "serif" or "mono" for what the program lacks as well,
//                 "program": base64}],
//      "brokenWords": [ids],
//      "alignment": "leftEdge", "middle", "rightEdge" or "justified", as it stands}
// Throws AppError, also when texts of the page cannot be edited.
std::string typing_fonts(pdf::Engine& engine, const std::string& document_id, std::size_t page,
                         const std::vector<std::uint64_t>& object_ids);

// How a block would stand on its page with the text of this edit, for the window to show while
// people type. `asked` is the JSON of a TextEdit, with "isWritten" when the page has a former state
// of this text. Lengths are points, along the lines as they are read and across them. JSON:
//     {"origin": {"x", "y"}, where the first line begins, in fractions of the displayed page,
//      "turn": how far the lines are turned clockwise there, in degrees,
//      "columns": [[{"baseline": below the origin,
//                    "texts": [{"text", "start" and "width": without blanks at the end,
//                               "rise": above its line, "letterSpacing",
//                               "size" and "lineSize": of its letters, and of its line where raised
//                               or lowered ones are smaller}]}]],
//      "nextColumns": whose lines the second and the others are: words pass to them and back,
//      "here": how many lines of the last column stay: the others go to the next page,
//      "room": [from, to], where its lines have room,
//      "moved": [{"place": a part of the displayed page, "shift": how far down it goes}]}
// Throws AppError when the text cannot be written so.
std::string typed_lines(pdf::Engine& engine, const std::string& document_id, std::size_t page,
                        const std::string& asked);

}  // namespace orvan::edit
