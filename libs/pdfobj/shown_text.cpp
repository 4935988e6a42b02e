/*
 * Splits the operand of a text operation into letters and gaps, as the font divides its bytes into
 * codes. The other functions build on these elements: they read them as UTF-8, measure their way
 * along the line, or write them as a new TJ operation. Where a graphics state is used, its font
 * must be set, as nothing here checks the pointer.
 */
#include "shown_text.h"

#include <utility>

#include "base/numbers.h"
#include "base/unicode.h"
#include "content_stream.h"
#include "operand.h"
#include "page_painting.h"

namespace orvan::pdfobj {

namespace {

void add_letters(std::vector<TextElement>& elements, std::string_view string,
                 const FontCodes& font) {
    const std::string bytes = string_operand(string);
    for (std::string_view rest = bytes; !rest.empty();) {
        // Has to be between 1 and what is left: with 0 the loop would never end, with more the
        // view would move beyond its end.
        const std::size_t size = font.first_code_size(rest);
        TextElement element{.is_letter = true, .size = static_cast<std::uint8_t>(size)};
        for (const char byte : rest.substr(0, size))
            element.code = element.code << 8 | static_cast<std::uint8_t>(byte);
        elements.push_back(element);
        rest.remove_prefix(size);
    }
}

}  // namespace

std::vector<TextElement> text_elements(std::string_view operand, const FontCodes& font) {
    std::vector<TextElement> elements;
    const auto is_string = [](std::string_view item) {
        return item.starts_with('(') || item.starts_with('<');
    };
    // For a lone string the loop below has to find no elements, or its letters would come twice.
    if (is_string(operand)) add_letters(elements, operand, font);
    for (const std::string_view item : array_elements(operand)) {
        if (is_string(item)) {
            add_letters(elements, item, font);
        } else {
            elements.push_back({.gap = number_operand(item)});
        }
    }
    return elements;
}

std::string letters_of(const PaintedText& text) {
    std::string letters;
    for (const TextElement& element : text_elements(text.operand, *text.state->font)) {
        // Gaps leave no trace in the text, not even wide ones that look like a space.
        if (!element.is_letter) continue;
        for (const char32_t letter : text.state->font->text(element.code))
            append_utf8(letters, letter);
    }
    return letters;
}

ReadLetters letters_in(const PagePainting& painting) {
    constexpr std::uint32_t tab = 9;  // many programs write them, for nothing to be seen
    ReadLetters letters;
    for (const PaintedText& shown : painting.texts) {
        const FontCodes& font = *shown.state->font;
        for (const TextElement& element : text_elements(shown.operand, font)) {
            const bool is_seen = element.is_letter && element.code != tab;
            // One such letter is enough to clear the flag for the whole drawing, while the
            // readable ones are still gathered below.
            if (is_seen && font.text(element.code).empty()) letters.are_all = false;
        }
        letters.known += letters_of(shown);
    }
    return letters;
}

double advance_of(const TextElement& element, const GraphicsState& state) {
    // A positive gap leads back: 250 at font size 12 and scale 1 gives -3.
    if (!element.is_letter) return -element.gap / 1000 * em_of(state);
    // A single byte 32 is a space whatever the font says; codes of other sizes are left to the
    // font.
    const bool is_space =
        element.size == 1 ? element.code == ' ' : state.font->is_word_space(element.code);
    const double spacing = state.char_spacing + (is_space ? state.word_spacing : 0);
    // Spacing does not grow with the font size, only with the scale. Width 0.5, size 10, scale 0.8
    // and character spacing 1 give 0.5 * 8 + 0.8 = 4.8.
    const double scale = state.font->is_vertical() ? 1 : state.scale;
    return state.font->width(element.code) * em_of(state) + spacing * scale;
}

double em_of(const GraphicsState& state) {
    return state.font_size * (state.font->is_vertical() ? 1 : state.scale);
}

Matrix moved_along(double distance, const GraphicsState& state) {
    return state.font->is_vertical() ? Matrix{1, 0, 0, 1, 0, distance}
                                     : Matrix{1, 0, 0, 1, distance, 0};
}

double advance_of(const std::vector<TextElement>& elements, const GraphicsState& state) {
    double advance = 0;
    for (const TextElement& element : elements)
        advance += advance_of(element, state);
    return advance;
}

std::string show_operation(const std::vector<TextElement>& elements, std::size_t code_size) {
    if (elements.empty()) return {};
    std::string out = "[";
    bool in_string = false;
    const auto end_string = [&] {
        // Closes only an open string, so neither two gaps in a row nor a gap at the end leave a
        // stray bracket.
        if (std::exchange(in_string, false)) out += '>';
    };
    for (const TextElement& element : elements) {
        if (!element.is_letter) {
            end_string();
            // The space keeps two gaps in a row from running together into one number.
            out += pdf_real(element.gap) + ' ';
            continue;
        }
        if (!std::exchange(in_string, true)) out += '<';
        const std::uint8_t bytes[] = {static_cast<std::uint8_t>(element.code >> 24),
                                      static_cast<std::uint8_t>(element.code >> 16),
                                      static_cast<std::uint8_t>(element.code >> 8),
                                      static_cast<std::uint8_t>(element.code)};
        // The lowest bytes are the last ones: code 258 in two bytes becomes 0102. An element
        // without a size takes code_size, which must then be 1 to 4.
        out += hex_upper(ByteView(bytes).last(element.size != 0 ? element.size : code_size));
    }
    end_string();
    return out + "] TJ\n";
}

}  // namespace orvan::pdfobj
