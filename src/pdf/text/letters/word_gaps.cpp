#include "word_gaps.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <utility>

#include "base/text_order.h"
#include "folding.h"
#include "pdf/text/page_model.h"

namespace orvan::pdf {

namespace {

// Two letters that follow each other on a line.
struct Joint {
    DrawnLetter before;
    DrawnLetter next;
    double gap = 0;
    double least_blank = 0;    // beyond the spacing of the word's letters
    bool are_letters = false;  // or figures, but no signs
    bool has_drawn_blank = false;
};

// None where they don't stand beside each other, or are read in different directions.
std::optional<Joint> join(const DrawnLetter& before, const DrawnLetter& next,
                          const std::vector<const DrawnCharacter*>& blanks) {
    const char32_t one = before.character().code, other = next.character().code;
    const int direction = next.text->object.direction;
    const double size = std::max(before.size(), next.size());
    if (direction % 90 != 0 || before.text->object.direction != direction ||
        is_right_to_left(one) != is_right_to_left(other) ||
        !are_on_one_line(before.character().origin.y, next.character().origin.y, size))
        return std::nullopt;
    const auto edges_of = [&](const DrawnCharacter& drawn) {  // the way that they are read
        return Edges{drawn.advance.left, drawn.advance.right}.turned(is_right_to_left(other));
    };
    const double begin = edges_of(next.character()).left;
    Joint joint{before, next, begin - edges_of(before.character()).right};
    joint.are_letters = u_isalnum(one) && u_isalnum(other);
    const bool has_none = is_without_blanks(one) || is_without_blanks(other);
    joint.least_blank = (has_none ? widest_spacing : widest_kern) * size;
    for (const DrawnCharacter* blank : blanks) {
        // PDFium adds blanks without width where there is room for one: at the end of that, or in
        // place of one that is drawn.
        const Edges own = edges_of(*blank);
        if (own.right <= own.left && begin - own.left < joint.least_blank) continue;
        joint.has_drawn_blank = true;
        joint.gap = begin - own.left;
        break;
    }
    return joint;
}

void set_blank(const Joint& joint, bool is_blank) {
    std::vector<DrawnCharacter>& own = joint.next.text->characters;
    const auto next = own.begin() + static_cast<std::ptrdiff_t>(joint.next.index);
    const auto first = own.begin() + static_cast<std::ptrdiff_t>(joint.before.index) + 1;
    if (!is_blank) {
        own.erase(first, next);
    } else if (first == next) {
        DrawnCharacter blank = *next;
        blank.code = U' ';
        blank.box.right = blank.box.left;
        blank.advance.right = blank.advance.left;
        own.insert(next, blank);
    }
}

// What drawn blanks and wide gaps enclose, with the gap in front of it. Only where a program draws
// no blanks, that is several.
struct Word {
    std::vector<Joint> joints{};
    bool begins_line = false;
    double spacing = -1;  // between its letters; below 0 where it has too few to tell

    bool is_behind_drawn_blank() const { return !joints.empty() && joints.front().has_drawn_blank; }
};

// A kern or two may be narrower, and blanks are wider. Below 0 where too little tells: one of two
// gaps may be a blank, unless those of its line are drawn.
double spacing_of(const std::vector<Joint>& word, bool has_drawn_blanks) {
    std::vector<double> gaps;
    for (const Joint& joint : word) {
        if (joint.are_letters && !joint.has_drawn_blank) gaps.push_back(joint.gap);
    }
    if (gaps.size() < (has_drawn_blanks ? 1 : 3)) return -1;
    return std::max(0.0, nth_of(gaps, (gaps.size() - 1) / 4));
}

std::vector<Word> find_words(std::vector<DrawnText>& texts) {
    std::vector<Word> words(1, {.begins_line = true});
    std::optional<DrawnLetter> last;
    std::vector<const DrawnCharacter*> blanks;
    for (DrawnText& text : texts) {
        for (std::size_t i = 0; i < text.characters.size(); ++i) {
            if (draws_nothing(text.characters[i])) {
                blanks.push_back(&text.characters[i]);
                continue;
            }
            const DrawnLetter letter{&text, i};
            const auto before = std::exchange(last, letter);
            const std::vector<const DrawnCharacter*> between = std::exchange(blanks, {});
            if (before && letter.character().is_of_glyph(before->character())) {
                words.back().joints.push_back({*before, letter});
                continue;
            }
            const auto joint = before ? join(*before, letter, between) : std::nullopt;
            if (!joint || joint->has_drawn_blank || joint->gap > widest_spacing * letter.size())
                words.push_back({.begins_line = !joint});
            if (joint) words.back().joints.push_back(*joint);
        }
    }
    return words;
}

}  // namespace

void find_word_gaps(std::vector<DrawnText>& texts) {
    std::vector<Word> words = find_words(texts);
    for (std::size_t i = 0; i < words.size(); ++i) {
        const std::size_t next = words[i].begins_line && i + 1 < words.size() ? i + 1 : i;
        words[i].spacing = spacing_of(words[i].joints, words[next].is_behind_drawn_blank());
        // Short words are set as those beside them are.
        if (words[i].spacing < 0 && !words[i].begins_line) words[i].spacing = words[i - 1].spacing;
    }
    for (const Word& word : words | std::views::reverse) {
        const double spacing = std::max(0.0, word.spacing);
        for (const Joint& joint : word.joints | std::views::reverse) {
            joint.before.text->object.spacing = joint.next.text->object.spacing = spacing;
            if (joint.before.text == joint.next.text)
                set_blank(joint, joint.gap - spacing > joint.least_blank);
        }
    }
}

}  // namespace orvan::pdf
