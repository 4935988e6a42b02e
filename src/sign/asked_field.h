#pragma once

#include <optional>
#include <string>

#include "morvel/appearance/placement.h"
#include "pdfobj/document.h"

namespace orvan::sign {

// An empty signature field: the place where the document asks to be signed.
struct AskedField {
    pdfobj::ObjectId id;
    std::string name;  // with those of the fields above it
    morvel::RectPlacement rect;
};

// The one that the signature's box was laid over. One that wants more than a signature is left
// alone: it can lock fields or allow only some certificates.
std::optional<AskedField> find_asked_field(const pdfobj::Document& document, std::size_t page,
                                           const morvel::RectPlacement& box);

}  // namespace orvan::sign
