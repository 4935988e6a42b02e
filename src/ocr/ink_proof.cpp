#include "ink_proof.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <map>
#include <numeric>
#include <span>

#include "base/unicode.h"
#include "letter_ink.h"

namespace orvan::ocr {

namespace {

constexpr float never = std::numeric_limits<float>::lowest();
constexpr float hardly_any = 0.1F;                              // ink
constexpr std::u32string_view dashes = U"\u2212-\u2013\u2014";  // the first one is a minus

// What may have been meant wherever something else was read.
constexpr std::u32string_view usual_letters =
    U"0123456789.,-/$€ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyzČĆŠŽĐčćšžđ";

bool is_dash(char32_t name) {
    return dashes.find(name) != dashes.npos;
}

// Columns of a word's ink; the end is exclusive.
struct Place {
    std::ptrdiff_t begin = 0, end = 0;
    std::ptrdiff_t length() const { return end - begin; }
};

// A letter of a word, cut out, with some blank columns beside it.
struct Letter {
    char32_t name = 0;
    Ink ink{};
    std::ptrdiff_t cut_at = 0;  // the pixel of the word's ink where this one begins
    std::ptrdiff_t at = 0;      // the pixel where what it should look like begins
    float more = 0;             // ink, in squares, than the word's letters have
    bool is_proven = false;
};

struct Entry {
    std::size_t index = 0;  // of the word
    std::u32string text;
    Ink ink{};
    std::vector<Place> places{};  // of its letters; none when there is no room for so many
    std::vector<Letter> letters{};
};

// In squares of ink.
float whole(const Ink& ink) {
    return overlap(ink, 0, ink);
}

// Of what both have: 1 where they are the same, however dark.
float common_share(const Ink& ink, std::ptrdiff_t at, const Ink& letter) {
    const float common = overlap(ink, at, letter);
    return common * common / std::max(whole(ink) * whole(letter), 1.0F);
}

Ink with_room(const Ink& letter, std::ptrdiff_t columns) {
    const auto blank = static_cast<std::size_t>(columns * letter.height);
    Ink ink = letter;
    ink.values.insert(ink.values.begin(), blank, 0);
    ink.values.insert(ink.values.end(), blank, 0);
    return ink;
}

// The pixel near this one from which on the letter explains the most ink. Columns begin and end
// with blank pixels, so that letters may stand a little higher or lower, too.
std::ptrdiff_t best_place(const Ink& ink, std::ptrdiff_t near, const Ink& letter,
                          std::ptrdiff_t reach) {
    std::ptrdiff_t best = near;
    float most = never;
    for (std::ptrdiff_t x = -reach; x <= reach; ++x) {
        for (std::ptrdiff_t y = -reach; y <= reach; ++y) {
            const std::ptrdiff_t at = near + x * ink.height + y;
            const float found = likeness(ink, at, letter);
            if (found <= most) continue;
            most = found;
            best = at;
        }
    }
    return best;
}

std::ptrdiff_t best_place_in_the_middle(const Ink& ink, const Ink& letter) {
    constexpr std::ptrdiff_t reach = 3;
    return best_place(ink, (ink.width() - letter.width()) / 2 * ink.height, letter, reach);
}

// What would make another letter of one.
struct Change {
    Ink ink{};
    std::ptrdiff_t at = 0;  // from the first pixel of the letter
    float size = 0;
};

Change change_between(const Ink& letter, const Ink& other) {
    const std::ptrdiff_t room = other.width() + 4;
    Change change{with_room(letter, room), -room * letter.height};
    std::ptrdiff_t at = best_place_in_the_middle(change.ink, other);
    for (float& value : change.ink.values)
        value = -value;
    for (const float value : other.values)
        change.ink.values[static_cast<std::size_t>(at++)] += value;
    change.size = whole(change.ink);
    return change;
}

float share_of(const Change& change, const Ink& letter) {
    return change.size / std::max(whole(letter), 1.0F);
}

// Whether the ink has gone more than half the way from the letter to the other one.
bool is_other(const Change& change, const Ink& ink, std::ptrdiff_t at, const Ink& letter) {
    return 2 * (overlap(ink, at + change.at, change.ink) - overlap(letter, change.at, change.ink)) >
           change.size;
}

// The words of a page that are written in one size and weight.
class Type {
  public:
    Type(const Image& picture, const std::vector<SeenWord>& words,
         std::span<const std::size_t> members)
        : words_(words) {
        const auto middle = [&](float Line::*measure) {
            const auto of = [&](std::size_t i) { return words[i].word.line.*measure; };
            return of(middle_of(std::vector(members.begin(), members.end()), of));
        };
        size_ = middle(&Line::size);
        const float descent = middle(&Line::descent);
        constexpr int margin = 3;
        rows_ = {static_cast<int>(std::lround(size_ - descent)) + margin,
                 static_cast<int>(std::lround(descent)) + margin};
        for (const std::size_t index : members)
            entries_.push_back({index, code_points(words[index].word.text)});
        std::ranges::stable_sort(entries_, std::greater(),
                                 [](const Entry& entry) { return entry.text.size(); });
        for (Entry& entry : entries_) {
            const SeenWord& seen = words[entry.index];
            entry.ink = ink_of_word(picture, seen.word, seen.colours, rows_);
            // A minus is longer than a hyphen, and read as any dash.
            if (entry.text.size() > 1 && is_dash(entry.text.front())) entry.text.front() = U'-';
        }
        choose_face();
        for (Entry& entry : entries_) {
            place_letters(entry);
            cut_letters(entry);
        }
        for (Entry& entry : entries_) {
            for (Letter& letter : entry.letters)
                found_[letter.name].push_back(&letter);
        }
    }

