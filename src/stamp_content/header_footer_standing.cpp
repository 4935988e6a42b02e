/*
 * Compares an entry's templates with the texts that stand under its marks, and takes over a text
 * that was changed in the same way on all its pages. take leaves the entry alone as soon as one
 * page still reads as recorded; otherwise it sorts each page's texts into six slots by their
 * places and looks, slot by slot, for a template that fits all pages. read changes nothing: it
 * reports the first page's texts and whether some page has numbers that are out of date. Both find
 * the texts by the entry's id in the marks.
 */
#include "header_footer_standing.h"

#include <algorithm>
#include <cmath>

#include "base/text_order.h"
#include "base/unicode.h"
#include "header_footer_sections.h"
#include "header_footer_text.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::stamp_content {

namespace {

using SlotTexts = std::array<std::string, header_footer_slots.size()>;

// A text on a page as displayed, in points.
struct StandingText {
    std::string letters;
    double left = 0;
    double right = 0;
    // The font size with the scale of the matrices in it; texts_on measures gaps by it.
    double size = 0;
    // Begins in the upper half of the page. slot_of gives these the slots 0 to 2, the others 3 to
    // 5.
    bool is_header = false;
};

bool is_digit(char character) {
    return character >= '0' && character <= '9';
}

// The place of a number that is not a part of a longer one.
std::size_t find_number(const std::string& text, const std::string& number, std::size_t from) {
    // Looking for "1" in "11 of 1" passes over places 0 and 1, which have a digit beside them, and
    // answers 6.
    for (std::size_t at = text.find(number, from); at != text.npos;
         at = text.find(number, at + 1)) {
        const std::size_t end = at + number.size();
        const bool goes_on =
            (at > 0 && is_digit(text[at - 1])) || (end < text.size() && is_digit(text[end]));
        if (!goes_on) return at;
    }
    return text.npos;
}

class StandingTexts {
  public:
    StandingTexts(const pdfobj::Document& document, pdfobj::FontTable& fonts,
                  HeaderFooterEntry& entry)
        : entry_(entry), pages_(pdfobj::read_pages(document)), fonts_(fonts) {}

    void take() {
        std::vector<std::uint16_t> pages = entry_.spec.pages;
        // Pages past the end of the document are left out of this copy; the entry keeps its own
        // list.
        std::erase_if(pages, [&](std::uint16_t index) { return index >= pages_.size(); });
        const auto is_as_recorded = [&](std::uint16_t index) { return reads_as_recorded(index); };
        if (pages.empty() || std::ranges::any_of(pages, is_as_recorded)) return;
        std::vector<SlotTexts> found;
        // found[i] belongs to pages[i]; take_slot needs the two in step.
        for (const std::uint16_t index : pages)
            found.push_back(texts_on(index));
        for (std::size_t slot = 0; slot < entry_.spec.texts.size(); ++slot)
            take_slot(slot, pages, found);
    }

    // The entry's page indexes have to lie within the document, as they go to marked_texts as they
    // are.
    HeaderFooterOnPages read() {
        HeaderFooterOnPages found;
        const std::vector<std::uint16_t>& pages = entry_.spec.pages;
        if (!pages.empty()) found.texts = marked_texts(pages.front());
        found.has_old_numbers = std::ranges::any_of(pages, [&](std::uint16_t index) {
            return has_old_numbers(marked_texts(index), index);
        });
        return found;
    }

  private:
    // A blank template counts as none because marked_texts leaves out blank texts too. Otherwise
    // the walks over slots and texts side by side would get out of step.
    bool has_slot(std::size_t slot) const {
        const auto& text = entry_.spec.texts[slot];
        return text && !is_all_white_space(*text);
    }

    // In the order of their places.
    std::vector<std::string> marked_texts(std::size_t index) {
        // Each section is read by itself, without the matrices set before it. That is enough for
        // the letters and their order; standing_texts is for places.
        const std::string content = pdfobj::page_content(pages_[index]).text;
        std::vector<std::string> texts;
        for (const MarkedSection& section : marked_sections(pages_[index], content)) {
            if (section.entry_id != entry_.id) continue;
            const auto painting = pdfobj::read_painting(pages_[index], section.in(content), fonts_);
            for (const pdfobj::PaintedText& text : painting.texts) {
                std::string letters = letters_of(text);
                if (!is_all_white_space(letters)) texts.push_back(std::move(letters));
            }
        }
        return texts;
    }

