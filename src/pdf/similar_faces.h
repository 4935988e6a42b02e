#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "pdf/text/page_text_layout.h"
#include "pdfobj/fonts/font_codes.h"

namespace orvan::pdf {

// The program's own fonts, for letters that those of a document lack, and how they are made to look
// alike.
enum class FallbackClass : std::uint8_t {
    Sans,
    SansBold,
    Serif,
    SerifBold,
    SansMono,
    SansMonoBold,
    SansLight
};
FallbackClass with_weight(FallbackClass font, bool is_bold);
bool is_bold(FallbackClass font);

struct CarriedFace {
    ByteView program;  // there for the life of the process
    std::string name;
    bool is_bold = false;
    bool is_italic = false;
    double slant = 0;  // that its upright letters need to be italic
};
CarriedFace carried_face(FallbackClass font, bool is_italic = false);

// The one that looks most like the font whose place it takes.
FallbackClass similar_fallback(const pdfobj::FontCodes& font, const FontFlags& flags);

// 12 degrees, for upright letters that have to lean.
inline constexpr double slant_of_italics = 0.2126;

// Ends the names of fonts that the program put in the place of others, to tell later edits that
// they are nobody's choice.
inline constexpr std::string_view stand_in_mark = "StandIn";

// A face that can write the text and is the font itself, or one of the same design: its letters
// stand among the others as they are. It comes from the program or from this computer; none when
// neither has such a one. `has` tells how the font looks, `wanted` how the text is to look.
std::optional<CarriedFace> same_design(const pdfobj::FontCodes& font, const FontFlags& has,
                                       const FontFlags& wanted, std::u32string_view text);

struct Percent {  // of what the program's own font has
    int width = 100;
    int height = 100;
    auto operator<=>(const Percent&) const = default;
};
// With which its letters do not stand out among those of the other font. None when these have no
// usual size. Numbers become as wide as the other's: whatever stands behind one keeps its place.
std::optional<Percent> similar_size(const pdfobj::FontCodes& other, FallbackClass font,
                                    bool is_number = false);

// How thick the strokes of one font are beside those of another; none when nothing tells. Many
// documents that were made from web pages give all faces of a family the same name.
std::optional<double> relative_weight(const pdfobj::FontCodes& font,
                                      const pdfobj::FontCodes& other);

}  // namespace orvan::pdf
