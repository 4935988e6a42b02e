#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "font_face.h"
#include "letter_extremes.h"

namespace orvan::pdfobj {

// Font programs whose letters are drawn anew, after the outlines of others. They are written as CFF
// data, which every program reads.

// Operators of dictionaries; those of two bytes begin with 12.
enum class CffKey : std::uint16_t {
    Weight = 4,
    FontBox = 5,
    Charset = 15,
    CharStrings = 17,
    Private = 18,
    ItalicAngle = 0xC02,
    FontMatrix = 0xC07,
    Ros = 0xC1E,
    CidCount = 0xC22,
    FdArray = 0xC24,
    FdSelect = 0xC25,
};

void add_entry(Bytes& out, CffKey key, ByteView operands);

// Always as long, whatever the numbers.
void add_entry(Bytes& out, CffKey key, std::initializer_list<std::size_t> numbers);

// Writes the drawing of a letter, which tells a pen how far to go.
class CffPen {
  public:
    explicit CffPen(Bytes& out) : out_(out) {}

    void number(double value);  // such as the width, which comes first
    void go_to(Point to);
    enum Operator : std::uint8_t { Line = 5, Curve = 8, End = 14, Move = 21 };
    void operate(Operator what) { out_.push_back(what); }

  private:
    void write(int value);

    Bytes& out_;
    int x_ = 0;
    int y_ = 0;
};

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
    int step(std::initializer_list<Point> points, CffPen::Operator operation);

    Bytes code_;
    CffPen pen_{code_};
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
