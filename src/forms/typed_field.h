#pragma once

#include <optional>
#include <string>

#include "field_records.h"
#include "pdf/engine.h"

namespace orvan::forms {

// What a field doesn't hold yet: words, or options of a list box.
struct TypedValue {
    std::size_t page = 0;
    std::size_t annot_index = 0;
    std::string words;
    std::optional<SelectedOptions> chosen;
    float scale = 1;  // of the picture, in pixels per point
};

// How the field would look with it, for whoever types or chooses to see what will stay. Words are
// drawn as they are: the field's format comes when people leave it. JSON with
//  - "picture", a PNG in base64, and "place", what it shows of the page as displayed,
//  - "quarterTurns" of the text, clockwise as displayed,
//  - "border", where the first line begins, "left" in the field and with its "baseline" below the
//    upper edge, the "width" of that line and the "size" of its letters, in points,
//  - "lineHeight" in such sizes; "isBroken" where there are more lines than the words have,
//  - whether they are "isBold" and "isItalic", and "serif", "mono" or "sans" as their "typeface".
// Of a list only the first two and its border say something. Throws AppError.
std::string typed_field(pdf::Engine& engine, const std::string& document_id,
                        const TypedValue& typed);

}  // namespace orvan::forms