    bool reads_as_recorded(std::size_t index) {
        // Slots and texts are walked together: with templates in slots 1 and 4, the page must have
        // exactly two texts, the first like slot 1 and the second like slot 4. One too few or one
        // too many is a change.
        const std::vector<std::string> texts = marked_texts(index);
        auto next = texts.begin();
        for (std::size_t slot = 0; slot < entry_.spec.texts.size(); ++slot) {
            if (!has_slot(slot)) continue;
            if (next == texts.end() ||
                !reads_like_template(*next++, *entry_.spec.texts[slot], entry_.applied_date))
                return false;
        }
        return next == texts.end();
    }

    // Not where somebody has changed the text itself.
    bool has_old_numbers(const std::vector<std::string>& texts, std::size_t index) const {
        // With "Page {page}" on the page of index 4 and a start number of 1, "Page 5" is up to
        // date, "Page 4" is old, and "Sheet 4" answers false for the whole page, since it no
        // longer reads like the template.
        auto next = texts.begin();
        bool found = false;
        for (std::size_t slot = 0; slot < entry_.spec.texts.size(); ++slot) {
            if (!has_slot(slot)) continue;
            const std::string& pattern = *entry_.spec.texts[slot];
            if (next == texts.end() || !reads_like_template(*next, pattern, entry_.applied_date))
                return false;
            const std::string now = substitute_header_footer_tokens(
                pattern, index, pages_.size(), entry_.spec.start_number, entry_.applied_date);
            found |= !reads_like_template(*next++, now, entry_.applied_date);
        }
        return found;
    }

    std::vector<StandingText> standing_texts(std::size_t index) {
        // Reads the whole page and picks the entry's texts afterwards, since their places depend
        // on matrices that may be set outside the marks.
        QPDFObjectHandle page = pages_[index];
        const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page);
        const Matrix to_displayed = pdfobj::inverse_of(frame.to_page()).value_or(Matrix());
        const std::string content = pdfobj::page_content(page).text;
        const pdfobj::PagePainting painting = pdfobj::read_painting(page, content, fonts_);
        std::vector<StandingText> texts;
        for (const pdfobj::PaintedText& text : painting.texts) {
            if (marked_entry_id(page, painting, text) != entry_.id) continue;
            // From the text's own space through the matrix of its graphics state to the page as
            // displayed; another order of these steps would give other places.
            const Matrix place = text.matrix.then(text.state->matrix).then(to_displayed);
            const Point begin = place.apply({0, 0});
            const Point end = place.apply({text.advance, 0});
            // On a turned page or in mirrored text the end can lie to the left of the beginning.
            texts.push_back({letters_of(text), std::min(begin.x, end.x), std::max(begin.x, end.x),
                             text.state->font_size * std::hypot(place.c, place.d),
                             begin.y > frame.height() / 2});
        }
        // Texts that begin at the same place stay in the order in which they are painted.
        std::ranges::stable_sort(texts, {}, &StandingText::left);
        return texts;
    }

    // What stands at the left, in the middle and at the right, above and below.
    SlotTexts texts_on(std::size_t index) {
        const double width = pdfobj::displayed_visible_frame(pages_[index]).width();
        SlotTexts found;
        std::array<double, header_footer_slots.size()> ends{};
        for (const StandingText& text : standing_texts(index)) {
            const std::size_t slot = slot_of(text, width);
            std::string& letters = found[slot];
            // An edited line may come in several pieces. At size 10, a gap of more than 1.5 points
            // becomes a space, unless one of the pieces already has it there.
            const bool is_apart = !letters.empty() && text.left - ends[slot] > 0.15 * text.size;
            if (is_apart && letters.back() != ' ' && !text.letters.starts_with(' ')) letters += ' ';
            letters += text.letters;
            ends[slot] = text.right;
        }
        for (std::string& text : found)
            text = trimmed(text);
        return found;
    }

