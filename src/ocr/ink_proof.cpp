#include "ink_proof.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "base/unicode.h"
#include "letter_ink.h"

namespace orvan::ocr {

namespace {

// What may have been meant wherever something else was read.
constexpr std::u32string_view usual_letters =
    U"0123456789.,-/$€ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyzČĆŠŽĐčćšžđ";

// Pairs that their neighbours tell apart, and not their ink.
bool is_alike(char32_t one, char32_t other) {
    return std::ranges::any_of(std::array{dashes, std::u32string_view(U"1lI")}, [&](auto names) {
        return names.find(one) != names.npos && names.find(other) != names.npos;
    });
}

// In squares of ink.
float whole(const Ink& ink) {
    return overlap(ink, 0, ink);
}

// What one has where the other has less all around: an accent, say, or a comma between two letters.
// Edges may lie a little off.
Ink beyond(const Ink& ink, const Ink& other, std::ptrdiff_t reach) {
    Ink out = ink;
    for (std::ptrdiff_t i = 0; i < std::ssize(out.values); ++i) {
        float& value = out.values[static_cast<std::size_t>(i)];
        for (std::ptrdiff_t x = -reach; x <= reach && value > 0; ++x) {
            for (std::ptrdiff_t y = -reach; y <= reach; ++y)
                value = std::min(value, ink.at(i) - other.at(i + x * ink.height + y));
        }
        value = std::max(value, 0.0F);
    }
    return out;
}

// What would make another letter of one.
struct Change {
    Ink ink{};
    std::ptrdiff_t at = 0;  // from the first pixel of the letter
    float size = 0;
};

Change change_between(const Ink& letter, const Ink& other) {
    const std::ptrdiff_t room = other.width() + 4, width = letter.width() + 2 * room;
    Ink blank{letter.height, std::vector<float>(static_cast<std::size_t>(width * letter.height))};
    Change change{blank, -room * letter.height};
    add(blank, -change.at, letter);
    const std::ptrdiff_t middle = (width - other.width()) / 2 * letter.height;
    add(change.ink, best_place(blank, middle, other, 3), other);
    add(change.ink, 0, blank, -1);
    change.size = whole(change.ink);
    return change;
}

struct Entry;

struct Letter : PlacedLetter {
    const Entry* word = nullptr;
    float doubt = 0;  // 1 when something else stands there
};

struct Entry {
    SeenWord* seen = nullptr;
    Ink ink{};
    std::vector<Letter> letters{};
    Ink rest{};  // of the ink, without its letters
};

// The words of a page that are set alike.
class Type {
  public:
    Type(const Image& picture, const std::vector<SeenWord*>& words)
        : drawn_(words.front()->typeface->program, words.front()->size),
          full_stop_(whole(drawn_.letter(U'.'))) {
        entries_.reserve(words.size());
        for (SeenWord* seen : words) {
            Entry& entry = entries_.emplace_back(
                seen, ink_of_word(picture, seen->word, seen->darkness, drawn_));
            const std::u32string text = code_points(seen->word.text);
            for (const PlacedLetter& letter : place_letters(entry.ink, text, drawn_).letters)
                entry.letters.push_back({letter, &entry});
            for (Letter& letter : entry.letters)
                found_[letter.name].push_back(&letter);
        }
    }

    void prove() {
        judge();
        for (int round = 0; round < 2; ++round) {
            for (const auto& [name, letters] : found_)
                learn(name, letters);
            judge();
        }
        for (const Entry& entry : entries_)
            entry.seen->is_proven = std::ranges::all_of(
                entry.letters, [](const Letter& letter) { return letter.doubt < 0.4F; });
    }

  private:
    std::ptrdiff_t reach() const { return static_cast<std::ptrdiff_t>(drawn_.size() / 20); }

    // As in the typeface, as long as the page doesn't tell.
    const Ink& look_of(char32_t name) {
        const auto known = looks_.find(name);
        return known == looks_.end() ? drawn_.letter(name) : known->second;
    }

    // What the letters of one name have in common, pixel by pixel. Those that are proven already
    // tell it best, if there are some. A few tell nothing.
    void learn(char32_t name, const std::vector<Letter*>& letters) {
        constexpr std::size_t enough = 3;
        if (letters.size() < enough) return;
        std::vector<Letter*> samples = letters;
        std::ranges::stable_sort(samples, {}, &Letter::doubt);
        samples.resize(std::max(enough, samples.size() / 2));
        Ink look = look_of(name);
        std::vector<float> values(samples.size());
        for (std::ptrdiff_t i = 0; i < std::ssize(look.values); ++i) {
            float& value = look.values[static_cast<std::size_t>(i)];
            std::ranges::transform(samples, values.begin(), [&](const Letter* letter) {
                return letter->word->rest.at(letter->at + i) + value;
            });
            value = middle_of(values);
        }
        if (is_that(name, look)) looks_[name] = look;
    }

    // Whether it is no other letter that has been read as this one all over the page.
    bool is_that(char32_t name, Ink look) {
        const Ink& drawn = drawn_.letter(name);
        add(look, 0, drawn, -1);
        return std::ranges::none_of(usual_letters, [&](char32_t other) {
            if (other == name || is_alike(name, other)) return false;
            const Change change = change_between(drawn, drawn_.letter(other));
            return overlap(look, change.at, change.ink) > change.size / 2;
        });
    }

