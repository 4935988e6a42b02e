#pragma once

#include <vector>

#include "object_import.h"

namespace orvan::pdfobj {

// Puts the fields that come along with imported pages into the target's form, under new names where
// these are taken there, with the fonts that their text is written in. `source_fields` are those of
// the source's form that may have come.
void import_form(const Document& target, const Document& source,
                 const std::vector<QPDFObjectHandle>& source_fields, ObjectImport& import);

}  // namespace orvan::pdfobj
