#pragma once

#include <string>
#include <vector>

#include "base/fonts/cff_writing.h"
#include "font_face.h"
#include "letter_extremes.h"

namespace orvan::pdfobj {

// Font programs whose letters are drawn anew, after the outlines of others. They are written as CFF
// data, which every program reads.

struct Placing {
    double width = 1, height = 1;  // by which it is scaled
    double x = 0, y = 0;
    double slant = 0;  // how much further right it is an em above the line
};

class LetterDrawing {
  public:
    explicit LetterDrawing(double width) { pen_.number(width); }

    void add(const FT_Outline& outline, const Placing& placing = {});
    Bytes finish();

  private:
    static int move(const FT_Vector* to, void* drawing);
    static int line(const FT_Vector* to, void* drawing);
    static int conic(const FT_Vector* middle, const FT_Vector* to, void* drawing);
    static int cubic(const FT_Vector* a, const FT_Vector* b, const FT_Vector* to, void* drawing);
    Point place(const FT_Vector* point) const;
    int step(std::initializer_list<Point> points, fonts::CffPen::Operator operation);

    Bytes code_;
    fonts::CffPen pen_{code_};
    Placing placing_;
    Point last_;
};

struct DrawnProgram {
    std::vector<Bytes> drawings = {};  // the first one stands for all that is missing
    // Of all but the first one: their names, or the numbers that a composite font has for them.
    std::vector<std::string> names = {};
    std::vector<std::uint32_t> cids = {};
    LetterBox box = {};
    int units_per_em = 1000;
    Bytes description = {};  // further entries of its dictionary
};
Bytes write_program(const DrawnProgram& program);

}  // namespace orvan::pdfobj
