#include "shown_text.h"

#include <utility>

#include "base/numbers.h"
#include "content_stream.h"
#include "operand.h"
#include "page_painting.h"

namespace orvan::pdfobj {

namespace {

void add_letters(std::vector<TextElement>& elements, std::string_view string, std::size_t size) {
    const std::string bytes = string_operand(string);
    for (std::size_t i = 0; i < bytes.size(); i += size) {
        TextElement element{.is_letter = true};
        for (const char byte : std::string_view(bytes).substr(i, size))
            element.code = element.code << 8 | static_cast<std::uint8_t>(byte);
        elements.push_back(element);
    }
}

}  // namespace

std::vector<TextElement> text_elements(std::string_view operand, const FontCodes& font) {
    const std::size_t size = std::max<std::size_t>(font.code_size(), 1);
    std::vector<TextElement> elements;
    const auto is_string = [](std::string_view item) {
        return item.starts_with('(') || item.starts_with('<');
    };
    if (is_string(operand)) add_letters(elements, operand, size);
    for (const std::string_view item : array_elements(operand)) {
        if (is_string(item)) {
            add_letters(elements, item, size);
        } else {
            elements.push_back({.gap = number_operand(item)});
        }
    }
    return elements;
}

double advance_of(const TextElement& element, const GraphicsState& state) {
    if (!element.is_letter) return -element.gap / 1000 * state.font_size * state.scale;
    const double spacing =
        state.char_spacing + (state.font->is_word_space(element.code) ? state.word_spacing : 0);
    return (state.font->width(element.code) * state.font_size + spacing) * state.scale;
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
        if (std::exchange(in_string, false)) out += '>';
    };
    for (const TextElement& element : elements) {
        if (!element.is_letter) {
            end_string();
            out += pdf_real(element.gap) + ' ';
            continue;
        }
        if (!std::exchange(in_string, true)) out += '<';
        const std::uint8_t bytes[] = {static_cast<std::uint8_t>(element.code >> 8),
                                      static_cast<std::uint8_t>(element.code)};
        out += hex_upper(ByteView(bytes).last(code_size));
    }
    end_string();
    return out + "] TJ\n";
}

}  // namespace orvan::pdfobj
