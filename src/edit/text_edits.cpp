/*
 * Makes text edits by trial: an attempt writes the edits that are not refused into new contents,
 * loads these and compares them with the old pages. What does harm is refused, and the next
 * attempt goes without it; an attempt that is not spoilt replaces the document. Control runs from
 * `run` to `write`, which edits page after page, then to `check_texts`, while `refuse` carries
 * verdicts back through `outcomes_` and `is_spoilt_`. `pages_` and `outcomes_` share their
 * indices. Both may grow during an attempt by texts that take words from an edit, and are cut back
 * before the next.
 */
#include "text_edits.h"

#include <algorithm>
#include <deque>
#include <set>

#include "base/app_error.h"
#include "block_edit.h"
#include "empty_cells.h"
#include "pdf/object_edit.h"
#include "pdf/page_objects.h"
#include "pdf/pages_apart.h"
#include "pdf/redaction_marks.h"
#include "pdf/standard_fonts.h"
#include "pdf/text/page_inspection.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "read_back.h"
#include "whole_page.h"

namespace orvan::edit {

namespace {

constexpr const char* edit_failure = "Could not redraw the page after editing.";

// All that may have to be written in another font.
std::u32string letters_of(const std::deque<PageEdits>& pages) {
    std::u32string letters;
    for (const PageEdits& page : pages) {
        for (const TextEdit& edit : page.edits)
            letters += all_new_text(edit) + U'\n';
    }
    return letters;
}

class EditedDocument {
  public:
    EditedDocument(pdf::EngineDocument& document, std::vector<PageEdits> pages,
                   std::vector<HeldDrawing>& drawings)
        : document_(document), drawings_(drawings) {
        for (PageEdits& page : pages) {
            outcomes_.emplace_back(page.edits.size());
            asked_.push_back(page.edits);
            pages_.push_back(std::move(page));
        }
    }

    // A spoilt attempt refuses an edit or names one that may not pass words on, so the next
    // attempt differs from it and the loop comes to an end. With edits A and B, where B loses a
    // letter, the first attempt refuses B and the second writes A alone.
    std::vector<std::vector<EditOutcome>> run() {
        // Every attempt leaves out what did harm in the one before.
        for (; has_edits(); forget_handed_words()) {
            is_spoilt_ = false;
            pdf::NewContents contents = write();
            if (!is_spoilt_) check_texts(contents);
            if (!is_spoilt_) {
                document_.replace(std::move(contents));
                // Has to follow `replace`: the marks are noted together with the bytes of the
                // document as it is now.
                keep_marks();
                // The caller's drawings change here and nowhere else, so after a spoilt attempt
                // the next one starts from their old places.
                drawings_ = std::move(moved_drawings_);
                forget_handed_words();
                return {outcomes_.begin(), outcomes_.end()};
            }
            ++attempts_;
        }
        document_.leave_unchanged();
        return {outcomes_.begin(), outcomes_.end()};
    }

  private:
    static constexpr const char* harm =
        "This change would have lost letters of the text, so it was not made.";
    static constexpr const char* covered =
        "Nobody would see some of these words: they would lie under a black bar or another shape, "
        "or have the colour of what is behind them. So nothing was changed. Write about as many "
        "letters as there were, or change another paragraph.";
    static constexpr const char* displacing =
        "This change would have moved other words of the page out of their places, so it was not "
        "made.";
    static constexpr const char* overprinting =
        "These words would lie on others, so nothing was changed. Write about as many letters as "
        "there were, or change another paragraph.";
    static constexpr const char* parting =
        "Lines or boxes drawn on this page would no longer fit its words, so nothing was changed. "
        "Write about as many letters as there were, or change another paragraph.";

    bool has_edits() const {
        return std::ranges::any_of(outcomes_, [](const std::vector<EditOutcome>& page) {
            return !std::ranges::all_of(page, &EditOutcome::is_refused);
        });
    }