    void prove(std::vector<bool>& proven) {
        for (const auto& [name, letters] : found_)
            learn(name, letters);
        for (Entry& entry : entries_)
            find_more_ink(entry);
        for (const auto& [name, letters] : found_)
            judge(name, letters);
        for (const Entry& entry : entries_) {
            proven[entry.index] =
                !entry.letters.empty() && std::ranges::all_of(entry.letters, &Letter::is_proven);
        }
    }

  private:
    // The typeface that explains most of the ink. How wide its words are tells the size.
    void choose_face() {
        constexpr std::size_t enough = 8;
        const std::span longest(entries_.data(), std::min(entries_.size(), enough));
        std::size_t best = 0;
        float most = never;
        for (const ByteView typeface : usual_typefaces()) {
            drawn_ = &faces_.emplace_back(typeface, size_in(typeface, longest), rows_);
            float explained = 0;
            for (Entry& entry : longest)
                explained += std::max(place_letters(entry), 0.0F);
            if (explained <= most) continue;
            most = explained;
            best = faces_.size() - 1;
        }
        drawn_ = &faces_[best];
    }

    double size_in(ByteView typeface, std::span<const Entry> entries) const {
        const DrawnLetters letters(typeface, size_, rows_);
        std::vector<double> sizes;
        for (const Entry& entry : entries) {
            const double width = letters.places_of(entry.text).back();
            sizes.push_back(size_ * words_[entry.index].word.box.width() / std::max(width, 1.0));
        }
        return std::clamp(middle_of(sizes), size_ / 2, 2 * size_);
    }

    // Finds where the letters explain the most ink: each stands where the typeface puts it behind
    // the one before, give or take the room that some pairs have. Answers how much they explain.
    float place_letters(Entry& entry) {
        const std::vector<double> begins = drawn_->places_of(entry.text);
        const std::ptrdiff_t width = entry.ink.width();
        std::vector<float> before;                       // explained by the letters so far
        std::vector<std::vector<std::ptrdiff_t>> steps;  // from a letter's column to the last one's
        for (std::size_t i = 0; i < entry.text.size(); ++i) {
            const Ink& letter = drawn_->letter(entry.text[i]);
            const bool is_behind_dash = i > 0 && is_dash(entry.text[i - 1]);  // of any length
            const auto reach = static_cast<std::ptrdiff_t>(size_ / (is_behind_dash ? 3 : 12)) + 1;
            const std::ptrdiff_t way = i == 0 ? 0 : std::lround(begins[i] - begins[i - 1]);
            std::vector<float> now(static_cast<std::size_t>(width + 1), never);
            std::vector<std::ptrdiff_t> step(now.size(), 0);
            for (std::ptrdiff_t x = 0; x + std::max<std::ptrdiff_t>(letter.width(), 1) <= width;
                 ++x) {
                const auto column = static_cast<std::size_t>(x);
                float so_far = i == 0 && x <= ink_margin + reach ? 0 : never;
                for (std::ptrdiff_t from = std::max<std::ptrdiff_t>(x - way - reach, 0);
                     i > 0 && from <= std::min(x - way + reach, width); ++from) {
                    if (before[static_cast<std::size_t>(from)] <= so_far) continue;
                    so_far = before[static_cast<std::size_t>(from)];
                    step[column] = from;
                }
                if (so_far != never)
                    now[column] = so_far + likeness(entry.ink, x * letter.height, letter);
            }
            before = std::move(now);
            steps.push_back(std::move(step));
        }
        const auto best = std::ranges::max_element(before);
        entry.places.clear();
        if (*best == never) return never;
        entry.places.resize(entry.text.size());
        std::ptrdiff_t x = best - before.begin();
        for (std::size_t i = entry.text.size(); i-- > 0; x = steps[i][static_cast<std::size_t>(x)])
            entry.places[i] = {x, x + drawn_->letter(entry.text[i]).width()};
        return *best;
    }

