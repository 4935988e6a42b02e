#include "row_cells.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "base/unicode.h"
#include "pdf/text/lines/line_shape.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

namespace {

// In type sizes.
constexpr double narrowest_blank = 0.15;
constexpr double widest_blank = 0.6;  // of lines that are not stretched
constexpr double widest_behind_number = 0.4;

// Where the texts of the page stand on their lines, in parts that gaps part. Some programs draw a
// line in one, with gaps for the signs that come from another font.
class LineTexts {
  public:
    explicit LineTexts(const std::vector<DrawnText>& texts) {
        for (const DrawnText& text : texts) {
            const double apart = widest_blank * std::abs(text.object.size);
            std::vector<Edges>* line = nullptr;
            for (const DrawnCharacter& character : text.characters) {
                if (draws_nothing(character)) continue;
                const Rect& own = character.advance;
                const bool goes_on = line && own.left < line->back().right + apart &&
                                     own.right > line->back().left - apart;
                if (!line) line = &lines_[line_at(character.origin.y)];
                if (!goes_on) line->push_back({own.left, own.right});
                line->back().left = std::min(line->back().left, own.left);
                line->back().right = std::max(line->back().right, own.right);
            }
        }
        for (auto& [baseline, line] : lines_)
            std::ranges::sort(line, {}, &Edges::left);
    }

    // Whether others stand in a gap of an upright text, and leave no more than blanks of it.
    bool fill(double baseline, double left, double right, double size) const {
        constexpr double slack = 0.05;  // type sizes
        const auto line = lines_.find(line_at(baseline));
        if (line == lines_.end()) return false;
        double reach = left;
        auto text = std::ranges::lower_bound(line->second, left - slack * size, {}, &Edges::left);
        for (; text != line->second.end() && text->right < right + slack * size; ++text) {
            if (text->left - reach > widest_gap * size) return false;
            reach = std::max(reach, text->right);
        }
        return reach > left && right - reach <= widest_gap * size;
    }

    // Whether the word that begins and ends there goes on in another text.
    bool go_on(double baseline, double left, double right, double size) const {
        const auto line = lines_.find(line_at(baseline));
        const auto are_near = [&](double end, double begin) {
            return std::abs(begin - end) < narrowest_blank * size;
        };
        return line != lines_.end() && std::ranges::any_of(line->second, [&](const Edges& text) {
                   return are_near(right, text.left) || are_near(text.right, left);
               });
    }

  private:
    static long line_at(double baseline) { return std::lround(baseline * 4); }

    std::unordered_map<long, std::vector<Edges>> lines_;
};

// Where the cells of rows begin below each other: what begins there as well stands in this column,
// however near the cell before it comes.
class CellColumns {
  public:
    CellColumns() = default;
    explicit CellColumns(const std::vector<TextObject>& texts) {
        for (const TextObject& text : texts) {
            if (text.is_cell && text.id >= next_cell_id)
                ++rows_[place_of(text.direction, text.room.left)];
        }
    }

    bool empty() const { return rows_.empty(); }
    bool begin_at(int direction, double place) const {
        constexpr int fewest_rows = 4;
        const auto rows = rows_.find(place_of(direction, place));
        return rows != rows_.end() && rows->second >= fewest_rows;
    }

  private:
    // In steps of half a point.
    static std::pair<int, long> place_of(int direction, double begin) {
        return {direction, std::lround(2 * begin)};
    }

    std::map<std::pair<int, long>, int> rows_;
};

// What stands between two cells that one text draws: a rule of the table, another text, or more
// room than words need.
enum class Parting { Rule, Text, Room };

// Between two letters, in the order in which they stand.
struct Gap {
    double end = 0;
    double width = 0;
    bool has_blank = false;
    std::optional<Parting> parting{};
};

// Finds the cells that one text draws, in the order in which they are read. Blanks at their ends
// belong to none.
class CellSearch {
  public:
    CellSearch(const DrawnText& text, const std::optional<TableGrid>& table, const LineTexts& lines,
               const CellColumns& columns)
        : characters_(text.characters),
          direction_(text.object.direction),
          is_upright_(direction_ % 180 == 0),
          size_(std::abs(text.object.size)),
          table_(table),
          lines_(lines),
          columns_(columns) {
        for (const DrawnCharacter& character : characters_) {
            const Edges own = edges_of(character);
            if (character.code == U' ') blank_ = std::max(blank_, own.right - own.left);
        }
    }

