#include "page_parts.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "writing_order.h"

namespace orvan::pdf {

namespace {

// Beyond this a page is no text for reading, and the search for its parts would take too long.
constexpr std::size_t most_texts = 5000;

// Columns stand apart; the lines of one column need not.
constexpr double narrowest_gutter = 3;

// Between the lines of one cell, in type sizes.
constexpr double widest_leading = 1.2;

using Parts = std::vector<PagePieces>;

// What is parted first: tables that stand beside others, then the cells of one, then texts.
enum class Unit { Table, Cell, Text };

Unit unit_of(const PagePieces& pieces) {
    const auto differ = [&](auto member) {
        return std::ranges::any_of(pieces, [&](const PagePiece& piece) {
            return piece.*member != pieces.front().*member;
        });
    };
    if (differ(&PagePiece::table)) return Unit::Table;
    return differ(&PagePiece::cell) ? Unit::Cell : Unit::Text;
}

// That the piece takes up among the others. Lines between two cells belong to neither.
Rect room_of(const PagePiece& piece, Unit unit) {
    const std::optional<Rect>& drawn = unit == Unit::Table ? piece.table : piece.cell;
    if (unit == Unit::Text || !drawn) return piece.bounds;
    return {drawn->left + thickest_rule, drawn->bottom + thickest_rule,
            drawn->right - thickest_rule, drawn->top - thickest_rule};
}

// Cuts wherever a white line goes through: `begin` and `end` of rooms grow as they are read.
Parts cut(PagePieces pieces, double narrowest, const std::function<Extent(const PagePiece&)>& of) {
    std::ranges::stable_sort(pieces, {}, [&](const PagePiece& piece) { return of(piece).begin; });
    Parts parts;
    double reach = -unlimited;
    for (const PagePiece& piece : pieces) {
        const auto [begin, end] = of(piece);
        if (begin - reach >= narrowest) parts.emplace_back();
        reach = std::max(reach, end);
        parts.back().push_back(piece);
    }
    return parts;
}

Parts columns_of(const PagePieces& pieces, Unit unit) {
    return cut(pieces, narrowest_gutter, [unit](const PagePiece& piece) {
        const Rect room = room_of(piece, unit);
        return Extent{room.left, room.right};
    });
}

Parts rows_of(const PagePieces& pieces, Unit unit) {
    return cut(pieces, 0, [unit](const PagePiece& piece) {
        const Rect room = room_of(piece, unit);
        return Extent{-room.top, -room.bottom};
    });
}

// A cell that reaches over several rows belongs to the first of them.
Parts rows_of_cells(PagePieces pieces) {
    const auto top_of = [](const PagePiece& piece) {
        return piece.cell ? piece.cell->top : piece.bounds.top;
    };
    std::ranges::stable_sort(pieces, std::greater(), top_of);
    Parts rows;
    double top = unlimited;
    for (PagePiece& piece : pieces) {
        if (rows.empty() || (piece.cell && top_of(piece) < top - 2 * thickest_rule)) {
            rows.emplace_back();
            top = top_of(piece);
        }
        rows.back().push_back(std::move(piece));
    }
    return rows;
}

double first_baseline(const PagePiece& piece) {
    return piece.bounds.top - 0.5 * piece.size;
}

double top_of_letters(const PagePiece& piece) {
    return first_baseline(piece) + height_of_type * piece.size;
}

// Whether they stand in a row by their first or last lines, or by their middles. Lines of two
// columns come nearly as near to each other by chance, and what has a ground of its own is set by
// itself.
bool share_line(const PagePiece& a, const PagePiece& b) {
    const auto are_near = [&](double one, double other) {
        return std::abs(one - other) < same_line / 2 * std::max(a.size, b.size);
    };
    const double first = first_baseline(a), other = first_baseline(b);
    return are_near(first, other) || are_near(a.bounds.bottom, b.bounds.bottom) ||
           are_near((first + a.bounds.bottom) / 2, (other + b.bounds.bottom) / 2);
}

bool is_behind(const PagePiece& piece, double gutter) {
    return piece.bounds.left >= gutter;
}

// Whether what stands on both sides of a gutter are rows, of a table or a form: texts on a line
// with each other. Running text may begin beside other text by chance. Columns are cut without
// regard to what is beside them.
bool stand_in_rows(PagePieces pieces, double gutter) {
    std::ranges::sort(pieces, std::greater(), top_of_letters);
    std::vector<std::optional<int>> votes(pieces.size());
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const PagePiece& piece = pieces[i];
        const double bottom = piece.bounds.bottom - depth_of_type * piece.size;
        for (std::size_t j = i + 1; j < pieces.size() && top_of_letters(pieces[j]) > bottom; ++j) {
            const PagePiece& other = pieces[j];
            const bool are_of_one_table = piece.table && piece.table == other.table;
            if (are_of_one_table || is_behind(piece, gutter) == is_behind(other, gutter)) continue;
            const auto [fewest, most] = std::minmax(piece.lines, other.lines);
            const bool are_alike = fewest == 1 || fewest == most;
            const bool are_apart = (piece.table && other.table) || !share_line(piece, other);
            const bool are_texts = piece.is_running && other.is_running && most > 1;
            const int vote = are_apart ? -1 : are_alike && !are_texts;
            for (const std::size_t own : {i, j})
                votes[own] = votes[own].value_or(0) + vote;
        }
    }
    std::erase(votes, std::nullopt);
    const auto in_rows = std::ranges::count_if(votes, [](const auto& vote) { return vote > 0; });
    return 4 * in_rows >= 3 * std::ssize(votes);
}

// Whether the pieces stand side by side, and the first ones in one line. Tables have a margin above
// their first row.
bool begin_together(const PagePieces& pieces, Unit unit) {
    std::vector<double> begins;
    for (const PagePieces& column : columns_of(pieces, unit))
        begins.push_back(first_baseline(std::ranges::max(column, {}, first_baseline)));
    const auto [lowest, highest] = std::ranges::minmax(begins);
    const double slack = unit == Unit::Table ? 1.5 * pieces.front().size : 1;
    return begins.size() > 1 && highest - lowest < slack;
}

// Notes stand beside the text that they are about, and texts in two languages go on together: the
// shorter side waits. No column does so.
bool wait_for_each_other(const PagePieces& columns) {
    const auto waits = [](const PagePieces& row) {
        const Parts sides = columns_of(row, Unit::Text);
        return !are_on_one_line(around(sides.front()).bottom, around(sides.back()).bottom,
                                row.front().size);
    };
    const Parts rows = rows_of(columns, Unit::Text);
    return std::any_of(rows.begin(), std::prev(rows.end()), waits) &&
           std::ranges::all_of(
               rows, [](const PagePieces& row) { return begin_together(row, Unit::Text); });
}

PagePieces both(const PagePieces& a, const PagePieces& b) {
    PagePieces all = a;
    std::ranges::copy(b, std::back_inserter(all));
    return all;
}

// Joins neighbours that belong together: `joined` are those so far.
Parts join(const Parts& parts,
           const std::function<bool(const PagePieces& joined, const PagePieces& next)>& are_one) {
    Parts all;
    for (const PagePieces& part : parts) {
        if (!all.empty() && are_one(all.back(), part)) {
            all.back() = both(all.back(), part);
        } else {
            all.push_back(part);
        }
    }
    return all;
}

// Whether it is one text across, and stands above or below several columns of the others.
bool reaches_over_columns(const PagePieces& row, const PagePieces& others, Unit unit) {
    if (columns_of(row, unit).size() > 1) return false;
    const Rect own = around(row);
    return std::ranges::count_if(columns_of(others, unit), [&](const PagePieces& column) {
               return own.intersected(around(column)).width() > row.front().size;
           }) > 1;
}

class PageParts {
  public:
    PageParts(const std::vector<Paragraph>& paragraphs, const PagePieces& all,
              std::vector<TextPlace>& places, std::vector<Rect> rules, bool right_to_left)
        : paragraphs_(paragraphs),
          written_(lines_of(all)),
          places_(places),
          rules_(std::move(rules)),
          right_to_left_(right_to_left) {}

