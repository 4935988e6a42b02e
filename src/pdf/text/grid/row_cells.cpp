#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <tuple>
#include <unordered_set>
#include <utility>

#include "drawn_shapes.h"
#include "gutters.h"
#include "pdf/text/letters/drawn_texts.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/letters/word_gaps.h"
#include "pdf/text/lines/line_shape.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

namespace {

std::vector<Word> words_of(const DrawnText& text) {
    constexpr double most_stretched = 3;  // type sizes
    const Matrix turn = turned_for_reading(text.object.direction, false);
    const double size = std::abs(text.object.size);
    std::vector<Word> words;
    Rect blank;
    int blanks = 0;  // behind the last letter
    double own_blank = 0, widest_blank = 0;
    for (const DrawnCharacter& character : text.characters) {
        if (!character.is_seen) continue;
        const Rect room = turn.bounds(character.advance);
        if (draws_nothing(character)) {
            if (character.code == U' ') own_blank = std::max(own_blank, room.width());
            blank = room;
            ++blanks;
            continue;
        }
        const Edges last = words.empty() ? Edges{room.left, room.left} : words.back().edges;
        const double gap = std::max(room.left - last.right, last.left - room.right);
        if (words.empty() || blanks > 0) {
            // PDFium adds blanks without width: at the end of a gap, or where a drawn one begins.
            const bool is_drawn = blank.width() > 0 || room.left - blank.left > 0.15 * size;
            if (blanks == 1 && is_drawn && gap < most_stretched * size)
                widest_blank = std::max(widest_blank, gap);
            const double baseline = turn.apply(character.origin).y;
            words.push_back({{}, {room.left, room.right}, baseline, size});
            if (is_drawn) words.back().blanks_before = blanks;
        }
        Word& word = words.back();
        word.edges = {std::min(word.edges.left, room.left), std::max(word.edges.right, room.right)};
        word.letters += character.code;
        blanks = 0;
    }
    for (Word& word : words) {
        word.is_figure = content_of(word.letters) == LineContent::Figure;
        word.blank = own_blank;
        word.drawn_blank = widest_blank;
    }
    if (!words.empty()) words.front().begins_column = text.object.id >= next_cell_id;
    return words;
}

// Forms have a box for each letter of a word or number. Some programs draw the last letter of one
// cell and the first of the next in one, as far apart as these are: then other texts go on there.
bool has_boxes(const std::vector<Word>& words, const std::vector<Word>& before,
               const std::vector<Word>& next, const TableGrid& table) {
    const auto go_on = [](const std::vector<Word>& one, const std::vector<Word>& other) {
        return !one.empty() && !other.empty() &&
               are_on_one_line(one.back().baseline, other.front().baseline, one.back().size) &&
               std::abs(other.front().edges.left - one.back().edges.right) <
                   widest_kern * one.back().size;
    };
    const auto are_words = [&](const Word& one, const Word& other) {
        return one.letters.size() > 1 || other.letters.size() > 1 ||
               other.edges.left - one.edges.right > widest_gap * one.size ||
               !TableGrid::part(table.column_rules, one.edges.right, other.edges.left,
                                one.baseline + middle_of_type * one.size);
    };
    return words.size() > 1 && std::ranges::adjacent_find(words, are_words) == words.end() &&
           !go_on(before, words) && !go_on(words, next);
}

// A part of a text that stands in one cell.
struct Part {
    double begin = 0;
    std::size_t row = 0;
    std::size_t line = 0;
    double blank = 0;            // the width of one
    std::optional<Rect> cell{};  // that lines make around it
    std::vector<DrawnCharacter> characters{};
};

// Tells what each text draws in which cell.
class TextParts {
  public:
    TextParts(const std::vector<DrawnText>& texts, const DrawnShapes& shapes)
        : texts_(texts), parts_(texts.size()) {
        read_words();
        std::map<int, std::vector<std::size_t>> by_direction;
        for (std::size_t i = 0; i < texts.size(); ++i)
            by_direction[texts[i].object.direction].push_back(i);
        for (const auto& [direction, own] : by_direction) {
            const Matrix turn = turned_for_reading(direction, false);
            const DrawnShapes turned = direction % 90 == 0 ? shapes.turned(turn) : DrawnShapes();
            add(own, find_table_grid(turned));
        }
    }

    // From left to right. Blanks at their ends belong to none.
    std::vector<Part> of(std::size_t text) const {
        std::vector<Part> parts = parts_[text];
        if (parts.empty()) return {Part()};
        std::ranges::sort(parts, {}, &Part::begin);
        const Matrix turn = turned_for_reading(texts_[text].object.direction, false);
        std::vector<DrawnCharacter> blanks;
        const Part* last = nullptr;
        for (const DrawnCharacter& character : texts_[text].characters) {
            blanks.push_back(character);
            if (draws_nothing(character)) continue;
            const double begin = turn.bounds(character.advance).left;
            const auto next = std::ranges::upper_bound(parts, begin, {}, &Part::begin);
            Part& part = next == parts.begin() ? parts.front() : *std::prev(next);
            part.characters.insert(part.characters.end(),
                                   &part == last ? blanks.begin() : std::prev(blanks.end()),
                                   blanks.end());
            blanks.clear();
            last = &part;
        }
        std::erase_if(parts, [](const Part& part) { return part.characters.empty(); });
        return parts;
    }

    // Whether it has a box for each letter.
    bool is_spelled(std::size_t text) const { return spelled_.contains(text); }

