#pragma once

#include <map>
#include <unordered_map>
#include <vector>

#include "drawn_characters.h"
#include "said_texts.h"
#include "text_objects.h"

namespace orvan::pdf {

struct DrawnText {
    TextObject object;                         // without what its characters tell
    std::vector<DrawnCharacter> characters{};  // as people read them
    Rect seen_part{};                          // see PageObjects
};

// Some programs draw accents and letters one after the other: people read them as one.
void join_accents(std::vector<DrawnText>& texts);

// The object as far as it draws these characters: all that it has, or those of one cell.
TextObject with_characters(TextObject object, const std::vector<DrawnCharacter>& characters);

// All text objects of a page, in the order in which they are painted, with what PDFium finds that
// each of them draws.
class DrawnTexts {
  public:
    explicit DrawnTexts(const Page& page);

    // Whether the page says what some of them read as.
    bool has_said() const { return !by_saying_.empty(); }
    // Whether clips hide some of them.
    bool has_cut_off() const { return has_cut_off_; }

    // To be called once. The page forgets what it says of them. Throws AppError.
    std::vector<DrawnText> read(TextReading reading);

  private:
    void add_characters();
    void add_active_characters();
    void lay_said_texts();

    const Page& page_;
    std::vector<DrawnText> texts_;
    bool has_cut_off_ = false;
    std::unordered_map<FPDF_PAGEOBJECT, std::size_t> places_;
    SaidTexts said_;
    std::map<FPDF_PAGEOBJECTMARK, std::vector<std::size_t>> by_saying_;  // places of texts
};

}  // namespace orvan::pdf