    // `part` is where the first of the texts are; then it is where the last ones are.
    void add(const PagePieces& texts, std::vector<std::uint32_t>& part) {
        const auto [are_columns, parts] = next_parts(texts, unit_of(texts));
        if (parts.size() == 1) {
            for (const PagePiece& text : texts) {
                places_[text.index].part = part;
                order_.push_back(text);
            }
            return;
        }
        // Rows of a row are rows beside that one.
        const bool is_next_level = are_columns == (part.size() % 2 != 0);
        if (is_next_level) part.push_back(0);
        for (const PagePieces& own : parts) {
            if (&own != &parts.front()) ++part.back();
            if (are_columns && &own != &parts.back()) keep_before(own, *(&own + 1));
            add(own, part);
        }
        if (is_next_level) part.pop_back();
    }

    // The texts as they are read.
    const PagePieces& order() const { return order_; }

  private:
    WritingOrder::Lines lines_of(const PagePieces& pieces) const {
        WritingOrder::Lines all;
        for (const PagePiece& piece : pieces) {
            for (const TextLine& line : paragraphs_[piece.index].lines)
                all.push_back(&line);
        }
        return all;
    }

    // What was written one after the other, either row by row or column by column, is such rows or
    // columns. Where that doesn't tell, rows that one gutter goes through belong together: they are
    // columns whose texts happen to end at the same height, or a table. What stands above or below
    // all columns is a part of the page of its own, and so is what a line across all of them parts
    // from the rest. Titles may be short.
    Parts join_columns(const Parts& rows, Unit unit) const {
        return join(rows, [&](const PagePieces& above, const PagePieces& row) {
            const double top = around(above).bottom, bottom = around(row).top;
            const Parts before = columns_of(above, unit),
                        columns = columns_of(both(above, row), unit);
            const double begin = around(columns.front()).right, end = around(columns.back()).left;
            const bool are_parted = std::ranges::any_of(rules_, [&](const Rect& rule) {
                return rule.left < begin && rule.right > end && rule.bottom > bottom - 1 &&
                       rule.top < top;
            });
            if (columns.size() == 1 || are_parted) return false;
            const bool are_columns =
                follow_each_other(join(columns, [&](const PagePieces&, const PagePieces& column) {
                    return before.size() > 1 && around(column).top <= bottom;
                }));
            const bool are_rows = (before.size() == 1 || follow_each_other(before)) &&
                                  follow_each_other({above, row});
            if (are_columns != are_rows) return are_columns;
            const bool has_title = before.size() == 1 && begin_together(row, unit);
            return !has_title && !reaches_over_columns(above, row, unit) &&
                   !reaches_over_columns(row, above, unit);
        });
    }

