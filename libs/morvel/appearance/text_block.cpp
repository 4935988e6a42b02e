/*
 * Writes lines of text as one text object of a content stream, aligned across an area and centred
 * in its height. BlockFont hides whether the font is carried in the document or a standard one: it
 * measures the lines, names the resource and encodes the strings. The first baseline is worked out
 * from the whole block, and each further one lies a fixed step below. The fonts are registered in
 * the appearance only after the last line, when their use is complete.
 */
#include "text_block.h"

#include <optional>

#include "../core/errors.h"
#include "base/unicode.h"
#include "content_text.h"
#include "pdfobj/carried_font.h"
#include "standard_fonts.h"

namespace morvel {

namespace {

using orvan::fonts::FontError;
using orvan::pdfobj::CarriedFont;

CarriedFont open_font(const EmbeddedFont& font) {
    using Kind = AppearanceError::Kind;
    try {
        return CarriedFont(*font.file, font.name);
    } catch (const FontError& error) {
        if (error.kind() == FontError::Kind::NoUnitsPerEm) {
            throw AppearanceError(Kind::FontParsing, error.what());
        }
        throw AppearanceError(Kind::FontParsing,
                              "failed to parse font '" + font.name + "': " + error.what());
    }
}

// The string operand in WinAnsiEncoding, whose codes above 9F are the characters' own.
std::string literal_string(std::string_view text) {
    std::string out = "(";
    for (const char32_t c : orvan::code_points(text)) {
        // Parentheses and backslashes have a meaning inside a PDF string, so they are escaped.
        // Characters from U+0100 on become '?', the euro sign among them.
        if (c == U'(' || c == U')' || c == U'\\') out += '\\';
        out += c < 256 ? static_cast<char>(c) : '?';
    }
    return out + ')';
}

// The font of a block, or its plain and bold faces, under their resource names.
class BlockFont {
  public:
    explicit BlockFont(const AppearanceFont& font) {
        if (const auto* embedded = std::get_if<EmbeddedFont>(&font)) {
            carried_ = open_font(*embedded);
        } else {
            standard_ = std::get<StandardFont>(font);
        }
    }

    // In thousandths of the size.
    int ascent_of_font() const {
        // Brings the carried font's ascent, a fraction of the size, to the thousandths in which
        // the standard fonts give theirs.
        return carried_ ? static_cast<int>(std::lround(carried_->ascent() * 1000))
                        : ascent(standard_);
    }
    float width(const AppearanceLine& line, float size) const {
        // This width is already a fraction of the size, so it is not divided by 1000. A carried
        // font has a single face: bold lines are measured and drawn like the others.
        if (carried_) return static_cast<float>(carried_->width(line.text)) * size;
        return static_cast<float>(text_width(face_of(line), line.text)) * size / 1000.0f;
    }
    const char* resource(const AppearanceLine& line) const {
        // Must agree with add_to(): "F2" is registered only where the bold face differs from the
        // standard one, so a font that is bold already stays with "F1".
        return !carried_ && face_of(line) != standard_ ? "/F2 " : "/F1 ";
    }
    std::string encoded(const std::string& text) {
        return carried_ ? carried_->show(text) : literal_string(text);
    }

    // When all is written.
    void add_to(Appearance& appearance) const {
        if (carried_) {
            appearance.embedded_fonts.emplace_back("F1", carried_->cut());
            return;
        }
        appearance.standard_fonts.emplace_back("F1", base_font_name(standard_));
        const StandardFont bold = bold_variant(standard_);
        if (bold != standard_) appearance.standard_fonts.emplace_back("F2", base_font_name(bold));
    }

  private:
    StandardFont face_of(const AppearanceLine& line) const {
        return line.bold ? bold_variant(standard_) : standard_;
    }

    // Decides between the two kinds: standard_ counts only while this is empty.
    std::optional<CarriedFont> carried_;
    StandardFont standard_ = StandardFont::Helvetica;
};

float aligned_x(const AppearanceText& text, const Area& area, float width) {
    const float left = area.x + text.padding;
    // With an area 200 wide from 0, padding 5 and a text 100 wide, the room is 190 and the text
    // starts at 5, 50 or 95.
    const float room = area.width - 2 * text.padding;
    switch (text.align) {
        case TextAlign::Left:
            return left;
        case TextAlign::Center:
            return left + (room - width) / 2;
        case TextAlign::Right:
            break;
    }
    return left + room - width;
}

float first_baseline(const AppearanceText& text, const Area& area, int font_ascent) {
    const float lines_height =
        static_cast<float>(text.lines.size()) * text.font_size * text.line_spacing;
    const float room = area.height - 2 * text.padding;
    float top = area.height + area.y - text.padding;
    // Two lines of size 10 at spacing 1.2 take 24. In an area 100 high from 0 with padding 5, the
    // room is 90, so the top sinks from 95 to 62, and an ascent of 700 puts the baseline at 55.
    // Lines that do not fit start at 95 and run over the bottom.
    if (lines_height < room) top -= (room - lines_height) / 2;
    return top - text.font_size * static_cast<float>(font_ascent) / 1000.0f;
}

}  // namespace

void draw_text_block(const AppearanceText& text, const Area& area, Appearance& appearance,
                     std::string& content) {
    BlockFont font(text.font);
    float baseline = first_baseline(text, area, font.ascent_of_font());
    const float line_height = text.font_size * text.line_spacing;
    if (!text.lines.empty()) content += "BT\n";
    for (const AppearanceLine& line : text.lines) {
        // A line's own size changes its glyphs and width only; the step between baselines follows
        // the block's size.
        const float size = line.size.value_or(text.font_size);
        content += font.resource(line);
        append_operation(content, {size}, 1, "Tf");
        append_color(content, line.color.value_or(text.color), "rg");
        const float x = aligned_x(text, area, font.width(line, size));
        append_operation(content, {x, baseline}, 2, "Td");
        content += font.encoded(line.text) + " Tj\n";
        // Back to the origin, so that each line's position stands for itself.
        if (&line != &text.lines.back()) append_operation(content, {-x, -baseline}, 2, "Td");
        baseline -= line_height;
    }
    if (!text.lines.empty()) content += "ET\n";
    // Fonts are added even for a block without lines, which writes no text object.
    font.add_to(appearance);
}

}  // namespace morvel
