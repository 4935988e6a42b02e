#include "read_back.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <numeric>
#include <unordered_map>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/text/reading_direction.h"

namespace orvan::edit {

namespace {

// How often each letter occurs.
using LetterCounts = std::map<char32_t, int>;

void count_letters(LetterCounts& counts, const std::string& text, int by) {
    for (const char32_t letter : plain_letters(text))
        counts[letter] += by;
}

LetterCounts letters_on(const pdf::PageTextLayout& page) {
    LetterCounts counts;
    for (const pdf::TextBlock& block : page) {
        for (const pdf::TextRun& run : block.runs)
            count_letters(counts, run.text, 1);
    }
    return counts;
}

using RunsById = std::unordered_map<std::uint64_t, const pdf::TextRun*>;

RunsById runs_of(const pdf::PageTextLayout& page) {
    RunsById runs;
    for (const pdf::TextBlock& block : page) {
        for (std::size_t i = 0; i < block.runs.size(); ++i)
            runs[block.object_ids[i]] = &block.runs[i];
    }
    return runs;
}

void count_texts(LetterCounts& counts, const RunsById& runs, const std::vector<std::uint64_t>& ids,
                 int by) {
    for (const std::uint64_t id : ids) {
        const auto run = runs.find(id);
        if (run != runs.end()) count_letters(counts, run->second->text, by);
    }
}

// `lacking` is what was expected less what is there.
bool is_harmed(const LetterCounts& lacking) {
    return std::ranges::any_of(lacking, [](const auto& entry) { return entry.second != 0; });
}

bool is_digit(char32_t c) {
    return u_isdigit(static_cast<UChar32>(c));
}

// With their points and colons.
std::vector<std::u32string> numbers_in(const std::u32string& text) {
    const auto is_inside = [&](std::size_t at) {
        const bool is_sign =
            std::u32string_view(U".,:/").find(text[at]) != std::u32string_view::npos;
        return is_digit(text[at]) || (is_sign && at > 0 && is_digit(text[at - 1]) &&
                                      at + 1 < text.size() && is_digit(text[at + 1]));
    };
    std::vector<std::u32string> numbers;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!is_inside(at)) continue;
        const std::size_t begin = at;
        while (at < text.size() && is_inside(at))
            ++at;
        numbers.push_back(text.substr(begin, at - begin));
    }
    return numbers;
}

// The letters of a block without blanks, and where they stand.
struct PlacedLetters {
    explicit PlacedLetters(const pdf::TextBlock& block) {
        for (const pdf::TextRun& run : block.runs) {
            const std::u32string letters = code_points(run.text);
            for (std::size_t i = 0; i < letters.size(); ++i) {
                if (u_isUWhiteSpace(static_cast<UChar32>(letters[i]))) continue;
                text += letters[i];
                const std::size_t behind = letters.size() - i;
                const std::size_t count = run.char_boxes.size();
                places.push_back(behind > count ? NormRect() : run.char_boxes[count - behind]);
            }
        }
        runs_left = block.right_to_left || std::ranges::any_of(text, pdf::is_right_to_left);
    }

    // Digits run from left to right, also within words that run to the left.
    bool shows(const std::u32string& number) const {
        for (std::size_t at = 0; (at = text.find(number, at)) != text.npos; ++at) {
            if (!runs_left || stand_in_order(at, at + number.size())) return true;
        }
        return false;
    }

    bool stand_in_order(std::size_t begin, std::size_t end) const {
        for (std::size_t i = begin + 1; i < end; ++i) {
            const NormRect& last = places[i - 1];
            const NormRect& next = places[i];
            const bool is_beside = next.y < last.y + last.height && last.y < next.y + next.height;
            if (is_beside && next.x < last.x) return false;
        }
        return true;
    }

    std::u32string text;
    std::vector<NormRect> places;
    bool runs_left = false;
};

// Whether a number that the edit has written can be read on the page as it was asked for.
bool shows_new_numbers(const std::vector<PlacedLetters>& blocks, const RunsById& old_runs,
                       const TextEdit& edit) {
    std::u32string old_text, new_text;
    for (const std::uint64_t id : block_object_ids(edit)) {
        const auto run = old_runs.find(id);
        if (run != old_runs.end()) old_text += code_points(run->second->text);
    }
    for (const EditRun& run : edit.new_runs)
        new_text += code_points(run.text);
    const std::vector<std::u32string> had = numbers_in(old_text);
    return std::ranges::all_of(numbers_in(new_text), [&](const std::u32string& number) {
        return std::ranges::find(had, number) != had.end() ||
               std::ranges::any_of(blocks,
                                   [&](const PlacedLetters& block) { return block.shows(number); });
    });
}

}  // namespace

std::u32string plain_letters(const std::string& text) {
    std::u32string letters;
    for (const char32_t c : composed(code_points(text)))
        letters += without_joining(c);
    std::erase_if(letters, [](char32_t c) {
        const bool is_hyphen = c == '-' || c == 0xAD || c == 0x2010 || c == 0x2011;
        return is_hyphen || c <= ' ' || u_isUWhiteSpace(static_cast<UChar32>(c));
    });
    return letters;
}

std::vector<std::size_t> find_harmful_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits) {
    const RunsById old_runs = runs_of(before);
    const std::vector<PlacedLetters> seen(after.begin(), after.end());
    std::vector<std::size_t> harmful;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (!shows_new_numbers(seen, old_runs, *edits[i].edit)) harmful.push_back(i);
    }
    if (!harmful.empty()) return harmful;

    LetterCounts lacking = letters_on(before);
    for (const auto& [letter, count] : letters_on(after))
        lacking[letter] -= count;
    for (const MadeEdit& made : edits) {
        count_texts(lacking, old_runs, block_object_ids(*made.edit), -1);
        for (const EditRun& run : made.edit->new_runs)
            count_letters(lacking, run.text, 1);
        lacking[U'.'] += made.result->dots_added;
    }
    if (!is_harmed(lacking)) return {};

    const RunsById new_runs = runs_of(after);
    for (std::size_t i = 0; i < edits.size(); ++i) {
        std::vector<std::uint64_t> ids = block_object_ids(*edits[i].edit);
        ids.insert(ids.end(), edits[i].result->created_block_ids.begin(),
                   edits[i].result->created_block_ids.end());
        std::ranges::sort(ids);
        ids.erase(std::ranges::unique(ids).begin(), ids.end());
        LetterCounts lacks;
        for (const EditRun& run : edits[i].edit->new_runs)
            count_letters(lacks, run.text, 1);
        lacks[U'.'] += edits[i].result->dots_added;
        count_texts(lacks, new_runs, ids, -1);
        if (is_harmed(lacks)) harmful.push_back(i);
    }
    if (harmful.empty()) {  // some other text of the page was hit, and nobody knows by which
        harmful.resize(edits.size());
        std::iota(harmful.begin(), harmful.end(), std::size_t{0});
    }
    return harmful;
}

}  // namespace orvan::edit
