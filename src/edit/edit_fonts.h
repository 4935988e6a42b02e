#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "pdf/text/page_text_layout.h"
#include "pdfobj/page_painting.h"

namespace orvan::edit {

// The program's own fonts, for text that the document's fonts cannot show.
enum class FallbackClass : std::uint8_t {
    Sans,
    SansBold,
    Serif,
    SerifBold,
    SansMono,
    SansMonoBold
};
FallbackClass with_weight(FallbackClass font, bool is_bold);
bool is_bold(FallbackClass font);

// The one that looks most like the font whose place it takes.
FallbackClass similar_fallback(const pdfobj::FontCodes& font, const pdf::FontFlags& flags);

// Brings them into a document when they are needed, cut down to the letters of one change.
class EditFonts {
  public:
    // `letters` are all that the change may write.
    EditFonts(const pdfobj::Document& document, pdfobj::FontTable& fonts, std::u32string letters)
        : document_(document), fonts_(fonts), letters_(std::move(letters)) {}

    struct Font {
        std::shared_ptr<const pdfobj::FontCodes> codes;
        QPDFObjectHandle object;
    };
    // None when it cannot show the text either. The text is one of `letters`.
    std::optional<Font> fallback_font_for(FallbackClass font, std::u32string_view text);

    // How much wider the letters of that font are than those of the program's own one.
    double relative_width(const pdfobj::FontCodes& font, FallbackClass own);

    // Every viewer has Helvetica, Times and Courier with their bold and slanted faces: for a text
    // in one of these, another of its faces. None for other fonts, and when it cannot show the
    // text.
    std::optional<Font> standard_face(const pdfobj::FontCodes& font, const pdf::FontFlags& flags,
                                      std::u32string_view text);

  private:
    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    const std::u32string letters_;
    std::map<FallbackClass, Font> loaded_;
    std::map<std::string, Font> standard_;
    std::map<std::pair<const pdfobj::FontCodes*, FallbackClass>, double> relative_widths_;
};

}  // namespace orvan::edit
