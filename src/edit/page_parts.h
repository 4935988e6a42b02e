#pragma once

#include <unordered_set>

#include "block_text.h"
#include "text_extent.h"

namespace orvan::edit {

// How far apart, in points, letters of one line may stand.
constexpr double same_line = 1;

// What is higher than this part of the page frames all of it, and keeps its size.
inline constexpr double most_of_page = 0.85;

// The page around an edited block, as people see it: what belongs to the same text and is pushed
// along, and what has a place of its own. All lengths are those of the page turned for the block.
class PageParts {
  public:
    PageParts(EditedPage& page, const BlockText& block,
              const std::unordered_set<std::size_t>& own_texts);

    const Rect& paper() const { return paper_; }
    const std::vector<TextExtent>& texts() const { return texts_; }

    // Numbers beside the lines of the page, text that runs another way, and what stands at its
    // foot.
    bool is_fixed(std::size_t text) const { return is_fixed_[text]; }
    // How far down there is room between `left` and `right`: as far as what stands at the foot, or
    // else the page's margin.
    double foot(double left, double right) const;
    double foot_below(const Rect& place) const { return foot(place.left, place.right); }

    // A column of running text beside the block's own, or a note in the margin.
    bool is_beside(const Rect& place) const;
    // Where the columns end, and text goes over all of them again.
    double end_of_columns() const { return section_bottom_; }
    // The lowest line of the other columns; none when there are none.
    std::optional<double> lowest_beside() const;

  private:
    struct Paragraph {
        Rect place;  // from the last base line to above the first
        std::vector<double> lines;
        std::vector<std::size_t> texts;
        double size = 0;
        bool is_running = false;
    };

    const pdf::TextBlock& block_of(const Paragraph& paragraph) const;
    std::u32string text_of(const Paragraph& paragraph) const;
    void read_paragraphs();
    bool has_short_rule_above(const Rect& place, double size) const;
    void find_foot();
    void find_columns();
    Rect own_column() const;
    // The base lines of a column, and where its paragraphs begin and end. All ascending.
    struct Rows {
        std::vector<double> lines;
        std::vector<double> firsts;
        std::vector<double> lasts;
    };
    Rows rows_of(const Rect& column) const;
    bool shares_rows(const std::vector<const Paragraph*>& column, const Rows& own) const;
    bool is_in_section(const Rect& place) const {
        return place.bottom < section_top_ && place.top > section_bottom_;
    }
    static std::vector<std::vector<const Paragraph*>> side_by_side(
        std::vector<const Paragraph*> paragraphs);
    static Rect around(const std::vector<const Paragraph*>& paragraphs);

    EditedPage& page_;
    const BlockText& block_;
    const std::unordered_set<std::size_t>& own_texts_;
    Rect paper_;
    std::vector<TextExtent> texts_;
    std::vector<char> is_fixed_;
    std::vector<Paragraph> paragraphs_;  // without the block, and what is fixed
    std::vector<Rect> columns_;          // beside the block
    std::vector<Rect> foot_;
    double margin_ = 0;  // where the paper ends, or what can be seen of it
    double section_top_ = 0;
    double section_bottom_ = 0;
};

}  // namespace orvan::edit
