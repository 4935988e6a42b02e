#pragma once

#include <optional>
#include <string>

#include "base/bytes.h"

namespace orvan::pdf {

// Whether the form's fields name each other as children so often that walking the tree, as PDFium
// does, takes for ever. A file made to hang viewers does this with a handful of objects. True also
// for a document whose form cannot be looked at.
bool fields_multiply(const SharedBytes& bytes, const std::optional<std::string>& password = {});

}  // namespace orvan::pdf
