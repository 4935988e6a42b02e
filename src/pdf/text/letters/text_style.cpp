/*
 * Reads how a text object looks from what PDFium tells: its font's name, weight, slant and serifs,
 * its color and its render mode. Weight and slant join the font's flags with hints from its name,
 * the render mode and the matrix, as each of these alone may be silent. The name tests share one
 * search that drops subset tags and ignores case, so raw names may be passed to them. What cannot
 * be read becomes an empty name, no value or opaque black.
 */
#include "text_style.h"

#include <algorithm>
#include <cmath>

#include "base/unicode.h"
#include "pdf/page_objects.h"

namespace orvan::pdf {

namespace {

// Flags of a font descriptor.
constexpr int serif_flag = 0x2;
constexpr int italic_flag = 0x40;
constexpr int force_bold_flag = 0x40000;

// How far letters lean to count as italic: 0.05 is 3 degrees.
constexpr double least_slant = 0.05;

// The words must be in lower case, as only the name is lowered, and only its ASCII letters. They
// match anywhere in it, and an empty name matches none.
bool contains_any(const std::string& base_name, std::initializer_list<std::string_view> words) {
    std::string name = normalize_font_name(base_name);
    std::ranges::transform(name, name.begin(), [](char c) {
        return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
    });
    return std::ranges::any_of(words,
                               [&](std::string_view word) { return name.find(word) != name.npos; });
}

// Against the text's own direction, so that turned letters are not taken for leaning ones.
bool is_slanted(const Matrix& matrix) {
    // The dot product of the axes over their determinant is the tangent of the lean. With 12, 0,
    // 2.4, 12 for a to d that is 28.8 / 144 = 0.2, so it leans. Upright letters turned by 90
    // degrees still give 0.
    const double along = matrix.a * matrix.c + matrix.b * matrix.d;
    const double across = matrix.a * matrix.d - matrix.b * matrix.c;
    return std::abs(along) > least_slant * std::abs(across);
}

TextRenderMode render_mode_of(int mode) {
    using enum TextRenderMode;
    // Indexed by PDF's own mode numbers, so the order matters. Mode 7 only adds to the clip and
    // paints nothing, hence the second Invisible.
    constexpr TextRenderMode modes[] = {Fill,  Stroke, FillStroke, Invisible,
                                        Other, Other,  Other,      Invisible};
    return mode >= 0 && mode < 8 ? modes[mode] : Other;
}

std::optional<RgbaColor> read_color(FPDF_PAGEOBJECT object, auto getter) {
    unsigned r = 0, g = 0, b = 0, a = 0;
    // Checked before the casts, which would cut larger values down to 8 bits.
    if (!getter(object, &r, &g, &b, &a) || std::max({r, g, b, a}) > 0xFF) return std::nullopt;
    return RgbaColor{static_cast<std::uint8_t>(r), static_cast<std::uint8_t>(g),
                     static_cast<std::uint8_t>(b), static_cast<std::uint8_t>(a)};
}

}  // namespace

TextRun read_look(FPDF_PAGEOBJECT text_object, const Matrix& matrix) {
    FPDF_FONT font = FPDFTextObj_GetFont(text_object);
    const std::string name = font_base_name(font);
    const int font_flags = font ? FPDFFont_GetFlags(font) : 0;
    const int mode = FPDFTextObj_GetTextRenderMode(text_object);
    TextRun run;
    run.font_name = normalize_font_name(name);
    // Modes 2 and 6 also stroke the outline of filled letters, which thickens them.
    run.font_flags.bold =
        (font_flags & force_bold_flag) != 0 || mode == 2 || mode == 6 || is_bold_font_name(name);
    run.font_flags.italic =
        (font_flags & italic_flag) != 0 || is_italic_font_name(name) || is_slanted(matrix);
    run.font_flags.serif = (font_flags & serif_flag) != 0;
    // These stroke without filling, so the color that people see is that of the stroke.
    const bool is_outline = mode == 1 || mode == 5;
    run.color = (is_outline ? read_color(text_object, FPDFPageObj_GetStrokeColor)
                            : read_fill_color(text_object))
                    .value_or(RgbaColor{0, 0, 0, 255});
    run.render_mode = render_mode_of(mode);
    return run;
}

std::optional<Matrix> type_matrix(FPDF_PAGEOBJECT text_object, const Matrix& to_page) {
    const std::optional<Matrix> matrix = page_object_matrix(text_object);
    float size = 0;
    if (!matrix || !FPDFTextObj_GetFontSize(text_object, &size)) return std::nullopt;
    // The type size applies first: size 12 under an object matrix that doubles makes the unit
    // square 24 wide, before the page's matrix.
    return Matrix{size, 0, 0, size, 0, 0}.then(*matrix).then(to_page);
}

std::string font_base_name(FPDF_FONT font) {
    // The first call only asks for the length, which counts the ending zero: 6 for "Arial".
    std::string name(font ? FPDFFont_GetBaseFontName(font, nullptr, 0) : 0, '\0');
    if (name.empty()) return name;
    FPDFFont_GetBaseFontName(font, name.data(), name.size());
    name.pop_back();  // the ending zero
    return is_utf8(name) ? name : "";
}

std::string normalize_font_name(const std::string& name) {
    constexpr std::size_t tag_length = 6;
    // Only where the first plus sign has exactly six characters before it; "A+B" stays whole.
    return name.find('+') == tag_length ? name.substr(tag_length + 1) : name;
}

// TeX sets in fonts whose names shorten the words, and whose descriptions say nothing.
bool is_bold_font_name(const std::string& base_name) {
    return contains_any(base_name, {"bold", "black", "heavy", "-demi", "cmbx", "cmssbx", "sfbx",
                                    "nimbusromno9l-medi"});
}

bool is_italic_font_name(const std::string& base_name) {
    return contains_any(base_name, {"italic", "oblique", "reguital", "mediital", "cmti", "cmsl",
                                    "cmbxti", "cmmi", "sfti"});
}

bool is_symbol_font_name(const std::string& base_name) {
    return contains_any(base_name, {"symbol", "dingbat", "wingding"});
}

bool is_typewriter_font_name(const std::string& base_name) {
    return contains_any(base_name, {"mono", "courier", "typewriter", "consolas", "cmtt", "sftt"});
}

bool is_serif_font_name(const std::string& base_name) {
    // Must come first, since a name such as "SansSerif" also holds "serif".
    if (contains_any(base_name, {"sans", "helvetica", "arial", "cmss", "lmss"})) return false;
    return contains_any(
        base_name,
        {"times",   "serif",      "roman",   "nimbusrom", "georgia",  "garamond", "palatino",
         "bookman", "century",    "minion",  "cambria",   "libertin", "charter",  "caslon",
         "caladea", "constantia", "antiqua", "baskervil", "bodoni",   "utopia",   "tinos",
         "cmr",     "cmb",        "cmti",    "cmsl",      "cmcsc",    "sfrm",     "sfbx",
         "sfti",    "lmr",        "mincho",  "simsun",    "mingliu",  "songti",   "batang"});
}

std::optional<RgbaColor> read_fill_color(FPDF_PAGEOBJECT object) {
    return read_color(object, FPDFPageObj_GetFillColor);
}

}  // namespace orvan::pdf
