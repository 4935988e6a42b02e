/*
 * Keeps redaction marks on the words they covered while the text of a page is edited. Each
 * paragraph is held as its letters before and after the edits; matching the words of both tells
 * which new letters belong under an old mark. A mark then stays where it was moved to if it still
 * covers just these letters, or else gets new places over them, or goes with them. This relies on
 * note_pictures() and note_moved_marks() having filled in the marks before follow_words() runs.
 * Where a mark cannot be followed, follow_words() stops and names an unmarked word nearby.
 */
#include "followed_marks.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "base/unicode.h"
#include "marked_letters.h"
#include "pdf/redaction_marks.h"
#include "pdf/text/line_rects.h"
#include "pdf/text/matching.h"
#include "pdf/text/word_matching.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

using pdf::is_new;
using pdf::match_words;

// A letter of which less is covered belongs to the word beside the mark.
constexpr float least_part = 0.25F;

// The share of the letter's own box, not of the mark: a mark over the right half of a letter at
// full height gives 0.5, however long the mark is. A letter without a visible box gives 0.
float covered_part(const pdf::TextCharacter& character, const NormRect& mark) {
    const NormRect* box = pdf::visible_box(character);
    if (!box) return 0;
    const float width =
        std::min(box->x + box->width, mark.x + mark.width) - std::max(box->x, mark.x);
    const float height =
        std::min(box->y + box->height, mark.y + mark.height) - std::max(box->y, mark.y);
    // Two negative overlaps would multiply to a positive area. Past this check the box has a width
    // and a height, so the division is sound.
    if (width <= 0 || height <= 0) return 0;
    return width * height / (box->width * box->height);
}

bool is_blank(const pdf::TextCharacter& character) {
    return u_isUWhiteSpace(static_cast<UChar32>(character.code));
}

// One blank or line's end between words, as they come and go with the ends of lines. None before
// the first word: it would be matched with one behind it.
pdf::CharacterTable read_letters(const std::vector<pdf::TextRun>& runs) {
    pdf::CharacterTable letters;
    for (const pdf::TextCharacter& character : pdf::build_character_table(runs)) {
        if (letters.empty() && is_blank(character)) continue;
        if (!letters.empty() && is_blank(letters.back()) && is_blank(character)) {
            // A line's end takes the place of the blank before it: a letter, a blank, a line's end
            // and a letter leave the line's end between the two. A blank behind a line's end is
            // dropped.
            if (character.code == U'\n') letters.back() = character;
            continue;
        }
        letters.push_back(character);
    }
    return letters;
}

