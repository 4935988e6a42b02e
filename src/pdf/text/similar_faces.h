#pragma once

#include <cstdint>
#include <optional>

#include "base/bytes.h"
#include "page_text_layout.h"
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
    SansMonoBold
};
FallbackClass with_weight(FallbackClass font, bool is_bold);
bool is_bold(FallbackClass font);

struct CarriedFace {
    ByteView program;
    const char* name;
};
CarriedFace carried_face(FallbackClass font);

// The one that looks most like the font whose place it takes.
FallbackClass similar_fallback(const pdfobj::FontCodes& font, const FontFlags& flags);

struct Percent {  // of what the program's own font has
    int width = 100;
    int height = 100;
    auto operator<=>(const Percent&) const = default;
};
// With which its letters do not stand out among those of the other font. None when these have no
// usual size.
std::optional<Percent> similar_size(const pdfobj::FontCodes& other, FallbackClass font);

// How thick the strokes of one font are beside those of another; none when nothing tells. Many
// documents that were made from web pages give all faces of a family the same name.
std::optional<double> relative_weight(const pdfobj::FontCodes& font,
                                      const pdfobj::FontCodes& other);

}  // namespace orvan::pdf
