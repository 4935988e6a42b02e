/*
 * Replaces words that were found, either one match or all matches of a query. Both ways build the
 * new text of a whole block with NewBlockText, which also notes which characters gave way to
 * which, and apply the resulting edits within Engine::change_apart(). For all matches, a first
 * search picks the pages, and these are read and searched again within the change. Matches that
 * cannot be replaced are counted, with a reason for their page. Every place is counted in
 * characters, not in bytes.
 */
#include <algorithm>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/redaction_marks.h"
#include "pdf/text/annotation_texts.h"
#include "pdf/text/page_texts.h"
#include "pdf/text/search/line_rects.h"
#include "read_back.h"
#include "text_edits.h"

namespace orvan::edit {

namespace {

constexpr const char* in_picture =
    "These words stand in a picture, such as a scanned page, which would go on showing them, so "
    "they were not replaced.";

constexpr const char* in_annotation =
    "These words were filled in or typed onto the page, so they were not replaced. Change them "
    "where they stand.";

// The block's text with some places replaced; these come in order.
class NewBlockText {
  public:
    // Keeps references to the block and the replacement, so both have to outlive this object.
    NewBlockText(const pdf::TextBlock& block, const std::string& replacement)
        : block_(block), old_(pdf::block_text(block)), replacement_(replacement) {}

    void replace(std::size_t start, std::size_t length, const std::string& prefix,
                 const std::string& suffix) {
        copy_to(start);
        const std::size_t begin = text_.size();
        for (const char32_t c : composed(code_points(prefix + replacement_ + suffix))) {
            // Some pages draw a letter and its accent one after the other.
            const std::u32string parts = decomposed({&c, 1});
            // A letter without an accent comes out the same either way. An "é" becomes two
            // characters only if the block already has that "e" with its accent behind it
            // somewhere.
            text_ += old_.find(parts) == old_.npos ? std::u32string(1, c) : parts;
        }
        // Has to be set before crosses_written_end() is asked, which looks at the old text from
        // `start` up to here.
        copied_ = start + length;
        // Puts back a line end that was replaced along with the words, unless the text ends here
        // or a line end follows anyway. In "12 Main St\nOslo NO", putting "Rd" for the 7
        // characters from 8 on gives "12 Main Rd\nNO". The blank before "NO" is dropped, since it
        // would begin the line.
        if (crosses_written_end(start) && copied_ < old_.size() && old_[copied_] != '\n') {
            text_ += '\n';
            if (old_[copied_] == ' ') ++copied_;
        }
        // Covers the dropped blank and the added line end too. In the example above this is 8 to
        // 16 of the old text and 8 to 11 of the new.
        replaced_.push_back({start, copied_, begin, text_.size()});
    }

    // States no look: all that stays keeps its own, and new words take that of their place.
    TextEdit take_edit() {
        // Adds what stands behind the last match. To be called once, after all calls of replace(),
        // because the list of replaced places is moved out.
        copy_to(old_.size());
        return {.block_id = block_.id,
                .object_ids = block_.object_ids,
                .new_runs = {{utf8_of(text_)}},
                .replaced = std::move(replaced_)};
    }

  private:
    // `end` must not lie before copied_: the difference would wrap round, and the rest of the old
    // text would be appended too early.
    void copy_to(std::size_t end) {
        text_.append(old_, copied_, end - copied_);
        copied_ = end;
    }

    // Lines of an address stay lines of their own. Running text has none.
    bool crosses_written_end(std::size_t start) const {
        const std::u32string_view old = old_;
        auto line = static_cast<std::size_t>(std::ranges::count(old.substr(0, start), U'\n'));
        for (const char32_t c : old.substr(start, copied_ - start)) {
            if (c != '\n') continue;
            const std::vector<pdf::LinePlace>& lines = block_.place.lines;
            // A line whose place is not known counts as one that ends on purpose, so its end is
            // kept.
            if (line >= lines.size() || !lines[line].flows_on) return true;
            ++line;
        }
        return false;
    }

