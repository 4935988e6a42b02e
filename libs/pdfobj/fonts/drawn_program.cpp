/*
 * Turns FreeType outlines into the drawing code of CFF and packs the drawings into a complete font
 * program. LetterDrawing has FreeType walk through an outline; the callbacks place each point and
 * pass it to a CffPen, which appends distances and then the operator to the code. The width goes
 * in at construction and the end operator in finish(), so outlines are added between the two.
 * write_program() then lays out the header, the dictionary, the names and the drawings, with two
 * more tables when letters go by number.
 */
#include "drawn_program.h"

#include <algorithm>
#include <charconv>

#include FT_OUTLINE_H

#include "base/fonts/font_file.h"
#include "base/fonts/glyph_outline.h"

namespace orvan::pdfobj {

namespace {

using fonts::append_u16;
using fonts::append_u32;
using fonts::as_u16;
using fonts::whole_units;

// FreeType hands back the untyped pointer that add() gave it, which is the drawing itself.
LetterDrawing& self(void* drawing) {
    return *static_cast<LetterDrawing*>(drawing);
}

// How many names every reader knows: those in the data are counted from here.
constexpr std::size_t standard_names = 391;

// Values one after the other, as the format lists them.
Bytes make_index(const std::vector<Bytes>& values) {
    Bytes out;
    append_u16(out, values.size());
    if (values.empty()) return out;
    // Places take four bytes each, whatever their value, and count from 1. Values of 3 and 5 bytes
    // get the places 1, 4 and 9, the last one being the end. An empty list is just its count.
    out.push_back(4);
    std::size_t place = 1;
    append_u32(out, place);
    for (const Bytes& value : values)
        append_u32(out, place += value.size());
    for (const Bytes& value : values)
        append(out, value);
    return out;
}

// "0.00048828125", two signs to a byte.
Bytes decimal(double value) {
    char text[32];
    const char* const end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
    std::string digits;
    for (const char sign : std::string_view(text, end))
        digits += static_cast<char>(sign == '.' ? 0xA : sign - '0');
    // The sign F ends the number, and two of them keep the bytes whole after an even count: 0.5
    // becomes 0A 5F, and 0.25 becomes 0A 25 FF. Only digits and the point have a sign here, hence
    // the fixed notation without an exponent.
    digits += digits.size() % 2 == 0 ? "\xF\xF" : "\xF";
    Bytes out{30};
    for (std::size_t i = 0; i < digits.size(); i += 2)
        out.push_back(static_cast<std::uint8_t>(digits[i] << 4 | digits[i + 1]));
    return out;
}

}  // namespace

void CffPen::number(double value) {
    write(whole_units(value));
}

void CffPen::go_to(Point to) {
    // The position is made whole before the distance is taken, so that errors of rounding do not
    // add up along an outline.
    const int x = whole_units(to.x);
    const int y = whole_units(to.y);
    write(x - x_);
    write(y - y_);
    x_ = x;
    y_ = y;
}

void CffPen::write(int value) {
    out_.push_back(28);
    append_u16(out_, as_u16(value));
}

void add_entry(Bytes& out, CffKey key, ByteView operands) {
    append(out, operands);
    const auto code = static_cast<std::uint16_t>(key);
    // FontMatrix, 0xC07, is written as 12 and 7; Weight is the single byte 4.
    if (code >= 0xC00) out.push_back(12);
    out.push_back(static_cast<std::uint8_t>(code));
}

void add_entry(Bytes& out, CffKey key, std::initializer_list<std::size_t> numbers) {
    Bytes operands;
    for (const std::size_t number : numbers) {
        // Five bytes for each number, even a small one. write_program() relies on this when it
        // measures a dictionary before it knows the places in it.
        operands.push_back(29);
        append_u32(operands, number);
    }
    add_entry(out, key, operands);
}

int LetterDrawing::move(const FT_Vector* to, void* drawing) {
    return self(drawing).step({self(drawing).place(to)}, CffPen::Move);
}

int LetterDrawing::line(const FT_Vector* to, void* drawing) {
    return self(drawing).step({self(drawing).place(to)}, CffPen::Line);
}

int LetterDrawing::cubic(const FT_Vector* a, const FT_Vector* b, const FT_Vector* to,
                         void* drawing) {
    const LetterDrawing& own = self(drawing);
    return self(drawing).step({own.place(a), own.place(b), own.place(to)}, CffPen::Curve);
}

// TrueType's curves have one point for the two that CFF's have.
int LetterDrawing::conic(const FT_Vector* middle, const FT_Vector* to, void* drawing) {
    const LetterDrawing& own = self(drawing);
    const Point from = own.last_, pull = own.place(middle), end = own.place(to);
    const auto towards = [&](const Point& point) {
        // Both points lie two thirds of the way to the middle one. From 0 over 30 to 60 they are
        // 20 and 40, which draws the same curve.
        return Point{point.x + (pull.x - point.x) * 2 / 3, point.y + (pull.y - point.y) * 2 / 3};
    };
    return self(drawing).step({towards(from), towards(end), end}, CffPen::Curve);
}

Point LetterDrawing::place(const FT_Vector* point) const {
    const double y = static_cast<double>(point->y) * placing_.height + placing_.y;
    // The slant works on the height after scaling: at 500 with a slant of 0.21, a point moves 105
    // to the right.
    return {static_cast<double>(point->x) * placing_.width + placing_.x + y * placing_.slant, y};
}

int LetterDrawing::step(std::initializer_list<Point> points, CffPen::Operator operation) {
    for (const Point& point : points)
        pen_.go_to(point);
    // Kept before rounding, as the start of a conic curve that may follow.
    last_ = points.end()[-1];
    pen_.operate(operation);
    // Anything but zero would make FreeType stop.
    return 0;
}

// The pen keeps its position from one outline to the next, so an accent added after its letter
// starts with a move from where the letter ended.
void LetterDrawing::add(const FT_Outline& outline, const Placing& placing) {
    static constexpr FT_Outline_Funcs steps{move, line, conic, cubic, 0, 0};
    placing_ = placing;
    FT_Outline drawn = outline;
    FT_Outline_Decompose(&drawn, &steps, this);
}

Bytes LetterDrawing::finish() {
    pen_.operate(CffPen::End);
    // This gives the code away, so the drawing is of no use afterwards.
    return std::move(code_);
}

Bytes write_program(const DrawnProgram& program) {
    using enum CffKey;
    const bool has_cids = !program.cids.empty();
    std::vector<Bytes> names;
    Bytes letters{0};  // a list of names or numbers
    for (const std::string& name : program.names) {
        // The first name gets 391, the next one 392. The first drawing has no entry in this list,
        // so there must be one name or number fewer than drawings.
        append_u16(letters, standard_names + names.size());
        names.push_back(to_bytes(name));
    }
    for (const std::uint32_t cid : program.cids)
        append_u16(letters, cid);
    // Letters that go by number have no names, so the two strings that the Ros entry refers to are
    // the first in the data.
    if (has_cids) names = {to_bytes("Adobe"), to_bytes("Identity")};

    Bytes start{1, 0, 4, 4};
    append(start, make_index({to_bytes("Letters")}));
    Bytes words = make_index(names);
    append(words, make_index({}));  // nothing is shared by drawings
    const Bytes drawings = make_index(program.drawings);
    // All letters of a composite font have the same settings: none.
    Bytes groups{3, 0, 1, 0, 0, 0};
    // The table is a single range from drawing 0 up to this count, all in group 0.
    append_u16(groups, program.drawings.size());

    // `place` is where the list of letters begins; the drawings and the groups follow it without a
    // gap.
    const auto dictionary = [&](std::size_t place) {
        const std::size_t end = place + letters.size() + drawings.size();
        Bytes top;
        if (has_cids) add_entry(top, Ros, {standard_names, standard_names + 1, 0});
        append(top, program.description);
        Bytes edges;
        for (const int edge :
             {program.box.left, program.box.bottom, program.box.right, program.box.top}) {
            edges.push_back(28);
            append_u16(edges, as_u16(edge));
        }
        add_entry(top, FontBox, edges);
        if (program.units_per_em != 1000) {
            Bytes matrix;
            for (const int sides : {1, 0, 0, 1, 0, 0})
                append(matrix, decimal(static_cast<double>(sides) / program.units_per_em));
            add_entry(top, FontMatrix, matrix);
        }
        add_entry(top, Charset, {place});
        add_entry(top, CharStrings, {place + letters.size()});
        if (!has_cids) add_entry(top, Private, {0, end});
        if (has_cids) add_entry(top, CidCount, {std::ranges::max(program.cids) + std::size_t{1}});
        if (has_cids) add_entry(top, FdSelect, {end});
        if (has_cids) add_entry(top, FdArray, {end + groups.size()});
        return make_index({top});
    };
    Bytes out = start;
    // The dictionary holds places that depend on its own length. It is therefore made once with 0
    // to be measured, then again with the true place: 22 bytes of start, 60 of dictionary and 40
    // of words give 122. This works because its numbers have a fixed size.
    append(out, dictionary(start.size() + dictionary(0).size() + words.size()));
    append(out, words);
    append(out, letters);
    append(out, drawings);
    if (!has_cids) return out;
    append(out, groups);
    Bytes settings;
    // The private part is empty, so its place only has to be somewhere in the data.
    add_entry(settings, Private, {0, start.size()});
    append(out, make_index({settings}));
    return out;
}

}  // namespace orvan::pdfobj
