#pragma once

namespace orvan::pdf {

// The fonts that PDFium brings along stand for those that documents leave out. They have the
// letters of western Europe only: from now on they have those of all of Europe. `function` is one
// of the library's own, which tells where it lies in memory.
void complete_fonts_of(const void* function);

// Has PDFium take the fonts of this computer that were made to take the place of others, as there
// are for Calibri. Called once it is started.
void offer_system_fonts();

}  // namespace orvan::pdf
