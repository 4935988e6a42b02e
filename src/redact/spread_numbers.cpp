/*
 * Joins lines of a page that may hold the parts of one phone number, card number or date, and
 * searches the joined text for the pattern. lines_of cuts the blocks into trimmed lines with their
 * places. From each line that may begin a number, go_on walks depth first over what lines_behind
 * offers, keeping the current path in `way_`, and look searches each path it extends. A match
 * counts when it begins in the path's first line and ends in its last. Its byte positions are then
 * turned back into ranges of blocks and gathered in `found_`, where equal finds merge.
 */
#include "spread_numbers.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "base/unicode.h"
#include "number_names.h"
#include "pattern_checks.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"
#include "table_headings.h"

namespace orvan::redact {

namespace {

constexpr std::size_t most_lines = 6;  // that one number is spread over
// Fewer digits of a phone number may go on.
constexpr std::size_t digits_at_home = 9, digits_from_abroad = 11;

// As lines_of builds them, `codes` has no white space at its ends and is not empty, which the
// calls of front() rely on. `place` points into the page, which has to outlive the line.
struct Line {
    std::size_t block = 0;
    std::uint32_t start = 0;  // in the block's text
    std::u32string codes;
    const pdf::LinePlace* place = nullptr;
    std::uint16_t direction = 0;
    std::uint64_t object = 0;  // that draws its begin
};

bool is_digit(char32_t code) {
    const char32_t sign = pdf::common_sign(code);
    return sign >= U'0' && sign <= U'9';
}

std::vector<Line> lines_of(const pdf::PageTextLayout& page) {
    std::vector<Line> lines;
    for (std::size_t block = 0; block < page.size(); ++block) {
        const pdf::TextPlace& place = page[block].place;
        const std::vector<std::uint64_t>& ids = page[block].object_ids;
        const pdf::CharacterTable table = pdf::build_character_table(page[block].runs);
        std::uint32_t begin = 0;
        for (const pdf::LinePlace& line : place.lines) {
            // A line break must stop this, or a blank line would swallow the one behind it and the
            // places would no longer match their texts. `begin` moves along, so an index into
            // `codes` plus `start` is a place in the block.
            while (begin < table.size() && table[begin].code != U'\n' &&
                   pdf::is_white_space(table[begin].code))
                ++begin;
            std::uint32_t end = begin;
            std::u32string codes;
            while (end < table.size() && table[end].code != U'\n')
                codes += table[end++].code;
            while (!codes.empty() && pdf::is_white_space(codes.back()))
                codes.pop_back();
            if (!codes.empty())
                lines.push_back(
                    {block, begin, std::move(codes), &line, place.direction,
                     line.first_run < ids.size() ? ids[line.first_run] % pdf::next_cell_id : 0});
            begin = end + 1;
        }
    }
    return lines;
}

// The lengths of its groups; none when it has other signs than those of
// numbers.
std::vector<std::size_t> groups_of(const Line& line) {
    constexpr std::u32string_view between = U" -/.()+";
    std::vector<std::size_t> groups;
    bool is_in_group = false;
    for (const char32_t code : line.codes) {
        const bool is_of_group = is_digit(code);
        // One foreign sign discards the whole line, so an empty result also means "not just a
        // number". "030 12-34" gives 3, 2, 2.
        if (!is_of_group && between.find(pdf::common_sign(code)) == between.npos) return {};
        if (is_of_group && !is_in_group) groups.push_back(0);
        if (is_of_group) ++groups.back();
        is_in_group = is_of_group;
    }
    return groups;
}

class SpreadNumbers {
  public:
    SpreadNumbers(PatternId pattern, const pdf::PageTextLayout& page)
        : pattern_(pattern), page_(page), lines_(lines_of(page)) {}

    std::set<FoundPhrase> find() {
        for (const Line& line : lines_) {
            way_ = {&line};
            if (may_begin(line)) go_on();
        }
        // This empties the member, so an object serves for one search.
        return std::move(found_);
    }

  private:
    void go_on() {
        const Line& last = *way_.back();
        if (way_.size() == most_lines || is_whole()) return;
        for (const Line* next : lines_behind(last)) {
            if (is_date(*next)) continue;
            way_.push_back(next);
            const bool is_begun = look();
            // The path grows while a match reaches its end, or while the new line holds just a
            // number. The second case is needed for parts that are still too short to match.
            if (is_begun || !groups_of(*next).empty()) go_on();
            way_.pop_back();
        }
    }

