#pragma once

#include <utility>
#include <vector>

#include "pdf/text/grid/drawn_shapes.h"
#include "pdf/text/page_model.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

// What stands around the texts that run one way, on the page turned for them.
struct Surroundings {
    Rect paper;  // as far as it is seen
    DrawnShapes shapes;
};

// Between which edges lines are set, along the way that they are read.
using TextColumn = Rect;

// The columns of a page, as its running text tells them: a line that went on in the next one was as
// long as it could be.
class TextColumns {
  public:
    explicit TextColumns(const std::vector<Paragraph>& paragraphs);

    // The one that the paragraph stands in. Null when no text tells.
    const TextColumn* around(const Paragraph& paragraph) const;

  private:
    std::vector<TextColumn> columns_;
};

// Around the lines of a paragraph.
TextColumn extent_of(const Paragraph& paragraph);

// Where the letters of a line stand, without what a few of them have below it.
Rect body_of(const TextLine& line);

// Tells how far lines may reach on both sides: as far as other texts, upright rules and pictures.
class LineRoom {
  public:
    LineRoom(const std::vector<Paragraph>& paragraphs, const Surroundings& around);

    // Both on the paper.
    Edges around(const TextLine& line) const;
    // Between which edges lines are set there: those of the page, or of the boxes around the line.
    Edges margins_of(const TextLine& line, Edges page) const;

  private:
    static constexpr std::size_t strip_count = 128;

    std::size_t strip_of(double y) const;
    enum class Kind { Text, Drawn, Box };  // boxes have room for lines in them
    void add(const Rect& place, Kind kind);

    Rect paper_;
    double strip_height_;
    // By the strips of the page that they reach into.
    std::vector<std::vector<std::pair<Rect, Kind>>> places_{strip_count};
};

}  // namespace orvan::pdf
