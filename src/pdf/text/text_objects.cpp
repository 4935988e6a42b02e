#include "text_objects.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <unordered_map>
#include <unordered_set>

#include "base/app_error.h"
#include "base/unicode.h"
#include "drawn_characters.h"
#include "folding.h"
#include "line_shape.h"
#include "page_text_layout.h"
#include "pdf/page_objects.h"
#include "said_texts.h"
#include "text_style.h"

namespace orvan::pdf {

namespace {

// All text objects of a page, in the order in which they are painted.
class ObjectList {
  public:
    explicit ObjectList(const Page& page) {
        const PageObjects all = read_page_objects(page);
        std::vector<std::optional<std::size_t>> said_of_forms;
        const auto said_around = [&](int form) {
            return form < 0 ? std::nullopt : said_of_forms[static_cast<std::size_t>(form)];
        };
        for (const DrawnForm& form : all.forms)
            said_of_forms.push_back(said_.said_of(form.handle, said_around(form.parent)));
        for (const DrawnObject& object : all.objects) {
            if (FPDFPageObj_GetType(object.handle) != FPDF_PAGEOBJ_TEXT) continue;
            const auto said = said_.said_of(object.handle, said_around(object.form));
            if (said) by_saying_[*said].push_back(objects_.size());
            is_said_.push_back(said.has_value());
            places_.emplace(object.handle, objects_.size());
            TextObject& text = objects_.emplace_back();
            text.handle = object.handle;
            text.id = object.id;
            text.to_page = all.to_page(object);
            text.is_in_watermark = all.is_in_watermark(object);
        }
    }

    // Before PDFium reads the page.
    void silence() const {
        for (const auto& [said, texts] : by_saying_)
            for (const std::size_t text : texts)
                said_.silence(objects_[text].handle);
    }
    void say(std::vector<std::vector<DrawnCharacter>>& characters) const {
        for (const auto& [said, texts] : by_saying_) {
            std::vector<std::vector<DrawnCharacter>*> drawn;
            for (const std::size_t text : texts)
                drawn.push_back(&characters[text]);
            said_.say(said, drawn);
            join_columns(texts, characters);
        }
    }

    bool says_any() const { return !by_saying_.empty(); }
    bool is_said(std::size_t text) const { return is_said_[text]; }

    std::optional<std::size_t> place_of(FPDF_PAGEOBJECT handle) const {
        const auto place = places_.find(handle);
        if (place == places_.end()) return std::nullopt;
        return place->second;
    }
    const std::vector<TextObject>& objects() const { return objects_; }

  private:
    // Some programs draw Japanese from top to bottom letter by letter, and say in one what it reads
    // as.
    void join_columns(const std::vector<std::size_t>& texts,
                      std::vector<std::vector<DrawnCharacter>>& characters) const {
        std::vector<DrawnCharacter>* column = nullptr;
        for (const std::size_t text : texts) {
            std::vector<DrawnCharacter>& own = characters[text];
            if (own.empty()) continue;
            if (column && stands_below(objects_[text], column->back(), own.front())) {
                column->insert(column->end(), own.begin(), own.end());
                own.clear();
            } else {
                column = &own;
            }
        }
    }

    static bool stands_below(const TextObject& text, const DrawnCharacter& last,
                             const DrawnCharacter& next) {
        const std::optional<Matrix> matrix = type_matrix(text.handle, text.to_page);
        const double size = std::abs(type_size(text.handle, text.to_page));
        const double length = matrix ? std::hypot(matrix->a, matrix->b) : 0;
        if (length == 0) return false;
        const Point way{next.origin.x - last.origin.x, next.origin.y - last.origin.y};
        const double along = (way.x * matrix->a + way.y * matrix->b) / length;
        const double up = (way.y * matrix->a - way.x * matrix->b) / length;
        return std::abs(along) < 0.5 * size && up < -0.5 * size && up > -1.5 * size;
    }

