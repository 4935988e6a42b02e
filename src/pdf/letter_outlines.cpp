#include "letter_outlines.h"

#include <algorithm>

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

}  // namespace

std::vector<LetterOutline> letter_outlines(FPDF_FONT font, const pdfobj::FontCodes& codes,
                                           const std::set<char32_t>& characters) {
    // PDFium draws a box, or nothing, for what it does not find in the font.
    const auto missing = outline_of(font, 0xFFFF);
    std::vector<LetterOutline> letters;
    for (const char32_t character : characters) {
        const bool joins = character >= 0x600 && character < 0x900;
        if (joins) continue;
        const auto code = codes.code_of(std::u32string_view(&character, 1));
        if (!code) continue;
        auto contours = outline_of(font, character);
        const bool is_blank = character == ' ' || character == 0xA0;
        if (!is_blank && (contours.empty() || is_same(contours, missing))) continue;
        letters.push_back({character, codes.width(*code), std::move(contours)});
    }
    return letters;
}

}  // namespace orvan::pdf