    // What no line parts inside is no table, but a box for all that stands there.
    bool are_of_ruled_table(const PagePieces& pieces) const {
        const std::optional<Rect>& table = pieces.front().table;
        return table && std::ranges::any_of(rules_, [&](const Rect& rule) {
                   return rule.width() > rule.height() && rule.right > table->left &&
                          rule.top < table->top - thickest_rule &&
                          rule.bottom > table->bottom + thickest_rule;
               });
    }

    // Whether they can be parted where the writer went on from one to the next.
    bool follow_each_other(const Parts& parts) const {
        std::vector<WritingOrder::Lines> lines;
        for (const PagePieces& part : parts)
            lines.push_back(lines_of(part));
        return WritingOrder::follow_each_other(lines);
    }

    struct Cut {
        bool are_columns = false;
        Parts parts;  // one: no straight line goes between the texts
    };

    // Also beside nothing but white: columns need not end together.
    void keep_before(const PagePieces& column, const PagePieces& next) {
        const Rect room = around(next);
        const double begin = Edges{room.left, room.right}.turned(right_to_left_).left;
        for (const PagePiece& text : column) {
            for (LinePlace& line : places_[text.index].lines) {
                const float end = static_cast<float>(begin - 0.4 * line.size);
                if (end > line.right) line.room_right = std::min(line.room_right, end);
            }
        }
    }

