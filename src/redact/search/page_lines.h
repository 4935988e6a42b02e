#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "pdf/text/search/matching.h"

namespace orvan::redact {

// A line of one text of the page, whatever else stands on its height; or a part of one, where a
// column may begin within it.
struct PageLine {
    std::size_t block = 0;
    std::uint32_t begin = 0, end = 0;       // of the block's text, without blanks at the end
    const pdf::LinePlace* place = nullptr;  // of the whole line
    float left = 0, right = 0;
    std::size_t cell = 0;      // of those that surely are one text: each has a number of its own
    bool has_frame = false;    // lines are drawn around the cell
    std::uint32_t column = 0;  // of the table: its rules may part its rows only
    bool has_words = false;
    bool is_digit_in_box = false;  // forms have a box for each digit of a number
};

inline constexpr float to_next_column = 10;  // as the distance of a way

// Where a reader may go on behind the end of a line.
struct Way {
    const PageLine* line = nullptr;
    float distance = 0;  // in type sizes
    bool is_beside = false;
    // To another column, though the text goes on beneath this line.
    bool leaves_text = false;
    // The first word there had no room behind this one, or both are in a cell.
    bool flows_on = false;
    // Another line begins right below this one: only typed words are looked for elsewhere.
    bool leaves_column = false;
    // It leads into the next row of a table.
    bool begins_row = false;
};

// The lines of a page, and the ways between them. The page's texts don't tell these: a line that is
// stretched to the edges of its column looks like the row of a table, a cell that holds two lines
// like two rows, and in scans each word can stand for itself. So nobody guesses which it is: what
// is looked for may go on along any way, and is found where it reads whole.
class PageLines {
  public:
    // `texts` are those of the blocks. Both have to live on.
    PageLines(const pdf::PageTextLayout& page, const std::vector<std::u32string>& texts);

    std::span<const PageLine> all() const { return lines_; }
    std::size_t index_of(const PageLine& line) const {
        return static_cast<std::size_t>(&line - lines_.data());
    }

    // The one that has this character of the block's text; null for blanks before the first one.
    const PageLine* line_of(std::size_t block, std::uint32_t character) const;

    // The next piece of the same line, from which no more than a blank parts it, or null; with step
    // -1 the one before.
    const PageLine* piece_beside(const PageLine& line, int step = 1) const {
        return (step > 0 ? next_pieces_ : last_pieces_)[index_of(line)];
    }

    // The nearest one behind the line on its height, or null; with step -1 the one before.
    const PageLine* beside(const PageLine& line, int step = 1) const {
        return (step > 0 ? next_beside_ : last_beside_)[index_of(line)];
    }

    // To what stands next on its height, however far away, to the lines that begin or lie right
    // beneath it, and from the foot of a column to the heads of the next ones.
    const std::vector<Way>& ways_on(const PageLine& line) const { return ways_[index_of(line)]; }

    // Where a character of the line begins and ends, in points as the line does; nothing for
    // blanks.
    std::optional<pdf::Edges> edges_of(const PageLine& line, std::uint32_t character) const;

    // Whether a character of the line has the same left edge as one of another line.
    bool begin_alike(const PageLine& line, std::uint32_t character, const PageLine& other,
                     std::uint32_t beneath) const;

    // How far the lines near this one reach that begin where it does.
    float column_end(const PageLine& line) const;

    // How wide the last blank within the line is, if there is one.
    std::optional<float> last_blank(const PageLine& line) const;

  private:
    std::pair<int, bool> direction_of(const PageLine& line) const {
        return {page_[line.block].place.direction, page_[line.block].right_to_left};
    }
    std::u32string_view text_of(const PageLine& line) const {
        return std::u32string_view(texts_[line.block]).substr(line.begin, line.end - line.begin);
    }
    // Whether the one at this place is a further part of the same line.
    bool is_line_of(const PageLine& line, std::size_t other) const {
        return other < lines_.size() && lines_[other].place == line.place;
    }
    void add_lines(std::size_t block, const std::u32string& text, std::size_t cell);
    const PageLine* find_beside(const PageLine& line, int step) const;
    void join_pieces();
    void find_heads();
    // Those whose baselines are that many type sizes below the line.
    std::span<const PageLine* const> below(const PageLine& line, float highest, float lowest) const;
    bool are_alike(const PageLine& line, const PageLine& other) const;
    const pdf::CharacterTable& letters_of(const PageLine& line) const;
    float leading_of(float size) const;
    bool begins_row(const PageLine& line, const PageLine& above) const;
    bool begins_column(const PageLine& line) const;
    bool goes_on_beneath(const PageLine& line) const;
    std::vector<Way> find_ways(const PageLine& line) const;
    bool flows_on(const PageLine& first, const PageLine& last, const PageLine& below) const;
    struct Word {
        std::uint32_t begin = 0;  // of the block's text
        float left = 0;
        std::uint32_t end_before = 0;  // of the word before
        float right_before = 0;
    };
    std::vector<Word> words_apart(const PageLine& line) const;
    void part_columns();
    void sort_by_height();

    const pdf::PageTextLayout& page_;
    const std::vector<std::u32string>& texts_;
    std::vector<PageLine> lines_;
    std::vector<const PageLine*> by_height_;
    std::vector<const PageLine*> next_beside_, last_beside_;
    std::vector<const PageLine*> next_pieces_, last_pieces_;
    mutable std::vector<pdf::CharacterTable> letters_;  // of the blocks that somebody asked for
    mutable std::map<float, float> leadings_;           // by the sizes that somebody asked for
    std::vector<const PageLine*> heads_;                // lines with nothing right above them
    std::vector<std::vector<Way>> ways_;                // of each line
};

}  // namespace orvan::redact