// Gives one character for each letter of the table, so that an index into the text is also one
// into the table. Line ends become blanks, or else words that moved to another line would not
// match.
std::u32string text_of(const pdf::CharacterTable& table) {
    std::u32string text;
    for (const pdf::TextCharacter& character : table)
        text += is_blank(character) ? U' ' : character.code;
    return text;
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

    // Whether a mark without letters lies on one of its blanks, and on little else.
    bool has_blank_under(const NormRect& mark) const {
        const pdf::LineRects lines(before_);
        const float x = mark.x + mark.width / 2, y = mark.y + mark.height / 2;
        // read_letters() leaves no blank in front, so each blank has a letter before it.
        for (std::size_t i = 1; i < before_.size(); ++i) {
            if (!is_blank(before_[i])) continue;
            // Takes in the letter before the blank, the blank and the letter behind it, if there
            // is one.
            const MarkPlaces around = lines.of(i - 1, std::min(i + 2, before_.size()));
            if (around.empty()) continue;
            const NormRect gap = pdf::united(around[0], before_[i].box.value_or(around[0]));
            // Marks are as high as their line, also beside low letters.
            constexpr float most_times = 3;
            // The mark's middle has to lie in the gap, and its area has to be less than three
            // times as large. A gap of 0.03 by 0.01 allows for less than 0.0009.
            if (x > gap.x && x < gap.x + gap.width && y > gap.y && y < gap.y + gap.height &&
                mark.width * mark.height < most_times * gap.width * gap.height)
                return true;
        }
        return false;
    }

    // Which of the new letters belong under a mark that was there before.
    MarkedLetters marked_letters(const NormRect& mark) {
        return follow_letters(rewording(), old_marked_letters(mark));
    }

    // Whether a mark that has gone to `now` covers these letters as it did before, and no others.
    bool fits(const std::vector<bool>& marked, const NormRect& mark, const NormRect& now) {
        const std::vector<std::size_t>& came_from = rewording().came_from;
        constexpr float unseen = 0.1F;
        for (std::size_t i = 0; i < after_.size(); ++i) {
            if (!pdf::visible_box(after_[i])) continue;
            const float part = covered_part(after_[i], now);
            // A letter that does not belong under the mark may be touched, but not covered by a
            // quarter or more.
            if (!marked[i] && part >= least_part) return false;
            // A letter that was covered before needs about as much cover as it had: from 0.6 it
            // may go down to 0.5. One that is new, or was not under the mark, has to be covered
            // almost wholly, to at least 0.9.
            const float former = came_from[i] == is_new || !was_marked(came_from[i], mark)
                                     ? 1
                                     : covered_part(before_[came_from[i]], mark);
            if (marked[i] && part < former - unseen) return false;
        }
        return true;
    }

    // Which of the new letters are these words, put in by an edit.
    std::vector<bool> added_letters(std::u32string_view words) {
        return returned_letters(rewording(), words);
    }

    // One for each line that the letters stand on.
    void add_places(const std::vector<bool>& marked, MarkPlaces& places) const {
        const pdf::LineRects lines(after_);
        for (const auto& [begin, end] : stretches(marked)) {
            const MarkPlaces found = lines.of(begin, end);
            places.insert(places.end(), found.begin(), found.end());
        }
    }

  private:
    // The words are matched when first needed and kept for the marks that follow, which is why the
    // methods that use this are not const. Paragraphs that no mark touches are spared it, unless
    // words cut before are looked for.
    const Rewording& rewording() {
        if (!rewording_) {
            rewording_ = Rewording{text_of(before_), text_of(after_), {}};
            // Has for each new letter its index among the old ones, or is_new.
            rewording_->came_from = match_words(rewording_->old_text, rewording_->text);
        }
        return *rewording_;
    }

    // Takes an index into the old letters, so is_new has to be ruled out first.
    bool was_marked(std::size_t letter, const NormRect& mark) const {
        return covered_part(before_[letter], mark) >= least_part;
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
            // Blanks without a box are passed over here and get marked only when the letters on
            // both sides are.
            if (!pdf::visible_box(before_[i])) continue;
            const bool is_marked = was_marked(i, mark);
            // With marked letters at 2 and 4 and a blank at 3, `next` is 3 on reaching 4, and the
            // blank is filled in. An unmarked letter between them sets `next` back to 0, which no
            // marked letter can leave behind.
            if (is_marked && next > 0) mark_all(marked, {next, i});
            marked[i] = is_marked;
            next = is_marked ? i + 1 : 0;
        }
        return marked;
    }

    pdf::CharacterTable before_;
    pdf::CharacterTable after_;
    bool reads_as_asked_;
    std::optional<Rewording> rewording_{};
};

// The texts with these ids, in reading order.
std::vector<pdf::TextRun> runs_with(const pdf::PageTextLayout& page,
                                    const std::unordered_set<std::uint64_t>& ids) {
    std::vector<pdf::TextRun> runs;
    for (const pdf::TextBlock& block : page) {
        bool begins = true;
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            // Ids and runs of a block go together by their index.
            if (!ids.contains(block.object_ids[i])) continue;
            runs.push_back(block.runs[i]);
            // Words of two blocks are two words.
            if (begins) runs.back().text.insert(runs.back().text.begin(), '\n');
            begins = false;
        }
    }
    return runs;
}

// Serves the runs of a page as well as those that an edit asks for, as it needs only their text.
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
        // A later edit may name a block that this one created, so the edits have to come in the
        // order in which they were made.
        ids.insert(made.result->created_block_ids.begin(), made.result->created_block_ids.end());
        // Takes the place of what was expected so far: the last edit that touches the paragraph
        // decides how it should read.
        asked = letters_of(made.edit->new_runs);
    }
    const std::vector<pdf::TextRun> runs = runs_with(after, ids);
    return {block.runs, runs, letters_of(runs) == asked};
}

