#pragma once

#include <vector>

#include "paragraphs.h"

namespace orvan::pdf {

// Between which edges lines are set, along the way that they are read.
struct TextColumn {
    double left = 0;
    double right = 0;
    double bottom = 0;
    double top = 0;
    bool right_to_left = false;
    bool is_of_table = false;
    std::vector<double> ends{};  // of the lines that went on, and of all in a table

    // Whether several lines end exactly at its edge.
    bool has_even_edge(double size) const;
};

// The columns of a page, as its running text tells them: a line that went on in the next one was as
// long as it could be. Cells of a table that begin below each other reach as far as the longest.
class TextColumns {
  public:
    explicit TextColumns(const std::vector<Paragraph>& paragraphs);

    // The one that the paragraph stands in. Null when no text tells.
    const TextColumn* around(const Paragraph& paragraph) const;

  private:
    void add(TextColumn column, double size);

    std::vector<TextColumn> columns_;
};

// Whether its sentences go on in most of its lines.
bool fills_lines(const Paragraph& paragraph);

// Around the lines of a paragraph.
TextColumn extent_of(const Paragraph& paragraph);

}  // namespace orvan::pdf