    // One step down.
    Cut next_parts(const PagePieces& texts, Unit unit) const {
        if (texts.size() > most_texts) return {false, {texts}};
        Parts rows = join_rests(unit == Unit::Cell ? rows_of_cells(texts) : rows_of(texts, unit));
        Parts bands = unit == Unit::Cell ? rows : join_columns(rows, unit);
        if (bands.size() > 1) return {false, std::move(bands)};
        const Parts columns = columns_of(texts, unit);
        Parts apart = join(columns, [&](const PagePieces& before, const PagePieces& column) {
            const PagePieces neighbours = both(columns_of(before, unit).back(), column);
            const double gutter = around(column).left;
            if (wait_for_each_other(neighbours)) return true;
            if (!are_of_ruled_table(neighbours) &&
                written_.parts(lines_of(before), lines_of(column)))
                return false;
            return stand_in_rows(neighbours, gutter);
        });
        if (apart.size() == 1) {
            if (rows.size() > 1) return {false, std::move(rows)};
            if (unit == Unit::Table) return next_parts(texts, Unit::Cell);
            // Some cells are as high as their table, and hold a text of each row.
            if (unit == Unit::Cell && columns.size() < texts.size())
                return next_parts(texts, Unit::Text);
            apart = columns;
        }
        if (right_to_left_) std::ranges::reverse(apart);
        return {true, std::move(apart)};
    }

    // Whether a row has nothing but further lines of a cell above it.
    bool is_rest(const PagePieces& row, const PagePieces& below, const PagePieces* next) const {
        if (columns_of(below, Unit::Text).size() > 1) return false;
        const Rect own = around(below);
        PagePieces above;  // in its column
        bool is_first = true;
        for (const PagePiece& piece : row) {
            const Rect& other = piece.bounds;
            if (other.left < own.right && other.right > own.left) above.push_back(piece);
            is_first &= right_to_left_ ? other.left < own.right : other.right > own.left;
        }
        if (is_first || above.empty() || below.front().cell != above.back().cell ||
            columns_of(above, Unit::Text).size() > 1)
            return false;
        const double size = below.front().size;
        const double gap = around(above).bottom - own.top;
        const double next_gap = next ? own.bottom - around(*next).top : INFINITY;
        return gap <= std::min(next_gap + 0.1 * size, widest_leading * size);
    }

    // A row of a table begins with its first cell. What has nothing but further lines of another
    // one is the rest of the row above it.
    Parts join_rests(const Parts& rows) const {
        return join(rows, [&](const PagePieces& above, const PagePieces& row) {
            return is_rest(above, row, &row == &rows.back() ? nullptr : &row + 1);
        });
    }

