#pragma once

#include <vector>

#include "lost_operands.h"
#include "object_import.h"

namespace orvan::pdfobj {

// Puts the fields that come along with imported pages into the target's form, under new names where
// these are taken there, with the fonts that their text is written in. `source_fields` are those of
// the source's form that may have come, `source_names` tells the names of all.
void import_form(const Document& target, const Document& source,
                 const std::vector<QPDFObjectHandle>& source_fields,
                 const std::function<const WholeNames&()>& source_names, ObjectImport& import);

}  // namespace orvan::pdfobj
