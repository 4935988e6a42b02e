#pragma once

#include <vector>

#include "field_scripts.h"
#include "object_import.h"

namespace orvan::pdfobj {

// Scripts of fields call functions that the document keeps for all of them. Brings those along that
// these fields, copied from the source and renamed like this, need in the target. Where that has
// others of the same names, the calculations that call them end, and what they have made stays:
// takes their fields out of the list of `calculated` ones.
void import_scripts(const Document& target, const Document& source,
                    const std::vector<QPDFObjectHandle>& fields, const RenamedFields& renamed,
                    std::vector<QPDFObjectHandle>& calculated, ObjectImport& import);

}  // namespace orvan::pdfobj
