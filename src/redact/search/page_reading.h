#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "page_lines.h"
#include "pdf/text/page_text_layout.h"
#include "redact/patterns/patterns.h"

namespace orvan::redact {

// Where one text of the page ends, and a reader may go on in another one below it or in the next
// column.
inline constexpr char32_t text_end = U'\f';
// Between what stands side by side, as the words of a stretched line, the cells of a table, and the
// digits of forms that have a box for each.
inline constexpr char32_t row_gap = U'\v';

struct ReadText {
    struct Source {
        std::size_t block = 0;
        std::uint32_t character = 0;  // of the block's text
    };
    std::u32string codes;
    std::vector<Source> sources;  // for each code; an end between two blocks has the next one's
    // Of a text that goes on in others: where the first and the last of them begin, and how far the
    // eye goes. What is found there goes over all of these ends.
    std::size_t first_end = 0, last_end = 0;
    float distance = 0;
    bool goes_beside = false;  // over a gap
};

// The texts of a page as they are read: each of its lines is in one of them.
class PageReading {
  public:
    explicit PageReading(const pdf::PageTextLayout& page);

    const std::vector<ReadText>& texts() const { return texts_; }

    // What may be one text, as far as it matters: whether something that ends the first can go on
    // in the next, and whether it can hold all of a text.
    struct Sought {
        std::function<bool(std::u32string_view before, std::u32string_view behind)> may_go_on;
        std::function<bool(std::u32string_view text)> may_hold;
    };
    void for_each_way(const Sought& sought,
                      const std::function<void(const ReadText& text)>& visit) const;

    const PageLines& lines() const { return lines_; }

    // Whether a text of the page has nothing between two of its characters.
    bool are_joined(std::size_t block, std::uint32_t end, std::uint32_t next) const {
        return end <= next && block_texts_[block].find_first_not_of(U" \n", end) >= next;
    }

    // Nothing when a blank in a part of the text is much wider than others there or beside it:
    // where a line is stretched to the edges of its column all are, and the cells of a table stand
    // further apart than words. Else how wide it is where no other tells, in type sizes, or 0.
    std::optional<float> spacing(const ReadText& text, std::size_t begin, std::size_t end) const;

  private:
    // Of pieces that stand close beside each other.
    struct Row {
        std::size_t text = 0;
        std::size_t end = 0;  // in the text
        const PageLine* last = nullptr;
    };
    class Walk;

    ReadText before(const Row& row) const;

    void read_from(const PageLine& first);
    const PageLine& first_piece(const PageLine& line) const;
    void add(const PageLine& line, char32_t joint);

    const std::vector<std::u32string> block_texts_;
    const PageLines lines_;
    std::vector<ReadText> texts_;
    std::vector<Row> rows_;  // by text and place
    std::vector<std::pair<std::size_t, std::size_t>>
        places_;  // of lines: the text, the begin there
};

// The nearest words above it and on its left.
TableHeadings headings_of(const pdf::PageTextLayout& page, const pdf::TextBlock& text);

}  // namespace orvan::redact
