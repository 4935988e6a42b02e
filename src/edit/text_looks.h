#pragma once

#include "edit_fonts.h"
#include "new_text.h"

namespace orvan::edit {

// Decides in which font a piece of new text is written and makes it look as it is asked to.
class TextLooks {
  public:
    TextLooks(EditedPage& page, EditFonts& fonts, const BlockText& block)
        : page_(page), fonts_(fonts), block_(block) {}

    // For a text in place of the old piece, or behind it.
    TextLook choose(const BlockPiece& old, const NewPiece& piece);

    // For a text that is to show nothing any more.
    pdfobj::TextChange blank(const BlockPiece& piece);

  private:
    EditFont choose_font(const BlockPiece& old, const NewPiece& piece, const pdf::FontFlags& flags);
    std::optional<EditFont> face_of_family(const EditFont& own, const pdf::FontFlags& flags,
                                           std::u32string_view text);
    EditFont font_of(const BlockPiece& piece) const;
    double slant_of(const BlockPiece& piece) const;
    std::string opacity(std::uint8_t alpha, bool fills, bool strokes) const;
    void set_font(pdfobj::TextChange& change, const EditFont& font) const;

    EditedPage& page_;
    EditFonts& fonts_;
    const BlockText& block_;
};

}  // namespace orvan::edit
