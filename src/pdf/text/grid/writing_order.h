#pragma once

#include <vector>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

// Programs write the rows of a table one after the other, and so they write columns that have
// nothing to do with each other. Only tables that are written column by column look like these.
class WritingOrder {
  public:
    using Lines = std::vector<const TextLine*>;

    explicit WritingOrder(Lines lines_of_page);

    // Whether one was written after the other, though rows are written from column to column there.
    bool parts(const Lines& column, const Lines& beside) const;

  private:
    std::vector<double> rows_;  // baselines of those
};

}  // namespace orvan::pdf
