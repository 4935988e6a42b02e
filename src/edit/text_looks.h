#pragma once

#include "new_text.h"

namespace orvan::edit {

// Decides in which font a piece of new text is written and makes it look as it is asked to.
class TextLooks {
  public:
    TextLooks(EditedPage& page, EditFonts& fonts, const BlockText& block)
        : page_(page), fonts_(fonts), block_(block) {}

    // For a text in place of the old piece, or behind it.
    TextLook choose(const BlockPiece& old, const NewPiece& piece);

    // For a piece that is to show nothing any more.
    TextLook choose_blank(const BlockPiece& piece);

  private:
    struct Font {
        std::shared_ptr<const pdfobj::FontCodes> codes;
        std::string name;
        bool is_bold = false;
        bool is_italic = false;
        Fidelity fidelity = Fidelity::Exact;
    };
    Font choose_font(const BlockPiece& old, const NewPiece& piece, const pdf::FontFlags& flags);
    std::optional<Font> face_of_family(const Font& own, const pdf::FontFlags& flags,
                                       std::u32string_view text);
    Font brought_along(const EditFonts::Font& font, FallbackClass kind) const;
    std::optional<Font> fallback(FallbackClass font, std::u32string_view text);
    std::optional<Font> stand_in(const Font& own, FallbackClass font, std::u32string_view text);
    std::string opacity(std::uint8_t alpha, bool fills, bool strokes) const;
    double slant_of(const BlockPiece& piece) const;
    Font font_of(const BlockPiece& piece) const;

    EditedPage& page_;
    EditFonts& fonts_;
    const BlockText& block_;
};

}  // namespace orvan::edit
