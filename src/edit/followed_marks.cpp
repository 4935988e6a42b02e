#include "followed_marks.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <unordered_map>
#include <unordered_set>

#include "base/app_error.h"
#include "base/unicode.h"
#include "pdf/text/line_rects.h"
#include "pdf/text/matching.h"
#include "pdfobj/structure/page_frame.h"
#include "word_matching.h"

namespace orvan::edit {

namespace {

// A letter of which less is covered belongs to the word beside the mark.
constexpr float least_part = 0.25F;

float covered_part(const pdf::TextCharacter& character, const NormRect& mark) {
    const NormRect* box = pdf::visible_box(character);
    if (!box) return 0;
    const float width =
        std::min(box->x + box->width, mark.x + mark.width) - std::max(box->x, mark.x);
    const float height =
        std::min(box->y + box->height, mark.y + mark.height) - std::max(box->y, mark.y);
    if (width <= 0 || height <= 0) return 0;
    return width * height / (box->width * box->height);
}

bool is_blank(const pdf::TextCharacter& character) {
    return u_isUWhiteSpace(static_cast<UChar32>(character.code));
}

// One blank or line's end between words, as they come and go with the ends of lines.
pdf::CharacterTable read_letters(const std::vector<pdf::TextRun>& runs) {
    pdf::CharacterTable letters;
    for (const pdf::TextCharacter& character : pdf::build_character_table(runs)) {
        if (!letters.empty() && is_blank(letters.back()) && is_blank(character)) {
            if (character.code == U'\n') letters.back() = character;
            continue;
        }
        letters.push_back(character);
    }
    return letters;
}

std::u32string text_of(const pdf::CharacterTable& table) {
    std::u32string text;
    for (const pdf::TextCharacter& character : table)
        text += is_blank(character) ? U' ' : character.code;
    return text;
}

// Where stretches of a list begin and end whose items are all true.
std::vector<std::pair<std::size_t, std::size_t>> stretches(const std::vector<bool>& list) {
    std::vector<std::pair<std::size_t, std::size_t>> found;
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (!list[i]) continue;
        if (i == 0 || !list[i - 1]) found.emplace_back(i, i);
        found.back().second = i + 1;
    }
    return found;
}

void mark_all(std::vector<bool>& marked, std::size_t begin, std::size_t end) {
    for (std::size_t i = begin; i < end; ++i)
        marked[i] = true;
}

// The letters of a paragraph before and after the edits of its page.
class Paragraph {
  public:
    Paragraph(const std::vector<pdf::TextRun>& before, const std::vector<pdf::TextRun>& after,
              bool reads_as_asked)
        : before_(read_letters(before)),
          after_(read_letters(after)),
          reads_as_asked_(reads_as_asked) {}

    bool is_marked(const NormRect& mark) const { return has_letter(before_, mark); }
    bool is_marked_now(const NormRect& mark) const { return has_letter(after_, mark); }
    bool reads_as_asked() const { return reads_as_asked_; }

    // Which of the new letters belong under a mark that was there before.
    std::vector<bool> marked_letters(const NormRect& mark) {
        match();
        const std::vector<bool> was_marked = old_marked_letters(mark);
        std::vector<bool> marked(after_.size());
        std::vector<bool> is_added(after_.size());
        for (std::size_t i = 0; i < after_.size(); ++i) {
            is_added[i] = came_from_[i] == is_new;
            marked[i] = !is_added[i] && was_marked[came_from_[i]];
        }
        // New letters in place of marked ones, or among them.
        for (const auto& [begin, end] : stretches(is_added)) {
            const std::size_t first = begin == 0 ? 0 : came_from_[begin - 1] + 1;
            const std::size_t last = end == after_.size() ? before_.size() : came_from_[end];
            bool is_marked =
                first > 0 && last < before_.size() && was_marked[first - 1] && was_marked[last];
            for (std::size_t i = first; i < last; ++i)
                is_marked |= was_marked[i];
            if (is_marked) mark_all(marked, begin, end);
        }
        mark_moved_words(was_marked, is_added, marked);
        return marked;
    }

