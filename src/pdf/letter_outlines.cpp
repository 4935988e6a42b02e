/*
 * Gathers outlines and advances of single letters in thousandths of an em, either by shaping with
 * a font program or from a font that PDFium holds. Both ways follow the order of the set and leave
 * out letters that join or are not found, so callers must match results by character and not by
 * position.
 */
#include "letter_outlines.h"

#include <algorithm>

#include "pdfobj/fonts/shaping_face.h"

namespace orvan::pdf {

using fonts::LetterOutline;

namespace {

constexpr double em = 1000;  // in the units of outlines

fonts::GlyphOutline outline_of(FPDF_FONT font, char32_t character) {
    constexpr float size = 1000;  // at which PDFium answers ems
    // The order matters: these stand for PDFium's own numbers, from zero to two.
    enum SegmentType { Line, Curve, Move };
    const FPDF_GLYPHPATH path = FPDFFont_GetGlyphPath(font, character, size);
    const int count = path ? FPDFGlyphPath_CountGlyphSegments(path) : 0;
    fonts::GlyphOutline outline;
    std::vector<Point> controls;
    for (int i = 0; i < count; ++i) {
        const FPDF_PATHSEGMENT segment = FPDFGlyphPath_GetGlyphPathSegment(path, i);
        float x = 0;
        float y = 0;
        // A point that cannot be read, or a path that does not begin with a move, gives up the
        // whole outline rather than keep half a letter.
        if (!FPDFPathSegment_GetPoint(segment, &x, &y)) return {};
        const Point point{em * x, em * y};
        const int type = FPDFPathSegment_GetType(segment);
        if (type == Move) {
            outline.move_to(point.x, point.y);
        } else if (outline.contours().empty()) {
            return {};
        } else if (type == Curve && controls.size() < 2) {
            // Each point of a curve comes by itself.
            controls.push_back(point);
            continue;
        } else if (type == Curve) {
            // The third point ends the curve, and the two kept before it are its controls.
            const Point &a = controls[0], &b = controls[1];
            outline.cubic_to(a.x, a.y, b.x, b.y, point.x, point.y);
        } else {
            outline.line_to(point.x, point.y);
        }
        controls.clear();
    }
    return outline;
}

// Contours count as the same by their first points and their numbers of points; those between are
// not compared. Each contour needs at least one point.
bool is_same(const fonts::GlyphOutline& a, const fonts::GlyphOutline& b) {
    return std::ranges::equal(a.contours(), b.contours(), [](const auto& one, const auto& other) {
        return one[0].x == other[0].x && one[0].y == other[0].y && one.size() == other.size();
    });
}

// Letters that join look better in any other font than as single outlines.
bool joins(char32_t character) {
    return character >= 0x600 && character < 0x900;
}

}  // namespace

std::vector<LetterOutline> letter_outlines(const CarriedFace& face, Percent size,
                                           const std::set<char32_t>& characters) {
    constexpr int unit = 10;  // a thousandth of an em
    // A size of 100 percent gives 1000 units, the same measure as for PDFium's fonts.
    const pdfobj::ShapingFace shapes(face.program,
                                     {unit * size.width, unit * size.height, face.slant});
    std::vector<LetterOutline> letters;
    for (const char32_t character : characters) {
        if (joins(character) || shapes.glyph(character) == 0) continue;
        LetterOutline& letter = letters.emplace_back();
        letter.character = character;
        // One character may be shaped into several glyphs: their advances add up, and all their
        // parts go into one outline.
        for (const pdfobj::ShapedLetter& shaped :
             shapes.shape(std::u32string_view(&character, 1), 0, 1, false)) {
            letter.glyph.advance += shaped.advance;
            for (const pdfobj::ShapedLetter::Part& part : shaped.parts)
                shapes.draw(letter.glyph.outline, part);
        }
    }
    return letters;
}

std::vector<LetterOutline> letter_outlines(FPDF_FONT font, const pdfobj::FontCodes& codes,
                                           const std::set<char32_t>& characters) {
    // PDFium draws a box, or nothing, for what it does not find in the font.
    const auto missing = outline_of(font, 0xFFFF);
    std::vector<LetterOutline> letters;
    for (const char32_t character : characters) {
        if (joins(character)) continue;
        const auto code = codes.code_of(std::u32string_view(&character, 1));
        if (!code) continue;
        // The width belongs to the font's code, while the outline is asked for by character. A
        // width of 0.5 gives an advance of 500.
        LetterOutline letter{character, {em * codes.width(*code), {}}};
        // Fonts may lack the blank, which draws nothing in any case.
        if (character != ' ' && character != 0xA0) {
            letter.glyph.outline = outline_of(font, character);
            // The first test finds letters for which nothing is drawn, the second those that get
            // the box.
            if (letter.glyph.outline.contours().empty() || is_same(letter.glyph.outline, missing))
                continue;
        }
        letters.push_back(std::move(letter));
    }
    return letters;
}

}  // namespace orvan::pdf
