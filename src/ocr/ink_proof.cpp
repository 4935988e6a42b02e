#include "ink_proof.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <memory>
#include <set>
#include <span>

#include "base/unicode.h"
#include "letter_ink.h"

namespace orvan::ocr {

namespace {

// So little of their ink sets l and I apart in some typefaces.
constexpr float alike = 0.125F;

// Of what sets two letters apart: ink that is read rightly lies nearer to its own than this.
constexpr float surely_not = -0.25F;

constexpr float never = std::numeric_limits<float>::lowest();

// What may have been meant wherever something else was read.
constexpr std::u32string_view usual_letters =
    U"0123456789.,-/:ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

// Letters of one name, laid over each other.
struct Samples {
    std::vector<float> sum;
    std::size_t count = 0;

    void add(const Samples& more) {
        sum.resize(more.sum.size());
        std::ranges::transform(sum, more.sum, sum.begin(), std::plus());
        count += more.count;
    }
    void take_out(const Samples& some) {
        std::ranges::transform(sum, some.sum, sum.begin(), std::minus());
        count -= some.count;
    }
};

// Columns of a word's ink; the end is exclusive.
struct Place {
    std::size_t begin = 0, end = 0;
};

struct Entry {
    std::size_t index = 0;  // of the word
    std::u32string letters;
    Ink ink{};
    std::vector<Place> places{};  // of the letters; none when there is no room for so many
    std::map<char32_t, Samples> samples{};  // that it has given
};

// The words of a page that are written in one size and weight.
class Type {
  public:
    Type(const Image& picture, const std::vector<SeenWord>& words,
         const std::vector<std::size_t>& members)
        : picture_(picture), words_(words) {
        for (const std::size_t index : members)
            entries_.push_back({index, code_points(words[index].word.text)});
        size_ = middle([](const Word& word) { return word.line.size; });
        const double descent = middle([](const Word& word) { return word.line.descent; });
        constexpr int margin = 3;
        rows_ = {static_cast<int>(std::lround(size_ - descent)) + margin,
                 static_cast<int>(std::lround(descent)) + margin};
        choose_face();
        for (Entry& entry : entries_)
            find_baseline(entry);
        gather_samples();
    }

    void prove(std::vector<bool>& proven) {
        for (const char32_t letter : usual_letters)
            drawn_letters_.emplace(letter, drawn_->letter(letter));
        letters_ = drawn_letters_;
        for (const auto& [letter, samples] : samples_)
            letters_.insert_or_assign(letter, mean_of(samples));
        find_mixed();
        for (const Entry& entry : entries_)
            proven[entry.index] = is_proven(entry);
    }

  private:
    template <typename Measure>
    double middle(Measure measure) const {
        std::vector<double> values;
        for (const Entry& entry : entries_)
            values.push_back(measure(words_[entry.index].word));
        return middle_of(std::move(values));
    }

    // The typeface that explains most of the ink. How wide its words are tells the size.
    void choose_face() {
        std::vector<Entry*> longest;
        for (Entry& entry : entries_)
            longest.push_back(&entry);
        std::ranges::stable_sort(longest, std::greater(),
                                 [](const Entry* entry) { return entry->letters.size(); });
        constexpr std::size_t enough = 8;
        longest.resize(std::min(longest.size(), enough));

        std::unique_ptr<DrawnLetters> best;
        float most = never;
        for (const ByteView typeface : usual_typefaces()) {
            const double size = size_in(typeface, longest);
            for (const int blur : {0, 1}) {
                drawn_ = std::make_unique<DrawnLetters>(typeface, size, blur, rows_);
                float explained = 0;
                for (Entry* entry : longest) {
                    // The baseline is another one for each typeface, but not for its blur.
                    explained += std::max(blur == 0 ? find_baseline(*entry)
                                                    : place_letters(*entry, shapes_for(*entry)),
                                          0.0F);
                }
                if (explained <= most) continue;
                most = explained;
                best = std::move(drawn_);
            }
        }
        drawn_ = std::move(best);
    }