    void judge() {
        for (Entry& entry : entries_)
            explain(entry);
        for (const auto& [name, letters] : found_)
            compare(name, letters);
    }

    // No ink may be left over or be missing.
    void explain(Entry& entry) {
        entry.rest = entry.ink;
        for (const Letter& letter : entry.letters)
            add(entry.rest, letter.at, look_of(letter.name), -1);
        for (Letter& letter : entry.letters) {
            const Ink& look = look_of(letter.name);
            add(entry.rest, letter.at, look);
            letter.at = best_place(entry.rest, letter.at, look, 1);
            add(entry.rest, letter.at, look, -1);
        }
        Ink drawn = entry.ink;
        add(drawn, 0, entry.rest, -1);
        const Ink more = beyond(entry.ink, drawn, reach()),
                  less = beyond(drawn, entry.ink, reach());
        std::ptrdiff_t begin = 0;
        for (std::size_t i = 0; i < entry.letters.size(); ++i) {
            const bool is_last = i + 1 == entry.letters.size();
            const std::ptrdiff_t end =
                is_last ? std::ssize(entry.ink.values) : entry.letters[i + 1].at;
            float too_much = 0, too_little = 0;
            for (; begin < end; ++begin) {
                too_much += more.at(begin) * more.at(begin);
                too_little += less.at(begin) * less.at(begin);
            }
            entry.letters[i].doubt =
                is_last && is_one_too_many(entry) ? 1 : std::max(too_much, too_little) / full_stop_;
        }
    }

    // A blurred edge looks like a full stop, but the word would be wider with one.
    bool is_one_too_many(const Entry& entry) const {
        std::u32string text = code_points(entry.seen->word.text);
        const double width = entry.seen->word.box.width(), whole = drawn_.places_of(text).back();
        text.pop_back();
        return !text.empty() && width < (whole + drawn_.places_of(text).back()) / 2;
    }

    // The ink has to be nearer to this letter than to any other.
    void compare(char32_t name, const std::vector<Letter*>& letters) {
        const Ink& drawn = drawn_.letter(name);
        std::u32string others(usual_letters);
        for (const auto& [other, found] : found_)
            others += other;
        for (const char32_t other : others) {
            if (other == name || is_alike(name, other)) continue;
            const Change change = change_between(drawn, drawn_.letter(other));
            if (change.size < full_stop_ / 4) continue;  // as l and I in some typefaces
            // How far each has gone that way. Where they are spread, the picture hardly sets the
            // two apart.
            std::vector<float> ways, spread;
            for (const Letter* letter : letters) {
                ways.push_back(overlap(letter->word->rest, letter->at + change.at, change.ink) /
                               change.size);
                spread.push_back(std::abs(ways.back()));
            }
            const auto quarter = spread.begin() + std::ssize(spread) / 4;  // others may be misread
            std::ranges::nth_element(spread, quarter);
            const float unsure = 1.4F * *quarter;
            for (std::size_t i = 0; i < letters.size(); ++i)
                letters[i]->doubt = std::max(letters[i]->doubt, ways[i] + unsure);
        }
    }

    DrawnLetters drawn_;
    const float full_stop_;  // in squares of ink: what is far less than that tells nothing
    std::vector<Entry> entries_;
    std::map<char32_t, std::vector<Letter*>> found_;
    std::map<char32_t, Ink> looks_;  // of each name that the page tells
};

// What stands before the last two digits of an amount; 0 in dates and other words.
char decimal_sign(std::string_view text) {
    char sign = 0;
    std::size_t digits = 0;  // behind it
    for (const char c : text) {
        if (c >= '0' && c <= '9') {
            ++digits;
        } else if (sign != 0 && digits != 3) {
            return 0;
        } else {
            sign = c == '.' || c == ',' ? c : '\0';
            digits = 0;
        }
    }
    return digits == 2 ? sign : '\0';
}

// The amounts of a page are written alike, and blurred points and commas look so, too.
void doubt_signs(std::vector<SeenWord>& words) {
    std::map<char, std::size_t> count;
    for (const SeenWord& seen : words)
        ++count[decimal_sign(seen.word.text)];
    for (SeenWord& seen : words) {
        const std::string& text = seen.word.text;
        const char sign = decimal_sign(text);
        const bool has_digits = text.find_first_of("0123456789") != text.npos;
        if ((sign != 0 && 4 * count[sign] < 3 * (count['.'] + count[','])) ||
            (has_digits && text.find_first_of("~|") != text.npos))  // a minus, a line beside it
            seen.is_proven = false;
    }
}

}  // namespace

void prove_words(const Image& picture, std::vector<SeenWord>& words) {
    std::map<std::pair<const Typeface*, double>, std::vector<SeenWord*>> set_alike;
    for (SeenWord& seen : words) {
        if (seen.typeface != nullptr) set_alike[{seen.typeface, seen.size}].push_back(&seen);
    }
    for (const auto& [type, members] : set_alike)
        Type(picture, members).prove();
    doubt_signs(words);
}

}  // namespace orvan::ocr
