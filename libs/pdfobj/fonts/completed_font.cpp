/*
 * Builds one CFF font program out of two faces: the glyphs of the first are redrawn as they are,
 * then the wanted characters that it lacks are added. For each lacking character the code first
 * tries to assemble a letter and an accent of the first face, and otherwise fits the outline of
 * the second face to its proportions. Drawings and names pile up side by side in one DrawnProgram,
 * which is written out at the end. Outlines are measured in the units of their face, while
 * everything drawn is in thousandths of an em.
 */
#include "completed_font.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include FT_OUTLINE_H

#include "base/text_order.h"
#include "drawn_program.h"

namespace orvan::pdfobj {

namespace {

constexpr double em = 1000;
constexpr double usual_slant = 0.21;  // of italics, which is 12 degrees
// As an unsigned number, -12 becomes 0xFFFFFFF4, whose four bytes read as -12 again in a signed
// field. add_entry() takes unsigned numbers only.
constexpr auto usual_angle = static_cast<std::uint32_t>(-12);

// What Europe writes, with its signs. Every letter takes time whenever a document is opened.
bool is_wanted(char32_t character) {
    // Both ends of a range count. U+010D is in the first one, but U+00E9 is in none, so a Latin-1
    // letter is not added even where the font lacks it.
    static constexpr std::pair<char32_t, char32_t> wanted[] = {
        {0x100, 0x17F},   {0x218, 0x21B},   {0x370, 0x4FF},   {0x2010, 0x2044},
        {0x20AC, 0x2122}, {0x2190, 0x2199}, {0x2202, 0x2265}, {0xFB00, 0xFB04}};
    return std::ranges::any_of(wanted, [&](const auto& range) {
        return character >= range.first && character <= range.second;
    });
}

// One face, measured in thousandths of its em.
class Letters {
  public:
    explicit Letters(const FontFace& face) : face_(face), unit_(em / face.get()->units_per_EM) {}

    double unit() const { return unit_; }
    const FT_Outline* outline(FT_UInt glyph) const { return face_.outline(glyph); }

    // In ems of a thousand: 1024 units of a face with 2048 to the em are 500. Loading replaces the
    // glyph that the face holds, so callers take the width before they ask for an outline.
    double width(FT_UInt glyph) const {
        FT_Load_Glyph(face_.get(), glyph, FT_LOAD_NO_SCALE);
        return static_cast<double>(face_.get()->glyph->metrics.horiAdvance) * unit_;
    }
    double width_of_alphabet() const {
        double width_of_all = 0;
        for (char32_t letter = 'a'; letter <= 'z'; ++letter)
            width_of_all += width(face_.glyph_by_character(letter));
        return width_of_all;
    }
    // All zero for a blank.
    FT_BBox ink(FT_UInt glyph) const {
        // The box is in font units, unlike width(), and encloses the control points as well, so it
        // can be larger than what is seen.
        FT_BBox box{};
        if (const FT_Outline* drawn = outline(glyph)) FT_Outline_Get_CBox(drawn, &box);
        return box;
    }
    FT_BBox ink_of(char32_t letter) const { return ink(face_.glyph_by_character(letter)); }

  private:
    const FontFace& face_;
    double unit_;
};

// The accent that stands for itself; 0 where fonts have none, or set it in more ways than one.
char32_t accent_alone(char32_t combining) {
    static constexpr std::pair<char32_t, char32_t> accents[] = {
        {0x300, '`'},   {0x301, 0xB4},  {0x302, 0x2C6}, {0x303, 0x2DC},
        {0x304, 0xAF},  {0x306, 0x2D8}, {0x307, 0x2D9}, {0x308, 0xA8},
        {0x30A, 0x2DA}, {0x30B, 0x2DD}, {0x30C, 0x2C7}, {0x328, 0x2DB}};
    for (const auto& [joined, alone] : accents)
        if (joined == combining) return alone;
    return 0;
}

class Completion {
  public:
    // Only borrowed outlines are slanted by this; those of an italic font already lean.
    Completion(const FontFace& font, const FontFace& others)
        : font_(font),
          others_(others),
          own_(font),
          foreign_(others),
          slant_((font.get()->style_flags & FT_STYLE_FLAG_ITALIC) != 0 ? usual_slant : 0) {}

    Bytes complete() {
        // Glyph 0 is left out because program_ starts with its drawing, for which no name is
        // listed.
        for (FT_Long i = 1; i < font_.get()->num_glyphs; ++i) {
            const auto glyph = static_cast<FT_UInt>(i);
            add(font_.glyph_name(glyph), copied(glyph));
        }
        // Takes font units of the other face straight to thousandths. If the own x is 500
        // thousandths high and the other one 1000 units, the factor is 0.5. Both faces need an x
        // with ink.
        const double height = static_cast<double>(own_.ink_of('x').yMax) * own_.unit() /
                              static_cast<double>(foreign_.ink_of('x').yMax);
        // A ratio of two widths in thousandths: 12000 against 15000 gives 0.8, so a borrowed
        // letter 600 wide becomes 480 wide.
        const double width = own_.width_of_alphabet() / foreign_.width_of_alphabet();
        for (const auto& [character, glyph] : others_.characters()) {
            if (!is_wanted(character) || font_.glyph_by_character(character) != 0) continue;
            std::optional<Bytes> drawing = put_together(character);
            if (!drawing) {
                LetterDrawing fitted(foreign_.width(glyph) * width);
                if (const FT_Outline* outline = foreign_.outline(glyph))
                    fitted.add(*outline, {foreign_.unit() * width, height, 0, 0, slant_});
                drawing = fitted.finish();
            }
            // The font's own glyphs were added before, so a borrowed drawing with a name already
            // taken is dropped.
            add(others_.glyph_name(glyph), std::move(*drawing));
        }
        return write();
    }