    std::vector<Ink> shapes_for(const Entry& entry) {
        std::vector<Ink> shapes;
        for (const char32_t name : entry.letters)
            shapes.push_back(other_letters(entry, name));
        return shapes;
    }

    double size_in(ByteView typeface, const std::vector<Entry*>& entries) const {
        const DrawnLetters letters(typeface, size_, 0, rows_);
        std::vector<double> sizes;
        for (const Entry* entry : entries) {
            const double width = letters.places_of(entry->letters).back();
            sizes.push_back(size_ * words_[entry->index].word.box.width() / std::max(width, 1.0));
        }
        return std::clamp(middle_of(sizes), size_ / 2, 2 * size_);
    }

    // It is told to a pixel or two: the letters tell the rest. Answers how much they explain.
    float find_baseline(Entry& entry) {
        const SeenWord& seen = words_[entry.index];
        Ink best_ink;
        std::vector<Place> best_places;
        const std::vector<Ink> shapes = shapes_for(entry);
        float most = never;
        for (const int shift : {0, -1, 1, -2, 2}) {
            entry.ink = ink_of_word(picture_, seen.word, seen.colours, rows_, shift);
            const float explained = place_letters(entry, shapes);
            if (shift != 0 && explained <= most) continue;
            most = explained;
            best_ink = std::move(entry.ink);
            best_places = std::move(entry.places);
        }
        entry.ink = std::move(best_ink);
        entry.places = std::move(best_places);
        return most;
    }

    // Finds where the letters explain the most ink: each stands where the typeface puts it behind
    // the one before, give or take the room that some pairs have.
    float place_letters(Entry& entry, const std::vector<Ink>& shapes) {
        const std::vector<double> begins = drawn_->places_of(entry.letters);
        const auto reach = static_cast<std::ptrdiff_t>(size_ / 12) + 1;
        const std::size_t width = entry.ink.width();
        std::vector<float> before;                    // explained by the letters so far
        std::vector<std::vector<std::size_t>> steps;  // from a letter's column to the last one's
        for (std::size_t i = 0; i < shapes.size(); ++i) {
            const std::size_t length = std::max<std::size_t>(shapes[i].width(), 1);
            std::vector<float> now(width + 1, never);
            std::vector<std::size_t> step(width + 1, 0);
            const std::ptrdiff_t way = i == 0 ? 0 : std::lround(begins[i] - begins[i - 1]);
            for (std::size_t x = 0; x + length <= width; ++x) {
                const auto column = static_cast<std::ptrdiff_t>(x);
                float so_far = i == 0 && column <= ink_margin + reach ? 0 : never;
                for (std::ptrdiff_t from = std::max<std::ptrdiff_t>(column - way - reach, 0);
                     i > 0 &&
                     from <= std::min(column - way + reach, static_cast<std::ptrdiff_t>(width));
                     ++from) {
                    if (before[static_cast<std::size_t>(from)] <= so_far) continue;
                    so_far = before[static_cast<std::size_t>(from)];
                    step[x] = static_cast<std::size_t>(from);
                }
                if (so_far != never) now[x] = so_far + likeness(entry.ink, x, shapes[i]);
            }
            before = std::move(now);
            steps.push_back(std::move(step));
        }
        const auto best = std::ranges::max_element(before);
        entry.places.clear();
        if (*best == never) return never;
        entry.places.resize(shapes.size());
        auto x = static_cast<std::size_t>(best - before.begin());
        for (std::size_t i = shapes.size(); i-- > 0; x = steps[i][x])
            entry.places[i] = {x, x + std::max<std::size_t>(shapes[i].width(), 1)};
        return *best;
    }

    // Half way to its neighbours.
    static Place columns_of(const Entry& entry, std::size_t i) {
        const std::vector<Place>& places = entry.places;
        const bool is_last = i + 1 == places.size();
        return {i == 0 ? 0 : (places[i - 1].end + places[i].begin) / 2,
                is_last ? entry.ink.width() : (places[i].end + places[i + 1].begin + 1) / 2};
    }

