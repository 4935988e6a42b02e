/*
 * Finds the typeface and size of read words by drawing their text in the usual typefaces and
 * comparing that with the ink on the picture. find_typesetting groups level words by line size,
 * chooses a typeface for each group and a bold or slanted face for each word, then joins words
 * that were cut. Joining comes last because it measures gaps with the typeface and size found
 * before. Words whose line has no size or doesn't run to the right get no typeface here.
 */
#include "typesetting.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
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
        // With a line size of 40, a word that is 100 wide when drawn but 90 on the picture gives
        // 36. The floor of 1 avoids a division by zero.
        sizes.push_back(line * seen->word.box.width() / std::max(width, 1.0));
    }
    // The median keeps a few misread words from swaying the size. There has to be at least one
    // word.
    return std::clamp(middle_of(sizes), line / 2, 2 * line);
}

// How much the ink of a word is like this typeface: 1 when they are the same, however dark it is.
float likeness(const Image& picture, const SeenWord& seen, DrawnLetters& letters) {
    const Ink ink = ink_of_word(picture, seen.word, seen.darkness, letters);
    Ink drawn{ink.height, std::vector<float>(ink.values.size())};
    for (const PlacedLetter& letter :
         place_letters(ink, code_points(seen.word.text), letters).letters)
        add(drawn, letter.at, letters.letter(letter.name));
    const float common = overlap(ink, 0, drawn);
    return common / std::sqrt(std::max(overlap(ink, 0, ink) * overlap(drawn, 0, drawn), 1.0F));
}

// Of words that were set in one size. Some of them may be bold.
void choose_typeface(const Image& picture, const std::vector<SeenWord*>& words) {
    constexpr std::size_t enough = 8;
    const auto confidence = [](const SeenWord* seen) { return seen->word.confidence; };
    const float usual_confidence = confidence(middle_of(words, confidence));
    std::vector<SeenWord*> longest;
    std::ranges::copy_if(words, std::back_inserter(longest), [&](const SeenWord* seen) {
        // The word in the middle passes its own test, so at least one is left for size_in.
        return confidence(seen) >= usual_confidence;
    });
    std::ranges::stable_sort(longest, std::greater(),
                             [](const SeenWord* seen) { return seen->word.text.size(); });
    longest.resize(std::min(longest.size(), enough));
    const Typeface* best = nullptr;
    int blur = 0;
    float most = 0;
    for (const int blurred : {1, 3, 6}) {
        for (const Typeface& typeface : usual_typefaces()) {
            DrawnLetters letters(typeface.program, size_in(typeface, longest), blurred);
            float all = 0;
            for (const SeenWord* seen : longest)
                all += likeness(picture, *seen, letters);
            if (best == nullptr || all > most)
                std::tie(best, blur, most) = std::tuple(&typeface, blurred, all);
        }
    }
    const double size = size_in(*best, longest);
    std::map<SeenWord*, float> unlikeness;
    for (const Typeface& typeface : usual_typefaces()) {
        if (typeface.family != best->family) continue;
        DrawnLetters letters(typeface.program, size, blur);
        for (SeenWord* seen : words) {
            constexpr float clearly = 0.8F;
            // The group's best face has a head start: at a likeness of 0.8 it counts 0.16, so a
            // bold one at 0.83 (0.17) loses and one at 0.85 (0.15) wins.
            const float unlike =
                (1 - likeness(picture, *seen, letters)) * (&typeface == best ? clearly : 1);
            float& least = unlikeness[seen];
            // A new map entry is 0, which would win at once, so the null typeface is what lets the
            // first face in. The words must therefore arrive without a typeface.
            if (seen->typeface != nullptr && unlike >= least) continue;
            least = unlike;
            seen->typeface = &typeface;
            seen->size = size;
        }
    }
}

bool goes_on(const SeenWord& seen, const SeenWord& other) {
    const Word &word = seen.word, &next = other.word;
    const double gap = next.box.x0 - word.box.x1;
    const bool is_beside = word.box.y0 < next.box.y1 && next.box.y0 < word.box.y1;
    // At a size of 40 the gap may be 0 to 40 pixels and the baselines up to 5 apart. Empty texts
    // are ruled out before their letters are taken, which also passes over words already joined to
    // another.
    if (gap < 0 || gap > seen.size || !is_beside ||
        std::abs(next.baseline - word.baseline) > seen.size / 8 || word.text.empty() ||
        next.text.empty() || seen.typeface == nullptr || other.typeface == nullptr)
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
        // After a join i stays, so the longer word is tried again: 12, a point and 50 become one
        // word in two steps.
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
    // Emptied words go only now, since erasing within the loop would shift the words still to be
    // visited.
    std::erase_if(words, [](const SeenWord& seen) { return seen.word.text.empty(); });
}

}  // namespace

void find_typesetting(const Image& picture, std::vector<SeenWord>& words) {
    std::vector<SeenWord*> rest;
    for (SeenWord& seen : words) {
        const Line& line = seen.word.line;
        if (line.size > 0 && line.running == Running::Right) rest.push_back(&seen);
    }
    while (!rest.empty()) {
        // How large a line is depends on its letters.
        constexpr float most_different = 1.25F;
        const auto size_of = [](const SeenWord* seen) { return seen->word.line.size; };
        const float usual = size_of(middle_of(rest, size_of));
        const auto is_other = [&](const SeenWord* seen) {
            return size_of(seen) > most_different * usual || usual > most_different * size_of(seen);
        };
        // With sizes 20, 22, 24 and 40 the usual one is 24 and the range 19.2 to 30: three words
        // form a group and 40 waits for the next round. The word in the middle is in its own
        // group, so each round shrinks the rest and the loop ends.
        const auto members = std::stable_partition(rest.begin(), rest.end(), is_other);
        choose_typeface(picture, {members, rest.end()});
        rest.erase(members, rest.end());
    }
    join_cut_words(words);
}

void fit_size(SeenWord& seen) {
    // Where the difference is greater, its letters were misread; and a few thin ones tell little.
    constexpr double alike = 0.1, likely = 0.25;
    constexpr std::size_t few = 3;
    if (seen.word.text.size() < few) return;
    // The typeface must have been found before. Against a size of 40, an own size of 45 (0.125) is
    // taken over, while 42 (0.05) and 52 (0.3) change nothing.
    const double own = size_in(*seen.typeface, {&seen});
    const double difference = std::abs(own - seen.size) / seen.size;
    if (difference > alike && difference < likely) seen.size = own;
}

}  // namespace orvan::ocr
