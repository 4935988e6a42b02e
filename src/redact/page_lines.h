#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// A line of one text of the page, whatever else stands on its height.
struct PageLine {
    std::size_t block = 0;
    std::uint32_t begin = 0, end = 0;  // of the block's text, without blanks at the end
    std::uint32_t number = 0;          // within the block
    const pdf::LinePlace* place = nullptr;
    bool has_words = false;
    bool is_in_cell = false;       // which has drawn lines around it
    bool is_digit_in_box = false;  // forms have a box for each digit of a number
};

// Which lines a reader sees beside and below each other. The page's texts don't tell it: a line
// that is stretched to the edges of its column may have been taken for the row of a table, and in
// scans each word can stand for itself.
class PageLines {
  public:
    // `texts` are those of the blocks. The page has to live on.
    PageLines(const pdf::PageTextLayout& page, const std::vector<std::u32string>& texts);

    std::span<const PageLine> all() const { return lines_; }
    std::size_t index_of(const PageLine& line) const {
        return static_cast<std::size_t>(&line - lines_.data());
    }

    // The nearest one behind the line on its height, or null; with step -1 the one before.
    const PageLine* beside(const PageLine& line, int step = 1) const;

    // The next piece of the same line, from which nothing but a blank parts it, however wide, or
    // null; with step -1 the one before.
    const PageLine* piece_beside(const PageLine& line, int step = 1) const {
        return (step > 0 ? next_pieces_ : last_pieces_)[index_of(line)];
    }

    // Whether the line is full, and its text goes on in the next one.
    bool is_full(const PageLine& line) const { return are_full_[index_of(line)]; }

    // Those up to so many type sizes above and below the line, itself among them.
    std::span<const PageLine* const> around(const PageLine& line, float sizes) const;

    // Those from half a type size to `lowest` below it.
    std::span<const PageLine* const> below(const PageLine& line, float lowest) const;

    // Whether their texts run in the same direction.
    bool run_alike(const PageLine& line, const PageLine& other) const {
        return way_of(line) == way_of(other);
    }

    // Whether both stand in no cell, or both are digits in boxes.
    static bool are_of_one_kind(const PageLine& line, const PageLine& next);

    static float gap(const PageLine& line, const PageLine& next) {
        return next.place->left - line.place->right;
    }

  private:
    std::pair<int, bool> way_of(const PageLine& line) const {
        return {page_[line.block].place.direction, page_[line.block].right_to_left};
    }
    void add_lines(std::size_t block, const std::u32string& text);
    void join(const PageLine& line, const PageLine& next);
    void join_stretched(const PageLine& first);
    bool stand_in_columns(const std::vector<const PageLine*>& pieces) const;
    static bool is_whole(const PageLine& line);
    std::span<const PageLine* const> between(const PageLine& line, float low, float high) const;

    const pdf::PageTextLayout& page_;
    std::vector<PageLine> lines_;
    std::vector<const PageLine*> by_height_;
    std::vector<const PageLine*> columns_;  // a whole line of each
    std::vector<const PageLine*> next_pieces_, last_pieces_;
    std::vector<bool> are_full_;
};

}  // namespace orvan::redact