    using Place = std::pair<std::size_t, std::size_t>;  // of an edit: among pages_ and on its page

    // Pages on which one edit after the other turns out to do harm stay as they are.
    void refuse(std::size_t page, std::size_t edit, const std::string& reason) {
        constexpr int most_attempts = 3;
        is_spoilt_ = true;
        // Harm in a text that took words is laid to the edit that gave them. That edit is not
        // refused: it becomes a keeper and is tried again with its words to itself.
        if (const auto giver = givers_.find({page, edit}); giver != givers_.end()) {
            keepers_.insert(giver->second);
            return;
        }
        outcomes_[page][edit].refusal = reason;
        // `attempts_` is 0 in the first attempt, so a refusal in the fourth, when it is 3, takes
        // the other edits of the page with it. Spoilt attempts count whichever page spoilt them.
        if (attempts_ < most_attempts) return;
        for (EditOutcome& outcome : outcomes_[page]) {
            if (!outcome.is_refused()) outcome.refusal = reason;
        }
    }

    // What the block goes on in, and among which of pages_ that is. Null when it ends with itself.
    std::pair<std::size_t, const pdf::TextBlock*> find_rest(std::size_t page,
                                                            const pdf::TextBlock& block) {
        if (const pdf::TextBlock* rest = rest_in_column(pages_[page].reading.blocks, block))
            return {page, rest};
        const std::size_t number = pages_[page].page + 1;
        const std::size_t next =
            std::ranges::find(pages_, number, &PageEdits::page) - pages_.begin();
        // A page that nobody edits joins `pages_` with its reading and no edits, and `outcomes_`
        // grows with it so that the indices still match.
        if (next == pages_.size()) {
            if (std::cmp_greater_equal(number, document_.pdfium().page_count())) return {};
            pages_.push_back({number, read_page(document_, number), {}});
            outcomes_.emplace_back();
        }
        return {next, rest_on_next_page(pages_[next].reading.blocks, block)};
    }

    // Where a paragraph goes on in the next column or page, words pass from one part to the other.
    void hand_over(EditedPage& page, EditFonts& fonts, Place place) {
        const pdf::PageTextLayout& blocks = pages_[place.first].reading.blocks;
        TextEdit edit = pages_[place.first].edits[place.second];
        const auto block = std::ranges::find(blocks, edit.block_id, &pdf::TextBlock::id);
        if (block == blocks.end() || !block->place.lines.back().flows_on ||
            keepers_.contains(place))
            return;
        const auto [next, rest] = find_rest(place.first, *block);
        // Words pass between the last line of the block and the first line of its rest, so marks
        // on either of these lines forbid it.
        if (!rest || has_marks(pages_[place.first].page, *block, block->place.lines.size() - 1) ||
            has_marks(pages_[next].page, *rest, 0))
            return;
        std::vector<TextEdit>& edits = pages_[next].edits;
        const Place taker{next,
                          std::ranges::find(edits, rest->id, &TextEdit::block_id) - edits.begin()};
        const bool is_new = taker.second == edits.size();
        // The rest has to come after the giver, since edits before it have had their turn in this
        // attempt. Places compare by page index, then by edit: from {0, 1} words may pass to {0,
        // 2} or {1, 0}, not to {0, 0}. A rest whose own edit was refused has to stay as it is.
        if (taker <= place || (!is_new && outcomes_[next][taker.second].is_refused())) return;
        TextEdit rest_edit = is_new ? unchanged(*rest) : edits[taker.second];
        if (!even_out_ends(page, fonts, edit, *rest, rest_edit)) return;
        pages_[place.first].edits[place.second] = std::move(edit);
        if (is_new) {
            // The loops in `write` and `edit_page` ask for the sizes anew on each round and so
            // come to this edit too.
            edits.push_back(std::move(rest_edit));
            outcomes_[next].emplace_back();
        } else {
            edits[taker.second] = std::move(rest_edit);
        }
        givers_.emplace(taker, place);
    }