    // The page's own letters take the place of the drawn ones.
    void gather_samples() {
        for (Entry& entry : entries_) {
            for (std::size_t i = 0; i < entry.places.size(); ++i) {
                const auto [begin, end] = entry.places[i];
                const auto ink =
                    std::span(entry.ink.values)
                        .subspan(begin * entry.ink.height, (end - begin) * entry.ink.height);
                entry.samples[entry.letters[i]].add({{ink.begin(), ink.end()}, 1});
            }
            for (const auto& [letter, own] : entry.samples) {
                const auto [known, is_new] = samples_.try_emplace(letter);
                if (is_new) known->second = {drawn_->letter(letter).values, 1};
                known->second.add(own);
            }
        }
    }

    Ink mean_of(const Samples& samples) const {
        Ink ink{rows_.height(), samples.sum};
        for (float& value : ink.values)
            value /= static_cast<float>(samples.count);
        return ink;
    }

    // What a letter looks like in all other words: none can be a proof of itself.
    Ink other_letters(const Entry& entry, char32_t letter) {
        const auto known = samples_.find(letter);
        if (known == samples_.end() || known->second.count == 1) return drawn_->letter(letter);
        Samples others = known->second;
        const auto own = entry.samples.find(letter);
        if (own != entry.samples.end()) others.take_out(own->second);
        return mean_of(others);
    }

    struct Fit {
        float likeness = never;
        std::size_t column = 0;
    };
    static Fit best_fit(const Ink& ink, Place place, const Ink& letter) {
        Fit best{never, place.begin};
        const std::size_t width = letter.width();
        for (std::size_t x = place.begin; width > 0 && x + width <= place.end; ++x) {
            const float found = likeness(ink, x, letter);
            if (found > best.likeness) best = {found, x};
        }
        return best;
    }

    bool is_proven(const Entry& entry) {
        if (entry.places.empty() || has_more_ink(entry)) return false;
        for (std::size_t i = 0; i < entry.letters.size(); ++i) {
            if (!is_best(entry, i)) return false;
        }
        return true;
    }

    // Than the letters that were read: an accent, say, or a comma between them.
    bool has_more_ink(const Entry& entry) {
        constexpr float hardly_any = 0.1F;
        std::vector<float> left = entry.ink.values;
        for (std::size_t i = 0; i < entry.letters.size(); ++i) {
            const Ink letter = other_letters(entry, entry.letters[i]);
            const std::size_t begin = entry.places[i].begin * letter.height;
            for (std::size_t at = 0; at < letter.values.size(); ++at) {
                if (letter.values[at] >= hardly_any) left[begin + at] = 0;
            }
        }
        const Ink more{entry.ink.height, std::move(left)};
        const auto full_stop = static_cast<float>(size_ * size_ / 75);
        for (std::size_t i = 0; i < entry.places.size(); ++i) {
            const Place columns = columns_of(entry, i);
            if (ink_between(more, columns.begin, columns.end) > full_stop) return true;
        }
        return false;
    }

    // Whether the ink in its place is nearer to this letter than to any other that people can tell
    // from it.
    bool is_best(const Entry& entry, std::size_t i) {
        const char32_t name = entry.letters[i];
        const Place columns = columns_of(entry, i);
        const Ink letter = other_letters(entry, name);
        constexpr float least = 0.6F;  // of its ink: otherwise there is something else, or nothing
        const Fit own = fit_at(entry, i, letter);
        if (own.likeness < least * ink_between(letter, 0, letter.width())) return false;
        if (doubt_against(entry.ink, columns, name, letter, own, letters_) > 0) return false;
        if (!mixed_.contains(name)) return true;
        const Ink& drawn = drawn_->letter(name);
        return doubt_against(entry.ink, columns, name, drawn, fit_at(entry, i, drawn),
                             drawn_letters_) <= surely_not;
    }

    static Fit fit_at(const Entry& entry, std::size_t i, const Ink& letter) {
        const Fit fit = best_fit(entry.ink, columns_of(entry, i), letter);
        const std::size_t begin = entry.places[i].begin;
        const float found = likeness(entry.ink, begin, letter);
        return found > fit.likeness ? Fit{found, begin} : fit;
    }