    // Letters part where there is least ink between them.
    void cut_letters(Entry& entry) {
        const std::ptrdiff_t height = rows_.height();
        const auto column = [&](std::ptrdiff_t x) { return entry.ink.values.begin() + x * height; };
        const auto ink_in = [&](std::ptrdiff_t x) {
            return std::accumulate(column(x), column(x + 1), 0.0F);
        };
        const auto room = static_cast<std::ptrdiff_t>(size_ / 2);
        std::ptrdiff_t begin = 0;
        for (std::size_t i = 0; i < entry.places.size(); ++i) {
            const Place& place = entry.places[i];
            std::ptrdiff_t end = entry.ink.width();
            if (i + 1 < entry.places.size()) {
                const Place& next = entry.places[i + 1];
                end = std::max(begin, place.end - place.length() / 4);
                for (std::ptrdiff_t x = end; x < next.begin + next.length() / 4; ++x) {
                    if (ink_in(x) < ink_in(end)) end = x;
                }
            }
            entry.letters.push_back(
                {entry.text[i], with_room({height, {column(begin), column(end)}}, room),
                 (begin - room) * height, (place.begin - begin + room) * height});
            begin = end;
        }
        if (entry.letters.size() > 1 && is_dash(entry.text.front()))
            entry.letters.front().name = dashes.front();
    }

    // What the letters of one name have in common, pixel by pixel: some that were misread don't
    // matter. As long as there are few, they look as in the typeface.
    void learn(char32_t name, const std::vector<Letter*>& letters) {
        Ink& look = looks_[name] = drawn_->letter(name);
        constexpr std::ptrdiff_t far = 5, near = 1;
        for (Letter* letter : letters)
            letter->at = best_place(letter->ink, letter->at, look, far);
        constexpr std::size_t enough = 3;
        if (letters.size() < enough) return;
        known_ += name;
        for (int round = 0; round < 3; ++round) {
            const std::ptrdiff_t begin = learn_once(look, letters);
            for (Letter* letter : letters)
                letter->at = best_place(letter->ink, letter->at + begin, look, near);
        }
    }

    // Answers where the new look begins, from the first pixel of the old one.
    std::ptrdiff_t learn_once(Ink& look, const std::vector<Letter*>& letters) const {
        const auto room = static_cast<std::ptrdiff_t>(size_ / 6);
        const std::ptrdiff_t height = look.height;
        std::vector<float> common, values(letters.size());
        for (std::ptrdiff_t i = -room * height; i < (look.width() + room) * height; ++i) {
            std::ranges::transform(letters, values.begin(), [&](const Letter* letter) {
                return letter->ink.at(letter->at + i);
            });
            common.push_back(middle_of(values));
        }
        // Without the blank columns beside it.
        const auto is_ink = [](float value) { return value >= hardly_any; };
        const auto first = std::ranges::find_if(common, is_ink) - common.begin();
        const auto last =
            std::find_if(common.rbegin(), common.rend(), is_ink).base() - common.begin();
        if (first >= last) return 0;
        const std::ptrdiff_t begin = first / height * height;
        look.values = {common.begin() + begin,
                       common.begin() + (last + height - 1) / height * height};
        return begin - room * height;
    }

    bool is_known(char32_t name) const { return known_.find(name) != known_.npos; }

