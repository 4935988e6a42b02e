#include "word.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/app_error.h"
#include "pdf/text/search/line_rects.h"
#include "redact/reading/annotation_texts.h"
#include "redact/reading/line_rooms.h"

namespace orvan::redact {

namespace {

// What joining put between two texts has no box: the word ends there, as at any blank.
bool is_letter(const pdf::TextCharacter& character) {
    return character.box && !u_isUWhiteSpace(static_cast<UChar32>(character.code));
}

// How far `at` is from what begins at `start`.
float distance(float at, float start, float length) {
    return std::max({start - at, at - start - length, 0.0F});
}

// Looks for the word at a point. People point between its letters, and above and below small ones,
// so the height of its line counts, not that of what is drawn.
class WordSearch {
  public:
    WordSearch(pdf::PageSize page, float x, float y) : page_(page), x_(x), y_(y) {}

    void look_in(const pdf::TextBlock& block) {
        const pdf::CharacterTable table = pdf::build_character_table(block.runs);
        const bool is_upright = runs_upright(table);
        for (std::size_t begin = 0, end = 0; begin < table.size(); begin = end + 1) {
            end = begin;
            while (end < table.size() && is_letter(table[end]))
                ++end;
            for (const NormRect& line : pdf::line_rects(table, begin, end))
                judge(line, std::abs(block.runs[table[begin].run].size), is_upright);
        }
    }

    // Something that is one word to whoever marks it, such as a field.
    void look_at(const NormRect& place) { judge(place, 0, false); }

    std::optional<NormRect> found() const { return found_; }

  private:
    bool runs_upright(const pdf::CharacterTable& table) const {
        float along = 0, upright = 0;
        const NormRect* before = nullptr;
        for (const pdf::TextCharacter& character : table) {
            const NormRect* box = pdf::visible_box(character);
            if (!box) continue;
            if (before) {
                along += std::min(std::abs(box->x - before->x), box->width * 2) * page_.width;
                upright += std::min(std::abs(box->y - before->y), box->height * 2) * page_.height;
            }
            before = box;
        }
        return upright > along;
    }

    void judge(const NormRect& word, float size, bool is_upright) {
        // From small letters to the top of tall ones, and from the base line down to deep ones.
        constexpr float room = 0.25F;
        const float beside = distance(x_, word.x, word.width) * page_.width;
        const float above = distance(y_, word.y, word.height) * page_.height;
        const float along = is_upright ? above : beside;
        const float across = is_upright ? beside : above;
        // Of words that lie over each other, the one that is painted last.
        if (along > 0 || across > room * size || across > nearest_) return;
        nearest_ = across;
        found_ = word;
    }

    const pdf::PageSize page_;  // as displayed
    const float x_, y_;
    float nearest_ = std::numeric_limits<float>::infinity();
    std::optional<NormRect> found_;
};

}  // namespace

std::optional<NormRect> word_at(pdf::Engine& engine, const std::string& document_id,
                                std::size_t page, float x, float y) {
    constexpr auto kind = pdf::RequestKind::ReadDocument;
    const auto size = engine.request(kind, document_id, [&](pdf::EngineDocument& document) {
        return document.pdfium().page_size(page);
    });
    if (!size) throw AppError("That page does not exist.");
    WordSearch search(*size, x, y);
    for (const auto& [number, text] : read_rooms(engine, document_id, {page})) {
        for (const pdf::TextBlock& block : text)
            search.look_in(block);
    }
    for (const AnnotationText& shown : read_annotation_texts(engine, document_id, page)) {
        if (shown.whole) {
            search.look_at(*shown.whole);
            continue;
        }
        for (const pdf::TextBlock& block : shown.text)
            search.look_in(block);
    }
    return search.found();
}

}  // namespace orvan::redact
