#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <tuple>
#include <utility>

#include "base/text_order.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

namespace {

// From left to right as it comes; into reading order when the line is read the other way.
void order_line(TextLine& line) {
    std::vector<PlacedText>& texts = line.texts;
    line.right_to_left = read_right_to_left(texts);
    if (!line.right_to_left) return;
    // The second part of "02-2795" stands left of the hyphen.
    const auto reads_back = [](const PlacedText& text) {
        return reads_right_to_left(text.text) || text.text == U"-";
    };
    // Signs between words or numbers go with them; those at their ends belong to the sentence.
    const auto is_sign = [](const PlacedText& text) {
        return std::ranges::none_of(text.text, u_isalnum);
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

}  // namespace

bool read_right_to_left(const std::vector<PlacedText>& texts) {
    std::u32string words;
    for (const PlacedText& text : texts)
        words += text.text;
    return reads_right_to_left(words);
}

std::vector<PlacedText> without_repeats(std::vector<PlacedText> texts) {
    // Of the type's size. The narrowest letters are twice as wide, so that "ll" stays two.
    constexpr double farthest = 0.12;
    std::vector<PlacedText> kept;
    // By what they say and where they begin.
    std::multimap<std::pair<std::u32string, double>, std::size_t> places;
    for (PlacedText& text : texts) {
        const double reach = farthest * text.room.height();
        const double left = text.room.left;
        const auto end = places.upper_bound({text.text, left + reach});
        const auto first = std::find_if(
            places.lower_bound({text.text, left - reach}), end, [&](const auto& place) {
                const PlacedText& other = kept[place.second];
                return std::abs(other.room.bottom - text.room.bottom) <= reach;
            });
        if (first != end) {
            kept[first->second].repeats.push_back(text.id);
        } else {
            places.emplace(std::pair(text.text, left), kept.size());
            kept.push_back(std::move(text));
        }
    }
    return kept;
}

std::vector<std::vector<TextLine>> cut_into_lines(std::vector<PlacedText>& texts) {
    std::ranges::stable_sort(
        texts, {}, [](const PlacedText& text) { return std::pair(text.line, text.room.left); });
    std::map<std::tuple<double, double, double>, std::vector<TextLine>> cells;
    std::size_t last = 0;
    for (PlacedText& text : texts) {
        const Rect cell = text.cell.value_or(Rect());
        std::vector<TextLine>& lines = cells[{cell.left, cell.right, cell.bottom}];
        if (lines.empty() || text.line != last)
            lines.push_back({.band = text.room, .cell = text.cell, .row = text.row});
        last = text.line;
        TextLine& line = lines.back();
        line.band = united(line.band, text.room);
        line.is_cell |= text.is_cell;
        line.texts.push_back(std::move(text));
    }
    std::vector<std::vector<TextLine>> found;
    for (auto& [place, lines] : cells) {
        for (TextLine& line : lines) {
            order_line(line);
            line.shape = read_line_shape(line.texts, line.band, line.right_to_left);
        }
        found.push_back(std::move(lines));
    }
    return found;
}

}  // namespace orvan::pdf
