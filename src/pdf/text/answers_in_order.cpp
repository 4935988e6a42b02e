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
    const std::u32string told = code_points(shown.told);
    TextBlock block;
    std::u32string drawn;
    std::vector<NormRect> boxes;
    for (const TextBlock& part : shown.drawn) {
        block.bbox = drawn.empty() ? part.bbox : united(block.bbox, part.bbox);
        if (!drawn.empty()) drawn += U' ';
        for (const TextCharacter& letter : build_character_table(part.runs)) {
            drawn += letter.code;
            if (!is_white_space(letter.code)) boxes.push_back(letter.box.value_or(part.bbox));
        }
    }
    const auto blanks_in = [](const std::u32string& text) {
        return std::ranges::count_if(text, is_white_space);
    };
    if (drawn.empty()) {  // nobody knows more of the places of its letters
        block.bbox = shown.whole.value_or(NormRect());
        boxes.assign(told.size(), block.bbox);
    } else if (boxes.empty() || blanks_in(drawn) <= blanks_in(told) ||
               without_blanks(drawn) != without_blanks(told)) {
        return std::nullopt;
    }
    TextRun& run = block.runs.emplace_back();
    run.text = shown.told;
    std::size_t next = 0;
    for (const char32_t letter : told) {
        // Blanks take no room of their own.
        const bool is_blank = is_white_space(letter);
        NormRect box = boxes[is_blank ? std::max<std::size_t>(next, 1) - 1 : next++];
        if (is_blank) box.width = 0;
        run.char_boxes.push_back(box);
    }
    block.place.lines.emplace_back();
    return block;
}

void mark_row(TextRun& run, std::string_view sign) {
    run.text.insert(run.text.starts_with('\n') ? 1 : 0, std::string(sign) + " ");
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
            if (option->is_chosen) mark_row(*run, tick);
            options = {option + 1, options.end()};
        }
    }
}

// Each form has signs of its own for its buttons, or draws them.
void mark_button(AnnotationText& button, std::string_view sign) {
    const bool has_words = std::ranges::any_of(
        button.drawn, [](const TextBlock& block) { return block_text(block).size() > 1; });
    if (has_words) return mark_row(button.drawn.front().runs.front(), sign);
    button.drawn.clear();
    button.told = sign;
}

PageTextLayout blocks_of(AnnotationText shown) {
    tick_chosen(shown.drawn, shown.options);
    if (shown.is_on) mark_button(shown, *shown.is_on ? tick : empty_box);
    if (shown.told.empty()) return std::move(shown.drawn);
    std::optional<TextBlock> told = read_as_told(shown);
    return told ? PageTextLayout{std::move(*told)} : std::move(shown.drawn);
}

// By rows, and from left to right in them. What was filled in differs in height, its fields don't.
std::pair<long, float> place_in_reading(const AnnotationText& shown) {
    constexpr float rows = 150;  // on a page of any size
    NormRect place = shown.whole.value_or(NormRect());
    if (!shown.whole && !shown.drawn.empty()) place = shown.drawn.front().bbox;
    return {std::lround((place.y + place.height / 2) * rows), place.x};
}

// Of the page, or what was filled in somewhere.
struct SeenWord {
    std::size_t text = 0;     // of the page, or among the answers
    std::uint32_t first = 0;  // of its characters, with the blanks before it
    NormRect place{};         // none when it is nothing to read
    bool is_answer = false;
};

class ReadingOrder {
  public:
    explicit ReadingOrder(PageTextLayout page) : page_(std::move(page)) {
        for (std::size_t text = 0; text < page_.size(); ++text)
            add_words(text, build_character_table(page_[text].runs));
    }

    // At the place of its field, where it has one.
    void add(PageTextLayout answer, const NormRect& place) {
        // The page may have a box of its own there.
        const auto is_there = [&](const SeenWord& word) {
            const double x = word.place.x + word.place.width / 2 - place.x;
            const double y = word.place.y + word.place.height / 2 - place.y;
            return !word.is_answer && x > 0 && x < place.width && y > 0 && y < place.height;
        };
        if (answer[0].runs[0].text == empty_box && std::ranges::any_of(words_, is_there)) return;
        words_.insert(words_.begin() + place_in_order(place), {answers_.size(), 0, place, true});
        answers_.push_back(std::move(answer));
    }

