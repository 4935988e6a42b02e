#include "page_lines.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <tuple>

namespace orvan::redact {

namespace {

constexpr float next_line = 2.2F, two_lines = 3.2F;  // in type sizes

bool is_digit_in_box(const pdf::TextBlock& block, const std::u32string& text) {
    return block.cell && text.size() == 1 && text[0] >= U'0' && text[0] <= U'9';
}

}  // namespace

PageLines::PageLines(const pdf::PageTextLayout& page, const std::vector<std::u32string>& texts)
    : page_(page) {
    for (std::size_t block = 0; block < page.size(); ++block)
        add_lines(block, texts[block]);
    for (const PageLine& line : lines_)
        by_height_.push_back(&line);
    std::ranges::sort(by_height_, {}, [&](const PageLine* line) {
        return std::tuple(way_of(*line), line->place->baseline, line);
    });
    next_pieces_.resize(lines_.size());
    last_pieces_.resize(lines_.size());
    are_full_.resize(lines_.size());
    for (const PageLine& line : lines_) {
        // Recognition draws a word with the blank behind it, and stretches both over its place.
        const float widest_gap = line.is_digit_in_box           ? 2.8F
                                 : page_[line.block].over_image ? 1.1F
                                                                : 0.55F;  // in type sizes
        const PageLine* next = beside(line);
        if (next && are_of_one_kind(line, *next) &&
            gap(line, *next) < widest_gap * line.place->size)
            join(line, *next);
    }
    const auto is_column = [&](const PageLine& line) {
        return is_whole(line) && std::ranges::none_of(columns_, [&](const PageLine* known) {
                   return run_alike(*known, line) &&
                          std::abs(known->place->left - line.place->left) < pdf::same_place &&
                          std::abs(known->place->right - line.place->right) < pdf::same_place;
               });
    };
    for (const PageLine& line : lines_)
        if (is_column(line)) columns_.push_back(&line);
    for (const PageLine& line : lines_)
        join_stretched(line);
}

void PageLines::add_lines(std::size_t block, const std::u32string& text) {
    const bool is_in_box = is_digit_in_box(page_[block], text);
    std::size_t begin = 0;
    std::uint32_t number = 0;
    for (const pdf::LinePlace& place : page_[block].place.lines) {
        const std::size_t next = std::min(text.find(U'\n', begin), text.size());
        const std::u32string_view line = std::u32string_view(text).substr(begin, next - begin);
        const std::size_t end = begin + line.find_last_not_of(U' ') + 1;
        const bool has_words = std::ranges::any_of(
            line, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
        if (end > begin)
            lines_.push_back({block, static_cast<std::uint32_t>(begin),
                              static_cast<std::uint32_t>(end), number, &place, has_words,
                              page_[block].cell && !is_in_box, is_in_box});
        begin = std::min(next + 1, text.size());
        ++number;
    }
}

std::span<const PageLine* const> PageLines::around(const PageLine& line, float sizes) const {
    const float way = sizes * line.place->size;
    return between(line, line.place->baseline - way, line.place->baseline + way);
}

std::span<const PageLine* const> PageLines::between(const PageLine& line, float low,
                                                    float high) const {
    const auto height = [&](const PageLine* other) {
        return std::pair(way_of(*other), other->place->baseline);
    };
    const auto first =
        std::ranges::lower_bound(by_height_, std::pair(way_of(line), low), {}, height);
    const auto last = std::ranges::upper_bound(first, by_height_.end(),
                                               std::pair(way_of(line), high), {}, height);
    return {first, last};
}

const PageLine* PageLines::beside(const PageLine& line, int step) const {
    const float baseline = line.place->baseline, size = line.place->size;
    const auto way = [&](const PageLine& other) {
        return step > 0 ? gap(line, other) : gap(other, line);
    };
    const auto is_further = [&](const PageLine& other) {
        return step > 0 ? other.place->left > line.place->left
                        : other.place->left < line.place->left;
    };
    const PageLine* nearest = nullptr;
    for (const PageLine* other : around(line, 1))
        if (is_further(*other) && pdf::are_on_one_line(baseline, other->place->baseline, size) &&
            way(*other) > -size / 4 && (!nearest || way(*other) < way(*nearest)))
            nearest = other;
    return nearest;
}

std::span<const PageLine* const> PageLines::below(const PageLine& line, float lowest) const {
    const float baseline = line.place->baseline, size = line.place->size;
    return between(line, baseline - lowest * size, baseline - size / 2);
}

bool PageLines::are_of_one_kind(const PageLine& line, const PageLine& next) {
    return !line.is_in_cell && !next.is_in_cell && line.is_digit_in_box == next.is_digit_in_box;
}

void PageLines::join(const PageLine& line, const PageLine& next) {
    if (last_pieces_[index_of(next)]) return;
    next_pieces_[index_of(line)] = &next;
    last_pieces_[index_of(next)] = &line;
}

// Whether a piece but the first begins or ends where several others near it do. One may do so by
// chance.
bool PageLines::stand_in_columns(const std::vector<const PageLine*>& pieces) const {
    for (std::size_t i = 1; i < pieces.size(); ++i) {
        const pdf::LinePlace& place = *pieces[i]->place;
        const bool is_last = i + 1 == pieces.size();
        const auto is_aligned = [&](const PageLine* other) {
            return !pdf::are_on_one_line(other->place->baseline, place.baseline, place.size) &&
                   (std::abs(other->place->left - place.left) < pdf::same_place ||
                    (!is_last && std::abs(other->place->right - place.right) < pdf::same_place));
        };
        if (std::ranges::count_if(around(*pieces[i], next_line), is_aligned) > 1) return true;
    }
    return false;
}

bool PageLines::is_whole(const PageLine& line) {
    constexpr float shortest = 6;  // in type sizes
    const pdf::LinePlace& place = *line.place;
    return line.has_words && !line.is_in_cell && place.right - place.left > shortest * place.size;
}

// What begins and ends where whole lines of words do, and has the same gap between all its pieces,
// is stretched to the edges of their column. One gap alone is so only beside such a line.
void PageLines::join_stretched(const PageLine& first) {
    const float size = first.place->size, slack = size * 0.15F;
    if (first.is_in_cell || last_pieces_[index_of(first)]) return;
    const auto begins_and_ends = [&](const pdf::LinePlace& whole, float right) {
        return std::abs(whole.left - first.place->left) < slack &&
               std::abs(whole.right - right) < slack;
    };
    std::vector<const PageLine*> pieces{&first};
    float narrowest = INFINITY, widest = 0;
    while (widest < narrowest + slack) {
        const float right = pieces.back()->place->right;
        const auto is_as_long = [&](const PageLine* whole) {
            return whole != &first && is_whole(*whole) && run_alike(*whole, first) &&
                   begins_and_ends(*whole->place, right);
        };
        const bool is_full = pieces.size() > 2
                                 ? std::ranges::any_of(columns_, is_as_long)
                                 : std::ranges::any_of(around(first, two_lines), is_as_long);
        if (is_full) {
            if (stand_in_columns(pieces)) return;
            for (std::size_t i = 0; i < pieces.size(); ++i) {
                if (i > 0) join(*pieces[i - 1], *pieces[i]);
                are_full_[index_of(*pieces[i])] = true;
            }
            return;
        }
        const PageLine* next = beside(*pieces.back());
        if (!next || !are_of_one_kind(first, *next)) return;
        narrowest = std::min(narrowest, gap(*pieces.back(), *next));
        widest = std::max(widest, gap(*pieces.back(), *next));
        pieces.push_back(next);
    }
}

}  // namespace orvan::redact
