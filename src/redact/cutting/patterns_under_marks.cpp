/*
 * Finds out which shadings and tiling patterns show something under the marks. For a shading, it
 * looks for mesh points beneath a mark or for a function made of samples, and answers with the
 * area concerned. For a tiling, it works out which copies of the cell each mark meets and moves
 * the mark back onto the unmoved copy, so that the one cell can be cut for all of them. Marks and
 * results are in page coordinates; the matrices lead there from the shading or pattern.
 */
#include "patterns_under_marks.h"

#include <algorithm>
#include <cmath>

#include "pdf/text/page_model.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"

namespace orvan::redact {

namespace {

constexpr Rect everywhere{-1e6, -1e6, 1e6, 1e6};

// Reads numbers of any bit length, the highest bit first. Neither `next` nor `skip` looks for the
// end of the data, so `has` must be asked before reading.
class Bits {
  public:
    explicit Bits(ByteView data) : data_(data) {}

    bool has(std::size_t count) const { return place_ + count <= data_.size() * 8; }
    double next(std::size_t count) {
        double value = 0;
        for (; count > 0; --count, ++place_)
            value = value * 2 + (data_[place_ / 8] >> (7 - place_ % 8) & 1);
        return value;
    }
    void skip(std::size_t count) { place_ += count; }
    void to_next_byte() { place_ = (place_ + 7) / 8 * 8; }