    const std::vector<Paragraph>& paragraphs_;
    const WritingOrder written_;
    std::vector<TextPlace>& places_;
    const std::vector<Rect> rules_;
    const bool right_to_left_;
    PagePieces order_;
};

// Tables are made of cells that touch each other; lines lead on through those that are empty. What
// has a frame or a ground of its own stands together as well.
void find_tables(PagePieces& pieces, const std::vector<Rect>& rules,
                 const std::vector<Rect>& boxes) {
    std::vector<Rect> drawn = rules;
    for (const PagePiece& piece : pieces) {
        if (piece.cell) drawn.push_back(*piece.cell);
    }
    const auto is_in = [](const PagePiece& piece, const Rect& area) {
        const Rect& own = piece.cell ? *piece.cell : piece.bounds;
        return own.intersected(area) == own;
    };
    for (const Rect& box : boxes) {
        PagePieces own = pieces;
        std::erase_if(own, [&](const PagePiece& piece) { return !is_in(piece, box); });
        if (own.size() < pieces.size() && rows_of(own, Unit::Text).size() > 1) drawn.push_back(box);
    }
    for (const Rect& table : joined_areas(drawn, thickest_rule)) {
        for (PagePiece& piece : pieces) {
            if (is_in(piece, table)) piece.table = table;
        }
    }
}

template <typename Value>
std::vector<Value> sorted(std::vector<Value> values, const PagePieces& order) {
    std::vector<Value> all;
    for (const PagePiece& piece : order)
        all.push_back(std::move(values[piece.index]));
    return all;
}

}  // namespace

PagePiece piece_of(const TextPlace& place, bool right_to_left, std::size_t index) {
    const auto [left, right] = edges_of(place.lines).turned(right_to_left);
    const LinePlace& first = place.lines.front();
    const double top = first.baseline + 0.5 * first.size;
    const double bottom = std::min<double>(top, place.lines.back().baseline);
    return {{left, bottom, right, top},
            first.size,
            place.lines.size(),
            index,
            holds_sentences(place.kind),
            place.figure ? place.figure : place.cell,
            {},
            place.part};
}

Rect around(const PagePieces& pieces) {
    Rect room = pieces.front().bounds;
    for (const PagePiece& piece : pieces)
        room = united(room, piece.bounds);
    return room;
}

std::vector<PagePieces> parts_at(std::size_t level, const PagePieces& pieces) {
    std::vector<PagePieces> parts;
    for (const PagePiece& piece : pieces) {
        if (piece.part.size() <= level) return {};
        if (parts.empty() || parts.back().front().part[level] != piece.part[level])
            parts.emplace_back();
        parts.back().push_back(piece);
    }
    return parts;
}

void find_page_parts(std::vector<Paragraph>& paragraphs, std::vector<TextPlace>& places,
                     const DrawnShapes& shapes, TableSpan& counted) {
    if (paragraphs.empty()) return;
    // What stands at the edges of the page has nothing to do with its columns, and the numbers of
    // its lines are no text.
    enum { Header, Text, Footer, Numbers, Count };
    PagePieces texts[Count];
    int leftward = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const bool is_leftwards = paragraphs[i].lines.front().right_to_left;
        const TextKind kind = places[i].kind;
        const int part = kind == TextKind::Header     ? Header
                         : kind == TextKind::Footer   ? Footer
                         : paragraphs[i].counts_lines ? Numbers
                                                      : Text;
        texts[part].push_back(piece_of(places[i], is_leftwards, i));
        if (is_leftwards || paragraphs[i].lines.front().shape.content == LineContent::Words)
            leftward += is_leftwards ? 1 : -1;
    }
    std::vector<Rect> boxes = shapes.frames;
    std::ranges::copy(shapes.grounds, std::back_inserter(boxes));
    PageParts page(paragraphs, texts[Text], places, shapes.whole_rules(), leftward > 0);
    std::vector<std::uint32_t> row{0};
    for (PagePieces& part : texts) {
        if (part.empty()) continue;
        if (part.size() <= most_texts) find_tables(part, shapes.rules, boxes);
        page.add(part, row);
        ++row.back();
    }
    paragraphs = sorted(std::move(paragraphs), page.order());
    places = sorted(std::move(places), page.order());
    PagePieces pieces = page.order();
    for (std::size_t i = 0; i < pieces.size(); ++i)
        pieces[i].part = places[i].part;
    find_table_cells(pieces, paragraphs, leftward > 0, places, counted);
}

}  // namespace orvan::pdf
