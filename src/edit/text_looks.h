#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <tuple>

#include "block_text.h"
#include "pdf/similar_faces.h"

namespace orvan::edit {

inline constexpr const char* fixed_font = "The font of this text does not allow it to be changed.";

using pdf::FallbackClass;

struct EditFont {
    std::shared_ptr<const pdfobj::FontCodes> codes;
    QPDFObjectHandle object{};  // null when the page has it already
    std::string name{};         // there
    bool is_bold = false;
    bool is_italic = false;
    Fidelity fidelity = Fidelity::Exact;
};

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

    // None when it cannot show the text either. The text is one of `letters`.
    std::optional<EditFont> fallback(FallbackClass font, std::u32string_view text) {
        return load(pdf::carried_face(font), {}, text);
    }
    // The font itself from elsewhere, or one of its design. None when there is none that has the
    // letters.
    std::optional<EditFont> same_design(const EditFont& font, const pdf::FontFlags& wanted,
                                        std::u32string_view text);
    // One of the program's own, with letters of such a height and width that they do not stand out
    // among those of another font. Throws AppError when these have no usual size.
    std::optional<EditFont> stand_in(const pdfobj::FontCodes& other, FallbackClass font,
                                     bool is_italic, std::u32string_view text);

    // Every viewer has Helvetica, Times and Courier with their bold and slanted faces: for a text
    // in one of these, another of its faces. None for other fonts, and when it cannot show the
    // text.
    std::optional<EditFont> standard_face(const pdfobj::FontCodes& font,
                                          const pdf::FontFlags& flags, std::u32string_view text);

    // The same font under a name that tells of its weight, as viewers and later edits go by that.
    EditFont named_bold(QPDFObjectHandle font, bool is_italic);

  private:
    std::optional<EditFont> load(const pdf::CarriedFace& face, pdf::Percent size,
                                 std::u32string_view text);
    EditFont read(QPDFObjectHandle object) {
        return {.codes = fonts_.read(object), .object = object};
    }

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    const std::u32string letters_;
    std::map<std::pair<std::string, pdf::Percent>, EditFont> loaded_;  // by name
    // By font, how the text is to look (bold, italic), and the text.
    std::map<std::tuple<const pdfobj::FontCodes*, bool, bool, std::u32string>,
             std::optional<pdf::CarriedFace>>
        same_designs_;
    std::map<std::string, EditFont> standard_;
    std::map<pdfobj::ObjectId, EditFont> named_;
    // By font, face, and whether it is for a number.
    std::map<std::tuple<const pdfobj::FontCodes*, FallbackClass, bool>, std::optional<pdf::Percent>>
        sizes_;
};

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