    std::vector<std::vector<DrawnCharacter>> run() const {
        if (direction_ % 90 != 0) return {characters_};
        const std::vector<double> begins = find_begins();
        if (begins.empty()) return {characters_};
        std::vector<std::vector<DrawnCharacter>> cells(begins.size() + 1);
        std::vector<DrawnCharacter> blanks;
        std::vector<DrawnCharacter>* last = nullptr;
        for (const DrawnCharacter& character : characters_) {
            blanks.push_back(character);
            if (draws_nothing(character)) continue;
            const auto cell = std::ranges::upper_bound(begins, edges_of(character).left);
            auto& own = cells[static_cast<std::size_t>(cell - begins.begin())];
            const auto kept = &own == last ? blanks.begin() : std::prev(blanks.end());
            own.insert(own.end(), kept, blanks.end());
            blanks.clear();
            last = &own;
        }
        if (direction_ >= 180) std::ranges::reverse(cells);
        return cells;
    }

  private:
    // Along the line, from left to right or from the bottom up.
    Edges edges_of(const DrawnCharacter& character) const {
        const Rect& place = character.advance;
        return is_upright_ ? Edges{place.left, place.right} : Edges{place.bottom, place.top};
    }

    // Between two letters; `reach` is where the first of them ends, or a wider one before it.
    std::optional<Parting> parting_between(const DrawnCharacter& before, const DrawnCharacter& next,
                                           double reach, bool has_signs) const {
        const Rect& place = next.advance;
        const double begin = edges_of(next).left;
        const double across =
            (is_upright_ ? place.bottom + place.top : place.left + place.right) / 2;
        if (table_ && TableGrid::part(is_upright_ ? table_->column_rules : table_->row_rules, reach,
                                      begin, across))
            return Parting::Rule;
        if (direction_ == 0 && lines_.fill(next.origin.y, reach, begin, size_))
            return Parting::Text;
        // Numbers that stand apart are two, in whatever columns.
        const bool is_next_column = columns_.begin_at(direction_, begin) ||
                                    (u_isdigit(before.code) && u_isdigit(next.code));
        // What has signs between its thousands doesn't go on behind a blank.
        const double usual = has_signs ? widest_behind_number : widest_blank;
        // Typewriters have wide blanks, and people write two or three of them in a sentence.
        const double widest = is_next_column ? std::max(usual * size_, 1.5 * blank_)
                                             : std::max(widest_gap * size_, 3.5 * blank_);
        return begin - reach > widest ? std::optional(Parting::Room) : std::nullopt;
    }

    // In a gap. PDFium adds blanks without width: at one end of the gap, or in place of a blank
    // that is drawn with room before it, and then where that one begins.
    bool is_drawn(const DrawnCharacter& blank, double begin, double end) const {
        const Edges own = edges_of(blank);
        const double apart = narrowest_blank * size_;
        return own.right > own.left || (own.left - begin > apart && end - own.left > apart);
    }

    std::vector<Gap> find_gaps() const {
        // Words that run to the left are read in another order than they stand.
        std::vector<DrawnCharacter> in_order = characters_;
        std::ranges::stable_sort(in_order, {}, [&](const DrawnCharacter& character) {
            const Edges own = edges_of(character);
            return std::pair(own.left, own.right);
        });
        std::vector<Gap> gaps;
        const DrawnCharacter* before = nullptr;  // the last letter
        double reach = -INFINITY;                // of all so far
        const DrawnCharacter* blank = nullptr;   // the last one behind it
        bool has_signs = false;                  // the number that ends here
        for (const DrawnCharacter& character : in_order) {
            if (draws_nothing(character)) {
                blank = &character;
                continue;
            }
            const Edges own = edges_of(character);
            if (before) {
                const auto parting = parting_between(*before, character, reach, has_signs);
                const bool has_blank = blank && is_drawn(*blank, reach, own.left);
                gaps.push_back({own.left, own.left - reach, has_blank, parting});
            }
            has_signs |= character.code == U',' || character.code == U'.';
            reach = std::max(reach, own.right);
            before = &character;
            blank = nullptr;
        }
        return gaps;
    }

