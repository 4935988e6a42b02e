#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/fonts/truetype.h"
#include "value.h"

namespace orvan::pdfobj {

// Text in a font that the document carries itself: a composite font with Identity-H encoding, whose
// codes are the glyph numbers of a TrueType program with the letters in use. CarriedFont makes it;
// here it becomes objects.

struct SubsetFont {
    Bytes font_program{};
    std::string font_name;
    fonts::Metrics metrics;
    std::vector<std::u32string> texts{};    // what each glyph stands for
    std::vector<std::uint32_t> advances{};  // of each, in font units
};

// The five objects of the font, numbered one after the other from first_number. The last one is
// the font itself, to be named in a resource dictionary.
std::vector<std::pair<ObjectId, Value>> make_font_objects(const SubsetFont& font,
                                                          std::uint32_t first_number);

// The same, put into a document. Answers the font itself.
QPDFObjectHandle add_font(const Document& document, const SubsetFont& font);

}  // namespace orvan::pdfobj