    // Whether a mark that has gone to `now` covers these letters as it did before, and no others.
    bool fits(const std::vector<bool>& marked, const NormRect& mark, const NormRect& now) const {
        constexpr float unseen = 0.1F;
        for (std::size_t i = 0; i < after_.size(); ++i) {
            if (!pdf::visible_box(after_[i])) continue;
            const float part = covered_part(after_[i], now);
            if (!marked[i] && part >= least_part) return false;
            const float former =
                came_from_[i] == is_new ? 1 : covered_part(before_[came_from_[i]], mark);
            if (marked[i] && part < former - unseen) return false;
        }
        return true;
    }

    // Which of the new letters are these words, put in by an edit.
    std::vector<bool> added_letters(std::u32string_view words) {
        std::vector<bool> added(after_.size());
        const std::u32string text = text_of(after_);
        for (std::size_t at = text.find(words); at != text.npos; at = text.find(words, at + 1)) {
            match();
            const std::size_t end = at + words.size();
            const auto first = came_from_.begin() + std::ptrdiff_t(at);
            const bool is_added = std::find(first, first + std::ptrdiff_t(words.size()), is_new) !=
                                  first + std::ptrdiff_t(words.size());
            // Few letters are a part of many words.
            constexpr std::size_t few = 3;
            const bool is_apart = (at == 0 || !is_of_word(text[at - 1])) &&
                                  (end == text.size() || !is_of_word(text[end]));
            if (is_added && (is_apart || words.size() > few)) mark_all(added, at, end);
        }
        return added;
    }

    // Marked words that are nowhere in it any more.
    const std::vector<std::string>& cut_words() const { return cut_words_; }

    // One for each line that the letters stand on.
    void add_places(const std::vector<bool>& marked, MarkPlaces& places) const {
        const pdf::LineRects lines(after_);
        for (const auto& [begin, end] : stretches(marked)) {
            const MarkPlaces found = lines.of(begin, end);
            places.insert(places.end(), found.begin(), found.end());
        }
    }

  private:
    static bool is_of_word(char32_t letter) { return u_isalnum(static_cast<UChar32>(letter)); }

    void match() {
        if (came_from_.size() != after_.size())
            came_from_ = match_words(text_of(before_), text_of(after_));
    }

    static bool has_letter(const pdf::CharacterTable& table, const NormRect& mark) {
        return std::ranges::any_of(table, [&](const pdf::TextCharacter& character) {
            return covered_part(character, mark) >= least_part;
        });
    }

    // With the blanks between them.
    std::vector<bool> old_marked_letters(const NormRect& mark) const {
        std::vector<bool> marked(before_.size());
        std::size_t next = 0;  // after the last letter, when that is marked
        for (std::size_t i = 0; i < before_.size(); ++i) {
            if (!pdf::visible_box(before_[i])) continue;
            const bool is_marked = covered_part(before_[i], mark) >= least_part;
            if (is_marked && next > 0) mark_all(marked, next, i);
            marked[i] = is_marked;
            next = is_marked ? i + 1 : 0;
        }
        return marked;
    }

    // Somebody may have cut them out and put them in elsewhere.
    void mark_moved_words(const std::vector<bool>& was_marked, const std::vector<bool>& is_added,
                          std::vector<bool>& marked) {
        std::vector<bool> is_lost = was_marked;
        for (const std::size_t place : came_from_) {
            if (place != is_new) is_lost[place] = false;
        }
        const std::u32string old_text = text_of(before_);
        const std::u32string text = text_of(after_);
        for (const auto& [begin, end] : stretches(is_lost)) {
            const std::size_t length = end - begin;
            const std::u32string words = old_text.substr(begin, length);
            bool is_moved = false;
            for (std::size_t at = text.find(words); at != text.npos;
                 at = text.find(words, at + 1)) {
                const auto first = is_added.begin() + std::ptrdiff_t(at);
                const auto last = first + std::ptrdiff_t(length);
                if (std::find(first, last, false) != last) continue;
                mark_all(marked, at, at + length);
                is_moved = true;
            }
            if (is_moved) continue;
            cut_words_.emplace_back();
            for (const char32_t letter : words)
                append_utf8(cut_words_.back(), letter);
        }
    }