    // Links, comments and marks to black something out could not follow words to another place.
    bool has_marks(std::size_t page, const pdf::TextBlock& block, std::size_t line) const {
        // `page` is the number in the document, not an index of `pages_`. The line's place is in
        // the reading direction of its block, so it is turned back by the rest of the circle
        // before it meets the annotations of the page: by 270 for a direction of 90.
        const Rect place = pdf::turned_for_reading(360 - block.place.direction, false)
                               .bounds(standing_line(block, line).place);
        return std::ranges::any_of(pdfobj::placed_annotations(objects_.at(page)),
                                   [&](const pdfobj::PlacedAnnotation& mark) {
                                       return !mark.place.intersected(place).empty();
                                   });
    }

    // Brings back the edits as asked for, since `hand_over` may have put words into them or taken
    // some out. Refusals of asked edits outlast it, as `resize` cuts off the tail alone, and so
    // does `keepers_`.
    void forget_handed_words() {
        givers_.clear();
        const auto count = std::ssize(asked_);
        pages_.erase(pages_.begin() + count, pages_.end());
        outcomes_.erase(outcomes_.begin() + count, outcomes_.end());
        for (std::size_t i = 0; i < asked_.size(); ++i) {
            pages_[i].edits = asked_[i];
            outcomes_[i].resize(asked_[i].size());
        }
    }

    pdf::NewContents write() {
        const auto edit = [&](const pdfobj::Document& objects, const pdfobj::Document& before) {
            // Two separate documents mean that the old one is being amended. `edit_page` then
            // answers a damaged page by calling for the whole document instead of refusing.
            is_amending_ = &objects != &before;
            pdfobj::FontTable fonts(pdf::standard_widths(document_.pdfium()));
            EditFonts edit_fonts(objects, fonts, letters_of(pages_));
            objects_ = pdfobj::read_pages(objects);
            const pdf::RedactionMarks& known = document_.redaction_marks();
            if (!known.are_of(document_.present_bytes()))
                pdf::note_redaction_marks(document_, before);
            // Asked again after the reading: if the marks still do not belong to the present
            // bytes, they count as unknown, and `keep_marks` leaves them alone.
            knows_marks_ = known.are_of(document_.present_bytes());
            marks_ = knows_marks_ ? known.marks : std::vector<pdfobj::RedactionMark>();
            LaidDrawings laid(objects_, drawings_);
            // `hand_over` may append pages during this loop, and the words passed to them are
            // written when their turn comes.
            for (std::size_t i = 0; i < pages_.size(); ++i)
                edit_page(objects, objects_.at(pages_[i].page), i, fonts, edit_fonts);
            moved_drawings_ = laid.take_back();
            moved_marks_ = marks_.empty() ? marks_ : pdfobj::read_redaction_marks(objects);
        };
        return pdf::amended_document(document_, edit_failure, edit).contents;
    }

