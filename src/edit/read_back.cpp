#include "read_back.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <numeric>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/line_rects.h"

namespace orvan::edit {

namespace {

// Whether its texts say what they were asked for, and no more. Exponents and stretched lines may
// read as texts of their own: in which order is the reader's business.
bool is_written(const pdf::PageTextLayout& before, const pdf::PageTextLayout& page,
                const MadeEdit& made) {
    const TextIds ids = made.texts();
    // A text may read as a row of cells that it was not before.
    const auto is_own = [&](std::uint64_t id) {
        return ids.contains(id) || (ids.contains(id % pdf::next_cell_id) &&
                                    std::ranges::none_of(before, [&](const pdf::TextBlock& block) {
                                        return std::ranges::count(block.object_ids, id) > 0;
                                    }));
    };
    std::u32string asked = plain_letters(utf8_of(all_new_text(*made.edit)));
    // What leads on has as many dots as have room.
    const bool leads_on = asked.find(U"..") != asked.npos || asked.find(U"__") != asked.npos;
    const auto without_dots = [&](std::u32string letters) {
        if (leads_on) std::erase_if(letters, [](char32_t c) { return c == '.' || c == '_'; });
        return letters;
    };
    asked = without_dots(std::move(asked));
    const bool runs_left = std::ranges::any_of(asked, is_right_to_left);
    std::u32string written;
    for (const pdf::TextBlock& block : page) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!is_own(block.object_ids[i])) continue;
            std::u32string letters = without_dots(plain_letters(block.runs[i].text));
            written += letters;
            // A number alone doesn't tell on which side of it a full stop is read.
            if (runs_left && std::ranges::none_of(letters, u_isalpha)) {
                const auto number = std::ranges::find_if(letters, u_isdigit);
                letters.erase(letters.begin(), number);
                letters.resize(letters.find_last_not_of(U".,:;") + 1);
            }
            if (asked.find(letters) == asked.npos) return false;
        }
    }
    std::ranges::sort(asked);
    std::ranges::sort(written);
    return written == asked;
}

// Where each digit is a text of its own among words that run to the left, only all of them together
// tell whether a number is what it should be.
bool has_other_numbers(const pdf::PageTextLayout& page, const MadeEdit& made) {
    const TextIds ids = made.texts();
    const std::u32string asked = all_new_text(*made.edit);
    if (std::ranges::none_of(asked, is_right_to_left)) return false;
    std::u32string written;
    for (const pdf::TextBlock& block : page) {
        const auto is_own = [&](std::uint64_t id) { return ids.contains(id); };
        if (std::ranges::any_of(block.object_ids, is_own)) written += pdf::block_text(block) + U' ';
    }
    for (auto end = asked.begin(); end != asked.end();) {
        const auto begin = std::find_if(end, asked.end(), u_isdigit);
        end = std::find_if_not(begin, asked.end(), u_isdigit);
        if (written.find(std::u32string(begin, end)) == written.npos) return true;
    }
    return false;
}

// Digits run from left to right, also within words that run to the left.
bool has_turned_number(const pdf::PageTextLayout& page, const TextIds& ids) {
    const auto is_digit = [](const pdf::TextCharacter& letter) {
        return letter.box && u_isdigit(static_cast<UChar32>(letter.code));
    };
    return std::ranges::any_of(page, [&](const pdf::TextBlock& block) {
        const pdf::CharacterTable letters = pdf::build_character_table(block.runs);
        const auto is_turned = [&](const pdf::TextCharacter& one, const pdf::TextCharacter& next) {
            return ids.contains(block.object_ids[next.run]) && is_digit(one) && is_digit(next) &&
                   next.box->x < one.box->x && next.box->y < one.box->y + one.box->height &&
                   one.box->y < next.box->y + next.box->height;
        };
        return std::ranges::any_of(letters, is_right_to_left, &pdf::TextCharacter::code) &&
               std::ranges::adjacent_find(letters, is_turned) != letters.end();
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

std::vector<PrintedLetter> printed_letters(const pdf::TextBlock& block) {
    const auto is_of_word = [](char32_t c) {
        return u_isalnum(static_cast<UChar32>(c)) && !pdf::is_without_blanks(c);
    };
    std::vector<PrintedLetter> letters;
    char32_t before = 0;
    for (const pdf::TextCharacter& letter : pdf::build_character_table(block.runs)) {
        const bool goes_on = is_of_word(before) && is_of_word(letter.code);
        before = letter.code;
        if (const NormRect* box = pdf::visible_box(letter)) {
            letters.push_back({letter.code, *box, block.object_ids[letter.run], letter.run,
                               !goes_on, block.place.direction});
        }
    }
    return letters;
}

std::vector<PrintedLetter> printed_letters(const pdf::PageTextLayout& page) {
    std::vector<PrintedLetter> letters;
    for (const pdf::TextBlock& block : page)
        std::ranges::move(printed_letters(block), std::back_inserter(letters));
    return letters;
}

std::vector<std::size_t> all_of(const std::vector<MadeEdit>& edits) {
    std::vector<std::size_t> all(edits.size());
    std::iota(all.begin(), all.end(), std::size_t{0});
    return all;
}

std::vector<std::size_t> find_harmful_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits) {
    std::vector<std::size_t> harmful;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const bool turns_number = has_turned_number(after, edits[i].texts()) &&
                                  !has_turned_number(before, edits[i].old_texts());
        if (turns_number || has_other_numbers(after, edits[i]) ||
            !is_written(before, after, edits[i]))
            harmful.push_back(i);
    }
    return harmful;
}

}  // namespace orvan::edit
