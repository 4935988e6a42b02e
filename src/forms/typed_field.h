#pragma once

#include <string>

#include "pdf/engine.h"

namespace orvan::forms {

// Words that a field doesn't hold yet.
struct TypedWords {
    std::size_t page = 0;
    std::size_t annot_index = 0;
    std::string words;
    float scale = 1;  // of the picture, in pixels per point
};

// How the field would look with them, for whoever types to see what will stay. They are drawn as
// they are: the field's format comes when people leave it. JSON with
//  - "picture", a PNG in base64, and "place", what it shows of the page as displayed,
//  - "quarterTurns" of the text, clockwise as displayed,
//  - "border", where the first line begins, "left" in the field and with its "baseline" below the
//    upper edge, the "width" of that line and the "size" of its letters, in points,
//  - "lineHeight" in such sizes; "isBroken" where there are more lines than the words have,
//  - whether they are "isBold" and "isItalic", and "serif", "mono" or "sans" as their "typeface".
// Throws AppError.
std::string typed_field(pdf::Engine& engine, const std::string& document_id,
                        const TypedWords& typed);

}  // namespace orvan::forms
