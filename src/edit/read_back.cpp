#include "read_back.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <numeric>
#include <unordered_map>

#include "base/text_order.h"
#include "base/unicode.h"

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

// `lacking` is what was expected less what is there. Letters that no font has may be missing, and
// whoever asked for them is told so: but none that the text had.
bool is_harmed(const LetterCounts& lacking, const LetterCounts& before, Fidelity fidelity) {
    return std::ranges::any_of(lacking, [&](const auto& entry) {
        const auto& [letter, count] = entry;
        if (count == 0) return false;
        return fidelity != Fidelity::Fallback || before.contains(letter);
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
    LetterCounts old_letters = letters_on(before);
    LetterCounts lacking = old_letters;
    for (const auto& [letter, count] : letters_on(after))
        lacking[letter] -= count;
    Fidelity worst = Fidelity::Exact;
    for (const MadeEdit& made : edits) {
        worst = std::max(worst, made.result->fidelity);
        count_texts(lacking, old_runs, block_object_ids(*made.edit), -1);
        for (const EditRun& run : made.edit->new_runs)
            count_letters(lacking, run.text, 1);
        lacking[U'.'] += made.result->dots_added;
    }
    if (!is_harmed(lacking, old_letters, worst)) return {};

    const RunsById new_runs = runs_of(after);
    std::vector<std::size_t> harmful;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        std::vector<std::uint64_t> ids = block_object_ids(*edits[i].edit);
        LetterCounts had;
        count_texts(had, old_runs, ids, 1);
        ids.insert(ids.end(), edits[i].result->created_block_ids.begin(),
                   edits[i].result->created_block_ids.end());
        std::ranges::sort(ids);
        ids.erase(std::ranges::unique(ids).begin(), ids.end());
        LetterCounts lacks;
        for (const EditRun& run : edits[i].edit->new_runs)
            count_letters(lacks, run.text, 1);
        lacks[U'.'] += edits[i].result->dots_added;
        count_texts(lacks, new_runs, ids, -1);
        if (is_harmed(lacks, had, edits[i].result->fidelity)) harmful.push_back(i);
    }
    if (harmful.empty()) {  // some other text of the page was hit, and nobody knows by which
        harmful.resize(edits.size());
        std::iota(harmful.begin(), harmful.end(), std::size_t{0});
    }
    return harmful;
}

}  // namespace orvan::edit
