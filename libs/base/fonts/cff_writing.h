#pragma once

#include <initializer_list>
#include <vector>

#include "../bytes.h"
#include "../geometry.h"

namespace orvan::fonts {

// Parts of CFF data, for whoever writes some.

// How many names every reader knows: those in the data are counted from here.
inline constexpr std::uint32_t standard_names = 391;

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

// Values one after the other, as the format lists them.
Bytes make_index(const std::vector<Bytes>& values);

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

}  // namespace orvan::fonts
