/*
 * Measures how far the letters of a font reach and puts the numbers where font programs and
 * documents state them. box_of takes one glyph's box from FreeType, box_around joins several, and
 * family_box compares them with the box that the program states. tables_of_extremes fills "head"
 * with a given box, and "hhea" and "maxp" with what it measures in the program. fit_descriptor and
 * fit_drawn_box do the same for the font's dictionaries, the latter where content streams draw the
 * letters.
 */
#include "letter_extremes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "../content_stream.h"
#include "../operand.h"
#include "../page_tree.h"
#include "../stream_data.h"
#include "../structure/dictionary_parts.h"
#include "../structure/page_frame.h"
#include "base/fonts/font_file.h"
#include "font_widths.h"
#include "glyph_outlines.h"

#include FT_OUTLINE_H

namespace orvan::pdfobj {

namespace {

using fonts::as_u16;
using fonts::set_u16;
using fonts::Table;

// The box is that of the control points, which may reach a little beyond the curve itself. A glyph
// without points, such as a space, has none, so that it can't pull a common box towards the
// origin.
std::optional<LetterBox> box_of(const FontFace& face, std::uint32_t glyph) {
    const FT_Outline* outline = face.outline(glyph);
    if (outline == nullptr || outline->n_points == 0) return std::nullopt;
    FT_BBox box;
    FT_Outline_Get_CBox(outline, &box);
    return LetterBox{static_cast<int>(box.xMin), static_cast<int>(box.yMin),
                     static_cast<int>(box.xMax), static_cast<int>(box.yMax)};
}

std::vector<std::uint32_t> all_glyphs(const FontFace& face) {
    std::vector<std::uint32_t> glyphs(static_cast<std::size_t>(face.get()->num_glyphs));
    std::iota(glyphs.begin(), glyphs.end(), 0U);
    return glyphs;
}

// What the drawings say of their places, in their own units; none when one does not say it.
std::optional<Rect> box_of_drawings(QPDFObjectHandle drawings) {
    std::optional<Rect> all;
    for (const auto& [name, entry] : drawings.getDictAsMap()) {
        QPDFObjectHandle drawing = entry;
        Bytes content;
        // One drawing that can't be read makes the whole answer empty, as a box around the others
        // might be too small.
        if (!drawing.isStream() || !append_decoded_data(content, drawing)) return std::nullopt;
        std::optional<Rect> own;
        for_each_operation(as_text(content), [&](const Operation& operation) {
            constexpr std::size_t count = 6;  // the way to the next letter, and the box
            const auto& operands = operation.operands;
            // "500 0 10 -20 480 700 d1" gives the box 10 -20 480 700; the first two numbers are
            // the way to the next letter.
            if (operation.name != "d1" || operands.size() != count) return false;
            own = Rect{number_operand(operands[2]), number_operand(operands[3]),
                       number_operand(operands[4]), number_operand(operands[5])}
                      .normalised();
            return false;
        });
        if (!own) return std::nullopt;
        all = all ? united(*all, *own) : own;
    }
    return all;
}

// How many levels of other glyphs one is made of.
class Depths {
  public:
    Depths(const GlyphOutlines& outlines, std::size_t glyph_count)
        : outlines_(outlines), known_(glyph_count, -1) {}

    // A simple glyph has depth 0, one made of simple glyphs 1, and one that uses such a glyph 2.
    // Numbers that the program lacks count as 0. Results are kept, so that parts shared by many
    // glyphs are walked once.
    int of(std::size_t number, int above = 0) {
        constexpr int deepest = 32;  // no viewer goes further
        if (number >= known_.size() || above > deepest) return 0;
        if (known_[number] >= 0) return known_[number];
        // Must stand before the parts are visited: a glyph that comes back to itself then finds
        // this 0 and the recursion ends.
        known_[number] = 0;  // also for a glyph that is a part of itself
        int depth = 0;
        const Table glyph = outlines_.glyph(number);
        GlyphOutlines::for_each_part(glyph, [&](std::size_t at) {
            depth = std::max(depth, 1 + of(glyph.u16(at), above + 1));
        });
        return known_[number] = depth;
    }

