#pragma once

#include <optional>
#include <string>

#include "morvel/appearance/placement.h"
#include "pdfobj/document.h"

namespace orvan::sign {

// An empty signature field: the place where the document asks to be signed.
struct AskedField {
    pdfobj::ObjectId id;
    std::string name;           // with those of the fields above it
    morvel::RectPlacement box;  // of the signature, within it
};

// The one that the signature's box was laid into. One that wants more than a signature is left
// alone: it can lock fields or allow only some certificates. With `fills_it` the box has to take
// all of it.
std::optional<AskedField> find_asked_field(const pdfobj::Document& document, std::size_t page,
                                           const morvel::RectPlacement& box, bool fills_it);

}  // namespace orvan::sign
