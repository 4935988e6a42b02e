#pragma once

#include "edited_page.h"
#include "text_extent.h"

namespace orvan::edit {

// Tells which shapes go with texts that move: lines under words, dots of lists, and the tables that
// the texts stand in. For upright pages only.
class DrawnWithText {
  public:
    // Nothing that reaches above `top` moves, and no table that reaches below `bottom`.
    DrawnWithText(const EditedPage& page, std::vector<TextExtent> moved, double bottom, double top);

    bool moves(const Rect& shape) const;
    // Of a table that moves.
    bool is_in_table(const Rect& place) const;

  private:
    void add_table(const pdf::TableGrid& grid, const TextExtent& text);
    bool is_under_words(const Rect& shape) const;
    bool is_beside_line(const Rect& shape) const;

    template <typename Test>
    bool any_near(const Rect& shape, const Test& test) const;

    std::vector<TextExtent> texts_;  // by their baselines
    double largest_ = 0;
    double bottom_;
    double top_;
    std::vector<Rect> tables_;
};

}  // namespace orvan::edit