    // Whether other texts draw the rest of its first or last word.
    bool goes_on() const {
        Rect own = characters_.front().advance;
        for (const DrawnCharacter& character : characters_) {
            if (!draws_nothing(character)) own = united(own, character.advance);
        }
        const double baseline = characters_.front().origin.y;
        return direction_ == 0 && lines_.go_on(baseline, own.left, own.right, size_);
    }

    // Of all cells but the first.
    std::vector<double> find_begins() const {
        const std::vector<Gap> gaps = find_gaps();
        if (gaps.empty()) return {};
        double narrowest = INFINITY, widest = 0;  // of the blanks, and between cells
        bool is_stretched = true;
        for (const Gap& gap : gaps) {
            if (gap.has_blank) narrowest = std::min(narrowest, gap.width);
            if (gap.parting != Parting::Room) continue;
            widest = std::max(widest, gap.width);
            is_stretched &= gap.has_blank;
        }
        // Where a line is stretched to the edges of its column, all of its blanks are alike.
        is_stretched &= widest < 1.5 * narrowest;
        // Forms have a box for each letter of a word or number. Some programs draw the last letter
        // of one cell and the first of the next in one, as far apart as these are.
        const auto is_ruled = [](const Gap& gap) { return gap.parting == Parting::Rule; };
        const bool is_spelled = std::ranges::all_of(gaps, is_ruled) && !goes_on();
        std::vector<double> begins;
        for (const Gap& gap : gaps) {
            const bool is_none = !gap.parting || (gap.parting == Parting::Room && is_stretched) ||
                                 (is_ruled(gap) && is_spelled);
            if (!is_none) begins.push_back(gap.end);
        }
        return begins;
    }

    const std::vector<DrawnCharacter>& characters_;
    const int direction_;
    const bool is_upright_;
    const double size_;
    const std::optional<TableGrid>& table_;
    const LineTexts& lines_;
    const CellColumns& columns_;
    double blank_ = 0;  // the widest that the text draws
};

// What one object draws apart from each other, or did before an edit, is a row of cells. The mark
// of an item and its text are none, nor are words with others between them.
void mark_cells(std::vector<TextObject>& objects, const LineTexts& lines) {
    std::unordered_map<std::uint64_t, std::vector<TextObject*>> rows;
    for (TextObject& object : objects)
        rows[object.id % next_cell_id].push_back(&object);
    for (auto& [id, cells] : rows) {
        const bool is_item = cells.size() == 2 && is_item_mark(utf8_of(cells.front()->text));
        const auto begins_cell = [&](const TextObject* one, const TextObject* next) {
            const double size = std::abs(one->size);
            return one->direction != 0 || !lines.fill(one->room.bottom + depth_of_type * size,
                                                      one->room.right, next->room.left, size);
        };
        const bool is_row = std::ranges::adjacent_find(cells, begins_cell) != cells.end();
        for (TextObject* cell : cells)
            cell->is_cell = is_row && !is_item;
    }
}

}  // namespace

std::vector<TextObject> read_cells(const std::vector<DrawnText>& texts,
                                   const std::optional<TableGrid>& table) {
    // A row that an edit has parted already has the ids that its cells would get.
    std::unordered_set<std::uint64_t> parted;
    for (const DrawnText& text : texts) {
        if (text.object.id >= next_cell_id) parted.insert(text.object.id % next_cell_id);
    }
    const LineTexts lines(texts);
    const auto find_cells = [&](const CellColumns& columns) {
        std::vector<TextObject> found;
        for (const DrawnText& text : texts) {
            if (std::ranges::all_of(text.characters, draws_nothing)) continue;
            if (parted.contains(text.object.id % next_cell_id)) {
                found.push_back(with_characters(text.object, text.characters));
                continue;
            }
            TextObject object = text.object;
            const auto cells = CellSearch(text, table, lines, columns).run();
            for (const std::vector<DrawnCharacter>& cell : cells) {
                found.push_back(with_characters(object, cell));
                found.back().is_before_blank |= &cell != &cells.back();
                object.id += next_cell_id;
            }
        }
        mark_cells(found, lines);
        return found;
    };
    std::vector<TextObject> found = find_cells({});
    if (const CellColumns columns(found); !columns.empty()) found = find_cells(columns);
    return found;
}

}  // namespace orvan::pdf