    // Only dates have words in them.
    bool may_begin(const Line& line) const {
        if (pattern_ == PatternId::Dates) return true;
        const std::string text = utf8_of(line.codes);
        // When there is no such sign, the result is npos, and adding 1 wraps it to 0, so the
        // search for the number starts at the front. In "Tel 030 12" the last letter is at 2 and
        // the number starts at 4.
        const std::size_t letter = text.find_last_not_of("0123456789 -/.()+");
        const std::size_t number = text.find_first_of("0123456789(+", letter + 1);
        const bool is_fraction = letter != text.npos && text[letter] == ',';  // "1,019"
        return number != text.npos && !is_fraction &&
               (pattern_ != PatternId::PhoneNumbers || is_dialled(text.substr(number)));
    }

    // "4 May" and below it "19 May".
    bool is_date(const Line& line) const {
        if (pattern_ != PatternId::Dates || !is_digit(line.codes.front())) return false;
        const std::vector<PatternMatch> dates = find_pattern(pattern_, utf8_of(line.codes));
        return !dates.empty() && dates.front().begin == 0;
    }

    // Whether the number that ends the way needs nothing more.
    bool is_whole() const {
        // Cards and dates are never called whole here, so their paths end at the limit of lines or
        // where nothing follows.
        if (pattern_ != PatternId::PhoneNumbers) return false;
        const std::string text = joined().text;
        const std::vector<PatternMatch> matches = find_pattern(pattern_, text);
        return !matches.empty() && matches.back().end == text.size() &&
               is_whole(text.substr(matches.back().begin));
    }

    // "+49 30 1234" has 8 of the 11 digits needed from abroad and goes on. "0301234567" has 10,
    // more than the 9 needed at home, and is whole if it passes as dialled.
    static bool is_whole(const std::string& phone) {
        const bool is_from_abroad = phone.starts_with('+') || phone.starts_with("00");
        const std::size_t fewest = is_from_abroad ? digits_from_abroad : digits_at_home;
        return is_dialled(phone) && count_digits(phone) >= fewest;
    }

    // The nearest one beside it, and those right below.
    std::vector<const Line*> lines_behind(const Line& line) const {
        // In type sizes. The columns of a table stand further apart, but where they
        // don't, one row in ten of numbers with four digits could be a card: only
        // what one text draws is one.
        const bool is_card = pattern_ == PatternId::CreditCards;
        const float widest_gap = is_card ? 1.1F : 2.8F, next_line = 2.0F;
        const pdf::LinePlace& own = *line.place;
        const Line* beside = nullptr;
        std::vector<const Line*> next;
        float nearest = next_line * own.size;
        for (const Line& other : lines_) {
            const pdf::LinePlace& place = *other.place;
            if (&other == &line || other.direction != line.direction) continue;
            // What the lines of a table divide does not go on.
            const std::optional<NormRect>&cell = page_[line.block].cell,
                  &other_cell = page_[other.block].cell;
            if (cell.has_value() != other_cell.has_value()) continue;
            // Cells are compared by their top left corner, with some tolerance for rounding.
            const bool is_same_cell = cell && std::abs(cell->x - other_cell->x) < 1e-4F &&
                                      std::abs(cell->y - other_cell->y) < 1e-4F;
            if (cell && !is_same_cell) continue;
            // In one cell a short run of digits counts as the rest of the number, even where
            // begins_a_part would take it for a new one.
            const bool is_rest = is_same_cell && is_digit(other.codes.front()) &&
                                 count_digits(utf8_of(other.codes)) < fewest_phone_digits;
            if (!is_rest && !begins_a_part(other)) continue;
            if (is_card && !is_same_cell && other.object != line.object) continue;
            // Baselines grow upwards, so this is positive for lines further down.
            const float down = own.baseline - place.baseline;
            if (pdf::are_on_one_line(own.baseline, place.baseline, own.size)) {
                // At size 10 and a right edge of 100, the next line may begin from 97.5 up to just
                // below 128, or below 111 for cards. The small overlap allows for boxes that
                // touch.
                const bool is_near = place.left >= own.right - own.size / 4 &&
                                     place.left - own.right < widest_gap * own.size;
                if (is_near && (!beside || place.left < beside->place->left)) beside = &other;
            } else if (down > 0 && down <= nearest + own.size / 4 && place.left < own.right &&
                       own.left < place.right &&
                       (is_card ? is_same_cell : !are_rows(line, other))) {
                if (down < nearest - own.size / 4) next.clear();
                nearest = std::min(nearest, down);
                next.push_back(&other);
            }
        }
        if (beside) next.push_back(beside);
        return next;
    }