    // Blocks are redrawn one by one, and the page makes way once all their changes are known. A
    // failure in the first step costs one edit, a later one the page.
    void edit_page(const pdfobj::Document& objects, QPDFObjectHandle object, std::size_t index,
                   pdfobj::FontTable& fonts, EditFonts& edit_fonts) {
        PageEdits& edits = pages_[index];
        std::vector<EditOutcome>& outcomes = outcomes_[index];
        if (std::ranges::all_of(outcomes, &EditOutcome::is_refused)) return;
        try {
            std::vector<std::uint64_t> edited;
            for (const TextEdit& edit : edits.edits)
                std::ranges::copy(block_object_ids(edit), std::back_inserter(edited));
            EditedPage page(objects, object, edits.reading, fonts, edited);
            std::vector<BlockChange> changes;
            for (std::size_t i = 0; i < edits.edits.size(); ++i) {
                if (outcomes[i].is_refused()) continue;
                const std::size_t made = changes.size();
                try {
                    hand_over(page, edit_fonts, {index, i});
                    BlockChange& change =
                        changes.emplace_back(edit_block(page, edit_fonts, edits.edits[i]));
                    // Counts as gone when it took part in `hand_over` as the rest and its first
                    // run is left empty, its words having gone to the part before it. An emptied
                    // block without a giver does not.
                    change.is_gone = givers_.contains({index, i}) &&
                                     edits.edits[i].new_runs.front().text.empty();
                    check_room(page, changes);
                    outcomes[i].result = {change.fidelity, change.created_ids};
                } catch (const AppError& error) {
                    // The others may have no room either: every attempt takes its time.
                    refuse(index, i, error.what());
                    // `check_room` throws with the change already in the list. It has to go, or
                    // the next edit would be tested together with one that was refused.
                    changes.resize(made);
                }
            }
            if (is_spoilt_) return;
            make_way(page, changes);
            page.write_content();
            if (page.moves_others()) redrawn_.insert(index);
        } catch (const AppError& error) {
            if (is_amending_ && dynamic_cast<const DamagedPage*>(&error)) {
                throw pdf::NeedsWholeDocument();
            }
            // Its other contents do not allow it. Nothing has been written.
            for (std::size_t i = 0; i < outcomes.size(); ++i) {
                // An edit that took words goes through `refuse`, so its giver is tried again
                // without passing any on, at the cost of an attempt. The others are refused on the
                // spot, which does not spoil the attempt.
                if (givers_.contains({index, i})) {
                    refuse(index, i, error.what());
                } else if (!outcomes[i].is_refused()) {
                    outcomes[i].refusal = error.what();
                }
            }
        }
    }

    // Why each edit on a page has to be refused, as the changed document shows; empty for sound
    // ones.
    std::vector<std::string> read_back(const pdf::PdfiumDocument& changed,
                                       std::size_t index) const {
        const PageEdits& page = pages_[index];
        std::vector<MadeEdit> made;
        // Where each of `made` stands in `page.edits`. With edits 0, 1 and 2 of which 1 is
        // refused, `made` holds two, and a finding about its place 1 belongs to edit 2.
        std::vector<std::size_t> places;
        for (std::size_t edit = 0; edit < page.edits.size(); ++edit) {
            if (outcomes_[index][edit].is_refused()) continue;
            made.push_back({&page.edits[edit], &outcomes_[index][edit].result});
            places.push_back(edit);
        }
        std::vector<std::string> reasons(page.edits.size());
        if (made.empty()) return reasons;
        const pdf::PageTextLayout after = pdf::inspect_page_text(changed, page.page);
        const auto add = [&](const char* reason, const std::vector<std::size_t>& edits) {
            for (const std::size_t edit : edits)
                reasons[places[edit]] = reason;
        };
        const ReadPage old_page{document_.pdfium(), page.page, page.reading.blocks};
        const ReadPage new_page{changed, page.page, after};
        // A later reason overwrites an earlier one, so the order of these checks decides what
        // people read: words marked to be blacked out prevail over the other reasons.
        if (redrawn_.contains(index)) add(parting, find_tearing_edits(old_page, new_page, made));
        add(harm, find_harmful_edits(page.reading.blocks, after, made));
        add(covered, find_covered_edits(old_page, new_page, made));
        const int quarter_turns = pdf::displayed_frame(changed.load_page(page.page)).quarter_turns;
        add(displacing, find_displacing_edits(page.reading.blocks, after, made, quarter_turns));
        add(overprinting, find_overprinting_edits(page.reading.blocks, after, made));
        add(marked_words, find_edits_of_marked_words({page.page, page.reading.blocks, marks_},
                                                     {page.page, after, moved_marks_}, made));
        return reasons;
    }

    void check_texts(const pdf::NewContents& contents) {
        const pdf::PdfiumDocument changed = document_.load(contents);
        const auto reasons = pdf::read_apart(pages_.size(), edit_failure, [&](std::size_t page) {
            return read_back(changed, page);
        });
        // Refusals wait until the pages have been read, since `read_back` looks at the outcomes
        // that `refuse` alters.
        for (std::size_t page = 0; page < reasons.size(); ++page) {
            for (std::size_t edit = 0; edit < reasons[page].size(); ++edit) {
                if (!reasons[page][edit].empty()) refuse(page, edit, reasons[page][edit]);
            }
        }
    }