  private:
    ByteView data_;
    std::size_t place_ = 0;
};

// The corners between which a mesh lets colours flow, and what bends its edges.
std::vector<Point> mesh_points(QPDFObjectHandle shading) {
    QPDFObjectHandle entries = shading.getDict();
    QPDFObjectHandle decode = entries.getKey("/Decode");
    const auto number = [&](const char* key) {
        // At most 32 bits keeps the casts in range, and a double holds such a number exactly.
        return std::clamp(pdfobj::number_of(entries.getKey(key)).value_or(0), 0.0, 32.0);
    };
    const auto place_bits = static_cast<std::size_t>(number("/BitsPerCoordinate"));
    const auto colour_bits = static_cast<std::size_t>(number("/BitsPerComponent"));
    const auto flag_bits = static_cast<std::size_t>(number("/BitsPerFlag"));
    const int type = static_cast<int>(number("/ShadingType"));
    Bytes data;
    // Four limits for the places and two for at least one colour are needed. Coordinates of no
    // bits would make `most` 0, and the loop might never move on.
    if (!decode.isArray() || decode.getArrayNItems() < 6 || place_bits == 0 ||
        !pdfobj::append_decoded_data(data, shading)) {
        return {};
    }
    const auto limit = [&](int i) { return pdfobj::number_of(decode.getArrayItem(i)).value_or(0); };
    const double low[] = {limit(0), limit(2)}, high[] = {limit(1), limit(3)};
    const auto colours = static_cast<std::size_t>(decode.getArrayNItems() - 4) / 2;
    const double most = std::exp2(place_bits) - 1;
    std::vector<Point> points;
    Bits bits(data);
    while (true) {
        // Patches go on from the edge of the one before unless their flag is 0.
        const std::size_t flag = type == 5 || !bits.has(flag_bits)
                                     ? 0
                                     : static_cast<std::size_t>(bits.next(flag_bits)) % 4;
        const std::size_t corners = type < 6 ? 1 : flag == 0 ? 4 : 2;
        // One point a record for the types below 6, otherwise a patch of 12 or 16. A patch that
        // goes on from another leaves out the 4 points and 2 colours they share, so type 6 then
        // has 8 points; the shared ones are already in the list.
        const std::size_t places = type < 6 ? 1 : (type == 7 ? 16 : 12) - (flag == 0 ? 0 : 4);
        if (!bits.has(places * 2 * place_bits + corners * colours * colour_bits)) return points;
        for (std::size_t i = 0; i < places; ++i) {
            // The largest number stands for the upper limit: with 8 bits and limits of 0 and 100,
            // 51 becomes 20.
            const double x = bits.next(place_bits) / most, y = bits.next(place_bits) / most;
            points.push_back({low[0] + x * (high[0] - low[0]), low[1] + y * (high[1] - low[1])});
        }
        bits.skip(corners * colours * colour_bits);
        bits.to_next_byte();
    }
}

// A row or column of copies, counted from the one that is not moved.
struct Copies {
    double first = 0, last = -1;
    double count() const { return std::max(0.0, last - first + 1); }
};

// Copy i lies from begin + i * step to end + i * step, and `step` must be above 0. A cell from 0
// to 10 with step 10 meets 12 to 25 with copies 1 and 2. Copies that merely touch the range are
// left out: 10 to 20 gives just copy 1.
Copies copies_over(double begin, double end, double low, double high, double step) {
    constexpr double touching = 1e-3;
    return {std::ceil((low - end) / step + touching), std::floor((high - begin) / step - touching)};
}

// The sign does not matter, as the copies run both ways. A step that is missing or 0 would divide
// by 0, so the cell's size takes its place.
double step_of(QPDFObjectHandle pattern, const char* key, double size) {
    const double step = std::abs(pdfobj::number_of(pattern.getKey(key)).value_or(0));
    return step > 0 ? step : size;
}

}  // namespace

std::optional<Rect> picture_in(QPDFObjectHandle shading, const Matrix& matrix, const Boxes& marks) {
    if (shading.isStream()) {
        Rect bounds = everywhere;
        bool has_details = false, is_first = true;
        for (const Point& corner : mesh_points(shading)) {
            const Point p = matrix.apply(corner);
            const Rect spot{p.x, p.y, p.x, p.y};
            has_details |= overlaps(spot, marks);
            // The first point replaces the starting bounds, since uniting with these would leave
            // them as large as they were.
            bounds = is_first ? spot : pdf::united(bounds, spot);
            is_first = false;
        }
        return has_details ? std::optional(bounds) : std::nullopt;
    }
    if (!shading.isDictionary()) return std::nullopt;
    // A function of two places can be a list of samples.
    QPDFObjectHandle function = shading.getKey("/Function");
    const bool is_list = pdfobj::number_of(shading.getKey("/ShadingType")) == 1 &&
                         function.isStream() &&
                         pdfobj::number_of(function.getDict().getKey("/FunctionType")) == 0;
    return is_list ? std::optional(everywhere) : std::nullopt;
}

// Gives nothing when the cell or the inverse matrix is lacking, when too many copies are met, or
// when copies remain that no mark meets.
Boxes marks_in_pattern(QPDFObjectHandle pattern, const Matrix& matrix, const Boxes& painted,
                       const Boxes& marks) {
    const std::optional<Rect> box = pdfobj::read_rect(pattern.getKey("/BBox"));
    const std::optional<Matrix> to_pattern = pdfobj::inverse_of(matrix);
    if (!box || !to_pattern) return {};
    const Rect cell = box->normalised();
    if (cell.empty()) return {};
    const double x_step = step_of(pattern, "/XStep", cell.width());
    const double y_step = step_of(pattern, "/YStep", cell.height());
    Boxes met;
    double seen = 0, hidden = 0;
    constexpr double most = 1000;  // more are a texture
    for (const Rect& area : painted) {
        const Rect part = to_pattern->bounds(area);
        seen += copies_over(cell.left, cell.right, part.left, part.right, x_step).count() *
                copies_over(cell.bottom, cell.top, part.bottom, part.top, y_step).count();
        for (const Rect& mark : marks) {
            const Rect shared = mark.intersected(area);
            if (shared.empty()) continue;
            const Rect under = to_pattern->bounds(shared);
            const Copies across =
                copies_over(cell.left, cell.right, under.left, under.right, x_step);
            const Copies up = copies_over(cell.bottom, cell.top, under.bottom, under.top, y_step);
            hidden += across.count() * up.count();
            // Tested before the loops, so it limits their work over all marks together: 40 by 25
            // copies already end it. The negated form also catches a count that is not a number.
            if (!(hidden < most)) return {};
            for (double i = across.first; i <= across.last; ++i) {
                for (double j = up.first; j <= up.last; ++j) {
                    // A shift between copies has no fixed origin, so the matrix's own offset stays
                    // out. With a step of 10 and `a` of 2, copy 3 lies 60 to the right, and a mark
                    // at 65 goes back to 5.
                    const double x = i * x_step * matrix.a + j * y_step * matrix.c;
                    const double y = i * x_step * matrix.b + j * y_step * matrix.d;
                    met.push_back({mark.left - x, mark.bottom - y, mark.right - x, mark.top - y});
                }
            }
        }
    }
    // All copies share one cell, so a cut would show in the unmarked ones too: three copies
    // painted and one met give no boxes.
    return seen > hidden ? Boxes() : met;
}

}  // namespace orvan::redact
