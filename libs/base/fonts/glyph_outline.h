#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "truetype.h"

namespace orvan::fonts {

// The shape of a glyph as TrueType has it: curves with one control point each. In font units from
// the glyph's origin; y grows upwards.
class GlyphOutline {
  public:
    struct Point {
        double x = 0, y = 0;
        bool is_control = false;
    };
    using Contour = std::vector<Point>;  // closed

    GlyphOutline() = default;
    explicit GlyphOutline(std::vector<Contour> contours) : contours_(std::move(contours)) {}

    void move_to(double x, double y);
    void line_to(double x, double y);
    void quadratic_to(double control_x, double control_y, double x, double y);
    // Drawn as several simpler curves, no further off than anybody can see.
    void cubic_to(double control1_x, double control1_y, double control2_x, double control2_y,
                  double x, double y);

    const std::vector<Contour>& contours() const { return contours_; }

  private:
    std::vector<Contour> contours_;
};

// Font programs count in whole units, and no further than this.
int whole_units(double value);

struct DrawnGlyph {
    double advance = 0;  // font units
    GlyphOutline outline;
};

// The tables of a TrueType program of these glyphs, with their numbers and in their order: the
// first one is .notdef. Lengths are in the units of `metrics`, which also describe the lines of
// text.
std::map<std::string_view, Bytes> make_true_type(const Metrics& metrics,
                                                 const std::vector<DrawnGlyph>& glyphs,
                                                 const std::vector<CharacterGlyph>& char_map);

}  // namespace orvan::fonts
