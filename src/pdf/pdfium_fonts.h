#pragma once

namespace orvan::pdf {

// The fonts that PDFium brings along stand for those that documents leave out. They have the
// letters of western Europe only: from now on they have those of all of Europe. `function` is one
// of the library's own, which tells where it lies in memory.
void complete_fonts_of(const void* function);

}  // namespace orvan::pdf
