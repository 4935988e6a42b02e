#include <algorithm>
#include <cmath>

#include "annotation_texts.h"
#include "base/unicode.h"
#include "letters/folding.h"
#include "search/line_rects.h"
#include "search/matching.h"

namespace orvan::pdf {

namespace {

std::u32string without_blanks(std::u32string text) {
    std::erase_if(text, is_white_space);
    return text;
}

// Cells and stretched lines part the letters of what was filled in: people read it as it was typed.
// None when it can be read as it is drawn, or says something else, such as an amount with its
// currency.
std::optional<TextBlock> read_as_told(const AnnotationText& shown) {
    std::u32string drawn;
    std::vector<NormRect> boxes;
    for (const TextBlock& block : shown.drawn) {
        if (!drawn.empty()) drawn += U' ';
        for (const TextCharacter& letter : build_character_table(block.runs)) {
            drawn += letter.code;
            if (!is_white_space(letter.code)) boxes.push_back(letter.box.value_or(block.bbox));
        }
    }
    const std::u32string told = code_points(shown.told);
    const auto blanks_in = [](const std::u32string& text) {
        return std::ranges::count_if(text, is_white_space);
    };
    if (boxes.empty() || blanks_in(drawn) <= blanks_in(told) ||
        without_blanks(drawn) != without_blanks(told)) {
        return std::nullopt;
    }
    TextBlock block = shown.drawn.front();
    block.runs.resize(1);
    block.place.lines.resize(1);
    TextRun& run = block.runs.front();
    run.text = shown.told;
    run.char_boxes.clear();
    std::size_t next = 0;
    for (const char32_t letter : told) {
        // Blanks take no room of their own.
        const bool is_blank = is_white_space(letter);
        NormRect box = boxes[is_blank ? std::max<std::size_t>(next, 1) - 1 : next++];
        if (is_blank) box.width = 0;
        run.char_boxes.push_back(box);
    }
    for (const TextBlock& other : shown.drawn)
        block.bbox = united(block.bbox, other.bbox);
    return block;
}

void tick_row(TextRun& run) {
    run.text.insert(run.text.starts_with('\n') ? 1 : 0, std::string(tick) + " ");
    if (run.char_boxes.empty()) return;
    NormRect place = run.char_boxes.front();
    place.width = 0;
    run.char_boxes.insert(run.char_boxes.begin(), 2, place);
}

// A list shows its options in their order.
void tick_chosen(PageTextLayout& rows, std::span<const AnnotationText::Option> options) {
    const auto letters = [](const AnnotationText::Option& option) {
        return without_blanks(code_points(option.label));
    };
    for (TextBlock& block : rows) {
        for (auto run = block.runs.begin(), end = run; run != block.runs.end(); run = end) {
            std::string text = run->text;
            for (++end; end != block.runs.end() && !end->text.starts_with('\n'); ++end)
                text += end->text;
            const std::u32string row = without_blanks(code_points(text));
            const auto option = std::ranges::find(options, row, letters);
            if (option == options.end()) continue;
            if (option->is_chosen) tick_row(*run);
            options = {option + 1, options.end()};
        }
    }
}

// Each form has a sign of its own for a button that is on, or draws one.
void tick_button(AnnotationText& button) {
    const bool has_words = std::ranges::any_of(
        button.drawn, [](const TextBlock& block) { return block_text(block).size() > 1; });
    if (has_words) return tick_row(button.drawn.front().runs.front());
    button.drawn.clear();
    button.told = tick;
}

PageTextLayout blocks_of(AnnotationText shown) {
    tick_chosen(shown.drawn, shown.options);
    if (shown.is_on) tick_button(shown);
    if (std::optional<TextBlock> told = read_as_told(shown)) return {std::move(*told)};
    if (!shown.drawn.empty() || shown.told.empty()) return std::move(shown.drawn);
    TextBlock block;
    block.bbox = shown.whole.value_or(NormRect());
    TextRun& run = block.runs.emplace_back();
    run.text = std::move(shown.told);
    // Nobody knows more of the places of its letters.
    run.char_boxes.assign(code_points(run.text).size(), block.bbox);
    for (std::size_t i = 0; i < run.char_boxes.size(); ++i) {
        NormRect& box = run.char_boxes[i];
        box.width /= static_cast<float>(run.char_boxes.size());
        box.x += box.width * static_cast<float>(i);
    }
    block.place.lines.emplace_back();
    return {std::move(block)};
}

// By rows, and from left to right in them. What was filled in differs in height, its fields don't.
std::pair<long, float> place_in_reading(const AnnotationText& shown) {
    constexpr float rows = 150;  // on a page of any size
    NormRect place = shown.whole.value_or(NormRect());
    if (!shown.whole && !shown.drawn.empty()) place = shown.drawn.front().bbox;
    return {std::lround((place.y + place.height / 2) * rows), place.x};
}

// What is read in one go: a line of the page, its words before or behind what was filled in among
// them, or that itself.
struct SeenLine {
    bool is_answer = false;
    std::size_t text = 0;     // of the page, or among the answers
    std::uint32_t first = 0;  // of its characters
    std::uint32_t end = 0;
    NormRect place{};
};

class ReadingOrder {
  public:
    explicit ReadingOrder(PageTextLayout page) : page_(std::move(page)) {
        for (const TextBlock& block : page_) {
            const CharacterTable& letters =
                letters_.emplace_back(build_character_table(block.runs));
            const auto end = static_cast<std::uint32_t>(letters.size());
            lines_.push_back({false, letters_.size() - 1, 0, end});
            for (std::uint32_t i = 1; i < end; ++i)
                if (letters[i].code == U'\n') part(lines_.size() - 1, i);
        }
        std::ranges::for_each(lines_, [&](SeenLine& line) { measure(line); });
    }

