#include <unicode/uchar.h>

#include <algorithm>
#include <numeric>
#include <unordered_map>

#include "read_back.h"

namespace orvan::edit {

namespace {

// Not where one is many times as large: words lie on "DRAFT" without harm. Lines that are set
// closely may just touch.
bool overlap(const NormRect& a, const NormRect& b) {
    const auto [lower, higher] = std::minmax(a.height, b.height);
    const float width = std::min(a.x + a.width, b.x + b.width) - std::max(a.x, b.x);
    const float height = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
    return higher <= 6 * lower && width > 0.5F * std::min(a.width, b.width) &&
           height > 0.2F * lower;
}

// How many letters of each text lie on those of others.
std::unordered_map<std::uint64_t, std::size_t> count_overprinted(const pdf::PageTextLayout& page) {
    std::vector<PrintedLetter> letters = printed_letters(page);
    // Signs may touch others: accents, underscores to write on. What runs across the page, such as
    // "Draft", lies on its text anyway.
    std::erase_if(letters, [](const PrintedLetter& letter) {
        return letter.direction % 90 != 0 || !u_isalnum(static_cast<UChar32>(letter.code));
    });
    std::ranges::sort(letters, {}, [](const PrintedLetter& letter) { return letter.box.x; });
    std::unordered_map<std::uint64_t, std::size_t> counts;
    for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
        const float end = letter->box.x + letter->box.width;
        for (auto next = letter + 1; next != letters.end() && next->box.x < end; ++next) {
            if (next->text == letter->text || !overlap(letter->box, next->box)) continue;
            ++counts[letter->text];
            ++counts[next->text];
        }
    }
    return counts;
}

std::size_t sum(const std::unordered_map<std::uint64_t, std::size_t>& counts) {
    return std::accumulate(counts.begin(), counts.end(), std::size_t{0},
                           [](std::size_t all, const auto& entry) { return all + entry.second; });
}

}  // namespace

std::vector<std::size_t> find_overprinting_edits(const pdf::PageTextLayout& before,
                                                 const pdf::PageTextLayout& after,
                                                 const std::vector<MadeEdit>& edits) {
    const auto now = count_overprinted(after);
    if (sum(now) <= sum(count_overprinted(before))) return {};
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (std::ranges::any_of(edits[i].texts(),
                                [&](std::uint64_t id) { return now.contains(id); }))
            found.push_back(i);
    }
    return found.empty() ? all_of(edits) : found;  // what was moved may lie on something
}

}  // namespace orvan::edit
