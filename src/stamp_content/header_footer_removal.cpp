/*
 * Takes the texts of given entries off the pages in three passes that have to keep their order.
 * First the marked sections are cut out of the content streams, and texts whose marks do not form
 * such sections are emptied one by one. Then entries for which no mark was seen on any page are
 * searched for by wording, position and font. Last, the fonts and graphics states that the cut
 * sections named are dropped if no page content names them any more. The search by wording also
 * serves alone, to list pages without changing them.
 */
#include "header_footer_removal.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/unicode.h"
#include "header_footer_sections.h"
#include "header_footer_text.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/painting_changes.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::stamp_content {

namespace {

using pdfobj::PagePainting;
using pdfobj::PaintedText;

bool holds(std::string_view text, std::string_view part) {
    return text.find(part) != std::string_view::npos;
}

class Removal {
  public:
    Removal(const pdfobj::Document& document, pdfobj::FontTable& fonts,
            const std::vector<HeaderFooterEntry>& entries)
        : document_(document),
          fonts_(fonts),
          entries_(entries),
          pages_(pdfobj::read_pages(document)) {}

    void run() {
        for (QPDFObjectHandle& page : pages_)
            remove_marked(page);
        for (const HeaderFooterEntry& entry : entries_) {
            // This has to wait until all pages are through: a mark on a single page is enough to
            // keep an entry from being searched for by its wording.
            if (!marked_entries_.contains(entry.id)) remove_unmarked(entry);
        }
        drop_unused_resources();
    }

    std::vector<std::uint16_t> pages_with_unmarked(const HeaderFooterEntry& entry) {
        std::vector<std::uint16_t> pages;
        visit_unmarked(entry, [&](std::uint16_t index, auto&&...) { pages.push_back(index); });
        return pages;
    }

  private:
    bool is_stamped(const std::string& id) {
        // Besides answering, this notes the id as one that has marks, which run() relies on. For
        // ids of entries that were not given the answer is false, and their sections stay.
        if (std::ranges::find(entries_, id, &HeaderFooterEntry::id) == entries_.end()) return false;
        marked_entries_.insert(id);
        return true;
    }

    void remove_marked(QPDFObjectHandle page) {
        if (!holds(pdfobj::page_content(page).text, header_footer_mark)) return;
        remove_sections(page);
        // Read anew, since remove_sections() may have replaced the content. A mark that is left
        // can also belong to an entry that stays; then no text is collected and remove_texts()
        // does nothing.
        const pdfobj::PageContent content = pdfobj::page_content(page);
        if (!holds(content.text, header_footer_mark)) return;
        // Another program has put the mark around more, or into several streams.
        const PagePainting painting = pdfobj::read_painting(page, content.text, fonts_);
        std::vector<std::size_t> texts;
        for (std::size_t i = 0; i < painting.texts.size(); ++i) {
            if (is_stamped(marked_entry_id(page, painting, painting.texts[i]))) texts.push_back(i);
        }
        remove_texts(page, content, painting, texts);
    }

    void remove_sections(QPDFObjectHandle page) {
        QPDFObjectHandle streams = pdfobj::own_content_array(page);
        bool is_changed = false;
        // From the last to the first, because erasing a stream moves those behind it down by one.
        for (int i = streams.getArrayNItems() - 1; i >= 0; --i) {
            QPDFObjectHandle stream = streams.getArrayItem(i);
            Bytes data;
            if (!stream.isStream() || !pdfobj::append_decoded_data(data, stream)) continue;
            const std::string_view text = as_text(data);
            std::string rest;
            std::size_t copied = 0;
            for (const MarkedSection& section : marked_sections(page, text)) {
                if (!is_stamped(section.entry_id)) continue;
                note_resources(section.in(text));
                rest += text.substr(copied, section.begin - copied);
                copied = section.end;
            }
            if (copied == 0) continue;
            rest += text.substr(copied);
            // A stream that held nothing but the stamp goes altogether, so no empty one is left
            // behind.
            if (is_all_white_space(rest)) {
                streams.eraseItem(i);
            } else {
                streams.setArrayItem(i, pdfobj::new_stream(document_, as_bytes(rest)));
            }
            is_changed = true;
        }
        if (is_changed) page.replaceKey("/Contents", streams);
    }

    void remove_texts(QPDFObjectHandle page, const pdfobj::PageContent& content,
                      const PagePainting& painting, const std::vector<std::size_t>& texts) {
        if (texts.empty()) return;
        // The page is written back from what could be read, so a part that is missing now would be
        // lost for good. The check stands behind the one for no texts, so that a damaged page with
        // nothing to remove does not stop the run.
        if (!content.whole) {
            throw pdfobj::PdfError(pdfobj::PdfError::Kind::Damaged, "content is missing");
        }
        pdfobj::PaintingChanges changes(document_, page, content.text, painting);
        // A list that is set but empty leaves the text without any letters.
        for (const std::size_t text : texts)
            changes.text(text).elements.emplace();
        pdfobj::set_page_content(document_, page, {changes.content()});
    }

