#pragma once

#include "matching.h"

namespace orvan::pdf {

// Tells the lines of a block apart, whichever way they run.
class LineRects {
  public:
    explicit LineRects(const CharacterTable& table);

    std::vector<NormRect> of(std::size_t start, std::size_t end) const;

  private:
    enum class Mode { Lines, Columns, Mixed };

    bool go_on(const NormRect& line, const NormRect& before, const NormRect& next) const;

    const CharacterTable& table_;
    Mode mode_ = Mode::Mixed;
};

// The smallest rectangle around both.
NormRect united(const NormRect& a, const NormRect& b);

bool overlap(const NormRect& a, const NormRect& b);

// Null for white space and for what has no extent.
const NormRect* visible_box(const TextCharacter& character);

}  // namespace orvan::pdf