    // Of those that had a text, the one whose place is nearest.
    std::size_t slot_of(const StandingText& text, double width) const {
        // The margin is cut off at zero as in stamp_texts, so that the distances are from where
        // the texts were put. On a page 600 wide with a margin of 36, a text from 280 to 320 is
        // 244 from the left place, 0 from the middle and 244 from the right one.
        const double margin = std::max(entry_.spec.margin_pts, 0.0f);
        const std::array distances{std::abs(text.left - margin),
                                   std::abs((text.left + text.right - width) / 2),
                                   std::abs(text.right - (width - margin))};
        const std::size_t first = text.is_header ? 0 : 3;
        // The middle, when no slot of this half had a text. The text is then still seen by
        // take_slot, as one where none was recorded.
        std::size_t nearest = first + 1;
        double least = INFINITY;
        for (std::size_t column = 0; column < distances.size(); ++column) {
            if (!has_slot(first + column) || distances[column] >= least) continue;
            least = distances[column];
            nearest = first + column;
        }
        return nearest;
    }

    // The text with "{page}" and the like where their numbers still stand.
    std::string with_tokens(std::string text, const std::string& pattern, std::size_t index) const {
        // With "Page {page} of {pages}" and the text "Sheet 3 of 12" on the third of 12 pages,
        // numbered from 1, this gives "Sheet {page} of {pages}". `from` moves past each token put
        // in, so numbers are sought in the order of the pattern's tokens.
        std::size_t from = 0;
        for (std::size_t at = pattern.find('{'); at != pattern.npos;
             at = pattern.find('{', at + 1)) {
            const std::string token = pattern.substr(at, pattern.find('}', at) - at + 1);
            const std::string value = substitute_header_footer_tokens(
                token, index, pages_.size(), entry_.spec.start_number, entry_.applied_date);
            // Braces that are no token come back unchanged from the substitution and are passed
            // over.
            const std::size_t place = value == token ? text.npos : find_number(text, value, from);
            if (place == text.npos) continue;
            text.replace(place, value.size(), token);
            from = place + token.size();
        }
        return text;
    }

    void take_slot(std::size_t slot, const std::vector<std::uint16_t>& pages,
                   const std::vector<SlotTexts>& found) {
        auto& recorded = entry_.spec.texts[slot];
        // A copy, as `recorded` is overwritten below. A slot without a template counts as an empty
        // one, which fits when nothing stands there on any page.
        const std::string pattern = recorded.value_or("");
        const auto reads_so = [&](const std::string& text) {
            return std::ranges::all_of(found, [&](const SlotTexts& texts) {
                return reads_like_template(texts[slot], text, entry_.applied_date);
            });
        };
        // Letters that run to the left do not stand in the order in which they are typed.
        const auto parts = directed_parts(code_points(found[0][slot]));
        if (reads_so(pattern) || std::ranges::any_of(parts, &DirectedPart::runs_left)) return;
        // The number of one page may be an ordinary one of the text, but hardly that of the next.
        for (std::size_t i = 0; i < std::min<std::size_t>(pages.size(), 2); ++i) {
            // On pages reading "Rule 1, page 1" and "Rule 1, page 2", the first page gives "Rule
            // {page}, page 1", which does not fit the second. The second page gives "Rule 1, page
            // {page}", which fits both. If neither try fits all pages, the slot keeps what it had.
            const std::string text = with_tokens(found[i][slot], pattern, pages[i]);
            if (!reads_so(text)) continue;
            // Nothing stands in this slot on any page, so the entry loses its template for it.
            recorded = text.empty() ? std::nullopt : std::optional(text);
            return;
        }
    }

    HeaderFooterEntry& entry_;
    std::vector<QPDFObjectHandle> pages_;
    pdfobj::FontTable& fonts_;
};

}  // namespace

void take_standing_texts(const pdfobj::Document& document, pdfobj::FontTable& fonts,
                         HeaderFooterEntry& entry) {
    StandingTexts(document, fonts, entry).take();
}

HeaderFooterOnPages read_on_pages(const pdfobj::Document& document, pdfobj::FontTable& fonts,
                                  HeaderFooterEntry& entry) {
    return StandingTexts(document, fonts, entry).read();
}

}  // namespace orvan::stamp_content