  private:
    void read_words() {
        std::map<const void*, std::ptrdiff_t>
            blanks;  // of each font: those drawn, less those left out
        bool is_behind_blank = false;
        std::optional<Word> last;
        for (const DrawnText& text : texts_) {
            std::vector<Word>& words = words_.emplace_back(words_of(text));
            const void* font = FPDFTextObj_GetFont(text.object.handle);
            for (Word& word : words) {
                word.font = font;
                if (&word == &words.front() && is_behind_blank)
                    word.blanks_before = std::max(word.blanks_before, 1);
                const bool is_near = last && std::abs(word.edges.left - last->edges.right -
                                                      word.size / 2) < word.size / 2;
                if (is_near) blanks[font] += word.blanks_before > 0 ? 1 : -1;
                last = word;
            }
            // PDFium tells nothing of a blank that is drawn alone.
            is_behind_blank = words.empty() || draws_nothing(text.characters.back());
        }
        for (Word& word : words_ | std::views::join) {
            if (blanks[word.font] <= 0) word.font = nullptr;
        }
        words_.emplace_back();  // behind the last one
    }

    // Texts that run one way.
    void add(const std::vector<std::size_t>& texts, const TableGrid& table) {
        // What stands below each other between the same lines. What nobody reads with
        // the others is apart.
        std::map<std::tuple<bool, double, double>, std::vector<Word>> columns;
        for (const std::size_t text : texts) {
            std::vector<Word> words = words_[text];
            if (has_boxes(words, words_[text == 0 ? texts_.size() : text - 1], words_[text + 1],
                          table)) {
                words.front().edges.right = words.back().edges.right;
                words.resize(1);
                spelled_.insert(text);
            }
            for (Word& word : words) {
                word.pieces = {{text, word.edges}};
                word.cell = table.cell_at({(word.edges.left + word.edges.right) / 2,
                                           word.baseline + middle_of_type * word.size});
                const Edges edges = word.cell ? Edges{word.cell->left, word.cell->right} : Edges();
                columns[{texts_[text].object.is_apart(), edges.left, edges.right}].push_back(
                    std::move(word));
            }
        }
        for (auto& [place, words] : columns)
            add_parts(find_columns(std::move(words), table.column_rules));
    }

    void add_parts(const std::vector<WordRow>& rows) {
        for (const WordRow& row : rows) {
            ++row_;
            std::vector<Word::Piece> pieces;  // so far
            for (const Word& word : row) {
                line_ += &word == &row.front() || word.begins_column;
                for (const Word::Piece& piece : word.pieces) {
                    pieces.push_back(piece);
                    std::vector<Part>& parts = parts_[piece.text];
                    if (parts.empty() || parts.back().line != line_ || follows_others(pieces))
                        parts.push_back({piece.edges.left, row_, line_, word.blank, word.cell});
                }
            }
        }
    }

    // Whether others stand between the last piece and the one before it of its text, such as signs
    // that come from another font.
    static bool follows_others(const std::vector<Word::Piece>& pieces) {
        const auto own = pieces.rbegin();
        const auto before =
            std::find_if(std::next(own), pieces.rend(),
                         [&](const Word::Piece& piece) { return piece.text == own->text; });
        return before != pieces.rend() && before != std::next(own) &&
               std::prev(before)->edges.left > before->edges.right - same_place &&
               std::next(own)->edges.right < own->edges.left + same_place;
    }

    const std::vector<DrawnText>& texts_;
    std::vector<std::vector<Word>> words_;  // of each text
    std::vector<std::vector<Part>> parts_;
    std::set<std::size_t> spelled_;
    std::size_t row_ = 0, line_ = 0;  // the last ones
};

}  // namespace

std::vector<TextObject> read_text_objects(const Page& page, TextReading reading,
                                          const DrawnShapes& shapes) {
    const std::vector<DrawnText> texts = DrawnTexts(page).read(reading);
    // A row that an edit has parted already has the ids that its cells would get.
    std::unordered_set<std::uint64_t> parted;
    for (const DrawnText& text : texts) {
        if (text.object.id >= next_cell_id) parted.insert(text.object.id % next_cell_id);
    }
    const TextParts all(texts, shapes);
    std::vector<TextObject> found;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const DrawnText& text = texts[i];
        if (std::ranges::all_of(text.characters, draws_nothing)) continue;
        std::vector<Part> parts = all.of(i);
        const bool was_parted = parted.contains(text.object.id % next_cell_id);
        if (parts.size() == 1 || was_parted) {
            parts.resize(1);
            parts.front().characters = text.characters;
        }
        if (all.is_spelled(i))
            std::erase_if(parts.front().characters, [](const DrawnCharacter& blank) {
                return draws_nothing(blank) && blank.advance.empty();
            });
        TextObject object = text.object;
        for (const Part& part : parts) {
            TextObject& cell = found.emplace_back(with_characters(object, part.characters));
            cell.row = part.row;
            cell.line = part.line;
            if (cell.blank <= 0) cell.blank = part.blank;
            cell.cell = part.cell;
            object.id += next_cell_id;
        }
        // The mark of an item and its text are no cells, nor are words with others between them.
        const std::span cells = std::span(found).last(parts.size());
        const bool is_item = cells.size() == 2 && is_item_mark(cells.front().text);
        const bool is_row = was_parted || (!is_item && cells.front().line != cells.back().line);
        for (TextObject& cell : cells)
            cell.is_cell = is_row;
    }
    return found;
}

}  // namespace orvan::pdf
