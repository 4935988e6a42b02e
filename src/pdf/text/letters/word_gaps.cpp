#include "word_gaps.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <ranges>
#include <span>
#include <utility>

#include "folding.h"
#include "pdf/text/page_model.h"
#include "reading_direction.h"

namespace orvan::pdf {

namespace {

// In type sizes: what is drawn further back doesn't go on with the letter before it.
constexpr double widest_overlap = 0.2;

struct Letter {
    DrawnText* text = nullptr;
    std::size_t index = 0;

    const DrawnCharacter& character() const { return text->characters[index]; }
    double size() const { return std::abs(text->object.size); }

    // The way that the letter is read.
    Edges edges_of(const DrawnCharacter& drawn) const {
        return Edges{drawn.advance.left, drawn.advance.right}.turned(
            is_right_to_left(character().code));
    }
    bool is_alphabetic() const { return u_isalpha(static_cast<UChar32>(character().code)) != 0; }
    bool is_alphanumeric() const { return u_isalnum(static_cast<UChar32>(character().code)) != 0; }
};

// Two letters that follow each other on a line.
struct Joint {
    Letter before;
    Letter next;
    double gap = 0;
    double least_blank = 0;
    bool are_letters = false;  // no figures or signs
    bool has_drawn_blank = false;

    // Beyond the spacing of the word's letters.
    bool is_blank(double spacing) const { return gap - spacing > least_blank; }
};

// None where they don't stand beside each other, or are read in different directions.
std::optional<Joint> join(const Letter& before, const Letter& next,
                          const std::vector<const DrawnCharacter*>& blanks) {
    const char32_t one = before.character().code, other = next.character().code;
    const int direction = next.text->object.direction;
    const double size = std::max(before.size(), next.size());
    if (direction % 90 != 0 || before.text->object.direction != direction ||
        is_right_to_left(one) != is_right_to_left(other) ||
        !are_on_one_line(before.character().origin.y, next.character().origin.y, size))
        return std::nullopt;
    const double begin = next.edges_of(next.character()).left;
    Joint joint{before, next, begin - next.edges_of(before.character()).right};
    if (joint.gap < -widest_overlap * size) return std::nullopt;
    joint.are_letters = before.is_alphabetic() && next.is_alphabetic();
    const bool has_none = is_without_blanks(one) || is_without_blanks(other);
    joint.least_blank = (has_none ? widest_spacing : widest_kern) * size;
    for (const DrawnCharacter* blank : blanks) {
        // PDFium adds blanks without width where there is room for one: at the end of that, or in
        // place of one that is drawn.
        const Edges own = next.edges_of(*blank);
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

// What drawn blanks and wide gaps enclose. Only where a program draws no blanks, that is several.
struct Word {
    std::size_t first = 0;  // of its joints
    std::size_t end = 0;
    bool begins_line = false;
    double spacing = -1;  // between its letters; below 0 where it has too few to tell
};

// Of letters and figures: half of their gaps are no wider. Below 0 where there are none.
double usual_gap(std::span<const Joint> word) {
    std::vector<double> gaps;
    for (const Joint& joint : word)
        if (!joint.has_drawn_blank && joint.before.is_alphanumeric() &&
            joint.next.is_alphanumeric())
            gaps.push_back(joint.gap);
    if (gaps.empty()) return -1;
    const auto usual = gaps.begin() + static_cast<std::ptrdiff_t>((gaps.size() - 1) / 2);
    std::ranges::nth_element(gaps, usual);
    return *usual;
}

// A kern or two may be narrower, and blanks are wider.
double spacing_of(std::span<const Joint> word) {
    std::vector<double> gaps;
    for (const Joint& joint : word) {
        if (joint.are_letters && !joint.has_drawn_blank) gaps.push_back(joint.gap);
    }
    // Of two gaps that differ, a kern may have taken one away: "Tel".
    const bool has_kern = gaps.size() == 2 &&
                          std::abs(gaps[0] - gaps[1]) > widest_kern / 2 * word.front().next.size();
    if (gaps.size() < 2 || has_kern) return -1;
    const auto usual = gaps.begin() + static_cast<std::ptrdiff_t>((gaps.size() - 1) / 4);
    std::ranges::nth_element(gaps, usual);
    return std::max(0.0, *usual);
}

std::vector<Joint> find_joints(std::vector<DrawnText>& texts, std::vector<Word>& words) {
    std::vector<Joint> joints;
    const auto begin_word = [&](bool begins_line) {
        words.push_back({.first = joints.size(), .begins_line = begins_line});
    };
    begin_word(true);
    std::optional<Letter> last;
    std::vector<const DrawnCharacter*> blanks;
    for (DrawnText& text : texts) {
        for (std::size_t i = 0; i < text.characters.size(); ++i) {
            if (draws_nothing(text.characters[i])) {
                blanks.push_back(&text.characters[i]);
                continue;
            }
            const Letter letter{&text, i};
            const auto before = std::exchange(last, letter);
            const std::vector<const DrawnCharacter*> between = std::exchange(blanks, {});
            if (before && letter.character().is_of_glyph(before->character())) {
                joints.push_back({*before, letter});
                words.back().end = joints.size();
                continue;
            }
            const auto joint = before ? join(*before, letter, between) : std::nullopt;
            if (!joint) {
                begin_word(true);
                continue;
            }
            if (joint->has_drawn_blank || joint->gap > widest_spacing * letter.size())
                begin_word(false);
            joints.push_back(*joint);
            words.back().end = joints.size();
        }
    }
    return joints;
}

}  // namespace

void find_word_gaps(std::vector<DrawnText>& texts) {
    std::vector<Word> words;
    const std::vector<Joint> joints = find_joints(texts, words);
    const auto joints_of = [&](const Word& word) {
        return std::span(joints).subspan(word.first, std::max(word.end, word.first) - word.first);
    };
    for (Word& word : words)
        word.spacing = spacing_of(joints_of(word));
    // Where a line's blanks are drawn, the gaps within its numbers are none.
    for (std::size_t i = 0; i < words.size(); ++i) {
        const std::size_t next = words[i].begins_line && i + 1 < words.size() ? i + 1 : i;
        const bool has_blanks = !words[next].begins_line && words[next].first < joints.size() &&
                                joints[words[next].first].has_drawn_blank;
        if (words[i].spacing < 0 && has_blanks) words[i].spacing = usual_gap(joints_of(words[i]));
    }
    // Short words are set as those beside them are.
    for (std::size_t i = 1; i < words.size(); ++i) {
        if (words[i].spacing < 0 && !words[i].begins_line) words[i].spacing = words[i - 1].spacing;
    }
    for (const Word& word : words | std::views::reverse) {
        const double spacing = std::max(0.0, word.spacing);
        for (const Joint& joint : joints_of(word) | std::views::reverse) {
            joint.before.text->object.spacing = joint.next.text->object.spacing = spacing;
            if (joint.before.text == joint.next.text) set_blank(joint, joint.is_blank(spacing));
        }
    }
}

}  // namespace orvan::pdf
