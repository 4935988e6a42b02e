/*
 * Builds the font in which recognised words are written, and turns text into its codes. The
 * constructor cuts the typeface down to the letters needed, gives codes to characters that have no
 * glyph, notes the code and width of each character and then adds the font to the document. Widths
 * and encoded strings come from those notes afterwards, so they agree with the embedded font.
 */
#include "layer_font.h"

#include "base/unicode.h"
#include "pdfobj/embedded_font.h"
#include "pdfobj/stream_data.h"

namespace orvan::ocr {

namespace {

constexpr char32_t stand_in = U'x';

// Characters without a letter get the codes behind those of all letters. They are drawn as another
// letter: PDFium passes over words that would leave no ink.
struct Codes {
    std::uint16_t first_without_letter = 0;
    std::uint16_t end = 0;
};

// Glyph 0 means that the typeface lacks the character. In a subset of 50 glyphs, two such
// characters get the codes 50 and 51, and the result is {50, 52}.
Codes add_missing_characters(pdfobj::SubsetFont& font) {
    constexpr std::uint16_t square_width = 1000;
    const std::uint16_t first = fonts::Font(font.font_program).glyph_count();
    std::uint16_t next = first;
    for (fonts::CharacterGlyph& entry : font.char_map) {
        // Codes have two bytes. Once they run out, the remaining characters keep code 0 and `next`
        // cannot wrap around.
        if (entry.glyph != 0 || next == 0xFFFF) continue;
        entry.glyph = next++;
        font.widths.push_back({entry.glyph, square_width});
    }
    return {first, next};
}

Bytes letters_by_code(const Codes& codes, std::uint16_t stand_in_letter) {
    Bytes letters;
    for (std::uint16_t code = 0; code < codes.end; ++code)
        append_big_endian(letters, code < codes.first_without_letter ? code : stand_in_letter, 2);
    return letters;
}

}  // namespace

LayerFont::LayerFont(const pdfobj::Document& document, ByteView face, const std::string& name,
                     const std::string& text) {
    std::string letters = text + ' ';
    append_utf8(letters, stand_in);
    pdfobj::SubsetFont font = pdfobj::subset_font_for_text(face, name, letters);
    const Codes codes = add_missing_characters(font);
    std::unordered_map<std::uint16_t, std::uint16_t> widths;
    for (const pdfobj::GlyphWidth& entry : font.widths)
        widths[entry.glyph] = entry.width;
    // Must be filled before letter(stand_in) is called further down.
    for (const fonts::CharacterGlyph& entry : font.char_map)
        letters_[entry.character] = {entry.glyph, widths[entry.glyph]};
    object_ = pdfobj::add_font(document, font);
    // With a glyph for every character, the font can stay as it was added.
    if (codes.first_without_letter == codes.end) return;
    object_.getKey("/DescendantFonts")
        .getArrayItem(0)
        .replaceKey("/CIDToGIDMap",
                    pdfobj::new_stream(document, letters_by_code(codes, letter(stand_in).code)));
}

const LayerFont::Letter& LayerFont::letter(char32_t character) const {
    // Static, because a reference to it is returned. Unknown characters thus have code 0 and no
    // width.
    static constexpr Letter none;
    const auto found = letters_.find(character);
    return found == letters_.end() ? none : found->second;
}

double LayerFont::width(std::string_view text) const {
    std::uint64_t sum = 0;
    for (const char32_t character : code_points(text))
        sum += letter(character).width;
    // Letters of 500 and 250 thousandths make 0.75 em.
    return static_cast<double>(sum) / 1000;
}

std::vector<std::uint16_t> LayerFont::codes(std::string_view text) const {
    std::vector<std::uint16_t> codes;
    for (const char32_t character : code_points(text))
        codes.push_back(letter(character).code);
    return codes;
}

std::string LayerFont::encoded(std::string_view text) const {
    Bytes bytes;
    for (const std::uint16_t code : codes(text))
        append_big_endian(bytes, code, 2);
    return '<' + hex_upper(bytes) + '>';
}

}  // namespace orvan::ocr
