#include "read_back.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/text/letters/reading_direction.h"
#include "pdf/text/search/matching.h"

namespace orvan::edit {

namespace {

// How often each letter occurs.
using LetterCounts = std::map<char32_t, int>;

void count_letters(LetterCounts& counts, const std::string& text, int by) {
    for (const char32_t letter : plain_letters(text))
        counts[letter] += by;
}

std::u32string text_of(const pdf::PageTextLayout& page, const TextIds& ids) {
    std::u32string text;
    for (const pdf::TextBlock& block : page) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (ids.contains(block.object_ids[i])) text += code_points(block.runs[i].text);
        }
    }
    return text;
}

// Whether its texts have all letters that it was to write, and no others.
bool shows_all_letters(const pdf::PageTextLayout& page, const MadeEdit& made) {
    LetterCounts lacking;
    for (const EditRun& run : made.edit->new_runs)
        count_letters(lacking, run.text, 1);
    lacking[U'.'] += made.result->dots_added;
    count_letters(lacking, utf8_of(text_of(page, made.texts())), -1);
    return std::ranges::all_of(lacking, [](const auto& entry) { return entry.second == 0; });
}

// With their points and colons.
std::vector<std::u32string> numbers_in(const std::u32string& text) {
    const auto is_digit = [&](std::size_t at) {
        return at < text.size() && u_isdigit(static_cast<UChar32>(text[at]));
    };
    const auto is_inside = [&](std::size_t at) {
        const bool is_sign = std::u32string_view(U".,:/").find(text[at]) != text.npos;
        return is_digit(at) || (is_sign && at > 0 && is_digit(at - 1) && is_digit(at + 1));
    };
    std::vector<std::u32string> numbers;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!is_inside(at)) continue;
        if (at == 0 || !is_inside(at - 1)) numbers.emplace_back();
        numbers.back() += text[at];
    }
    return numbers;
}

// The letters of a block without blanks, and where they stand.
struct PlacedLetters {
    explicit PlacedLetters(const pdf::TextBlock& block) {
        for (const pdf::TextCharacter& letter : pdf::build_character_table(block.runs)) {
            if (u_isUWhiteSpace(static_cast<UChar32>(letter.code))) continue;
            text += letter.code;
            places.push_back(letter.box.value_or(NormRect()));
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
bool shows_new_numbers(const std::vector<PlacedLetters>& blocks, const std::u32string& old_text,
                       const TextEdit& edit) {
    const std::vector<std::u32string> had = numbers_in(old_text);
    return std::ranges::all_of(numbers_in(all_new_text(edit)), [&](const std::u32string& number) {
        return std::ranges::find(had, number) != had.end() ||
               std::ranges::any_of(blocks,
                                   [&](const PlacedLetters& block) { return block.shows(number); });
    });
}

}  // namespace

TextIds MadeEdit::old_texts() const {
    const std::vector<std::uint64_t> ids = block_object_ids(*edit);
    return {ids.begin(), ids.end()};
}

TextIds MadeEdit::texts() const {
    TextIds ids = old_texts();
    ids.insert(result->created_block_ids.begin(), result->created_block_ids.end());
    return ids;
}

std::u32string plain_letters(const std::string& text) {
    std::u32string letters;
    // PDFium tells by the words around a bracket which way that is turned.
    for (const char32_t c : decomposed(code_points(text)))
        letters += without_joining(std::min(c, mirrored(c)));
    std::erase_if(letters, [](char32_t c) {
        const auto code = static_cast<UChar32>(c);
        const bool is_hyphen = c == '-' || c == 0x2010 || c == 0x2011;
        // What joins letters, or keeps them apart.
        const bool is_joiner =
            c == 0x640 || u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
        return is_hyphen || is_joiner || c <= ' ' || u_isUWhiteSpace(code);
    });
    return letters;
}

std::vector<std::size_t> find_harmful_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits) {
    const std::vector<PlacedLetters> seen(after.begin(), after.end());
    std::vector<std::size_t> harmful;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const std::u32string old_text = text_of(before, edits[i].old_texts());
        if (!shows_new_numbers(seen, old_text, *edits[i].edit) ||
            !shows_all_letters(after, edits[i]))
            harmful.push_back(i);
    }
    return harmful;
}

}  // namespace orvan::edit