    bool begins_a_part(const Line& line) const {
        if (pattern_ == PatternId::Dates) return true;
        const std::u32string& codes = line.codes;
        // The opening bracket is let through because an area code may stand in brackets.
        if (!is_digit(codes.front()) && codes.front() != U'(') return false;
        // "011" begins another phone number; "06" can be a pair of digits like the
        // others.
        return pattern_ != PatternId::PhoneNumbers || !is_dialled(utf8_of(codes)) ||
               (codes.size() > 2 && !is_digit(codes[2]));
    }

    // Numbers that look alike below each other are several.
    static bool are_rows(const Line& line, const Line& below) {
        // "030 1234" above "040 5678" gives 3, 4 twice, so the two are not joined. Lines with
        // other signs have no groups and never count as rows.
        const std::vector<std::size_t> groups = groups_of(line);
        return !groups.empty() && groups == groups_of(below);
    }

    // `sources` has one entry for each byte of `text`, as matches are given in bytes.
    struct Joined {
        std::string text;
        std::vector<std::pair<std::size_t, std::uint32_t>> sources;  // line and character, by byte
    };

    Joined joined() const {
        Joined joined;
        for (std::size_t line = 0; line < way_.size(); ++line) {
            const pdf::FoldedText folded =
                pdf::fold_text(way_[line]->codes, true, pdf::Lines::OfAQuery);
            if (line > 0) joined.text += ' ';
            // This gives the blank between two lines a source too, the start of the later line.
            // Without it the bytes behind would be shifted against their sources.
            joined.sources.resize(joined.text.size(), {line, 0});
            for (std::size_t i = 0; i < folded.codes.size(); ++i) {
                append_utf8(joined.text, folded.codes[i]);
                // Each byte of a sign gets the same source, so a match can be traced back from its
                // first and its last byte, whatever their signs take in UTF-8.
                joined.sources.resize(joined.text.size(), {line, folded.sources[i]});
            }
        }
        return joined;
    }

    // For what begins in the first line and ends in the last one. Answers whether
    // it may go on.
    bool look() {
        bool is_begun = false;
        const auto [text, sources] = joined();
        const pdf::TextBlock& last = page_[way_.back()->block];
        // The heading of the first line guides the search, while that of the last one can still
        // rule out a phone number.
        for (const auto& [begin, end] :
             find_pattern(pattern_, text, heading_of(page_, page_[way_.front()->block]))) {
            const auto [first_line, first] = sources[begin];
            const auto [last_line, last_sign] = sources[end - 1];
            // Matches within fewer lines are left to the shorter paths or to those that begin
            // further on. Without this, one number would be reported again with lines that have no
            // part in it.
            if (first_line > 0 || last_line + 1 < way_.size()) continue;
            if (pattern_ == PatternId::PhoneNumbers &&
                (!is_dialled(std::string_view(text).substr(begin, end - begin)) ||
                 is_named_otherwise(pattern_, {}, heading_of(page_, last), false)))
                continue;
            FoundPhrase parts;
            for (std::size_t i = 0; i < way_.size(); ++i) {
                const Line& line = *way_[i];
                const auto length = static_cast<std::uint32_t>(line.codes.size());
                // The first part starts at the match, those in the middle cover their whole lines,
                // and the last ends behind the last matched sign. If "030" and "1234567" match as
                // a whole, the parts are 0 to 3 and 0 to 7, each moved by the start of its line.
                parts.push_back({line.block, line.start + (i == 0 ? first : 0),
                                 line.start + (i == last_line ? last_sign + 1 : length)});
            }
            found_.insert(std::move(parts));
            is_begun = is_begun || end == text.size();
        }
        return is_begun;
    }

    const PatternId pattern_;
    const pdf::PageTextLayout& page_;
    // The path holds pointers into this vector, so it must not change during the search.
    const std::vector<Line> lines_;
    std::vector<const Line*> way_;  // that is read just now
    std::set<FoundPhrase> found_;
};

}  // namespace

std::set<FoundPhrase> find_spread_numbers(PatternId pattern, const pdf::PageTextLayout& page) {
    constexpr PatternId in_groups[] = {PatternId::PhoneNumbers, PatternId::CreditCards,
                                       PatternId::Dates};
    if (std::ranges::find(in_groups, pattern) == std::end(in_groups)) return {};
    return SpreadNumbers(pattern, page).find();
}

}  // namespace orvan::redact
