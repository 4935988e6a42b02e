#include "replacement.h"

#include <algorithm>

#include "base/unicode.h"
#include "pdf/text/page_texts.h"
#include "text_edits.h"

namespace orvan::edit {

namespace {

std::u32string text_of(const pdf::TextBlock& block) {
    std::u32string text;
    for (const pdf::TextRun& run : block.runs)
        text += code_points(run.text);
    return text;
}

// The block's text with some places replaced; these come in order.
class ReplacedText {
  public:
    ReplacedText(const pdf::TextBlock& block, const std::string& replacement)
        : old_(text_of(block)), replacement_(replacement) {}

    void replace(std::size_t start, std::size_t length, const std::string& prefix,
                 const std::string& suffix) {
        copy_to(start);
        text_ += prefix + replacement_ + suffix;
        copied_ = start + length;
        // The line that the match ended on stays a line of its own.
        const bool crosses_lines =
            std::u32string_view(old_).substr(start, length).find(U'\n') != std::u32string::npos;
        if (!crosses_lines || copied_ == old_.size() || old_[copied_] == '\n') return;
        text_ += '\n';
        if (old_[copied_] == ' ') ++copied_;
    }

    std::string take() {
        copy_to(old_.size());
        return std::move(text_);
    }

  private:
    void copy_to(std::size_t end) {
        for (; copied_ < end; ++copied_)
            append_utf8(text_, old_[copied_]);
    }

    const std::u32string old_;
    const std::string& replacement_;
    std::string text_;
    std::size_t copied_ = 0;
};

// States no look: all that stays keeps its own, and new words take that of their place.
TextEdit build_replacement_edit(const pdf::TextBlock& block, std::string text) {
    EditRun run;
    run.text = std::move(text);
    return {block.id, block.object_ids, {std::move(run)}, std::nullopt};
}

TextEdit edit_for(const pdf::PageTextLayout& blocks, const FoundPlace& place,
                  const std::string& replacement) {
    constexpr const char* gone = "That match is no longer on the page.";
    const auto block = std::ranges::find(blocks, place.block_id, &pdf::TextBlock::id);
    if (block == blocks.end() || place.run_index >= block->runs.size()) throw AppError(gone);
    std::size_t start = place.char_start;
    for (std::size_t i = 0; i < place.run_index; ++i)
        start += code_points(block->runs[i].text).size();
    if (start + place.char_len > text_of(*block).size()) throw AppError(gone);
    if (!block->editable) throw AppError("That text block can no longer be edited.");
    ReplacedText text(*block, replacement);
    text.replace(start, place.char_len, place.prefix, place.suffix);
    return build_replacement_edit(*block, text.take());
}

// Counts the matches that the edits replace.
std::uint32_t add_edits(PageEdits& page, const pdf::TextQuery& query,
                        const std::string& replacement) {
    std::uint32_t count = 0;
    for (const pdf::TextBlock& block : page.reading.blocks) {
        if (!block.editable) continue;
        const std::vector<pdf::TextMatch> matches = query.find_in(block);
        if (matches.empty()) continue;
        ReplacedText text(block, replacement);
        for (const pdf::TextMatch& match : matches)
            text.replace(match.start, match.length, match.prefix, match.suffix);
        page.edits.push_back(build_replacement_edit(block, text.take()));
        count += static_cast<std::uint32_t>(matches.size());
    }
    return count;
}

}  // namespace

TextEditResult replace_match(pdf::Engine& engine, const std::string& document_id,
                             const FoundPlace& place, const std::string& replacement) {
    return engine.request(
        pdf::RequestKind::ReplaceMatch, document_id, [&](pdf::EngineDocument& document) {
            PageEdits page{place.page, read_page(document.pdfium(), place.page), {}};
            page.edits.push_back(edit_for(page.reading.blocks, place, replacement));
            std::vector<PageEdits> pages;
            pages.push_back(std::move(page));
            return apply_text_edits(document, std::move(pages)).at(0);
        });
}

std::uint32_t replace_all(pdf::Engine& engine, const std::string& document_id,
                          const pdf::TextQuery& query, const std::string& replacement) {
    constexpr pdf::RequestKind kind = pdf::RequestKind::ReplaceAll;
    // Most pages of a long document have no match. Finding that out holds up nobody.
    std::vector<char> has_matches;
    if (!query.is_empty()) {
        has_matches = pdf::map_page_texts<char>(
            engine, pdf::RequestKind::FindText, document_id,
            [&](std::size_t, const pdf::PageTextLayout& blocks) -> char {
                return std::ranges::any_of(blocks, [&](const pdf::TextBlock& block) {
                    return block.editable && !query.find_in(block).empty();
                });
            });
    }
    return engine.request(kind, document_id, [&](pdf::EngineDocument& document) {
        std::uint32_t count = 0;
        std::vector<PageEdits> pages;
        for (std::size_t index = 0; index < has_matches.size(); ++index) {
            if (!has_matches[index]) continue;
            PageEdits page{index, read_page(document.pdfium(), index), {}};
            count += add_edits(page, query, replacement);
            if (!page.edits.empty()) pages.push_back(std::move(page));
        }
        if (pages.empty()) {
            document.leave_unchanged();
        } else {
            apply_text_edits(document, std::move(pages));
        }
        return count;
    });
}

}  // namespace orvan::edit
