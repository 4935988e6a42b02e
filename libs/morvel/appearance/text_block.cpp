#include "text_block.h"

#include <algorithm>
#include <limits>

#include "../core/errors.h"
#include "base/unicode.h"
#include "content_text.h"
#include "standard_fonts.h"

namespace morvel {

namespace {

using orvan::fonts::FontError;
using orvan::pdfobj::SubsetFont;

SubsetFont subset(const EmbeddedFont& font, const std::string& text) {
    using Kind = AppearanceError::Kind;
    try {
        return orvan::pdfobj::subset_font_for_text(*font.file, font.name, text);
    } catch (const FontError& error) {
        const std::string detail = " '" + font.name + "': " + error.what();
        switch (error.kind()) {
            case FontError::Kind::NotAFont:
                throw AppearanceError(Kind::FontParsing, "failed to parse font" + detail);
            case FontError::Kind::NoUnitsPerEm:
                throw AppearanceError(Kind::FontParsing, error.what());
            case FontError::Kind::Subsetting:
                break;
        }
        throw AppearanceError(Kind::FontSubsetting, "subsetting failed for" + detail);
    }
}

float embedded_width(const EmbeddedFont& font, const std::string& text, float size) {
    try {
        return orvan::pdfobj::measure_text_width(*font.file, text, size);
    } catch (const FontError& error) {
        const bool parsed = error.kind() == FontError::Kind::NoUnitsPerEm;
        throw AppearanceError(AppearanceError::Kind::FontParsing,
                              (parsed ? "" : "failed to parse font: ") + std::string(error.what()));
    }
}

StandardFont face_of(const AppearanceLine& line, StandardFont font) {
    return line.bold ? bold_variant(font) : font;
}

float line_width(const AppearanceLine& line, const AppearanceFont& font, float size) {
    if (const auto* embedded = std::get_if<EmbeddedFont>(&font)) {
        return embedded_width(*embedded, line.text, size);
    }
    const StandardFont face = face_of(line, std::get<StandardFont>(font));
    return static_cast<float>(text_width(face, line.text)) * size / 1000.0f;
}

// The string operand in WinAnsiEncoding, whose codes above 9F are the characters' own.
std::string literal_string(std::string_view text) {
    std::string out = "(";
    for (const char32_t c : orvan::code_points(text)) {
        if (c == U'(' || c == U')' || c == U'\\') out += '\\';
        out += c < 256 ? static_cast<char>(c) : '?';
    }
    return out + ')';
}

// The block's fonts under their resource names.
class BlockFonts {
  public:
    BlockFonts(const AppearanceText& text, Appearance& appearance) {
        if (const auto* font = std::get_if<StandardFont>(&text.font)) {
            ascent_ = ascent(*font);
            appearance.standard_fonts.emplace_back("F1", base_font_name(*font));
            has_bold_ = bold_variant(*font) != *font;
            if (!has_bold_) return;
            appearance.standard_fonts.emplace_back("F2", base_font_name(bold_variant(*font)));
            return;
        }
        std::string all;
        for (const AppearanceLine& line : text.lines)
            all += line.text;
        SubsetFont font = subset(std::get<EmbeddedFont>(text.font), all);
        ascent_ = static_cast<std::int16_t>(font.ascender * 1000 / font.units_per_em);
        char_map_ = font.char_map;
        embedded_ = true;
        appearance.embedded_fonts.emplace_back("F1", std::move(font));
    }

    int ascent_of_font() const { return ascent_; }
    const char* resource(const AppearanceLine& line) const {
        return line.bold && has_bold_ ? "/F2 " : "/F1 ";
    }
    std::string encoded(const std::string& text) const {
        return embedded_ ? orvan::pdfobj::encode_text_as_glyph_hex(text, char_map_)
                         : literal_string(text);
    }

  private:
    int ascent_ = 0;
    bool has_bold_ = false;
    bool embedded_ = false;
    std::vector<orvan::pdfobj::CharacterGlyph> char_map_;
};

float aligned_x(const AppearanceText& text, const Area& area, float width) {
    const float left = area.x + text.padding;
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
    if (lines_height < room) top -= (room - lines_height) / 2;
    return top - text.font_size * static_cast<float>(font_ascent) / 1000.0f;
}

}  // namespace

float fitting_font_size(const AppearanceText& text, float width, float height) {
    float size = text.font_size;
    if (text.lines.empty()) return size;
    const float lines_height = static_cast<float>(text.lines.size()) * size * text.line_spacing;
    float factor = std::min(1.0f, (height - 2 * text.padding) / lines_height);
    for (const AppearanceLine& line : text.lines) {
        const float line_length = line_width(line, text.font, line.size.value_or(size));
        if (line_length > 0) factor = std::min(factor, (width - 2 * text.padding) / line_length);
    }
    return std::max(size * factor, 0.0f);
}

void draw_text_block(const AppearanceText& text, const Area& area, Appearance& appearance,
                     std::string& content) {
    const BlockFonts fonts(text, appearance);
    if (text.lines.empty()) return;

    float baseline = first_baseline(text, area, fonts.ascent_of_font());
    const float line_height = text.font_size * text.line_spacing;
    content += "BT\n";
    for (const AppearanceLine& line : text.lines) {
        const float size = line.size.value_or(text.font_size);
        content += fonts.resource(line);
        append_operation(content, {size}, 1, "Tf");
        append_color(content, line.color.value_or(text.color), "rg");
        const float x = aligned_x(text, area, line_width(line, text.font, size));
        append_operation(content, {x, baseline}, 2, "Td");
        content += fonts.encoded(line.text) + " Tj\n";
        // Back to the origin, so that each line's position stands for itself.
        if (&line != &text.lines.back()) append_operation(content, {-x, -baseline}, 2, "Td");
        baseline -= line_height;
    }
    content += "ET\n";
}

}  // namespace morvel