    pdf::CharacterTable before_;
    pdf::CharacterTable after_;
    bool reads_as_asked_;
    std::vector<std::size_t> came_from_{};  // of the new letters
    std::vector<std::string> cut_words_{};
};

// The texts with these ids, in reading order.
std::vector<pdf::TextRun> runs_with(const pdf::PageTextLayout& page,
                                    const std::unordered_set<std::uint64_t>& ids) {
    std::vector<pdf::TextRun> runs;
    for (const pdf::TextBlock& block : page) {
        bool begins = true;
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!ids.contains(block.object_ids[i])) continue;
            runs.push_back(block.runs[i]);
            // Words of two blocks are two words.
            if (begins) runs.back().text.insert(runs.back().text.begin(), '\n');
            begins = false;
        }
    }
    return runs;
}

template <typename Runs>
std::u32string letters_of(const Runs& runs) {
    std::u32string letters;
    for (const auto& run : runs)
        letters += plain_letters(run.text);
    return letters;
}

Paragraph read_paragraph(const pdf::TextBlock& block, const pdf::PageTextLayout& after,
                         const std::vector<MadeEdit>& edits) {
    std::unordered_set<std::uint64_t> ids(block.object_ids.begin(), block.object_ids.end());
    std::u32string asked = letters_of(block.runs);
    for (const MadeEdit& made : edits) {
        const std::vector<std::uint64_t> edited = block_object_ids(*made.edit);
        const auto is_own = [&](std::uint64_t id) { return ids.contains(id); };
        if (std::ranges::none_of(edited, is_own)) continue;
        ids.insert(made.result->created_block_ids.begin(), made.result->created_block_ids.end());
        asked = letters_of(made.edit->new_runs);
    }
    const std::vector<pdf::TextRun> runs = runs_with(after, ids);
    return {block.runs, runs, letters_of(runs) == asked};
}

std::optional<MarkPlaces> follow(std::vector<Paragraph>& paragraphs, const PageMark& page_mark) {
    const NormRect& mark = page_mark.mark.rect;
    const NormRect& moved = page_mark.moved;
    const bool is_whole_page =
        mark.x <= 0 && mark.y <= 0 && mark.x + mark.width >= 1 && mark.y + mark.height >= 1;
    if (is_whole_page) return MarkPlaces{mark};
    MarkPlaces places;
    bool had_letters = false;
    bool fits = true;
    for (Paragraph& paragraph : paragraphs) {
        if (!paragraph.is_marked(mark)) {
            fits &= !paragraph.is_marked_now(moved);
            continue;
        }
        if (!paragraph.reads_as_asked()) return std::nullopt;
        had_letters = true;
        const std::vector<bool> letters = paragraph.marked_letters(mark);
        fits &= paragraph.fits(letters, mark, moved);
        paragraph.add_places(letters, places);
    }
    const bool is_gone = had_letters && places.empty();
    const bool must_stay = page_mark.has_picture || !page_mark.mark.is_own();
    if (fits && (!is_gone || must_stay)) return MarkPlaces{moved};
    if (must_stay || !had_letters) return std::nullopt;
    return places;
}

bool overlap(const Rect& a, const Rect& b) {
    return a.left < b.right && a.right > b.left && a.bottom < b.top && a.top > b.bottom;
}

bool holds(const Rect& outer, const Rect& inner) {
    return outer.left <= inner.left && outer.right >= inner.right && outer.bottom <= inner.bottom &&
           outer.top >= inner.top;
}