    PageTextLayout take() {
        PageTextLayout all, answers;
        const auto insert_before = [&](std::ptrdiff_t texts) {
            all.insert(all.end() - texts, std::move_iterator(answers.begin()),
                       std::move_iterator(answers.end()));
            answers.clear();
        };
        for (const SeenWord& word : words_) {
            if (word.is_answer) {
                std::ranges::move(answers_[word.text], std::back_inserter(answers));
                continue;
            }
            for (TextBlock& answer : answers)
                answer.before_character = word.first;
            insert_before(word.first > 0 ? 1 : 0);
            if (word.first == 0) all.push_back(std::move(page_[word.text]));
        }
        insert_before(0);
        return all;
    }

  private:
    // What runs another way is one word. Strokes to write on are none.
    void add_words(std::size_t text, const CharacterTable& letters) {
        const bool is_level = page_[text].place.direction == 0 && !page_[text].right_to_left;
        const auto size = static_cast<std::uint32_t>(letters.size());
        std::uint32_t first = 0, end = 0;
        do {
            while (end < size && is_white_space(letters[end].code))
                ++end;
            const bool is_empty = end < size && is_to_write_on(letters, end);
            while (end < size && (!is_level || (!is_white_space(letters[end].code) &&
                                                is_to_write_on(letters, end) == is_empty)))
                ++end;
            const auto places = line_rects(letters, first, end);
            const bool is_read = !is_empty && !places.empty();
            words_.push_back({text, first, is_read ? places.front() : NormRect()});
            first = end;
        } while (end < size);
    }

    // "Name: ______"
    static bool is_to_write_on(const CharacterTable& letters, std::size_t i) {
        const char32_t sign = letters[i].code;
        return (sign == U'_' || sign == U'.') &&
               ((i > 0 && letters[i - 1].code == sign) ||
                (i + 1 < letters.size() && letters[i + 1].code == sign));
    }

    // With the nearest on its line, or else below the one above and what is beside that.
    std::ptrdiff_t place_in_order(const NormRect& place) const {
        auto found = words_.end();
        double nearest = INFINITY;
        std::size_t covered = 0;
        for (auto word = words_.begin(); word != words_.end(); ++word) {
            const NormRect& own = word->place;
            const double bottom = own.y + own.height, right = own.x + own.width;
            const bool is_level = are_level(own, place);
            if (own.width <= 0 || (!is_level && bottom > place.y + place.height / 2)) continue;
            // What is beside it comes first.
            const double gap =
                std::max({0.0, place.x - right, double{own.x} - place.x - place.width});
            const double distance = is_level ? gap : 1 + gap + place.y - bottom;
            if (distance == 0 && !word->is_answer) ++covered;
            if (distance > nearest) continue;
            nearest = distance;
            found = word;
        }
        if (found == words_.end()) return 0;
        const SeenWord neighbour = *found;
        const bool is_below = !are_level(neighbour.place, place);
        if (is_below || neighbour.place.x < place.x + place.width / 2) ++found;
        const auto goes_on = [&](const SeenWord& word) {
            // A stamp lies over several words.
            return covered > 1 ? !word.is_answer && word.text == neighbour.text
                               : is_below && (word.place.width <= 0 ||
                                              are_level(word.place, neighbour.place));
        };
        return std::find_if_not(found, words_.end(), goes_on) - words_.begin();
    }

    PageTextLayout page_;
    std::vector<PageTextLayout> answers_;
    std::vector<SeenWord> words_;  // as they are read
};

}  // namespace

PageTextLayout with_annotation_texts(PageTextLayout page, std::vector<AnnotationText> annotations) {
    if (annotations.empty()) return page;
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
