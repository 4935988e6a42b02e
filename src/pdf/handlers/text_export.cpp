/*
 * Joins the text of all pages into one string, and has the engine check for unapplied redaction
 * marks both before and after reading. ReadPage builds the text of one page from its blocks: it
 * cuts each block into lines, puts answers in at the character before which they stand, and joins
 * pieces on one level by a space and others by a line break.
 */
#include "text_export.h"

#include <algorithm>
#include <span>

#include "pdf/redaction_marks.h"
#include "pdf/text/annotation_texts.h"
#include "pdf/text/page_texts.h"
#include "pdf/text/search/line_rects.h"
#include "pdf/text/search/matching.h"

namespace orvan::pdf {

namespace {

// A page's text, where a line has all that stands side by side.
class ReadPage {
  public:
    explicit ReadPage(const PageTextLayout& page) {
        // The process that has read the page may have been taken over: nothing is sure.
        for (auto next = page.begin(); next != page.end(); ++next) {
            // Blocks with a position other than 0 come ahead of the block they stand in, which has
            // 0 and closes the group. Any left over at the end have no such block and are dropped.
            const auto answers = next;
            next = std::ranges::find(next, page.end(), 0U, &TextBlock::before_character);
            if (next == page.end()) break;
            add(*next, {answers, next});
        }
    }

    std::string text;

  private:
    void add(const TextBlock& block, std::span<const TextBlock> answers) {
        const CharacterTable letters = build_character_table(block.runs);
        const auto ends_line = [](const TextCharacter& letter) { return letter.code == U'\n'; };
        // What runs another way has nothing beside it, and nor has an answer of several lines.
        const bool is_alone = block.place.direction != 0 ||
                              (is_of_annotation(block) && std::ranges::any_of(letters, ends_line));
        NormRect line;
        // The search starts one past `first`, so a line feed at the start of a stretch is not
        // found again and each round takes at least one character: "ab\ncd" is cut before the line
        // feed.
        for (std::size_t first = 0, end = 0; first < letters.size(); first = end) {
            const auto next = std::find_if(letters.begin() + first + 1, letters.end(), ends_line);
            end = static_cast<std::size_t>(next - letters.begin());
            // Strokes to write on are low.
            if (first == 0 || ends_line(letters[first])) line = place_of(letters, first, end);
            // Stops at the next answer within the line. With an answer before character 8 in a
            // line of 20, the pieces are 0 to 8, the answer, then 8 to 20.
            if (!answers.empty())
                end = std::clamp<std::size_t>(answers[0].before_character, first + 1, end);
            // Only the horizontal extent comes from the piece; the height is that of its whole
            // line.
            const NormRect words = place_of(letters, first, end);
            add(span_text(letters, first, end), {words.x, line.y, words.width, line.height},
                is_alone);
            for (; !answers.empty() && answers[0].before_character <= end;
                 answers = answers.subspan(1))
                add(answers[0], {});
        }
    }

    static NormRect place_of(const CharacterTable& letters, std::size_t first, std::size_t end) {
        const std::vector<NormRect> lines = line_rects(letters, first, end);
        return lines.empty() ? NormRect() : lines.front();
    }

    // Empty words change nothing, so the next piece is still compared with the last one that was
    // written.
    void add(const std::string& words, const NormRect& place, bool is_alone) {
        if (words.empty()) return;
        const bool is_beside = !is_alone && !is_last_alone_ && are_level(place, last_);
        if (!text.empty()) text += is_beside ? " " : "\r\n";
        text += words;
        last_ = place;
        is_last_alone_ = is_alone;
    }

    NormRect last_;
    bool is_last_alone_ = false;
};

}  // namespace

std::string export_document_text(Engine& engine, const std::string& document_id) {
    constexpr RequestKind kind = RequestKind::ExportDocument;
    const auto check = [&] {
        engine.request(kind, document_id, ensure_no_unapplied_redaction_marks);
    };
    check();
    const auto pages = map_page_texts<std::string>(
        engine, kind, document_id,
        [](std::size_t, const PageTextLayout& page) { return ReadPage(page).text; });
    check();  // one may have come in between
    std::string text;
    // Even an empty page adds a line feed, so only the first page finds the text empty: "a" and
    // "b" become "a\n\f\nb\n".
    for (const std::string& page : pages)
        text += (text.empty() ? "" : "\f\n") + page + "\n";
    return text;
}

}  // namespace orvan::pdf
