#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "base/unicode.h"
#include "pdf/page_objects.h"
#include "pdf/text/letters/reading_direction.h"
#include "pdf/text/letters/text_objects.h"
#include "pdf/text/paragraphs/paragraphs.h"
#include "text_rows.h"

namespace orvan::pdf {

namespace {

// From left to right as it comes; into reading order when the line is read the other way.
void order_line(TextLine& line) {
    std::vector<PlacedText>& texts = line.texts;
    line.right_to_left = read_right_to_left(texts);
    if (!line.right_to_left) return;
    // In Arabic, the second part of "02-2795" stands left of the hyphen.
    const bool is_arabic = std::ranges::any_of(texts, [](const PlacedText& text) {
        return std::ranges::any_of(code_points(text.run.text),
                                   [](char32_t c) { return c >= 0x620 && c < 0x780; });
    });
    const auto reads_back = [&](const PlacedText& text) {
        return text.right_to_left || (is_arabic && text.run.text == "-");
    };
    // Signs between words or numbers go with them; those at their ends belong to the sentence.
    const auto is_sign = [](const PlacedText& text) {
        return std::ranges::none_of(code_points(text.run.text), u_isalnum);
    };
    std::ranges::reverse(texts);
    for (auto first = texts.begin(); first != texts.end();) {
        const auto end = std::find_if(first, texts.end(), reads_back);
        auto last = end;
        while (first != last && is_sign(*first))
            ++first;
        while (first != last && is_sign(*std::prev(last)))
            --last;
        std::reverse(first, last);
        first = end == texts.end() ? end : std::next(end);
    }
}

// Dots that lead on from words, all in one or each drawn alone. Three are words that are left out.
bool is_leader(const PlacedText& text) {
    const std::string& dots = text.run.text;
    return dots.find_first_not_of(" .") == dots.npos && std::ranges::count(dots, '.') != 3;
}

void cut_row(const TextRow& row, std::size_t index, std::vector<PlacedText>& texts,
             std::vector<TextLine>& lines) {
    const std::size_t first = lines.size();
    const PlacedText* last = nullptr;
    const auto is_new_column = [&](const PlacedText& text) {
        const double size = std::max(std::abs(last->run.size), std::abs(text.run.size));
        const double gap = text.bounds.left - last->bounds.right;
        // They stand below those of other lines, however near their words end.
        if (is_leader(text)) return gap > 2 * widest_gap * size;
        if (gap > widest_gap * size) return true;
        // A title may run into the small print beside it. Exponents stand within their line.
        const double smaller = std::min(std::abs(last->run.size), std::abs(text.run.size));
        const bool is_beside = text.bounds.right > last->bounds.right;
        if (is_beside && gap < -0.5 * smaller && smaller < 0.6 * size) return true;
        return text.begins_cell;
    };
    for (const std::size_t place : row.texts) {
        PlacedText& text = texts[place];
        if (!last || is_new_column(text)) lines.push_back({.band = text.bounds, .row = index});
        TextLine& line = lines.back();
        line.band = united(line.band, text.bounds);
        line.is_cell |= text.is_cell;
        line.texts.push_back(std::move(text));
        last = &line.texts.back();
    }
    for (std::size_t i = first; i < lines.size(); ++i) {
        TextLine& line = lines[i];
        order_line(line);
        line.shape = read_line_shape(line.texts, line.band, line.right_to_left);
    }
}

}  // namespace

bool read_right_to_left(const std::vector<PlacedText>& texts) {
    std::u32string words;
    for (const PlacedText& text : texts)
        words += code_points(text.run.text);
    return reads_right_to_left(words);
}

std::vector<std::vector<TextLine>> cut_into_lines(std::vector<PlacedText>& texts) {
    constexpr auto place_of = [](const std::optional<Rect>& cell) {
        return cell ? std::tuple(cell->left, cell->right, cell->bottom) : std::tuple(0., 0., 0.);
    };
    std::map<std::tuple<double, double, double>, std::vector<TextRoom>> cells;
    for (const TextRoom& text : rooms_of(texts))
        cells[place_of(texts[text.index].cell)].push_back(text);
    std::vector<std::vector<TextLine>> lines;
    for (auto& [place, inside] : cells) {
        const std::optional<Rect> cell = texts[inside.front().index].cell;
        const std::vector<TextRow> rows = find_rows(std::move(inside));
        lines.emplace_back();
        for (std::size_t i = 0; i < rows.size(); ++i)
            cut_row(rows[i], i, texts, lines.back());
        for (TextLine& line : lines.back())
            line.cell = cell;
    }
    return lines;
}

}  // namespace orvan::pdf
