/*
 * Puts annotations that have no appearance stream on the page as objects of its own.
 * draw_undrawn_notes picks them by kind and flags, and draw_note gets their rectangle and outline,
 * fills the ground if there is a colour for it, and then writes the text or strokes the outline.
 * New objects go on top of earlier ones, so the ground has to come first. Each note is hidden
 * afterwards, so that PDFium does not paint it a second time.
 */
#include "undrawn_notes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/fonts/dejavu.h"
#include "base/unicode.h"
#include "pdfium_owners.h"
#include "pdfobj/appearances/free_text.h"

namespace orvan::pdf {

namespace {

// Red, green, blue, and how far it covers, from 0 to 255.
using Ink = std::array<unsigned, 4>;

std::u16string text_of(FPDF_ANNOTATION note, const char* key) {
    // The first call only asks for the size, in bytes and with the closing zero.
    const unsigned long size = FPDFAnnot_GetStringValue(note, key, nullptr, 0);
    // The one unit more stays zero, so the search below finds an end even when nothing was
    // written.
    std::vector<FPDF_WCHAR> units(size / sizeof(FPDF_WCHAR) + 1);
    FPDFAnnot_GetStringValue(note, key, units.data(), size);
    return {units.begin(), std::ranges::find(units, 0)};
}

// As PDFium counts them; the other one is that of what they enclose.
enum Color { of_lines, of_ground };

Ink ink_of(FPDF_ANNOTATION note, Color kind) {
    // Opaque black stays if PDFium cannot tell the colour.
    Ink ink{0, 0, 0, 255};
    FPDFAnnot_GetColor(note, kind, &ink[0], &ink[1], &ink[2], &ink[3]);
    return ink;
}

void set_color(FPDF_PAGEOBJECT object, decltype(FPDFPageObj_SetFillColor) set, const Ink& ink) {
    // PDFium refuses a colour with a part above 255, and the object would keep the one it had.
    const auto part = [&](std::size_t i) { return std::min(ink[i], 255U); };
    set(object, part(0), part(1), part(2), part(3));
}

// Needs at least one point. The first is also the target of the first line, which has no length.
FPDF_PAGEOBJECT new_path(const std::vector<FS_POINTF>& points) {
    FPDF_PAGEOBJECT path = FPDFPageObj_CreateNewPath(points.front().x, points.front().y);
    for (const FS_POINTF& point : points)
        FPDFPath_LineTo(path, point.x, point.y);
    return path;
}

void fill(FPDF_PAGE page, const std::vector<FS_POINTF>& points, const Ink& ink) {
    FPDF_PAGEOBJECT path = new_path(points);
    set_color(path, FPDFPageObj_SetFillColor, ink);
    FPDFPath_SetDrawMode(path, FPDF_FILLMODE_WINDING, false);
    // From here on the page owns the path, so nothing has to free it.
    FPDFPage_InsertObject(page, path);
}

void stroke(FPDF_PAGE page, const std::vector<FS_POINTF>& points, const Ink& ink) {
    constexpr float line_width = 1.5;
    FPDF_PAGEOBJECT path = new_path(points);
    set_color(path, FPDFPageObj_SetStrokeColor, ink);
    FPDFPageObj_SetStrokeWidth(path, line_width);
    FPDFPath_SetDrawMode(path, FPDF_FILLMODE_NONE, true);
    FPDFPage_InsertObject(page, path);
}

void draw_text(const PdfiumDocument& document, FPDF_PAGE page, FPDF_ANNOTATION note,
               const FS_RECTF& rect) {
    const std::string appearance = repaired_utf8_from_utf16(text_of(note, "DA"));
    const pdfobj::FreeTextStyle style = pdfobj::read_free_text_style(appearance);
    Ink ink = ink_of(note, of_lines);  // of which the text has the opacity only
    // The parts of the style go from 0 to 1 and those of an ink to 255: 0.5 becomes 127.5 and is
    // rounded to 128. The fourth part of the ink is left alone.
    std::ranges::transform(style.color, ink.begin(), [](float part) {
        return static_cast<unsigned>(std::lround(std::clamp(part, 0.0F, 1.0F) * 255));
    });
    // Lines may be one letter size wider than the rectangle: at size 12, a width of 100 wraps at
    // 112.
    const std::vector<std::string> lines =
        pdfobj::wrapped_free_text(repaired_utf8_from_utf16(text_of(note, "Contents")), style.size,
                                  std::abs(rect.right - rect.left) + style.size);
    const ByteView program = fonts::dejavu_sans();
    // The last argument asks for a CID font, which is not bound to the 256 codes of a simple one.
    const PdfiumOwner<FPDF_FONT, FPDFFont_Close> font(
        FPDFText_LoadFont(document.get(), program.data(),
                          static_cast<std::uint32_t>(program.size()), FPDF_FONT_TRUETYPE, true));
    // The ground may have been filled by then; only the words are left out.
    if (!font) return;
    // The corners may be given in either order. Each line first moves down by the letter size:
    // from a top of 700 at size 12, the baselines are 688, 676 and so on, even past the bottom of
    // the rectangle.
    double baseline = std::max(rect.top, rect.bottom);
    for (const std::string& line : lines) {
        FPDF_PAGEOBJECT text = FPDFPageObj_CreateTextObj(document.get(), font.get(), style.size);
        const std::u16string units = utf16_from_utf8(line);
        std::vector<FPDF_WCHAR> letters(units.begin(), units.end());
        // FPDFText_SetText reads up to a zero.
        letters.push_back(0);
        FPDFText_SetText(text, letters.data());
        set_color(text, FPDFPageObj_SetFillColor, ink);
        baseline -= style.size;
        FPDFPageObj_Transform(text, 1, 0, 0, 1, std::min(rect.left, rect.right), baseline);
        FPDFPage_InsertObject(page, text);
    }
}

// A frame where others draw something of their own, such as a stamp.
std::vector<FS_POINTF> outline_of(FPDF_ANNOTATION note, const FS_RECTF& rect) {
    std::vector<FS_POINTF> points(2);
    // Succeeds for line annotations, whose two ends need no closing.
    if (FPDFAnnot_GetLine(note, points.data(), &points[1])) return points;
    // Without a buffer this only counts. Kinds other than polygons and polylines have no vertices
    // and get their rectangle instead.
    points.resize(FPDFAnnot_GetVertices(note, nullptr, 0));
    if (points.empty()) {
        points = {{rect.left, rect.bottom},
                  {rect.right, rect.bottom},
                  {rect.right, rect.top},
                  {rect.left, rect.top}};
    } else {
        FPDFAnnot_GetVertices(note, points.data(), points.size());
    }
    // A stroke does not close by itself, so the first point is repeated. A polyline stays open.
    if (FPDFAnnot_GetSubtype(note) != FPDF_ANNOT_POLYLINE) points.push_back(points.front());
    return points;
}

void draw_note(const PdfiumDocument& document, FPDF_PAGE page, FPDF_ANNOTATION note) {
    FS_RECTF rect{};
    if (!FPDFAnnot_GetRect(note, &rect)) return;
    const std::vector<FS_POINTF> outline = outline_of(note, rect);
    if (FPDFAnnot_GetSubtype(note) == FPDF_ANNOT_FREETEXT) {
        // In a free text, /C is the colour of the background and not of lines.
        if (FPDFAnnot_HasKey(note, "C")) fill(page, outline, ink_of(note, of_lines));
        return draw_text(document, page, note, rect);
    }
    // The key is asked for first, because ink_of gives a colour even where none is set.
    if (FPDFAnnot_HasKey(note, "IC")) fill(page, outline, ink_of(note, of_ground));
    stroke(page, outline, ink_of(note, of_lines));
}

}  // namespace

void draw_undrawn_notes(const PdfiumDocument& document, FPDF_PAGE page) {
    // Some texts PDFium draws after all, with the letters of the form's font only. No other flag
    // has this number; the page may be drawn again.
    constexpr int drawn_here = 1 << 15;
    constexpr std::array kinds{FPDF_ANNOT_FREETEXT,      FPDF_ANNOT_LINE,  FPDF_ANNOT_POLYGON,
                               FPDF_ANNOT_POLYLINE,      FPDF_ANNOT_STAMP, FPDF_ANNOT_CARET,
                               FPDF_ANNOT_FILEATTACHMENT};
    for (int i = 0; i < FPDFPage_GetAnnotCount(page); ++i) {
        const Annotation note(FPDFPage_GetAnnot(page, i));
        if (!note || FPDFAnnot_HasKey(note.get(), "AP") ||
            std::ranges::find(kinds, FPDFAnnot_GetSubtype(note.get())) == kinds.end())
            continue;
        const int flags = FPDFAnnot_GetFlags(note.get());
        const bool is_hidden = (flags & (FPDF_ANNOT_FLAG_HIDDEN | FPDF_ANNOT_FLAG_NOVIEW)) != 0;
        // A note hidden by an earlier call carries drawn_here and is drawn anew. One that was
        // hidden for other reasons does not, and stays out of sight.
        if (is_hidden && (flags & drawn_here) == 0) continue;
        draw_note(document, page, note.get());
        // This replaces all flags, so a NoView or Print set before is gone.
        FPDFAnnot_SetFlags(note.get(), FPDF_ANNOT_FLAG_HIDDEN | drawn_here);
    }
}

}  // namespace orvan::pdf
