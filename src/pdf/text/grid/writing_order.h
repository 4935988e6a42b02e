#pragma once

#include <vector>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

// Programs write the rows of a table one after the other, and so they write columns that have
// nothing to do with each other. Some write tables column by column, too: then hardly anything is
// written across the page, and only a few lines of words are told apart.

// Marks what the order tells of the lines of a page: which were written as one text with the line
// above them, where rows begin, and what goes on in their cells.
void mark_written_on(std::vector<TextLine*> lines);

class WritingOrder {
  public:
    using Lines = std::vector<const TextLine*>;

    explicit WritingOrder(Lines lines_of_page);

    // Whether some of these parts of a page, in their order, were written before all others.
    static bool follow_each_other(const std::vector<Lines>& parts);

    // Whether the columns have nothing to do with each other.
    bool parts(const Lines& column, const Lines& beside) const;

  private:
    Lines rows_;  // one of each that is written across columns
};

}  // namespace orvan::pdf
