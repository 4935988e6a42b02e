#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "drawn_texts.h"
#include "page_text_layout.h"

namespace orvan::pdf {

// Some programs draw the whole row of a table as one text object. This tells its cells apart.

// Where the texts of the page stand on their lines. Some programs draw a line in one, with gaps for
// the signs that come from another font.
class LineTexts {
  public:
    explicit LineTexts(const std::vector<DrawnText>& texts);

    // Whether others stand in a gap of an upright text, and leave no more than blanks of it.
    bool fill(double baseline, double left, double right, double size) const;

  private:
    std::unordered_map<long, std::vector<Edges>> lines_;
};

// Where the cells of rows begin below each other: what begins there as well stands in this column,
// however near the cell before it comes.
class CellColumns {
  public:
    CellColumns() = default;
    explicit CellColumns(const std::vector<TextObject>& texts);

    bool empty() const { return rows_.empty(); }
    bool begin_at(int direction, double place) const;

  private:
    std::map<std::pair<int, long>, int> rows_;
};

// In the order in which they are read. Blanks at their ends belong to none.
std::vector<std::vector<DrawnCharacter>> cells_of(const DrawnText& text,
                                                  const std::optional<TableGrid>& table,
                                                  const LineTexts& lines,
                                                  const CellColumns& columns);

// What one object draws apart from each other, or did before an edit, is a row of cells. The mark
// of an item and its text are none, nor are words with others between them.
void mark_cells(std::vector<TextObject>& objects, const LineTexts& lines);

}  // namespace orvan::pdf
