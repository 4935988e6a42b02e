#include "ink_proof.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <memory>

#include "base/unicode.h"
#include "letter_ink.h"

namespace orvan::ocr {

namespace {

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
        choose_face(words[members.front()].is_bold);
        // The page's own letters take the place of the drawn ones, and then find their places
        // better than these.
        constexpr int rounds = 2;
        for (int round = 0; round < rounds; ++round) {
            for (Entry& entry : entries_)
                find_baseline(entry);
            gather_samples();
        }
    }

    void prove(std::vector<bool>& proven) {
        std::map<char32_t, Ink> letters;
        for (const char32_t letter : usual_letters)
            letters.emplace(letter, drawn_->letter(letter));
        for (const auto& [letter, samples] : samples_)
            letters.insert_or_assign(letter, mean_of(samples));
        for (const Entry& entry : entries_)
            proven[entry.index] = is_proven(entry, letters);
    }

  private:
    template <typename Measure>
    double middle(Measure measure) const {
        std::vector<double> values;
        for (const Entry& entry : entries_)
            values.push_back(measure(words_[entry.index].word));
        const auto half = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
        std::ranges::nth_element(values, half);
        return *half;
    }

    // The one that explains more of what is there.
    void choose_face(bool is_bold) {
        std::unique_ptr<DrawnLetters> best;
        double most = never;
        for (const bool has_serifs : {false, true}) {
            const Face face{has_serifs, is_bold};
            DrawnLetters plain(face, size_, 1, rows_);
            const double stretch = middle([&](const Word& word) {
                const double gap = size_ / 12;
                double natural = 0;
                for (const char32_t letter : code_points(word.text))
                    natural += static_cast<double>(plain.letter(letter).width()) + gap;
                return word.box.width() / natural;
            });
            drawn_ =
                std::make_unique<DrawnLetters>(face, size_, std::clamp(stretch, 0.5, 2.0), rows_);
            double explained = 0;
            for (Entry& entry : entries_)
                explained += std::max(find_baseline(entry), 0.0F);
            if (explained <= most) continue;
            most = explained;
            best = std::move(drawn_);
        }
        drawn_ = std::move(best);
    }

    // It is told to a pixel or two: the letters tell the rest. Answers how much they explain.
    float find_baseline(Entry& entry) {
        const SeenWord& seen = words_[entry.index];
        Ink best_ink;
        std::vector<Place> best_places;
        float most = never;
        for (const int shift : {0, -1, 1, -2, 2}) {
            entry.ink = ink_of_word(picture_, seen.word, seen.colours, rows_, shift);
            const float explained = place_letters(entry);
            if (shift != 0 && explained <= most) continue;
            most = explained;
            best_ink = std::move(entry.ink);
            best_places = std::move(entry.places);
        }
        entry.ink = std::move(best_ink);
        entry.places = std::move(best_places);
        return most;
    }

    // Finds where the letters explain the most ink, one behind the other.
    float place_letters(Entry& entry) {
        const std::size_t width = entry.ink.width();
        std::vector<float> before(width + 1, 0);  // explained up to a column, by the letters so far
        std::vector<std::vector<bool>> ends;      // of each letter
        std::vector<std::size_t> widths;
        for (const char32_t name : entry.letters) {
            const Ink letter = other_letters(entry, name);
            const std::size_t length = std::max<std::size_t>(letter.width(), 1);
            std::vector<float> now(width + 1, never);
            std::vector<bool> ends_here(width + 1, false);
            for (std::size_t x = length; x <= width; ++x) {
                now[x] = now[x - 1];
                const float so_far = before[end_before(entry, x - length, length)];
                if (so_far == never) continue;
                const float sum = so_far + likeness(entry.ink, x - length, letter);
                if (sum <= now[x]) continue;
                now[x] = sum;
                ends_here[x] = true;
            }
            before = std::move(now);
            ends.push_back(std::move(ends_here));
            widths.push_back(length);
        }
        entry.places.clear();
        if (before[width] == never) return never;
        entry.places.resize(entry.letters.size());
        std::size_t x = width;
        for (std::size_t i = entry.letters.size(); i-- > 0;) {
            while (!ends[i][x])
                --x;
            entry.places[i] = {x - widths[i], x};
            x = end_before(entry, x - widths[i], widths[i]);
        }
        return before[width];
    }

    // Where the letter before one that begins in this column may end: some reach over each other.
    std::size_t end_before(const Entry& entry, std::size_t column, std::size_t width) const {
        const auto reach = static_cast<std::size_t>(size_ / 8);
        return std::min(column + std::min(reach, width / 4), entry.ink.width());
    }

    // Half way to its neighbours.
    static Place columns_of(const Entry& entry, std::size_t i) {
        const std::vector<Place>& places = entry.places;
        const bool is_last = i + 1 == places.size();
        return {i == 0 ? 0 : (places[i - 1].end + places[i].begin) / 2,
                is_last ? entry.ink.width() : (places[i].end + places[i + 1].begin + 1) / 2};
    }