// Notes in `followed` what the mark has lost.
std::optional<MarkPlaces> follow(std::vector<Paragraph>& paragraphs, const PageMark& page_mark,
                                 FollowedWords& followed) {
    // Answers nothing when the mark cannot be followed, and no places when it can go. These two
    // must be kept apart.
    const NormRect& mark = page_mark.mark.rect;
    const NormRect& moved = page_mark.moved;
    const bool is_whole_page =
        mark.x <= 0 && mark.y <= 0 && mark.x + mark.width >= 1 && mark.y + mark.height >= 1;
    // A mark on the whole page covers whatever the edits bring, so its letters need no look.
    if (is_whole_page) return MarkPlaces{mark};
    MarkPlaces places;
    bool had_letters = false;
    bool has_lost_word = false;
    bool fits = true;
    for (Paragraph& paragraph : paragraphs) {
        if (!paragraph.is_marked(mark)) {
            // A paragraph that was not under the mark matters only if the moved mark now covers
            // some of its letters.
            fits &= !paragraph.is_marked_now(moved);
            continue;
        }
        // The page does not read as the edits asked, so matching its letters could put the mark on
        // the wrong ones.
        if (!paragraph.reads_as_asked()) return std::nullopt;
        had_letters = true;
        const MarkedLetters letters = paragraph.marked_letters(mark);
        fits &= paragraph.fits(letters.marked, mark, moved);
        paragraph.add_places(letters.marked, places);
        has_lost_word |= letters.has_lost_word;
        std::ranges::transform(letters.cut, std::back_inserter(followed.cut), utf8_of);
    }
    const bool is_gone = had_letters && places.empty();
    // A mark with a picture under it covers more than letters. Such a mark, and one that is not
    // our own, is neither reshaped nor dropped.
    const bool must_stay = page_mark.has_picture || !page_mark.mark.is_own();
    // A mark that fits but has lost all its letters goes on to be dropped, unless it must stay.
    if (fits && (!is_gone || must_stay)) {
        followed.lost += has_lost_word;
        return MarkPlaces{moved};
    }
    // What gets here and must stay does not fit where it is now.
    if (must_stay) return std::nullopt;
    // A mark on a blank hides nothing and can go. One on an empty area may be meant for a field, a
    // comment or the picture behind it.
    const auto has_blank = [&](const Paragraph& paragraph) {
        return paragraph.has_blank_under(mark);
    };
    if (!had_letters && std::ranges::none_of(paragraphs, has_blank)) return std::nullopt;
    // Adds at most one for each mark, whether it lost a word or goes altogether.
    followed.lost += has_lost_word || places.empty();
    return places;
}

// The nearest word that no mark covers: marked ones must not stay in sight in a message.
std::string word_beside(const pdf::PageTextLayout& page, const NormRect& mark,
                        const std::vector<PageMark>& marks) {
    std::u32string nearest;
    float least = INFINITY;
    const auto distance_to = [&](const pdf::TextCharacter& letter) {
        const NormRect* box = pdf::visible_box(letter);
        if (!box) return INFINITY;
        // One in the same line is found sooner than one above or below.
        constexpr float across_lines = 10;
        // Sizes are shares of the page. A word 0.1 to the side in the same line is 0.1 away, while
        // one right below by 0.02 counts as 0.2, so the one beside wins.
        return std::max({box->x - mark.x - mark.width, mark.x - box->x - box->width, 0.0F}) +
               across_lines * std::abs(box->y + box->height / 2 - mark.y - mark.height / 2);
    };
    const auto is_marked = [&](const pdf::TextCharacter& letter) {
        return std::ranges::any_of(marks, [&](const PageMark& other) {
            return covered_part(letter, other.mark.rect) >= least_part;
        });
    };
    for (const pdf::TextBlock& block : page) {
        const pdf::CharacterTable letters = read_letters(block.runs);
        // The letters never begin with a blank and each round skips those behind its word, so
        // `begin` stands on a letter whenever a word is read.
        for (auto begin = letters.begin(); begin != letters.end();) {
            const pdf::CharacterTable word(begin, std::find_if(begin + 1, letters.end(), is_blank));
            begin = std::find_if_not(begin + std::ssize(word), letters.end(), is_blank);
            for (const pdf::TextCharacter& letter : word) {
                if (distance_to(letter) >= least) continue;
                // One covered letter rules out the whole word, also where its other letters are in
                // sight. With no word left the answer is empty.
                if (std::ranges::any_of(word, is_marked)) break;
                least = distance_to(letter);
                nearest = text_of(word);
            }
        }
    }
    return utf8_of(nearest);
}