  private:
    const GlyphOutlines& outlines_;
    std::vector<int> known_;
};

// The largest numbers of what glyphs consist of, at their places in the table "maxp".
void set_largest_counts(Bytes& table, const fonts::Font& font, const FontFace& face) {
    constexpr std::size_t points = 6, contours = 8, composite_points = 10, composite_contours = 12,
                          instructions = 26, parts = 28, levels = 30, size = 32;
    // Fonts without "glyf" have a short "maxp" that lacks these places, so it stays as it is.
    if (table.size() < size || font.table("glyf").size() == 0) return;
    std::map<std::size_t, std::size_t> largest;
    // Every place starts at 0, so an old number is replaced even if no glyph has anything to count
    // there.
    for (const std::size_t place :
         {points, contours, composite_points, composite_contours, instructions, parts, levels})
        largest[place] = 0;
    const auto note = [&](std::size_t place, std::size_t count) {
        largest[place] = std::max(largest[place], count);
    };
    const GlyphOutlines outlines(font);
    const std::vector<std::uint32_t> glyphs = all_glyphs(face);
    Depths depths(outlines, glyphs.size());
    for (const std::uint32_t number : glyphs) {
        const Table glyph = outlines.glyph(number);
        if (glyph.size() == 0) continue;
        std::size_t part_count = 0;
        // Answers where the length of the instructions stands: for a simple glyph of two contours
        // at 10 + 2 * 2 = 14. The calls count the direct parts only.
        const std::size_t place =
            GlyphOutlines::for_each_part(glyph, [&](std::size_t) { ++part_count; });
        if (place != 0) note(instructions, glyph.u16(place));
        note(parts, part_count);
        note(levels, static_cast<std::size_t>(depths.of(number)));
        const FT_Outline* outline = face.outline(number);
        if (outline == nullptr) continue;
        // The outline of a composite glyph has its parts already put together, so its points and
        // contours include those of nested parts. They go to places of their own, apart from the
        // simple glyphs.
        note(part_count > 0 ? composite_points : points,
             static_cast<std::size_t>(outline->n_points));
        note(part_count > 0 ? composite_contours : contours,
             static_cast<std::size_t>(outline->n_contours));
    }
    for (const auto& [place, count] : largest)
        set_u16(table, place, count);
}

// The largest width, the least room beside a letter, and how far the letters reach, at their places
// in the table "hhea".
void set_reach(Bytes& table, const fonts::Font& font, const FontFace& face) {
    constexpr std::size_t widest = 10, left_gap = 12, right_gap = 14, reach = 16, size = 36;
    if (table.size() < size) return;
    int largest_width = 0;
    struct Extremes {
        int left_gap, right_gap, reach;
    };
    // Empty until the first glyph with ink, as zeros to start with would hide a least gap above 0.
    std::optional<Extremes> extremes;
    for (const std::uint32_t glyph : all_glyphs(face)) {
        const int width = font.advance(static_cast<std::uint16_t>(glyph)).value_or(0);
        largest_width = std::max(largest_width, width);
        const auto box = box_of(face, glyph);
        // Glyphs without ink count for the largest width, but have no gaps or reach.
        if (!box) continue;
        // A width of 600 and ink from 50 to 580 give the gaps 50 and 20 and the reach 580. Ink
        // beyond the width makes the right gap negative.
        const Extremes own{box->left, width - box->right, box->right};
        if (!extremes) extremes = own;
        extremes = Extremes{std::min(extremes->left_gap, own.left_gap),
                            std::min(extremes->right_gap, own.right_gap),
                            std::max(extremes->reach, own.reach)};
    }
    const Extremes found = extremes.value_or(Extremes());
    set_u16(table, widest, as_u16(largest_width));
    set_u16(table, left_gap, as_u16(found.left_gap));
    set_u16(table, right_gap, as_u16(found.right_gap));
    set_u16(table, reach, as_u16(found.reach));
}

}  // namespace

LetterBox box_around(const FontFace& face, const std::vector<std::uint32_t>& glyphs) {
    std::optional<LetterBox> all;
    for (const std::uint32_t glyph : glyphs) {
        const auto box = box_of(face, glyph);
        if (!box) continue;
        // Starts from the first box instead of zeros, so that letters which all stand above the
        // baseline keep a bottom above 0.
        if (!all) all = box;
        all = LetterBox{std::min(all->left, box->left), std::min(all->bottom, box->bottom),
                        std::max(all->right, box->right), std::max(all->top, box->top)};
    }
    return all.value_or(LetterBox());
}

LetterBox box_around_all(const FontFace& face) {
    return box_around(face, all_glyphs(face));
}

std::optional<LetterBox> family_box(const FontFace& face) {
    const FT_BBox& told = face.get()->bbox;
    const LetterBox letters = box_around_all(face);
    // One unit of difference is put down to rounding: with letters from -10, a stated -11 still
    // fits, while -12 reaches beyond them.
    const bool reaches_beyond = told.xMin < letters.left - 1 || told.yMin < letters.bottom - 1 ||
                                told.xMax > letters.right + 1 || told.yMax > letters.top + 1;
    // A box of zeros is handed back as it is, so a caller can keep it rather than put a measured
    // one in its place.
    const bool is_untold = told.xMin == 0 && told.yMin == 0 && told.xMax == 0 && told.yMax == 0;
    if (!reaches_beyond && !is_untold) return std::nullopt;
    return LetterBox{static_cast<int>(told.xMin), static_cast<int>(told.yMin),
                     static_cast<int>(told.xMax), static_cast<int>(told.yMax)};
}

// Rounds outwards, so that the box still holds all the ink: with 2048 units, -100 becomes -49 and
// 1500 becomes 733. Without a known size of the em the numbers stay as they are.
LetterBox in_thousandths(const LetterBox& box, const FontFace& face) {
    const double unit = 1000.0 / (face.get()->units_per_EM > 0 ? face.get()->units_per_EM : 1000);
    const auto down = [&](int value) { return static_cast<int>(std::floor(value * unit)); };
    const auto up = [&](int value) { return static_cast<int>(std::ceil(value * unit)); };
    return {down(box.left), down(box.bottom), up(box.right), up(box.top)};
}

std::map<std::string_view, Bytes> tables_of_extremes(ByteView program, const LetterBox& box) {
    // The keys look into the literals below, which last as long as the program runs.
    std::map<std::string_view, Bytes> tables;
    const fonts::Font font(program);
    const FontFace face(program);
    if (!face.good()) return tables;
    for (const char* tag : {"head", "hhea", "maxp"}) {
        const Table table = font.table(tag);
        if (table.size() > 0) tables[tag] = to_bytes(table.bytes());
    }
    constexpr std::size_t box_place = 36, head_size = 54;
    Bytes& head = tables["head"];
    // Creates the table if the font has none and fills up a short one, so that the four edges at
    // bytes 36 to 43 fit. A longer one keeps its length.
    head.resize(std::max(head.size(), head_size));
    std::size_t place = box_place;
    // The order is that of the table: least x, least y, greatest x, greatest y, two bytes each.
    for (const int edge : {box.left, box.bottom, box.right, box.top}) {
        set_u16(head, place, as_u16(edge));
        place += 2;
    }
    if (tables.contains("hhea")) set_reach(tables["hhea"], font, face);
    if (tables.contains("maxp")) set_largest_counts(tables["maxp"], font, face);
    return tables;
}

// Both boxes must be in the units of the descriptor, as its heights are compared with their edges
// directly.
void fit_descriptor(QPDFObjectHandle font, const LetterBox& before, const LetterBox& after) {
    QPDFObjectHandle descriptor = entry_of(describing_part(font), "/FontDescriptor");
    if (!descriptor.isDictionary()) return;
    if (descriptor.hasKey("/FontBBox")) {
        QPDFObjectHandle box = QPDFObjectHandle::newArray();
        for (const int edge : {after.left, after.bottom, after.right, after.top})
            box.appendItem(QPDFObjectHandle::newInteger(edge));
        descriptor.replaceKey("/FontBBox", box);
    }
    // Only for choosing another font, which nobody does for one that is there.
    for (const char* key : {"/MaxWidth", "/AvgWidth"})
        descriptor.removeKey(key);
    // Most fonts have heights of their own; some programs take those of the letters.
    for (const char* key : {"/Ascent", "/Descent", "/CapHeight", "/XHeight"}) {
        const std::optional<double> height = number_of(descriptor.getKey(key));
        if (!height) continue;
        // With an old top of 733, a height of 732.4 is taken for that of the letters and follows
        // them, while 700 stays. An edge at 0 matches nothing, since a height of 0 says too little
        // about where it came from.
        const auto is_at = [&](int edge) { return edge != 0 && std::abs(*height - edge) <= 1; };
        if (is_at(before.top)) {
            descriptor.replaceKey(key, QPDFObjectHandle::newInteger(after.top));
        } else if (is_at(before.bottom)) {
            descriptor.replaceKey(key, QPDFObjectHandle::newInteger(after.bottom));
        }
    }
}

void fit_drawn_box(QPDFObjectHandle font, QPDFObjectHandle before) {
    const std::optional<Rect> told = read_rect(font.getKey("/FontBBox"));
    if (!told || told->empty() || !before.isDictionary()) return;  // says nothing
    // Needs the drawings as they were before any was taken out, to learn whether the stated box
    // was drawn around just these letters.
    const std::optional<Rect> old_box = box_of_drawings(before);
    const auto reaches_beyond = [&] {
        return told->left < old_box->left - 1 || told->bottom < old_box->bottom - 1 ||
               told->right > old_box->right + 1 || told->top > old_box->top + 1;
    };
    // The box is tested first, as reaches_beyond looks into it. When the old drawings don't tell
    // their places, the stated box is replaced.
    if (old_box && reaches_beyond()) return;  // as large as the family's
    const Rect box = box_of_drawings(font.getKey("/CharProcs")).value_or(Rect());
    font.replaceKey("/FontBBox", rect_array_object(box));
}

}  // namespace orvan::pdfobj
