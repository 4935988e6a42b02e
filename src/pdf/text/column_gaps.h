#pragma once

#include <map>
#include <vector>

#include "text_rows.h"

namespace orvan::pdf {

// Columns may stand as close to each other as words. What is above and below tells them apart:
// where something begins behind a gap row after row, and where amounts stand below each other.
class ColumnGaps {
  public:
    // All rows of a page.
    explicit ColumnGaps(const std::vector<TextRow>& rows);

    // Whether one text of a row ends a column, and the next one begins another.
    bool part(const PlacedText& before, const PlacedText& next) const;

    // Whether the text is a sign between two sides of a page, such as ")" or "§" in legal papers:
    // unlike the marks of items it often has nothing behind it.
    bool is_between_sides(const PlacedText& text) const;

    // Whether the next text is an amount in a column of such, or a word above or below them.
    bool begin_amounts(const PlacedText& before, const PlacedText& next) const;

  private:
    struct Column {
        double edge = 0;
        double left = 0;  // of all that is in it
        double right = 0;
        std::size_t first = 0;  // of its rows
        std::size_t last = 0;
        std::size_t rows = 0;
        std::size_t gaps = 0;  // behind which something begins there
        double top = 0;        // with the rows near by
        double bottom = 0;
    };
    using Columns = std::multimap<long, Column>;  // by their edges

    static void add(Columns& columns, double edge, const Rect& text, std::size_t row,
                    std::size_t next_rows, bool is_behind_gap);
    void keep_amounts(const Columns& columns, const std::vector<TextRow>& rows);

    std::map<long, int> wide_gaps_;
    Columns begins_;
    Columns marks_;  // gaps: where nothing stands behind them
    std::vector<Column> amounts_;
};

}  // namespace orvan::pdf