    // Earlier versions wrote no marks, and placed texts as if no page were turned or cropped. Their
    // texts are known by what they say, where they stand, and their font.
    std::vector<std::size_t> find_unmarked(const HeaderFooterEntry& entry, std::uint16_t index,
                                           const PagePainting& painting) {
        const HeaderFooterSpec& spec = entry.spec;
        // With a margin of 36 and a font size of 10 the band is 36 + 20 + 4 = 60. On a page 792
        // high, headers are then looked for at baselines from 732 upwards and footers at 60 or
        // below.
        const double band =
            std::max(spec.margin_pts, 0.0f) + 2 * std::max(spec.font_size, 1.0f) + 4;
        std::vector<std::pair<std::string, bool>> expected;  // true: at the top
        for (std::size_t slot = 0; slot < spec.texts.size(); ++slot) {
            std::string text =
                substitute_header_footer_tokens(spec.texts[slot].value_or(""), index, pages_.size(),
                                                spec.start_number, entry.applied_date);
            if (!text.empty()) expected.emplace_back(std::move(text), slot < 3);
        }
        const double height = pdfobj::displayed_visible_frame(pages_[index]).height();
        std::vector<std::size_t> texts;
        for (std::size_t i = 0; i < painting.texts.size() && !expected.empty(); ++i) {
            const PaintedText& text = painting.texts[i];
            if (!holds(text.state->font->name(), "DejaVu") ||
                !marked_entry_id(pages_[index], painting, text).empty()) {
                continue;
            }
            // It takes both matrices to get from the text's own space to that of the page, in
            // which the band is measured.
            const double baseline = text.matrix.then(text.state->matrix).f;
            const std::string letters = letters_of(text);
            const auto found = std::ranges::find_if(expected, [&](const auto& candidate) {
                const auto& [wanted, is_header] = candidate;
                return (is_header ? baseline >= height - band : baseline <= band) &&
                       reads_same(letters, wanted);
            });
            if (found == expected.end()) continue;
            // Each expected text accounts for one text on the page: if the same words are expected
            // twice, a third copy of them stays.
            expected.erase(found);
            texts.push_back(i);
        }
        return texts;
    }

    // `use` gets the page's index, its content, what that paints, and which texts are the entry's.
    template <typename Use>
    void visit_unmarked(const HeaderFooterEntry& entry, Use use) {
        for (const std::uint16_t index : entry.spec.pages) {
            // The manifest may list pages that the document no longer has.
            if (index >= pages_.size()) continue;
            // Read at every visit, so that what the removal of an earlier entry has changed is
            // seen.
            const pdfobj::PageContent content = pdfobj::page_content(pages_[index]);
            const PagePainting painting =
                pdfobj::read_painting(pages_[index], content.text, fonts_);
            const std::vector<std::size_t> texts = find_unmarked(entry, index, painting);
            if (!texts.empty()) use(index, content, painting, texts);
        }
    }

    void remove_unmarked(const HeaderFooterEntry& entry) {
        visit_unmarked(entry, [&](std::uint16_t index, const auto& content, const auto& painting,
                                  const auto& texts) {
            remove_texts(pages_[index], content, painting, texts);
        });
    }

    void note_resources(std::string_view stamp) {
        pdfobj::for_each_operation(stamp, [&](const pdfobj::Operation& operation) {
            const bool names_one = operation.name == "Tf" || operation.name == "gs";
            if (names_one && !operation.operands.empty() &&
                operation.operands.front().starts_with("/Orvan")) {  // as add_resource() names them
                // "/Orvan1 10 Tf" gives the pair "/Font" and "/Orvan1". Names that begin otherwise
                // are not noted, so resources of the page's own content are never dropped.
                freed_.emplace(operation.name == "Tf" ? "/Font" : "/ExtGState",
                               operation.operands.front());
            }
            return true;
        });
    }

    // Otherwise each change of a footer would leave a font behind. Pages may share their resources:
    // only what no page names any more can go.
    void drop_unused_resources() {
        if (freed_.empty()) return;
        for (const QPDFObjectHandle& page : pages_) {
            // A plain search, which can only err towards keeping: "/Orvan1" is also found in
            // "/Orvan12" and then stays. The sections must be gone from the pages by now, or they
            // would still name their own fonts.
            const std::string content = pdfobj::page_content(page).text;
            std::erase_if(freed_,
                          [&](const auto& resource) { return holds(content, resource.second); });
        }
        // A second loop, because a dictionary changed for one page may be shared with a page
        // further on, which must have been searched before.
        for (const QPDFObjectHandle& page : pages_) {
            QPDFObjectHandle resources = pdfobj::inherited(page, "/Resources");
            for (const auto& [group, name] : freed_) {
                if (!resources.isDictionary()) break;
                QPDFObjectHandle entries = resources.getKey(group);
                if (entries.isDictionary()) entries.removeKey(name);
            }
        }
    }

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    const std::vector<HeaderFooterEntry>& entries_;
    std::vector<QPDFObjectHandle> pages_;
    std::set<std::string> marked_entries_;                 // that have texts on some page
    std::set<std::pair<std::string, std::string>> freed_;  // group and name
};

}  // namespace

void remove_header_footer_texts(const pdfobj::Document& document, pdfobj::FontTable& fonts,
                                const std::vector<HeaderFooterEntry>& entries) {
    if (!entries.empty()) Removal(document, fonts, entries).run();
}

std::vector<std::uint16_t> pages_with_unmarked_texts(const pdfobj::Document& document,
                                                     pdfobj::FontTable& fonts,
                                                     const HeaderFooterEntry& entry) {
    // The empty list is a temporary to which the Removal keeps a reference. Both last until the
    // end of this statement, so the object must not be kept in a variable; the search itself does
    // not use the list.
    return Removal(document, fonts, {}).pages_with_unmarked(entry);
}

}  // namespace orvan::stamp_content
