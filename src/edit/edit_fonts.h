#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>

#include "pdfobj/page_painting.h"

namespace orvan::edit {

// The program's own fonts, for text that the document's fonts cannot show.
enum class FallbackClass : std::uint8_t { Sans, SansBold, Serif, SansMono };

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

  private:
    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    const std::u32string letters_;
    std::array<std::optional<Font>, 4> loaded_;
};

}  // namespace orvan::edit