    const pdf::TextBlock& block_;
    const std::u32string old_;
    const std::string& replacement_;
    std::u32string text_;
    std::vector<ReplacedText> replaced_;
    // How much of old_ is dealt with, whether copied or replaced.
    std::size_t copied_ = 0;
};

TextEdit edit_for(const pdf::PageTextLayout& blocks, const FoundPlace& place,
                  const std::string& replacement) {
    constexpr const char* gone = "That match is no longer on the page.";
    // Told by the id alone, before the block is looked for.
    if (place.block_id >= pdf::first_annotation_id) throw AppError(in_annotation);
    const auto block = std::ranges::find(blocks, place.block_id, &pdf::TextBlock::id);
    if (block == blocks.end() || place.run_index >= block->runs.size()) throw AppError(gone);
    // The place counts from the start of its run, but replace() needs it from the start of the
    // block. Behind a first run "Total: " of 7 characters, character 3 of the second run is
    // character 10 of the block.
    std::size_t start = place.char_start;
    for (std::size_t i = 0; i < place.run_index; ++i)
        start += code_points(block->runs[i].text).size();
    if (start + place.char_len > pdf::block_text(*block).size()) throw AppError(gone);
    if (block->over_image) throw AppError(in_picture);
    NewBlockText text(*block, replacement);
    text.replace(start, place.char_len, place.prefix, place.suffix);
    return text.take_edit();
}

// The edits of a page, and how many matches each replaces.
struct PageReplacements {
    std::size_t page = 0;
    std::vector<TextEdit> edits{};
    // In step with `edits`: counts[i] belongs to edits[i].
    std::vector<std::uint32_t> counts{};
    std::uint32_t left = 0;  // matches in texts that cannot be changed
    std::string reason{};
};

std::vector<pdfobj::RedactionMark> marks_of(pdf::EngineDocument& document) {
    try {
        return pdf::redaction_marks(document);
    } catch (const AppError&) {  // whoever applies them is told
        return {};
    }
}

// Answers how many of the matches lie under marks.
std::size_t drop_marked(std::vector<pdf::TextMatch>& matches, const pdf::TextBlock& block,
                        const std::vector<NormRect>& marks) {
    if (matches.empty() || marks.empty()) return 0;
    const pdf::CharacterTable letters = pdf::build_character_table(block.runs);
    return std::erase_if(matches, [&](const pdf::TextMatch& match) {
        const auto first = letters.begin() + match.start;
        // One marked letter is enough to leave the whole match alone. Letters without a visible
        // box do not count.
        return std::any_of(first, first + match.length, [&](const pdf::TextCharacter& letter) {
            const NormRect* box = pdf::visible_box(letter);
            return box && is_marked(*box, marks);
        });
    });
}

PageReplacements replacements_on(std::size_t index, const pdf::PageTextLayout& blocks,
                                 const pdf::TextQuery& query, const std::string& replacement,
                                 const std::vector<pdfobj::RedactionMark>& marks) {
    PageReplacements page{.page = index};
    std::vector<NormRect> areas;
    for (const pdfobj::RedactionMark& mark : marks) {
        if (mark.page == index) areas.push_back(mark.rect);
    }
    for (const pdf::TextBlock& block : blocks) {
        std::vector<pdf::TextMatch> matches = query.find_in(block);
        // Marked matches go first, so that none is counted twice: of 5 matches in a block over a
        // picture, 2 of them marked, 2 are added here and 3 below.
        if (const auto marked = drop_marked(matches, block, areas)) {
            page.left += static_cast<std::uint32_t>(marked);
            page.reason = marked_words;
        }
        if (matches.empty()) continue;
        const auto count = static_cast<std::uint32_t>(matches.size());
        if (block.over_image) {
            page.left += count;
            page.reason = in_picture;
            continue;
        }
        // All matches of a block go into one edit. They have to come in order and apart from each
        // other, as replace() goes through the old text only once.
        NewBlockText text(block, replacement);
        for (const pdf::TextMatch& match : matches)
            text.replace(match.start, match.length, match.prefix, match.suffix);
        page.edits.push_back(text.take_edit());
        page.counts.push_back(count);
    }
    return page;
}

// Where a page has the words.
struct PageMatches {
    bool is_in_text = false;
    std::uint32_t in_annotations = 0;
};

// Most pages of a long document have no match. Finding that out holds up nobody.
std::vector<PageMatches> find_matches(const pdf::TextQuery& query, pdf::Engine& engine,
                                      const std::string& document_id) {
    // The answer then has no pages at all, so replace_all() finds nothing to replace and nothing
    // to leave.
    if (query.is_empty()) return {};
    return pdf::map_page_texts<PageMatches>(
        engine, pdf::RequestKind::ReadDocument, document_id,
        [&](std::size_t, const pdf::PageTextLayout& blocks) {
            PageMatches found;
            for (const pdf::TextBlock& block : blocks) {
                const auto count = static_cast<std::uint32_t>(query.find_in(block).size());
                if (pdf::is_of_annotation(block)) {
                    found.in_annotations += count;
                } else {
                    found.is_in_text |= count > 0;
                }
            }
            return found;
        });
}

}  // namespace

TextEditResult replace_match(pdf::Engine& engine, const std::string& document_id,
                             const FoundPlace& place, const std::string& replacement,
                             std::vector<HeldDrawing>& drawings) {
    TextEditResult result;
    engine.change_apart(
        pdf::RequestKind::ChangeContents, document_id,
        [&](pdf::EngineDocument& document) {
            // Read within the change, so that the edit is made for the page as it is now.
            // edit_for() throws before anything is applied.
            PageEdits page{place.page, read_page(document, place.page), {}};
            page.edits.push_back(edit_for(page.reading.blocks, place, replacement));
            result = apply_only_edit(document, std::move(page), drawings);
        },
        result, drawings);
    return result;
}

Replacements replace_all(pdf::Engine& engine, const std::string& document_id,
                         const pdf::TextQuery& query, const std::string& replacement,
                         std::vector<HeldDrawing>& drawings) {
    const std::vector<PageMatches> matches = find_matches(query, engine, document_id);
    std::vector<std::size_t> indexes;
    for (std::size_t page = 0; page < matches.size(); ++page)
        if (matches[page].is_in_text) indexes.push_back(page);
    Replacements result;
    const auto replace = [&](pdf::EngineDocument& document) {
        std::map<std::size_t, std::string> reasons;  // by page, for the first place left there
        const auto leave = [&](std::size_t page, std::uint32_t count, const std::string& reason) {
            result.left += count;
            // The first reason given for a page stays. A count of 0 must not put the page on the
            // list.
            if (count > 0) reasons.try_emplace(page, reason);
        };
        // Comes before the other reasons, so on a page with several this one is told.
        for (std::size_t page = 0; page < matches.size(); ++page)
            leave(page, matches[page].in_annotations, in_annotation);
        std::vector<PageEdits> pages;
        std::vector<PageReplacements> asked;  // of these pages
        std::vector<PageReading> readings = read_pages(document, indexes);
        const std::vector<pdfobj::RedactionMark> marks = marks_of(document);
        for (std::size_t i = 0; i < indexes.size(); ++i) {
            PageReplacements found =
                replacements_on(indexes[i], readings[i].blocks, query, replacement, marks);
            // Before the check for edits, so that a page on which everything is left is reported
            // too.
            leave(found.page, found.left, found.reason);
            if (found.edits.empty()) continue;
            // The edits are copied, because their counts are still needed in `asked` once the
            // outcomes are known.
            pages.push_back({found.page, std::move(readings[i]), found.edits});
            asked.push_back(std::move(found));
        }
        const auto outcomes = apply_text_edits(document, std::move(pages), drawings);
        // `page` is a place in `asked` here, not a page of the document. If pages 2, 5 and 8 have
        // matches but 5 gets no edit, outcomes[1] is that of page 8.
        for (std::size_t page = 0; page < outcomes.size(); ++page) {
            for (std::size_t edit = 0; edit < outcomes[page].size(); ++edit) {
                const EditOutcome& outcome = outcomes[page][edit];
                const std::uint32_t count = asked[page].counts[edit];
                if (outcome.is_refused()) {
                    // A refused edit leaves all matches of its block, so one with 3 matches adds
                    // 3.
                    leave(asked[page].page, count, outcome.refusal);
                    continue;
                }
                result.made += count;
            }
        }
        // The map is sorted by page, so the reason told is that of the first page, and left_on
        // ascends.
        for (const auto& [page, reason] : reasons) {
            if (result.reason.empty()) result.reason = reason;
            result.left_on.push_back(page);
        }
    };
    engine.change_apart(pdf::RequestKind::ChangeContents, document_id, replace, result, drawings);
    return result;
}

}  // namespace orvan::edit