    // At the place of its field, where it has one.
    void add(PageTextLayout answer, const NormRect& place) {
        const SeenLine line{true, answers_.size(), 0, 0, place};
        lines_.insert(lines_.begin() + place_in_order(place), line);
        answers_.push_back(std::move(answer));
    }

    PageTextLayout take() {
        PageTextLayout all, answers;
        const auto insert_before = [&](std::ptrdiff_t texts) {
            all.insert(all.end() - texts, std::move_iterator(answers.begin()),
                       std::move_iterator(answers.end()));
            answers.clear();
        };
        for (const SeenLine& line : lines_) {
            if (line.is_answer) {
                std::ranges::move(answers_[line.text], std::back_inserter(answers));
                continue;
            }
            for (TextBlock& answer : answers)
                answer.before_character = line.first;
            insert_before(line.first > 0 ? 1 : 0);
            if (line.first == 0) all.push_back(std::move(page_[line.text]));
        }
        insert_before(0);
        return all;
    }

  private:
    void part(std::size_t index, std::uint32_t character) {
        SeenLine rest = lines_[index];
        lines_[index].end = rest.first = character;
        lines_.insert(lines_.begin() + static_cast<std::ptrdiff_t>(index) + 1, rest);
    }

    void measure(SeenLine& line) const {
        const auto places = line_rects(letters_[line.text], line.first, line.end);
        line.place = places.empty() ? NormRect() : places.front();
    }

    // With the nearest on its line, or else below the one above and what is beside that.
    std::ptrdiff_t place_in_order(const NormRect& place) {
        std::size_t found = 0;
        double nearest = INFINITY;
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            const NormRect& line = lines_[i].place;
            const double bottom = line.y + line.height, right = line.x + line.width;
            const bool is_level = are_level(line, place);
            if (line.width <= 0 || (!is_level && bottom > place.y + place.height / 2)) continue;
            // What is beside it comes first.
            const double gap =
                std::max({0.0, place.x - right, double{line.x} - place.x - place.width});
            const double distance = is_level ? gap : 1 + gap + place.y - bottom;
            if (distance > nearest) continue;
            nearest = distance;
            found = i;
        }
        if (nearest == INFINITY) return 0;
        const NormRect neighbour = lines_[found].place;
        const bool is_below = !are_level(neighbour, place);
        if (is_below || parts_line(found, place) || neighbour.x < place.x + place.width / 2)
            ++found;
        while (is_below && found < lines_.size() && are_level(lines_[found].place, neighbour))
            ++found;
        return static_cast<std::ptrdiff_t>(found);
    }

    // "Car: [x] yes [ ] no". Not where the answer lies over the words, as stamps do. Dots and
    // strokes are there to write on.
    bool parts_line(std::size_t index, const NormRect& answer) {
        const SeenLine line = lines_[index];
        if (line.is_answer || page_[line.text].right_to_left ||
            page_[line.text].place.direction != 0)
            return false;
        const CharacterTable& letters = letters_[line.text];
        const auto is_to_write_on = [&](std::uint32_t i) {
            return letters[i].code == U'_' || letters[i].code == U'.';
        };
        const float middle = answer.x + answer.width / 2;
        std::uint32_t behind = line.end, covered = 0;
        for (std::uint32_t i = line.end; i-- > line.first;) {
            const NormRect* box = visible_box(letters[i]);
            if (!box) continue;
            const bool is_empty = is_to_write_on(i);
            if (!is_empty && std::abs(box->x + box->width / 2 - middle) < answer.width / 2)
                ++covered;
            if (is_empty ? box->x + box->width > answer.x : box->x >= middle) behind = i;
        }
        while (behind < line.end && behind > line.first && is_to_write_on(behind - 1) &&
               is_to_write_on(behind))
            --behind;
        if (covered > 1 || behind == line.end || behind == line.first) return false;
        part(index, behind);
        measure(lines_[index]);
        measure(lines_[index + 1]);
        return true;
    }

    PageTextLayout page_;
    std::vector<CharacterTable> letters_;  // of its texts
    std::vector<PageTextLayout> answers_;
    std::vector<SeenLine> lines_;  // as they are read
};

}  // namespace

PageTextLayout with_annotation_texts(PageTextLayout page, std::vector<AnnotationText> annotations) {
    std::ranges::stable_sort(annotations, {}, place_in_reading);
    ReadingOrder order(std::move(page));
    std::uint64_t next_id = first_annotation_id;
    for (AnnotationText& annotation : annotations) {
        const std::optional<NormRect> field = annotation.whole;
        PageTextLayout blocks = blocks_of(std::move(annotation));
        if (blocks.empty()) continue;
        for (TextBlock& block : blocks) {
            block.id = next_id;
            block.object_ids.assign(block.runs.size(), 0);
            for (std::uint64_t& id : block.object_ids)
                id = next_id++;
        }
        const NormRect place = field.value_or(blocks.front().bbox);
        order.add(std::move(blocks), place);
    }
    return order.take();
}

}  // namespace orvan::pdf
