#pragma once

#include "object_import.h"

namespace orvan::combine {

// Puts the fields that come along with imported pages into the target's form, under new names where
// these are taken there, with the fonts that their text is written in.
void import_form(const pdfobj::Document& target, const pdfobj::Document& source,
                 ObjectImport& import);

}  // namespace orvan::combine