// Whether what people read on the page may be this picture, as on a scan, and not its texts.
bool shows_words(const pdfobj::PaintedShape& shape, const pdfobj::PagePainting& painting) {
    static constexpr std::array pictures{"Do", "EI", "BI"};
    constexpr int invisible = 3;
    if (std::ranges::find(pictures, shape.name) == pictures.end()) return false;
    return std::ranges::any_of(painting.texts, [&](const pdfobj::PaintedText& text) {
        return text.begin < shape.begin || text.state->render_mode == invisible;
    });
}

// Not the line of a table, nor the ground that words stand on.
bool is_picture_under(const Rect& mark, const pdfobj::PaintedShape& shape,
                      const pdfobj::PagePainting& painting) {
    constexpr double thickest_line = 3;
    const bool is_line = std::min(shape.bounds.width(), shape.bounds.height()) < thickest_line;
    if (is_line || !overlap(shape.bounds, mark)) return false;
    return !holds(shape.bounds, mark) || shows_words(shape, painting);
}

}  // namespace

std::vector<PageMark> read_marks(const pdfobj::Document& document) {
    std::vector<PageMark> marks;
    try {
        for (const pdfobj::RedactionMark& mark : pdfobj::read_redaction_marks(document))
            marks.push_back({.mark = mark, .moved = mark.rect, .places = {mark.rect}});
    } catch (const AppError&) {
        marks.clear();
    }
    return marks;
}

std::vector<PageMark> marks_on(const std::vector<PageMark>& marks, std::size_t page) {
    std::vector<PageMark> found;
    std::ranges::copy_if(marks, std::back_inserter(found),
                         [&](const PageMark& mark) { return mark.mark.page == page; });
    return found;
}

void note_pictures(std::vector<PageMark>& marks, std::size_t page, const EditedPage& edited,
                   const std::unordered_set<std::size_t>& own_shapes) {
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(edited.page());
    const pdfobj::PagePainting& painting = edited.painting();
    for (PageMark& mark : marks) {
        if (mark.mark.page != page) continue;
        const Rect area = pdfobj::norm_rect_to_pdf(frame, mark.mark.rect);
        for (std::size_t i = 0; i < painting.shapes.size() && !mark.has_picture; ++i)
            mark.has_picture =
                !own_shapes.contains(i) && is_picture_under(area, painting.shapes[i], painting);
    }
}

void note_moved_marks(const pdfobj::Document& document, std::vector<PageMark>& marks) {
    if (marks.empty()) return;
    const std::vector<pdfobj::RedactionMark> moved = pdfobj::read_redaction_marks(document);
    for (std::size_t i = 0; i < marks.size(); ++i)
        marks[i].moved = moved.at(i).rect;
    for (PageMark& mark : marks)
        mark.places = {mark.moved};
}

FollowedWords follow_words(const pdf::PageTextLayout& before, const pdf::PageTextLayout& after,
                           const std::vector<MadeEdit>& edits, const std::vector<PageMark>& marks,
                           const std::set<std::string>& cut_before) {
    FollowedWords followed;
    if (marks.empty() && cut_before.empty()) return followed;
    std::vector<Paragraph> paragraphs;
    for (const pdf::TextBlock& block : before)
        paragraphs.push_back(read_paragraph(block, after, edits));
    for (const PageMark& mark : marks)
        followed.marks.push_back(follow(paragraphs, mark));
    for (Paragraph& paragraph : paragraphs) {
        const std::vector<std::string>& cut = paragraph.cut_words();
        followed.cut.insert(followed.cut.end(), cut.begin(), cut.end());
        for (const std::string& words : cut_before)
            paragraph.add_places(paragraph.added_letters(code_points(words)), followed.returned);
    }
    return followed;
}

std::vector<pdfobj::RedactionMark> followed_marks(const std::vector<PageMark>& marks) {
    std::vector<pdfobj::RedactionMark> followed;
    for (const PageMark& mark : marks) {
        for (std::size_t i = 0; i < mark.places.size(); ++i) {
            followed.push_back(mark.mark);
            followed.back().rect = mark.places[i];
            if (i > 0) followed.back().id = pdfobj::new_redaction_mark(0, {}).id;
        }
    }
    return followed;
}

}  // namespace orvan::edit
