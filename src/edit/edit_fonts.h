#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "pdf/text/page_text_layout.h"
#include "pdfobj/page_painting.h"

namespace orvan::edit {

inline constexpr const char* fixed_font = "The font of this text does not allow it to be changed.";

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

// Whether such a font once took the place of a document's own one, for letters that this lacks.
bool is_stand_in(const pdfobj::FontCodes& font);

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
    std::optional<Font> fallback_font_for(FallbackClass font, std::u32string_view text) {
        return load(font, {}, text);
    }
    // The same, with letters of such a height and width that they do not stand out among those of
    // another font. Throws AppError when these have no usual size.
    std::optional<Font> stand_in_for(const pdfobj::FontCodes& other, FallbackClass font,
                                     std::u32string_view text) {
        return load(font, proportions(other, font), text);
    }

    // Every viewer has Helvetica, Times and Courier with their bold and slanted faces: for a text
    // in one of these, another of its faces. None for other fonts, and when it cannot show the
    // text.
    std::optional<Font> standard_face(const pdfobj::FontCodes& font, const pdf::FontFlags& flags,
                                      std::u32string_view text);

  private:
    struct Percent {  // of what the program's own font has
        int width = 100;
        int height = 100;
        auto operator<=>(const Percent&) const = default;
    };
    std::optional<Font> load(FallbackClass font, Percent size, std::u32string_view text);
    Percent proportions(const pdfobj::FontCodes& other, FallbackClass font);

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    const std::u32string letters_;
    std::map<std::pair<FallbackClass, Percent>, Font> loaded_;
    std::map<std::string, Font> standard_;
    std::map<std::pair<const pdfobj::FontCodes*, FallbackClass>, Percent> proportions_;
};

}  // namespace orvan::edit
