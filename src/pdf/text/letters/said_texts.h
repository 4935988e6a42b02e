#pragma once

#include <cstddef>
#include <optional>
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
    // What the page says of the object, which may lie in a form of which it says something. The
    // outermost counts, as it stands for all within.
    std::optional<std::size_t> said_of(FPDF_PAGEOBJECT object, std::optional<std::size_t> outer);

    // Takes what is said off this text, so that PDFium reads what it draws.
    void silence(FPDF_PAGEOBJECT text) const;

    // Gives the texts that a saying stands for, in the order in which they are read, its letters.
    void say(std::size_t said, const std::vector<std::vector<DrawnCharacter>*>& texts) const;

  private:
    std::optional<std::size_t> said_by(FPDF_PAGEOBJECTMARK mark);

    std::vector<std::u32string> said_;
    std::unordered_map<FPDF_PAGEOBJECTMARK, std::optional<std::size_t>> known_;
};

}  // namespace orvan::pdf
