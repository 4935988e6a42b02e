#pragma once

#include "object_import.h"

namespace orvan::pdfobj {

// Puts the fields that come along with imported pages into the target's form, under new names where
// these are taken there, with the fonts that their text is written in.
void import_form(const Document& target, const Document& source, ObjectImport& import);

}  // namespace orvan::pdfobj