  private:
    void add(const std::string& name, Bytes drawing) {
        // Several characters can share a drawing, and so its name.
        if (!names_.insert(name).second) return;
        // Names and drawings grow together, which keeps the drawings exactly one ahead.
        program_.names.push_back(name);
        program_.drawings.push_back(std::move(drawing));
    }

    Bytes copied(FT_UInt glyph) const {
        LetterDrawing drawing(own_.width(glyph));
        if (const FT_Outline* outline = own_.outline(glyph))
            drawing.add(*outline, {own_.unit(), own_.unit()});
        return drawing.finish();
    }

    // Gives nothing where the parts would not make the usual shape or are not there; complete()
    // then borrows the letter.
    std::optional<Bytes> put_together(char32_t letter) const {
        constexpr char32_t eth = 0xD0, d_with_stroke = 0x110, macron = 0xAF, dotless_i = 0x131;
        // Unicode does not decompose the two letters with a stroke, so they are handled before
        // decomposed() is asked. The capital looks like an eth, and the small one is a d with a
        // macron at its right end.
        if (letter == d_with_stroke) return copied(font_.glyph_by_character(eth));
        if (letter == d_with_stroke + 1) return joined('d', macron, Side::End);
        const std::u32string parts = decomposed({&letter, 1});
        if (parts.size() != 2) return std::nullopt;
        const char32_t accent = accent_alone(parts[1]);
        // An accent above takes the place of the dot, but an ogonek hangs below and leaves it.
        const char32_t base = parts[0] == 'i' && accent != 0x2DB ? dotless_i : parts[0];
        // Beside tall letters, a caron turns into an apostrophe.
        const bool is_tall = !u_isupper(static_cast<UChar32>(base)) &&
                             own_.ink_of(base).yMax > own_.ink_of('o').yMax;
        // The test for tall letters holds for other accents too: an l with an acute is borrowed
        // just like a d with a caron.
        if (accent == 0 || base == 'L' || is_tall) return std::nullopt;
        return joined(base, accent, accent == 0x2DB ? Side::Edge : Side::Middle);
    }

    enum class Side : std::uint8_t { Middle, Edge, End };

    std::optional<Bytes> joined(char32_t base, char32_t accent, Side side) const {
        const FT_UInt letter = font_.glyph_by_character(base);
        const FT_UInt mark = font_.glyph_by_character(accent);
        if (letter == 0 || mark == 0) return std::nullopt;
        const FT_BBox below = own_.ink(letter), above = own_.ink(mark);
        const double unit = own_.unit(), width = own_.width(letter);
        Placing placing{unit, unit};
        // The shift is in font units until it is scaled below. For a letter inked from 50 to 450
        // and a mark from 100 to 300, the middle needs (500 - 400) / 2 = 50, which puts the mark
        // at 150 to 350. The width is in thousandths already and is divided back for the third
        // case.
        placing.x = side == Side::Middle
                        ? static_cast<double>(below.xMin + below.xMax - above.xMin - above.xMax) / 2
                    : side == Side::Edge ? static_cast<double>(below.xMax - above.xMax)
                                         : width / unit - static_cast<double>(above.xMax);
        placing.x *= unit;
        // Accents that stand alone sit at the height for small letters. Over a capital they rise
        // by the difference between H and x, say 700 - 500 = 200.
        if (u_isupper(static_cast<UChar32>(base)) && side == Side::Middle)
            placing.y = static_cast<double>(own_.ink_of('H').yMax - own_.ink_of('x').yMax) * unit;
        LetterDrawing drawing(width);
        drawing.add(*own_.outline(letter), {unit, unit});
        drawing.add(*own_.outline(mark), placing);
        return drawing.finish();
    }

    Bytes write() {
        using enum CffKey;
        constexpr std::size_t bold = 384, regular = 388;  // among the names that all know
        const FT_Face face = font_.get();
        const FT_BBox& box = face->bbox;
        program_.box = {static_cast<int>(box.xMin), static_cast<int>(box.yMin),
                        static_cast<int>(box.xMax), static_cast<int>(box.yMax)};
        const bool is_bold = (face->style_flags & FT_STYLE_FLAG_BOLD) != 0;
        add_entry(program_.description, Weight, {is_bold ? bold : regular});
        if (slant_ != 0) add_entry(program_.description, ItalicAngle, {usual_angle});
        return write_program(program_);
    }

    const FontFace& font_;
    const FontFace& others_;
    const Letters own_, foreign_;
    const double slant_;
    std::set<std::string> names_;
    // Members are initialized in the order of their declaration, and copied() reads font_ and
    // own_, so this has to stay below them.
    DrawnProgram program_{.drawings = {copied(0)}};
};

}  // namespace

Bytes completed_font(const FontFace& font, const FontFace& others) {
    return Completion(font, others).complete();
}

}  // namespace orvan::pdfobj