    // From -1, where the ink is this very letter, to 1, where it is another one.
    static float doubt_against(const Ink& ink, Place columns, char32_t name, const Ink& letter,
                               Fit own, const std::map<char32_t, Ink>& others) {
        const float whole = ink_between(letter, 0, letter.width());
        float doubt = -1;
        for (const auto& [other, shape] : others) {
            const Fit fit = best_fit(ink, columns, shape);
            if (other == name || fit.likeness <= own.likeness - 2 * whole) continue;
            const float apart = difference(letter, own.column, shape, fit.column);
            if (apart > alike * whole)
                doubt = std::max(doubt, (fit.likeness - own.likeness) / apart);
        }
        return doubt;
    }

    // Where one letter is read as another throughout the page, the samples of both are mixed: what
    // they have in common isn't surely the letter that the typeface has by this name.
    void find_mixed() {
        constexpr float mixed = -0.8F;  // so much of one letter is in the others' samples
        for (const auto& [name, samples] : samples_) {
            Ink mean = mean_of(samples);
            const Ink& drawn = drawn_->letter(name);
            if (drawn.width() == 0 || drawn.width() != mean.width()) continue;
            const std::size_t room = drawn.width() / 3;  // for wider letters
            mean.values.insert(mean.values.begin(), room * mean.height, 0);
            mean.values.insert(mean.values.end(), room * mean.height, 0);
            const Fit own = best_fit(mean, {0, mean.width()}, drawn);
            if (doubt_against(mean, {0, mean.width()}, name, drawn, own, drawn_letters_) > mixed)
                mixed_.insert(name);
        }
    }

    // Of two letters that stand in these columns, in squares of ink.
    static float difference(const Ink& a, std::size_t column_a, const Ink& b,
                            std::size_t column_b) {
        const auto ink_at = [](const Ink& ink, std::size_t column, std::size_t i) {
            const std::size_t begin = column * ink.height;
            return i >= begin && i < begin + ink.values.size() ? ink.values[i - begin] : 0;
        };
        const std::size_t end = std::max(column_a + a.width(), column_b + b.width()) * a.height;
        float sum = 0;
        for (std::size_t i = std::min(column_a, column_b) * a.height; i < end; ++i) {
            const float between = ink_at(a, column_a, i) - ink_at(b, column_b, i);
            sum += between * between;
        }
        return sum;
    }

    // In squares of ink, as likeness() counts.
    static float ink_between(const Ink& ink, std::size_t begin, std::size_t end) {
        float sum = 0;
        for (std::size_t i = begin * ink.height; i < end * ink.height; ++i)
            sum += ink.values[i] * ink.values[i];
        return sum;
    }

    const Image& picture_;
    const std::vector<SeenWord>& words_;
    std::vector<Entry> entries_;
    double size_ = 0;  // of its lines, in pixels
    InkRows rows_;
    std::unique_ptr<DrawnLetters> drawn_;
    std::map<char32_t, Samples> samples_;
    std::set<char32_t> mixed_;
    std::map<char32_t, Ink> letters_, drawn_letters_;  // that may have been meant
};

}  // namespace

std::vector<bool> find_proven(const Image& picture, const std::vector<SeenWord>& words) {
    std::vector<std::size_t> order;
    for (std::size_t i = 0; i < words.size(); ++i) {
        const Line& line = words[i].word.line;
        if (line.size > 0 && line.running == Running::Right) order.push_back(i);
    }
    const auto size_of = [&](std::size_t i) { return words[i].word.line.size; };
    std::ranges::sort(order, {},
                      [&](std::size_t i) { return std::pair(words[i].is_bold, size_of(i)); });
    std::vector<bool> proven(words.size(), false);
    for (auto begin = order.begin(); begin != order.end();) {
        constexpr float most_different = 1.2F;
        const auto end = std::find_if(begin, order.end(), [&](std::size_t i) {
            return words[i].is_bold != words[*begin].is_bold ||
                   size_of(i) > most_different * size_of(*begin);
        });
        Type(picture, words, {begin, end}).prove(proven);
        begin = end;
    }
    return proven;
}

}  // namespace orvan::ocr