    std::vector<TextObject> objects_;
    std::unordered_map<FPDF_PAGEOBJECT, std::size_t> places_;
    SaidTexts said_;
    std::vector<bool> is_said_;
    std::map<std::size_t, std::vector<std::size_t>> by_saying_;  // places of texts
};

// Fonts that do not say which characters their glyphs are leave bare codes, or worse.
char32_t readable(unsigned code) {
    const bool is_character = code <= 0x10FFFF && (code >= 0x20 || code == '\t');
    return is_character || code == 0 ? static_cast<char32_t>(code) : U'\uFFFD';
}

DrawnCharacter read_character(const TextPage& text, int index) {
    // How PDFium marks a hyphen at the end of a line, where the word goes on in the next.
    constexpr unsigned hyphen_mark = 2;
    const unsigned code = FPDFText_GetUnicode(text.get(), index);
    const bool is_hyphen = code == hyphen_mark && FPDFText_IsHyphen(text.get(), index) == 1;
    DrawnCharacter character;
    character.code = is_hyphen ? U'-' : readable(code);
    Rect& box = character.box;
    FPDFText_GetCharBox(text.get(), index, &box.left, &box.right, &box.bottom, &box.top);
    box = box.normalised();
    FS_RECTF advance{};
    FPDFText_GetLooseCharBox(text.get(), index, &advance);
    character.advance = Rect{advance.left, advance.bottom, advance.right, advance.top}.normalised();
    FPDFText_GetCharOrigin(text.get(), index, &character.origin.x, &character.origin.y);
    return character;
}

// How far a text is turned, in degrees. Scans are never quite straight.
int direction_of(const Matrix& matrix) {
    const double angle = std::atan2(matrix.b, matrix.a) * 180 / std::numbers::pi;
    const int quarter = static_cast<int>(std::lround(angle / 90)) * 90;
    const int degrees =
        std::abs(angle - quarter) <= 10 ? quarter : static_cast<int>(std::lround(angle / 10)) * 10;
    return (degrees + 360) % 360;
}

Matrix turned_by(int degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    return {std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
}

// From the base line, in type sizes: what nearly all letters keep to.
constexpr double depth_of_type = 0.2;
constexpr double height_of_type = 0.75;

// Of what is drawn, heights differ from word to word, and fonts lie about theirs. So lines are told
// by their base lines and the size of the type.
Rect room_of(const std::vector<DrawnCharacter>& characters, int direction, double size) {
    const Matrix turn = turned_by(-direction);
    const bool is_quarter_turn = direction % 90 == 0;
    Rect room{INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const DrawnCharacter& character : characters) {
        if (draws_nothing(character)) continue;
        const Point origin = turn.apply(character.origin);
        // The upright box around a slanting character says nothing about its width.
        const Rect advance = is_quarter_turn ? turn.bounds(character.advance)
                                             : Rect{origin.x, 0, origin.x + size / 2, 0};
        room = {std::min(room.left, advance.left),
                std::min(room.bottom, origin.y - depth_of_type * size),
                std::max(room.right, advance.right),
                std::max(room.top, origin.y + height_of_type * size)};
    }
    return room;
}

// On the page. Letters that stand elsewhere have none of their own, as in columns of Japanese.
Rect room_of(const DrawnCharacter& character, int direction, double size) {
    if (direction % 90 != 0) return character.box;
    const Matrix turn = turned_by(-direction);
    const Rect ink = turn.bounds(character.box), advance = turn.bounds(character.advance);
    const double base_line = turn.apply(character.origin).y;
    const Rect room{advance.left, base_line - depth_of_type * size, advance.right,
                    base_line + height_of_type * size};
    const Point middle{(ink.left + ink.right) / 2, (ink.bottom + ink.top) / 2};
    const bool is_there = middle.x > room.left && middle.x < room.right && middle.y > room.bottom &&
                          middle.y < room.top;
    return is_there ? turned_by(direction).bounds(room) : character.box;
}

// Between two characters that follow each other, whichever way they run.
double gap_between(const DrawnCharacter& before, const DrawnCharacter& next, bool is_upright) {
    const Rect &a = before.advance, &b = next.advance;
    return is_upright ? std::max(b.left - a.right, a.left - b.right)
                      : std::max(b.bottom - a.top, a.bottom - b.top);
}

// Of those that the text draws itself. Where lines are stretched to a common edge, they are set
// wider than the font has them. 0 when there are none.
double blank_of(const std::vector<DrawnCharacter>& characters, int direction) {
    const bool is_upright = direction % 180 == 0;
    double narrowest = 0;
    for (std::size_t i = 1; i + 1 < characters.size(); ++i) {
        const Rect& own = characters[i].advance;
        const double drawn = is_upright ? own.width() : own.height();
        if (characters[i].code != U' ' || drawn <= 0) continue;
        const double width =
            std::max(drawn, gap_between(characters[i - 1], characters[i + 1], is_upright));
        if (narrowest == 0 || width < narrowest) narrowest = width;
    }
    return narrowest;
}

// How far the words of a text stand apart.
std::vector<float> gaps_in(const std::vector<DrawnCharacter>& characters, int direction) {
    std::vector<float> gaps;
    for (std::size_t i = 1; i + 1 < characters.size(); ++i) {
        const DrawnCharacter &before = characters[i - 1], &next = characters[i + 1];
        if (characters[i].code != U' ' || draws_nothing(before) || draws_nothing(next)) continue;
        gaps.push_back(static_cast<float>(gap_between(before, next, direction % 180 == 0)));
    }
    return gaps;
}

// Where the texts of the page stand on their lines. Some programs draw a line in one, with gaps for
// the signs that come from another font.
class LineTexts {
  public:
    explicit LineTexts(const std::vector<std::vector<DrawnCharacter>>& texts) {
        for (const std::vector<DrawnCharacter>& text : texts) {
            Edges edges{INFINITY, -INFINITY};
            for (const DrawnCharacter& character : text) {
                if (draws_nothing(character)) continue;
                edges.left = std::min(edges.left, character.advance.left);
                edges.right = std::max(edges.right, character.advance.right);
            }
            if (edges.left < edges.right) lines_[line_at(text.front().origin.y)].push_back(edges);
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

  private:
    struct Edges {
        double left = 0;
        double right = 0;
    };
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

constexpr double narrowest_blank = 0.15;  // in type sizes

// In the order in which they stand. Blanks at their ends belong to none.
std::vector<std::vector<DrawnCharacter>> cells_of(const std::vector<DrawnCharacter>& characters,
                                                  int direction, double size,
                                                  const std::optional<TableGrid>& table,
                                                  const LineTexts& lines,
                                                  const CellColumns& columns) {
    if (direction % 90 != 0) return {characters};
    const bool is_upright = direction % 180 == 0;
    const auto extent_of = [&](const DrawnCharacter& character) {
        const Rect& place = character.advance;
        return is_upright ? std::pair(place.left, place.right) : std::pair(place.bottom, place.top);
    };
    // Typewriters have wide blanks, and people write two or three of them in a sentence.
    double widest_blank = widest_gap * size;
    for (const DrawnCharacter& character : characters) {
        const auto [begin, end] = extent_of(character);
        if (character.code == U' ') widest_blank = std::max(widest_blank, 3.5 * (end - begin));
    }
    const auto find_parting = [&](const DrawnCharacter& next, double from,
                                  double to) -> std::optional<Parting> {
        const Rect& place = next.advance;
        const double across =
            (is_upright ? place.bottom + place.top : place.left + place.right) / 2;
        if (table && to - from > narrowest_blank * size &&
            TableGrid::part(is_upright ? table->column_rules : table->row_rules, from, to, across))
            return Parting::Rule;
        if (direction == 0 && to > from && lines.fill(next.origin.y, from, to, size))
            return Parting::Text;
        const bool begins_column = to - from > 0.6 * size && columns.begin_at(direction, to);
        if (begins_column || to - from > widest_blank) return Parting::Room;
        return std::nullopt;
    };
    // Words that run to the left are read in another order than they stand.
    std::vector<DrawnCharacter> in_order;
    std::ranges::copy_if(characters, std::back_inserter(in_order), [&](const auto& character) {
        const auto [begin, end] = extent_of(character);
        return end > begin || !draws_nothing(character);
    });
    std::ranges::stable_sort(in_order, {}, extent_of);
    std::vector<std::pair<double, Parting>> partings;  // with where the next cell begins
    double reach = INFINITY, narrowest = INFINITY, widest = 0;
    bool has_blank = false, is_stretched = true;
    std::ptrdiff_t letters = 0;
    for (const DrawnCharacter& character : in_order) {
        if (draws_nothing(character)) {
            has_blank = character.code != U'\u3000';  // these are typed, and never stretched
            continue;
        }
        const auto [begin, end] = extent_of(character);
        if (has_blank && reach < INFINITY) narrowest = std::min(narrowest, begin - reach);
        if (const auto parting = find_parting(character, reach, begin)) {
            partings.emplace_back(begin, *parting);
            if (parting == Parting::Room) {
                widest = std::max(widest, begin - reach);
                is_stretched &= has_blank;
            }
        }
        reach = reach == INFINITY ? end : std::max(reach, end);
        has_blank = false;
        ++letters;
    }
    // Where a line is stretched to the edges of its column, all of its blanks are alike.
    is_stretched &= widest < 1.5 * narrowest;
    // Forms have a box for each letter of a word or number.
    const bool is_spelled = std::ranges::count(partings, Parting::Rule,
                                               &std::pair<double, Parting>::second) == letters - 1;
    std::vector<double> begins;  // of all cells but the first
    for (const auto& [begin, parting] : partings) {
        const bool is_none =
            (parting == Parting::Room && is_stretched) || (parting == Parting::Rule && is_spelled);
        if (!is_none) begins.push_back(begin);
    }
    if (begins.empty()) return {characters};

    std::vector<std::vector<DrawnCharacter>> cells(begins.size() + 1);
    std::vector<DrawnCharacter> blanks;
    std::vector<DrawnCharacter>* last = nullptr;
    for (const DrawnCharacter& character : characters) {
        blanks.push_back(character);
        if (draws_nothing(character)) continue;
        const auto cell = std::ranges::upper_bound(begins, extent_of(character).first);
        std::vector<DrawnCharacter>& own = cells[static_cast<std::size_t>(cell - begins.begin())];
        const auto kept = &own == last ? blanks.begin() : std::prev(blanks.end());
        own.insert(own.end(), kept, blanks.end());
        blanks.clear();
        last = &own;
    }
    if (direction >= 180) std::ranges::reverse(cells);
    return cells;
}

// Justified Arabic has longer strokes between its letters, which some programs call slashes.
void name_long_strokes(std::vector<DrawnCharacter>& characters, double size) {
    constexpr char32_t stroke = 0x640;
    for (DrawnCharacter& character : characters) {
        const Rect& ink = character.box;
        if (character.code == U'/' && ink.width() > 0 && ink.height() > 0 &&
            std::min(ink.width(), ink.height()) < 0.15 * size)
            character.code = stroke;
    }
}

void put_in_order(const TextObject& object, std::vector<DrawnCharacter>& characters) {
    if (std::ranges::all_of(characters, draws_nothing)) return;
    name_long_strokes(characters, std::abs(type_size(object.handle, object.to_page)));
    const std::optional<Matrix> matrix = type_matrix(object.handle, object.to_page);
    if (matrix) put_in_order(characters, *matrix);
}

// PDFium reads a blank, without any width, wherever there is room for one.
void drop_spacing(std::vector<DrawnCharacter>& characters, int direction, double size) {
    const bool is_upright = direction % 180 == 0;
    for (std::size_t i = characters.size(); i-- > 2;) {
        const DrawnCharacter &before = characters[i - 2], &own = characters[i - 1];
        if (own.code != U' ' || (is_upright ? own.advance.width() : own.advance.height()) > 0)
            continue;
        const DrawnCharacter& next = characters[i];
        const bool is_spacing = (is_without_blanks(before.code) || is_without_blanks(next.code)) &&
                                gap_between(before, next, is_upright) < widest_spacing * size;
        if (is_spacing) characters.erase(characters.begin() + static_cast<std::ptrdiff_t>(i - 1));
    }
}

void read_characters(TextObject& object, const std::vector<DrawnCharacter>& characters) {
    object.gaps = gaps_in(characters, object.direction);
    object.room = room_of(characters, object.direction, std::abs(object.size));
    for (const DrawnCharacter& character : characters) {
        object.text += character.code;
        object.char_boxes.push_back(character.box);
        object.char_rooms.push_back(room_of(character, object.direction, std::abs(object.size)));
    }
}

void finish(TextObject object, std::vector<DrawnCharacter>& characters, bool may_part,
            const std::optional<TableGrid>& table, const LineTexts& lines,
            const CellColumns& columns, std::vector<TextObject>& found) {
    if (std::ranges::all_of(characters, draws_nothing)) return;
    const std::optional<Matrix> matrix = type_matrix(object.handle, object.to_page);
    if (!matrix) return;
    object.size = type_size(object.handle, object.to_page);
    object.direction = direction_of(*matrix);
    drop_spacing(characters, object.direction, std::abs(object.size));
    object.blank = blank_of(characters, object.direction);
    if (!may_part) return read_characters(found.emplace_back(std::move(object)), characters);
    const auto cells =
        cells_of(characters, object.direction, std::abs(object.size), table, lines, columns);
    for (const std::vector<DrawnCharacter>& cell : cells) {
        read_characters(found.emplace_back(object), cell);
        found.back().is_before_blank |= &cell != &cells.back();
        object.id += next_cell_id;
    }
}

// What one object draws apart from each other, or did before an edit, is a row of cells. The mark
// of an item and its text are none, nor are words with others between them.
void mark_cells(std::vector<TextObject>& objects, const LineTexts& lines) {
    std::unordered_map<std::uint64_t, std::vector<TextObject*>> rows;
    for (TextObject& object : objects)
        rows[object.id % next_cell_id].push_back(&object);
    for (auto& [id, cells] : rows) {
        if (cells.size() == 1) continue;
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

// Where every word is drawn alone, blanks are gaps, and the usual one of these is what the font
// has. Where most gaps are wider than that, they are those between columns.
void find_blanks(std::vector<TextObject>& objects) {
    std::vector<double> blanks, gaps;  // in ems
    std::size_t wide_gaps = 0;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        const TextObject& object = objects[i];
        const double size = std::abs(object.size);
        if (size <= 0) continue;
        if (object.blank > 0) blanks.push_back(object.blank / size);
        if (!object.is_before_blank || i + 1 == objects.size()) continue;
        const double gap = objects[i + 1].room.left - object.room.right;
        if (gap > 0 && gap < size) gaps.push_back(gap / size);
        wide_gaps += gap >= size;
    }
    if (gaps.size() < wide_gaps) gaps.clear();
    std::vector<double>& widths = blanks.empty() ? gaps : blanks;
    double usual = 0.28;
    if (!widths.empty()) {
        const auto middle = widths.begin() + static_cast<std::ptrdiff_t>(widths.size() / 2);
        std::ranges::nth_element(widths, middle);
        usual = *middle;
    }
    for (TextObject& object : objects) {
        if (object.blank <= 0) object.blank = usual * std::abs(object.size);
    }
}

}  // namespace

std::vector<TextObject> read_text_objects(const Page& page, TextReading reading,
                                          const std::optional<TableGrid>& table) {
    ObjectList list(page);
    list.silence();
    const TextPage text(FPDFText_LoadPage(page.get()));
    if (!text) throw AppError("Could not inspect page text.");
    std::vector<TextObject> objects = list.objects();
    std::vector<std::vector<DrawnCharacter>> characters(objects.size());
    std::optional<std::size_t> place;
    std::vector<DrawnCharacter> run;  // those of one object mostly come together
    const auto keep_run = [&](std::size_t object) {
        characters[object].insert(characters[object].end(), run.begin(), run.end());
        run.clear();
    };
    const int count = FPDFText_CountChars(text.get());
    for (int i = 0; i < count; ++i) {
        const std::optional<std::size_t> before = place;
        place = list.place_of(FPDFText_GetTextObject(text.get(), i));
        if (before && before != place) keep_run(*before);
        if (place) {
            const DrawnCharacter character = read_character(text, i);
            if (character.code != 0 || list.is_said(*place)) run.push_back(character);
        } else if (before && FPDFText_GetUnicode(text.get(), i) == U' ') {
            objects[*before].is_before_blank = true;
        }
    }
    if (place) keep_run(*place);
    for (std::size_t i = 0; i < objects.size(); ++i)
        put_in_order(objects[i], characters[i]);
    if (reading == TextReading::AsSaid) list.say(characters);
    // A row that an edit has parted already has the ids that its cells would get.
    std::unordered_set<std::uint64_t> parted;
    for (const TextObject& object : objects) {
        if (object.id >= next_cell_id) parted.insert(object.id % next_cell_id);
    }
    const LineTexts lines(characters);
    const auto find_cells = [&](const CellColumns& columns) {
        std::vector<TextObject> found;
        for (std::size_t i = 0; i < objects.size(); ++i)
            finish(objects[i], characters[i], !parted.contains(objects[i].id % next_cell_id), table,
                   lines, columns, found);
        mark_cells(found, lines);
        return found;
    };
    std::vector<TextObject> found = find_cells({});
    if (const CellColumns columns(found); !columns.empty()) found = find_cells(columns);
    find_blanks(found);
    return found;
}

bool has_said_texts(const Page& page) {
    return ObjectList(page).says_any();
}

}  // namespace orvan::pdf
