/*
 * Breaks styled text into lines and finds the largest tried font size at which they fit a box. For
 * every size the items are split into words and wrapped anew, because the line breaks depend on
 * the size. Then the height of all lines and the width of each are compared with the box.
 */
#include "wrapped_text.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "base/unicode.h"

namespace orvan::sign {

namespace {

std::vector<std::string> words_of(const std::string& text) {
    std::vector<std::string> words;
    std::string word;
    for (const char32_t character : code_points(text)) {
        std::string letter;
        append_utf8(letter, character);
        if (!is_all_white_space(letter)) {
            word += letter;
        } else if (!word.empty()) {
            // Leaves the word empty for the next one. A run of blanks adds nothing, so " a  b "
            // gives just "a" and "b".
            words.push_back(std::exchange(word, {}));
        }
    }
    if (!word.empty()) words.push_back(std::move(word));
    return words;
}

float width_of(const CardFonts& fonts, const TextItem& line, float size) {
    // The face measures the text for size 1, in the bold or regular cut that the line asks for.
    return size * static_cast<float>(fonts.face(line.bold).width(line.text));
}

// Words are never split: one that is too long stands alone on a line and overflows it.
std::vector<TextItem> wrap_detail_items(const CardFonts& fonts, const std::vector<TextItem>& items,
                                        float size, float width) {
    std::vector<TextItem> lines;
    for (const TextItem& item : items) {
        TextItem line{"", item.bold, item.gray};
        for (const std::string& word : words_of(item.text)) {
            TextItem longer{line.text + " " + word, item.bold, item.gray};
            // The first word is taken without measuring, which also keeps the leading space of the
            // longer text out of the line.
            if (line.text.empty()) {
                line.text = word;
            } else if (width_of(fonts, longer, size) <= width) {
                line = std::move(longer);
            } else {
                lines.push_back(line);
                line.text = word;
            }
        }
        // Each item ends its own line. An item without words still leaves an empty line, which
        // takes up height.
        lines.push_back(std::move(line));
    }
    return lines;
}

}  // namespace

CardFonts::CardFonts()
    : regular(fonts::dejavu_sans(), "OrvanSans"),
      bold(fonts::dejavu_sans_bold(), "OrvanSans-Bold") {}

WrappedText fit_text(const CardFonts& fonts, const std::vector<TextItem>& items, float width,
                     float height, const FontSizes& sizes) {
    const auto wrap = [&](float size) {
        std::vector<TextItem> lines = wrap_detail_items(fonts, items, size, width);
        // Three lines at size 10 with a line height of 1.2 need 36. The widths are checked as
        // well, because a single long word may overflow its line.
        const bool fits = static_cast<float>(lines.size()) * size * sizes.line_height <= height &&
                          std::ranges::all_of(lines, [&](const TextItem& line) {
                              return width_of(fonts, line, size) <= width;
                          });
        return WrappedText{std::move(lines), size, fits};
    };
    // The step must be above zero for this to end. From 12 down to 8 in steps of 2 it tries 12 and
    // 10.
    for (float size = sizes.largest; size > sizes.smallest; size -= sizes.step) {
        if (WrappedText wrapped = wrap(size); wrapped.fits) return wrapped;
    }
    // The smallest size is returned whether it fits or not, so the caller has to look at fits.
    return wrap(sizes.smallest);
}

}  // namespace orvan::sign