    void gather_samples() {
        samples_.clear();
        for (Entry& entry : entries_) {
            entry.samples.clear();
            for (std::size_t i = 0; i < entry.places.size(); ++i)
                add_sample(entry.samples[entry.letters[i]], entry.ink, columns_of(entry, i));
            for (const auto& [letter, own] : entry.samples)
                samples_[letter].add(own);
        }
    }

    // With its centre of gravity in the middle.
    void add_sample(Samples& samples, const Ink& ink, Place place) const {
        const auto room = static_cast<std::size_t>(2 * size_) + 1;
        samples.sum.resize(room * ink.height);
        double weight = 0, moment = 0;
        for (std::size_t i = place.begin * ink.height; i < place.end * ink.height; ++i) {
            weight += ink.values[i];
            moment += ink.values[i] * static_cast<double>(i / ink.height);
        }
        if (weight <= 0) return;
        const auto shift = static_cast<std::int64_t>(room / 2) - std::lround(moment / weight);
        for (std::size_t x = place.begin; x < place.end; ++x) {
            const std::int64_t at = static_cast<std::int64_t>(x) + shift;
            if (at < 0 || at >= static_cast<std::int64_t>(room)) continue;
            for (std::size_t y = 0; y < ink.height; ++y)
                samples.sum[static_cast<std::size_t>(at) * ink.height + y] +=
                    ink.values[x * ink.height + y];
        }
        ++samples.count;
    }

    Ink mean_of(const Samples& samples) const {
        Ink ink{rows_.height(), samples.sum};
        for (float& value : ink.values)
            value /= static_cast<float>(std::max<std::size_t>(samples.count, 1));
        return without_margins(ink);
    }

    // What a letter looks like in all other words: none can be a proof of itself.
    Ink other_letters(const Entry& entry, char32_t letter) {
        const auto known = samples_.find(letter);
        if (known == samples_.end()) return drawn_->letter(letter);
        Samples others = known->second;
        const auto own = entry.samples.find(letter);
        if (own != entry.samples.end()) others.take_out(own->second);
        return others.count > 0 ? mean_of(others) : drawn_->letter(letter);
    }

    // One that is much rarer on this page may itself be what the other was misread as.
    bool is_much_rarer(char32_t letter, char32_t than) const {
        const auto count = [&](char32_t name) {
            const auto known = samples_.find(name);
            return known == samples_.end() ? 0 : known->second.count;
        };
        return 4 * count(letter) < count(than);
    }

    struct Fit {
        float likeness = never;
        std::size_t column = 0;
    };
    static Fit best_fit(const Ink& ink, Place place, const Ink& letter) {
        Fit best;
        const std::size_t width = letter.width();
        for (std::size_t x = place.begin; width > 0 && x + width <= place.end; ++x) {
            const float found = likeness(ink, x, letter);
            if (found > best.likeness) best = {found, x};
        }
        return best;
    }

    // Where the letter has none: an accent, say.
    static float stray_ink(const Ink& ink, std::size_t column, const Ink& letter) {
        constexpr float hardly_any = 0.1F;
        float sum = 0;
        const float* below = ink.values.data() + column * ink.height;
        for (std::size_t i = 0; i < letter.values.size(); ++i)
            sum += letter.values[i] < hardly_any ? below[i] * below[i] : 0;
        return sum;
    }

    bool is_proven(const Entry& entry, const std::map<char32_t, Ink>& letters) {
        if (entry.places.empty()) return false;
        const float speck = full_stop() / 2;
        std::size_t explained = 0;
        for (std::size_t i = 0; i < entry.letters.size(); ++i) {
            const Place& place = entry.places[i];
            if (ink_between(entry.ink, explained, place.begin) > speck) return false;
            explained = place.end;
            if (!is_best(entry, i, letters)) return false;
        }
        return ink_between(entry.ink, explained, entry.ink.width()) <= speck;
    }

    // Whether no other letter explains clearly more of the ink in its place.
    bool is_best(const Entry& entry, std::size_t i, const std::map<char32_t, Ink>& letters) {
        constexpr float clearly = 1.1F;
        const char32_t name = entry.letters[i];
        const Place columns = columns_of(entry, i);
        const Ink letter = other_letters(entry, name);
        Fit own = best_fit(entry.ink, columns, letter);
        const std::size_t begin = entry.places[i].begin;
        if (const float found = likeness(entry.ink, begin, letter); found > own.likeness)
            own = {found, begin};
        constexpr float least = 0.4F;  // of its ink: otherwise there is something else, or nothing
        if (own.likeness < least * ink_between(letter, 0, letter.width())) return false;
        if (samples_[name].count > entry.samples.at(name).count &&
            stray_ink(entry.ink, own.column, letter) > full_stop()) {
            return false;  // drawn letters are of another face, and have their ink elsewhere
        }
        return std::ranges::none_of(letters, [&](const auto& other) {
            if (other.first == name) return false;
            const Ink& ink =
                is_much_rarer(other.first, name) ? drawn_->letter(other.first) : other.second;
            return best_fit(entry.ink, columns, ink).likeness > clearly * own.likeness;
        });
    }

    // In squares of ink, as likeness() counts.
    float full_stop() const { return static_cast<float>(size_ * size_ / 75); }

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
