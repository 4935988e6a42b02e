#pragma once

#include <vector>

#include "paragraphs.h"
#include "surroundings.h"

namespace orvan::pdf {

// Where the letters of a line stand, without what a few of them have below it.
Rect body_of(const TextLine& line);

// Tells how far lines may reach on both sides: as far as other texts, upright rules and pictures.
class LineRoom {
  public:
    LineRoom(const std::vector<Paragraph>& paragraphs, const Surroundings& around);

    struct Room {
        double left = -unlimited;
        double right = unlimited;
    };
    Room around(const TextLine& line) const;

  private:
    static constexpr std::size_t strip_count = 128;

    std::size_t strip_of(double y) const;
    void add(const Rect& place);

    Rect paper_;
    double strip_height_;
    // By the strips of the page that they reach into.
    std::vector<std::vector<Rect>> obstacles_{strip_count};
};

}  // namespace orvan::pdf
