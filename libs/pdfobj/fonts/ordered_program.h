#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "../document.h"
#include "font_face.h"

namespace orvan::pdfobj {

// An embedded font program whose glyphs were put into another order.
struct OrderedProgram {
    Bytes data;
    std::string subtype;               // of the stream, "/Type1C"; empty: as it was
    std::vector<std::size_t> lengths;  // of its parts, where the stream tells them
};

// Places in the order of the glyphs, by codes or characters.
using CodePlaces = std::map<std::uint32_t, std::uint32_t>;

struct GlyphOrder {
    std::vector<std::uint32_t> glyphs;  // by their old numbers; the first is 0
    std::vector<std::string> names;     // of each, for programs that go by names
    std::vector<std::uint32_t> cids;    // likewise by CIDs; empty: their places
    CodePlaces codes;                   // for TrueType programs
    bool is_composite = false;          // the font that uses them
};

// None where the program can't be taken apart, or a glyph would not look exactly the same.
std::optional<OrderedProgram> ordered_program(ByteView program, const FontFace& face,
                                              const GlyphOrder& order);

// Puts it into the stream of the old one.
void store_program(QPDFObjectHandle stream, const OrderedProgram& program);

}  // namespace orvan::pdfobj
