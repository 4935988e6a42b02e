#include "typesetting.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/unicode.h"
#include "letter_ink.h"

namespace orvan::ocr {

namespace {

// How wide the words are tells the size.
double size_in(const Typeface& typeface, const std::vector<SeenWord*>& words) {
    const double line = words.front()->word.line.size;
    const DrawnLetters letters(typeface.program, line);
    std::vector<double> sizes;
    for (const SeenWord* seen : words) {
        const double width = letters.places_of(code_points(seen->word.text)).back();
        sizes.push_back(line * seen->word.box.width() / std::max(width, 1.0));
    }
    return std::clamp(middle_of(sizes), line / 2, 2 * line);
}

// Of words that were set alike.
void choose_typeface(const Image& picture, const std::vector<SeenWord*>& words) {
    constexpr std::size_t enough = 8;
    std::vector<SeenWord*> longest = words;
    std::ranges::stable_sort(longest, std::greater(),
                             [](const SeenWord* seen) { return seen->word.text.size(); });
    longest.resize(std::min(longest.size(), enough));
    float most = std::numeric_limits<float>::lowest();
    for (const Typeface& typeface : usual_typefaces()) {
        const double size = size_in(typeface, longest);
        DrawnLetters letters(typeface.program, size);
        float explained = 0;
        for (const SeenWord* seen : longest) {
            const Ink ink = ink_of_word(picture, seen->word, seen->colours, letters);
            explained += place_letters(ink, code_points(seen->word.text), letters).explained;
        }
        if (explained <= most) continue;
        most = explained;
        for (SeenWord* seen : words)
            std::tie(seen->typeface, seen->size) = std::pair(&typeface, size);
    }
}

bool goes_on(const SeenWord& seen, const SeenWord& other) {
    const Word &word = seen.word, &next = other.word;
    const double gap = next.box.x0 - word.box.x1;
    if (gap < 0 || gap > seen.size || std::abs(next.baseline - word.baseline) > seen.size / 8 ||
        word.text.empty() || next.text.empty() || seen.typeface == nullptr)
        return false;
    const DrawnLetters letters(seen.typeface->program, seen.size);
    const char32_t last = code_points(word.text).back(), first = code_points(next.text).front();
    return gap < letters.places_of({last, first})[1] - letters.places_of({last}).back() +
                     letters.space() / 2;
}

// An amount may have been read as two words, and even in two columns, where a point has much room
// around it.
void join_cut_words(std::vector<SeenWord>& words) {
    for (std::size_t i = 0; i < words.size();) {
        const auto next = std::ranges::find_if(
            words, [&](const SeenWord& other) { return goes_on(words[i], other); });
        if (next == words.end()) {
            ++i;
            continue;
        }
        PixelBox &box = words[i].word.box, &more = next->word.box;
        box = {box.x0, std::min(box.y0, more.y0), more.x1, std::max(box.y1, more.y1)};
        words[i].word.text += std::exchange(next->word.text, {});
    }
    std::erase_if(words, [](const SeenWord& seen) { return seen.word.text.empty(); });
}

}  // namespace

void find_typesetting(const Image& picture, std::vector<SeenWord>& words) {
    std::vector<double> weights;
    std::vector<SeenWord*> rest;
    for (SeenWord& seen : words) {
        weights.push_back(seen.colours.weight);
        const Line& line = seen.word.line;
        if (line.size > 0 && line.running == Running::Right) rest.push_back(&seen);
    }
    const double bold = bold_weight(weights);
    const auto look_of = [&](const SeenWord* seen) {
        return std::pair(seen->colours.weight > bold, seen->word.line.size);
    };
    while (!rest.empty()) {
        // How large a line is depends on its letters.
        constexpr float most_different = 1.25F;
        const auto [is_bold, size] = look_of(middle_of(rest, look_of));
        const auto is_other = [&, is_bold = is_bold, size = size](const SeenWord* seen) {
            const auto [other_is_bold, other_size] = look_of(seen);
            return other_is_bold != is_bold || other_size > most_different * size ||
                   size > most_different * other_size;
        };
        const auto members = std::stable_partition(rest.begin(), rest.end(), is_other);
        choose_typeface(picture, {members, rest.end()});
        rest.erase(members, rest.end());
    }
    join_cut_words(words);
}

}  // namespace orvan::ocr