    // Those that went with their words are drawn anew, and one on words that go over a line's end
    // has become two.
    void keep_marks() {
        if (!knows_marks_) return;
        // With the same rectangles in the same order nothing has to be drawn. The marks are noted
        // with the new bytes all the same, or the next edit would find them out of date and read
        // them again.
        if (std::ranges::equal(marks_, moved_marks_, {}, &pdfobj::RedactionMark::rect,
                               &pdfobj::RedactionMark::rect)) {
            document_.redaction_marks() = {std::move(moved_marks_), document_.present_bytes()};
            return;
        }
        for (pdfobj::RedactionMark& mark : moved_marks_) {
            if (mark.is_own() && mark.id.find('#') != mark.id.npos)
                mark.id = pdfobj::new_redaction_mark(mark.page, mark.rect).id;
        }
        pdf::set_redaction_marks(document_, std::move(moved_marks_));
    }

    pdf::EngineDocument& document_;
    // Those that were asked for, and those that take words from them.
    std::deque<PageEdits> pages_;
    // In step with `pages_`, edit by edit. Both are deques because `find_rest` appends to them
    // while `edit_page` and `hand_over` hold references to earlier elements, which a growing
    // vector would make invalid.
    std::deque<std::vector<EditOutcome>> outcomes_;
    // The edits as they came, never changed after the constructor; its length tells which pages
    // were asked for.
    std::vector<std::vector<TextEdit>> asked_;
    std::map<Place, Place> givers_;  // by the edit of what they go on in
    std::set<Place> keepers_;        // that cannot pass words on
    std::set<std::size_t> redrawn_;  // of pages_: not only edited texts have changed on them
    std::vector<HeldDrawing>& drawings_;
    std::vector<HeldDrawing> moved_drawings_{};
    std::vector<QPDFObjectHandle> objects_;           // of all pages
    std::vector<pdfobj::RedactionMark> marks_;        // before the edits
    std::vector<pdfobj::RedactionMark> moved_marks_;  // behind them
    bool knows_marks_ = false;                        // or they cannot be read
    int attempts_ = 0;
    bool is_amending_ = false;
    bool is_spoilt_ = false;  // by changes of an edit that was refused later
};

}  // namespace

std::vector<std::vector<EditOutcome>> apply_text_edits(pdf::EngineDocument& document,
                                                       std::vector<PageEdits> pages,
                                                       std::vector<HeldDrawing>& drawings) {
    return EditedDocument(document, std::move(pages), drawings).run();
}

TextEditResult apply_only_edit(pdf::EngineDocument& document, PageEdits page,
                               std::vector<HeldDrawing>& drawings) {
    std::vector<PageEdits> pages;
    pages.push_back(std::move(page));
    EditOutcome outcome =
        std::move(apply_text_edits(document, std::move(pages), drawings).at(0).at(0));
    if (outcome.is_refused()) throw AppError(outcome.refusal);
    return std::move(outcome.result);
}

TextEditResult apply_text_edit(pdf::EngineDocument& document, std::size_t page,
                               const TextEdit& edit, std::vector<HeldDrawing>& drawings) {
    PageEdits edits{page, read_page(document, page), {edit}};
    begin_cell(document.pdfium(), page, edits.reading, edits.edits[0]);
    const std::uint64_t id = edits.edits[0].block_id;
    TextEditResult result = apply_only_edit(document, std::move(edits), drawings);
    // The caller of an edit in a cell does not know the block yet, so its id comes first among the
    // created ones.
    if (edit.cell) result.created_block_ids.insert(result.created_block_ids.begin(), id);
    return result;
}

}  // namespace orvan::edit