    // Whether the ink is nearer to this letter than to any other. The typeface tells what sets both
    // apart where one of them isn't known from the page.
    void judge(char32_t name, const std::vector<Letter*>& letters) {
        const Ink& look = looks_[name];
        if (is_known(name) && !is_in_a_typeface(name)) return;
        const Ink& full_stop = is_known(U'.') ? looks_[U'.'] : drawn_->letter(U'.');
        constexpr float least = 0.7F;  // otherwise there is something else, or nothing
        for (Letter* letter : letters) {
            letter->is_proven = common_share(letter->ink, letter->at, look) >= least &&
                                letter->more <= whole(full_stop) / 2;
        }
        const Ink& drawn = drawn_->letter(name);
        const std::ptrdiff_t shift = best_place_in_the_middle(look, drawn);
        std::u32string others(usual_letters);
        for (const auto& [other, found] : found_)
            others += other;
        for (const char32_t other : others) {
            if (other == name || (is_dash(other) && is_dash(name))) continue;
            const Ink& drawn_other = drawn_->letter(other);
            const bool are_drawn = drawn.width() > 0 && drawn_other.width() > 0;
            const bool are_known = is_known(name) && is_known(other);
            if (!are_known && !are_drawn) continue;
            Change change = are_known ? change_between(look, looks_[other])
                                      : change_between(drawn, drawn_other);
            if (!are_known) change.at += shift;
            constexpr float alike = 0.125F;  // so little sets l and I apart in some typefaces
            const float share = share_of(change, look);
            bool is_misread = false;  // throughout the page
            if (are_known && are_drawn && found_[other].size() > letters.size()) {
                const float usual = share_of(change_between(drawn, drawn_other), drawn);
                is_misread = usual > alike && share < std::max(alike, usual / 3);
            }
            for (Letter* letter : letters) {
                if (is_misread ||
                    (share > alike && is_other(change, letter->ink, letter->at, look)))
                    letter->is_proven = false;
            }
        }
    }

    // Whether there is one whose letter has at least half of its ink in common with the page's.
    bool is_in_a_typeface(char32_t name) {
        const Ink& look = looks_[name];
        return std::ranges::any_of(faces_, [&](DrawnLetters& face) {
            const Ink& drawn = face.letter(name);
            return common_share(look, best_place_in_the_middle(look, drawn), drawn) > 0.5F;
        });
    }

    // An accent, say, or a comma between two letters.
    void find_more_ink(Entry& entry) {
        const auto reach = static_cast<std::ptrdiff_t>(size_ / 20);  // of a letter's edge
        Ink more = entry.ink;
        for (const Letter& letter : entry.letters) {
            const Ink& look = looks_[letter.name];
            for (std::ptrdiff_t i = 0; i < std::ssize(look.values); ++i) {
                const float ink = look.at(i);
                for (std::ptrdiff_t x = -reach; x <= reach && ink >= hardly_any; ++x) {
                    for (std::ptrdiff_t y = -reach; y <= reach; ++y) {
                        const std::ptrdiff_t at =
                            letter.cut_at + letter.at + i + x * look.height + y;
                        if (at < 0 || at >= std::ssize(more.values)) continue;
                        float& left = more.values[static_cast<std::size_t>(at)];
                        left = std::min(left, std::max(entry.ink.at(at) - ink, 0.0F));
                    }
                }
            }
        }
        for (Letter& letter : entry.letters) {
            for (std::ptrdiff_t i = 0; i < std::ssize(letter.ink.values); ++i) {
                const float left = letter.ink.at(i) > 0 ? more.at(letter.cut_at + i) : 0;
                letter.more += left * left;
            }
        }
    }

    const std::vector<SeenWord>& words_;
    std::vector<Entry> entries_;
    double size_ = 0;  // of its lines, in pixels
    InkRows rows_;
    std::deque<DrawnLetters> faces_;
    DrawnLetters* drawn_ = nullptr;  // in the one that is most like the page's
    std::map<char32_t, std::vector<Letter*>> found_;
    std::map<char32_t, Ink> looks_;  // of each name
    std::u32string known_;           // names whose look is the page's own
};

}  // namespace

std::vector<bool> find_proven(const Image& picture, const std::vector<SeenWord>& words) {
    std::vector<bool> proven(words.size(), false);
    std::vector<std::size_t> rest;
    for (std::size_t i = 0; i < words.size(); ++i) {
        const Line& line = words[i].word.line;
        if (line.size > 0 && line.running == Running::Right) rest.push_back(i);
    }
    while (!rest.empty()) {
        // How large a line is depends on its letters.
        constexpr float most_different = 1.25F;
        const SeenWord& usual = words[middle_of(rest, [&](std::size_t i) {
            return std::pair(words[i].is_bold, words[i].word.line.size);
        })];
        const auto is_other = [&](std::size_t i) {
            const float size = words[i].word.line.size, usual_size = usual.word.line.size;
            return words[i].is_bold != usual.is_bold || size > most_different * usual_size ||
                   usual_size > most_different * size;
        };
        const auto members = std::stable_partition(rest.begin(), rest.end(), is_other);
        Type(picture, words, {members, rest.end()}).prove(proven);
        rest.erase(members, rest.end());
    }
    return proven;
}

}  // namespace orvan::ocr