bool holds(const Rect& outer, const Rect& inner) {
    return outer.left <= inner.left && outer.right >= inner.right && outer.bottom <= inner.bottom &&
           outer.top >= inner.top;
}

// Whether what people read on the page may be this picture, as on a scan, and not its texts.
bool shows_words(const pdfobj::PaintedShape& shape, const pdfobj::PagePainting& painting) {
    constexpr int invisible = 3;
    if (shape.name != "Do" && shape.name != "BI") return false;
    return std::ranges::any_of(painting.texts, [&](const pdfobj::PaintedText& text) {
        // Text painted before the picture lies beneath it, and text in render mode 3 is not drawn
        // at all. In both cases the picture may be what shows the words. One such text on the page
        // is enough.
        return text.begin < shape.begin || text.state->render_mode == invisible;
    });
}

// Not the line of a table, nor the ground that words stand on.
bool is_picture_under(const Rect& mark, const pdfobj::PaintedShape& shape,
                      const pdfobj::PagePainting& painting) {
    constexpr double thickest_line = 3;
    const bool is_line = std::min(shape.bounds.width(), shape.bounds.height()) < thickest_line;
    if (is_line || shape.bounds.intersected(mark).empty()) return false;
    // A shape that reaches around the whole mark counts as ground, unless it may show the words
    // itself. One that ends under the mark counts as a picture.
    return !holds(shape.bounds, mark) || shows_words(shape, painting);
}

}  // namespace

// Sets only the marks themselves. Where they have moved to and what pictures lie under them is
// noted later.
std::vector<PageMark> known_marks(pdf::EngineDocument& document) {
    std::vector<PageMark> marks;
    for (const pdfobj::RedactionMark& mark :
         pdf::known_redaction_marks(document).value_or(std::vector<pdfobj::RedactionMark>()))
        marks.push_back({.mark = mark});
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
        // Stops at the first picture. The indexes in `own_shapes` are those of the painting's
        // shapes, and these are not counted as pictures.
        for (std::size_t i = 0; i < painting.shapes.size() && !mark.has_picture; ++i)
            mark.has_picture =
                !own_shapes.contains(i) && is_picture_under(area, painting.shapes[i], painting);
    }
}

void note_moved_marks(const pdfobj::Document& document, std::vector<PageMark>& marks) {
    if (marks.empty()) return;
    const std::vector<pdfobj::RedactionMark> moved = pdfobj::read_redaction_marks(document);
    for (std::size_t i = 0; i < marks.size(); ++i) {
        // Goes by order: the document has to hold the same marks in the same order as the list, so
        // a list narrowed by marks_on() may be paired wrongly. Throws when the document has fewer.
        marks[i].moved = moved.at(i).rect;
        marks[i].places = {marks[i].moved};
    }
}

FollowedWords follow_words(const pdf::PageTextLayout& before, const pdf::PageTextLayout& after,
                           const std::vector<MadeEdit>& edits, const std::vector<PageMark>& marks,
                           const std::set<std::string>& cut_before) {
    FollowedWords followed;
    if (marks.empty() && cut_before.empty()) return followed;
    std::vector<Paragraph> paragraphs;
    for (const pdf::TextBlock& block : before)
        paragraphs.push_back(read_paragraph(block, after, edits));
    for (const PageMark& mark : marks) {
        // Adds one entry for each mark in turn. The first that is empty is also the last, as the
        // marks behind it are not looked at.
        followed.marks.push_back(follow(paragraphs, mark, followed));
        if (followed.marks.back()) continue;
        followed.beside = word_beside(before, mark.mark.rect, marks);
        return followed;
    }
    for (Paragraph& paragraph : paragraphs) {
        // Also runs without any marks, so that words cut by earlier edits are found again when an
        // edit puts them back.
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
            // The first place keeps the mark's id and the others get new ones, so that ids stay
            // distinct: three places make one old and two new. A mark without places is left out.
            if (i > 0) followed.back().id = pdfobj::new_redaction_mark(0, {}).id;
        }
    }
    return followed;
}

}  // namespace orvan::edit
