#include "text_objects.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "drawn_texts.h"
#include "folding.h"
#include "row_cells.h"

namespace orvan::pdf {

namespace {

// Lines are told by their base lines and the size of the type.
Rect room_of(const std::vector<DrawnCharacter>& characters, int direction, double size) {
    const Matrix turn = turned_for_reading(direction, false);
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
    const Matrix turn = turned_for_reading(direction, false);
    const Rect ink = turn.bounds(character.box), advance = turn.bounds(character.advance);
    const double base_line = turn.apply(character.origin).y;
    const Rect room{advance.left, base_line - depth_of_type * size, advance.right,
                    base_line + height_of_type * size};
    const Point middle{(ink.left + ink.right) / 2, (ink.bottom + ink.top) / 2};
    const bool is_there = middle.x > room.left && middle.x < room.right && middle.y > room.bottom &&
                          middle.y < room.top;
    return is_there ? turned_for_reading(-direction, false).bounds(room) : character.box;
}

// Between two characters that follow each other, whichever way they run.
double gap_between(const DrawnCharacter& before, const DrawnCharacter& next, bool is_upright) {
    const Rect &a = before.advance, &b = next.advance;
    return is_upright ? std::max(b.left - a.right, a.left - b.right)
                      : std::max(b.bottom - a.top, a.bottom - b.top);
}

// PDFium reads a blank, without any width, wherever there is room for one.
void drop_spacing(DrawnText& text) {
    const bool is_upright = text.object.direction % 180 == 0;
    const double widest = widest_spacing * std::abs(text.object.size);
    std::vector<DrawnCharacter>& characters = text.characters;
    for (std::size_t i = characters.size(); i-- > 2;) {
        const DrawnCharacter &before = characters[i - 2], &own = characters[i - 1];
        if (own.code != U' ' || (is_upright ? own.advance.width() : own.advance.height()) > 0)
            continue;
        const DrawnCharacter& next = characters[i];
        const bool is_spacing = (is_without_blanks(before.code) || is_without_blanks(next.code)) &&
                                gap_between(before, next, is_upright) < widest;
        if (is_spacing) characters.erase(characters.begin() + static_cast<std::ptrdiff_t>(i - 1));
    }
}

// Of those that the text draws itself. Where lines are stretched to a common edge, they are set
// wider than the font has them. 0 when there are none.
double blank_of(const DrawnText& text) {
    const std::vector<DrawnCharacter>& characters = text.characters;
    const bool is_upright = text.object.direction % 180 == 0;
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

// The object as far as it draws these.
TextObject with_characters(TextObject object, const std::vector<DrawnCharacter>& characters) {
    const double size = std::abs(object.size);
    object.gaps = gaps_in(characters, object.direction);
    object.room = room_of(characters, object.direction, size);
    for (const DrawnCharacter& character : characters) {
        object.text += character.code;
        object.char_boxes.push_back(character.box);
        object.char_rooms.push_back(room_of(character, object.direction, size));
    }
    return object;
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
    std::vector<DrawnText> texts = DrawnTexts(page).read(reading);
    // A row that an edit has parted already has the ids that its cells would get.
    std::unordered_set<std::uint64_t> parted;
    for (const DrawnText& text : texts) {
        if (text.object.id >= next_cell_id) parted.insert(text.object.id % next_cell_id);
    }
    std::erase_if(texts, [](const DrawnText& text) {
        return std::ranges::all_of(text.characters, draws_nothing);
    });
    for (DrawnText& text : texts) {
        drop_spacing(text);
        text.object.blank = blank_of(text);
    }
    const LineTexts lines(texts);
    const auto find_cells = [&](const CellColumns& columns) {
        std::vector<TextObject> found;
        for (const DrawnText& text : texts) {
            if (parted.contains(text.object.id % next_cell_id)) {
                found.push_back(with_characters(text.object, text.characters));
                continue;
            }
            TextObject object = text.object;
            const auto cells = cells_of(text, table, lines, columns);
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
    find_blanks(found);
    return found;
}

bool has_said_texts(const Page& page) {
    return DrawnTexts(page).has_said();
}

}  // namespace orvan::pdf
