#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "pdf/text/page_text_layout.h"
#include "pdf/text/similar_faces.h"
#include "pdfobj/page_painting.h"

namespace orvan::edit {

inline constexpr const char* fixed_font = "The font of this text does not allow it to be changed.";

using pdf::FallbackClass;

// Whether one of the program's own fonts once took the place of a document's, for letters that this
// lacks.
bool is_stand_in(const pdfobj::FontCodes& font);

// Brings the program's own fonts into a document when they are needed, cut down to the letters of
// one change.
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

    // The same font under a name that tells of its weight, as viewers and later edits go by that.
    Font named_bold(QPDFObjectHandle font);

  private:
    std::optional<Font> load(FallbackClass font, pdf::Percent size, std::u32string_view text);
    pdf::Percent proportions(const pdfobj::FontCodes& other, FallbackClass font);

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    const std::u32string letters_;
    std::map<std::pair<FallbackClass, pdf::Percent>, Font> loaded_;
    std::map<std::string, Font> standard_;
    std::map<pdfobj::ObjectId, Font> named_;
    std::map<std::pair<const pdfobj::FontCodes*, FallbackClass>, pdf::Percent> proportions_;
};

}  // namespace orvan::edit
