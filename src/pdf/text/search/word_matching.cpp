#include "word_matching.h"

#include <algorithm>

namespace orvan::pdf {

namespace {

struct Words {
    explicit Words(std::u32string_view text) {
        std::size_t begin = 0;
        for (std::size_t i = 0; i < text.size(); ++i) {
            const bool continues = i + 1 < text.size() && text[i] > ' ' && text[i + 1] > ' ';
            if (continues) continue;
            list.push_back(text.substr(begin, i + 1 - begin));
            begins.push_back(begin);
            begin = i + 1;
        }
    }
    int size() const { return static_cast<int>(list.size()); }

    std::vector<std::u32string_view> list;
    std::vector<std::size_t> begins;
};

// E. W. Myers, "An O(ND) difference algorithm": the fewest words that differ. It notes for each
// number of differences how far every diagonal gets, and then follows the notes back.
class Matcher {
  public:
    Matcher(const Words& from, const Words& to) : old_(from), new_(to) {}

    // Pairs of words, from the last to the first.
    std::vector<std::pair<int, int>> match() {
        // Texts with more differences have nothing in common that matters.
        constexpr int most_differences = 2000;
        for (int differences = 0; differences <= most_differences; ++differences) {
            std::vector<int> next(static_cast<std::size_t>(2 * differences + 1));
            for (int diagonal = -differences; diagonal <= differences; diagonal += 2) {
                int x = differences == 0 ? 0 : step(differences, diagonal).x;
                while (x < old_.size() && x - diagonal < new_.size() && x - diagonal >= 0 &&
                       old_.list[at(x)] == new_.list[at(x - diagonal)]) {
                    ++x;
                }
                next[at(diagonal + differences)] = x;
                if (x >= old_.size() && x - diagonal >= new_.size()) {
                    notes_.push_back(std::move(next));
                    return follow_back(differences, diagonal);
                }
            }
            notes_.push_back(std::move(next));
        }
        return {};
    }

  private:
    static std::size_t at(int index) { return static_cast<std::size_t>(index); }

    struct Step {
        int x = 0;
        int from = 0;  // diagonal
    };
    // How far the diagonal gets with one more difference, before any equal words.
    Step step(int differences, int diagonal) const {
        const std::vector<int>& before = notes_[at(differences - 1)];
        const auto reach = [&](int other) {
            const int index = other + differences - 1;
            return index < 0 || index >= static_cast<int>(before.size()) ? -1 : before[at(index)];
        };
        const int inserted = reach(diagonal + 1);
        const int removed = reach(diagonal - 1);
        const bool inserts =
            diagonal == -differences || (diagonal != differences && removed < inserted);
        return inserts ? Step{inserted, diagonal + 1} : Step{removed + 1, diagonal - 1};
    }

    std::vector<std::pair<int, int>> follow_back(int differences, int diagonal) const {
        std::vector<std::pair<int, int>> pairs;
        int x = old_.size();
        for (; differences >= 0; --differences) {
            const Step came = differences == 0 ? Step{} : step(differences, diagonal);
            for (; x > came.x; --x)
                pairs.emplace_back(x - 1, x - 1 - diagonal);
            if (differences == 0) break;
            const bool inserted = came.from > diagonal;
            x = inserted ? came.x : came.x - 1;
            diagonal = came.from;
        }
        return pairs;
    }

    const Words& old_;
    const Words& new_;
    std::vector<std::vector<int>> notes_;  // by number of differences
};

// What a new word has in common with the one in its place: each of its letters may be a text of its
// own, and small capitals go on behind a large one.
void match_ends(std::u32string_view old_text, std::u32string_view new_text,
                std::vector<std::size_t>& places) {
    std::size_t old_begin = 0;
    for (std::size_t begin = 0; begin < places.size(); ++begin) {
        if (places[begin] != is_new) {
            old_begin = places[begin] + 1;
            continue;
        }
        std::size_t end = begin;
        while (end < places.size() && places[end] == is_new)
            ++end;
        std::size_t old_end = end < places.size() ? places[end] : old_text.size();
        const std::size_t next = end;
        const auto is_same = [&](std::size_t a, std::size_t b) {
            return old_text[a] == new_text[b] && old_text[a] > ' ';
        };
        for (; begin < end && old_begin < old_end && is_same(old_begin, begin); ++begin)
            places[begin] = old_begin++;
        for (; begin < end && old_begin < old_end && is_same(old_end - 1, end - 1); --end)
            places[end - 1] = --old_end;
        begin = next - 1;
    }
}

}  // namespace

std::vector<std::size_t> match_words(std::u32string_view old_text, std::u32string_view new_text) {
    const Words old_words(old_text);
    const Words new_words(new_text);
    std::vector<std::size_t> places(new_text.size(), is_new);
    for (const auto& [from, to] : Matcher(old_words, new_words).match()) {
        const auto old_word = static_cast<std::size_t>(from);
        const auto new_word = static_cast<std::size_t>(to);
        for (std::size_t i = 0; i < old_words.list[old_word].size(); ++i)
            places[new_words.begins[new_word] + i] = old_words.begins[old_word] + i;
    }
    match_ends(old_text, new_text, places);
    return places;
}

}  // namespace orvan::pdf
