#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "drawn_characters.h"
#include "pdf/pdfium_owners.h"

namespace orvan::pdf {

// A page can say what a part of it reads as (/ActualText): where its fonts do not tell, where a
// word is broken, or where signs are drawn in place of letters. Where a letter stands, only what is
// drawn can tell: so texts are read as they are drawn, and what the page says is laid over that.
class SaidTexts {
  public:
    // The mark that says something of the object, which may lie in a form that has one. The
    // outermost counts, as it stands for all within. Null when there is none.
    FPDF_PAGEOBJECTMARK said_of(FPDF_PAGEOBJECT object, FPDF_PAGEOBJECTMARK outer);

    // Takes what is said off this text, so that PDFium reads what it draws.
    void silence(FPDF_PAGEOBJECT text) const;

    // Gives the texts that a saying stands for, in the order in which they are read, its letters.
    void say(FPDF_PAGEOBJECTMARK said,
             const std::vector<std::vector<DrawnCharacter>*>& texts) const;

  private:
    std::unordered_map<FPDF_PAGEOBJECTMARK, std::u32string> said_;  // empty for other marks
};

}  // namespace orvan::pdf
