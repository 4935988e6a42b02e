#include "letter_outlines.h"

#include <algorithm>

#include "pdfobj/fonts/shaping_face.h"

namespace orvan::pdf {

using fonts::LetterOutline;

namespace {

std::vector<LetterOutline::Contour> outline_of(FPDF_FONT font, char32_t character) {
    constexpr float size = 1000;  // at which PDFium answers ems
    enum SegmentType { Line, Curve, Move };
    const FPDF_GLYPHPATH path = FPDFFont_GetGlyphPath(font, character, size);
    const int count = path ? FPDFGlyphPath_CountGlyphSegments(path) : 0;
    std::vector<LetterOutline::Contour> contours;
    std::vector<Point> controls;
    Point at;
    for (int i = 0; i < count; ++i) {
        const FPDF_PATHSEGMENT segment = FPDFGlyphPath_GetGlyphPathSegment(path, i);
        float x = 0;
        float y = 0;
        if (!FPDFPathSegment_GetPoint(segment, &x, &y)) return {};
        const Point point{x, y};
        const int type = FPDFPathSegment_GetType(segment);
        if (type == Move) {
            contours.push_back({point, {}});
        } else if (contours.empty()) {
            return {};
        } else if (type == Curve && controls.size() < 2) {
            // Each point of a curve comes by itself.
            controls.push_back(point);
            continue;
        } else if (type == Curve) {
            contours.back().curves.push_back({controls[0], controls[1], point});
        } else {
            contours.back().curves.push_back({at, point, point});
        }
        controls.clear();
        at = point;
    }
    return contours;
}

bool is_same(const std::vector<LetterOutline::Contour>& a,
             const std::vector<LetterOutline::Contour>& b) {
    return std::ranges::equal(a, b, [](const auto& one, const auto& other) {
        return one.start.x == other.start.x && one.start.y == other.start.y &&
               one.curves.size() == other.curves.size();
    });
}

// Letters that join look better in any other font than as single outlines.
bool joins(char32_t character) {
    return character >= 0x600 && character < 0x900;
}

// Curves with one control point each, as such with two.
LetterOutline::Contour with_two_controls(const fonts::GlyphOutline::Contour& contour) {
    const auto place = [](double x, double y) { return Point{x / 1000, y / 1000}; };
    LetterOutline::Contour out{place(contour[0].x, contour[0].y), {}};
    Point at = out.start;
    for (std::size_t i = 1; i < contour.size(); ++i) {
        const Point next = place(contour[i].x, contour[i].y);
        if (!contour[i].is_control) {
            out.curves.push_back({at, next, next});
            at = next;
            continue;
        }
        const bool is_last = i + 1 == contour.size();
        const Point end = is_last ? out.start : place(contour[i + 1].x, contour[i + 1].y);
        const auto towards_control = [&](const Point& from) {
            return Point{from.x + (next.x - from.x) * 2 / 3, from.y + (next.y - from.y) * 2 / 3};
        };
        out.curves.push_back({towards_control(at), towards_control(end), end});
        at = end;
        ++i;
    }
    return out;
}

}  // namespace

std::vector<LetterOutline> letter_outlines(const CarriedFace& face, Percent size,
                                           const std::set<char32_t>& characters) {
    constexpr int unit = 10;  // a thousandth of an em
    const pdfobj::ShapingFace shapes(face.program,
                                     {unit * size.width, unit * size.height, face.slant});
    std::vector<LetterOutline> letters;
    for (const char32_t character : characters) {
        if (joins(character) || shapes.glyph(character) == 0) continue;
        LetterOutline& letter = letters.emplace_back();
        letter.character = character;
        for (const pdfobj::ShapedLetter& shaped :
             shapes.shape(std::u32string_view(&character, 1), 0, 1, false)) {
            letter.advance += shaped.advance / 1000.0;
            fonts::GlyphOutline outline;
            for (const pdfobj::ShapedLetter::Part& part : shaped.parts)
                shapes.draw(outline, part);
            for (const fonts::GlyphOutline::Contour& contour : outline.contours())
                letter.contours.push_back(with_two_controls(contour));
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
        LetterOutline letter{character, codes.width(*code), {}};
        // Fonts may lack the blank, which draws nothing in any case.
        if (character != ' ' && character != 0xA0) {
            letter.contours = outline_of(font, character);
            if (letter.contours.empty() || is_same(letter.contours, missing)) continue;
        }
        letters.push_back(std::move(letter));
    }
    return letters;
}

}  // namespace orvan::pdf
