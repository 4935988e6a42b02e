/*
 * Works out what stays in place on a page when a block of it changes its height, and how far down
 * text may go. All places are turned into the block's own coordinates, where lines run from left
 * to right and heights grow upwards. The constructor does the work in a fixed order: it measures
 * the texts, gathers them into paragraphs, takes out those at the foot, and finds the columns
 * among the remaining ones. The queries then only read the foot, the columns and the limits of the
 * section that were found.
 */
#include "page_parts.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

#include "base/unicode.h"
#include "pdf/text/paragraphs.h"
#include "pdfobj/page_tree.h"

namespace orvan::edit {

namespace {

// Zero or less when the two stand side by side: 10 to 50 and 40 to 90 share 10, while 10 to 50 and
// 60 to 90 give -10.
double shared_width(const Rect& a, const Rect& b) {
    return std::min(a.right, b.right) - std::max(a.left, b.left);
}

// "7", "Page 7 of 12", "- 7 -"
bool is_page_number(std::u32string_view text) {
    // Signs of prices, shares and lists: "$7" and "7%" are no page numbers.
    if (text.find_first_of(U",;:()\u20AC$%") != text.npos) return false;
    std::size_t digits = 0, others = 0;
    for (const char32_t c : text) {
        if (c >= '0' && c <= '9') {
            ++digits;
        } else if (c > ' ' && c != '-' && c != '/' && c != U'\u2013') {
            ++others;
        }
    }
    // "Page 7 of 12" has three digits and six others, as blanks, hyphens, slashes and dashes count
    // for neither. The limits keep out longer lines that merely contain a number.
    return digits > 0 && digits <= 8 && others <= 12;
}

}  // namespace

PageParts::PageParts(EditedPage& page, const BlockText& block,
                     const std::unordered_set<std::size_t>& own_texts)
    : page_(page),
      block_(block),
      own_texts_(own_texts),
      paper_(block.from_page.bounds(pdfobj::visible_box(page.page()))),
      section_top_(unlimited),
      section_bottom_(-unlimited) {
    // One entry for each painted text, in the order of painting, so that one index serves texts_,
    // is_fixed_ and own_texts_. Texts that run in another direction than the block are fixed from
    // the start.
    for (const pdfobj::PaintedText& text : page.painting().texts) {
        texts_.push_back(measure_text(text, block.from_page));
        is_fixed_.push_back(!texts_.back().runs_along);
    }
    constexpr double least_margin = 14;  // what printers leave out
    margin_ = paper_.bottom + least_margin;
    // A clip that is nearly as high as the paper bounds the page's content, and text below it
    // could be cut off. Smaller clips, as around pictures, say nothing about the margin.
    for (const pdfobj::PaintedShape& clip : page.painting().clips) {
        const Rect place = block.from_page.bounds(clip.bounds);
        if (place.height() > most_of_page * paper_.height())
            margin_ = std::max(margin_, place.bottom);
    }
    read_paragraphs();
    find_foot();
    find_columns();
}

void PageParts::read_paragraphs() {
    for (const pdf::TextBlock& block : page_.reading().blocks) {
        if (!block.editable) continue;
        Paragraph paragraph;
        std::size_t long_lines = 0;
        std::vector<Rect> lines;
        bool runs_along = true;
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            // Runs and object ids go in step: run i was drawn by the object with id i.
            const std::size_t text = page_.text_with_id(block.object_ids[i]);
            paragraph.texts.push_back(text);
            const TextExtent& extent = texts_[text];
            if (block.place.kind == pdf::TextKind::Mark) is_fixed_[text] = true;
            runs_along &= extent.runs_along;
            // Reaches from the baseline up by the type size, without descenders. The bottom of a
            // paragraph is therefore a baseline, which the gaps measured in find_foot rely on.
            const Rect place{extent.start, extent.baseline, extent.end,
                             extent.baseline + extent.size};
            paragraph.size = std::max(paragraph.size, extent.size);
            if (lines.empty() || block.runs[i].text.starts_with('\n')) {
                lines.push_back(place);
                paragraph.lines.push_back(extent.baseline);
            } else {
                lines.back() = pdf::united(lines.back(), place);
            }
        }
        // Marks were fixed above but make no paragraph, and the block itself is left out, so that
        // it is not taken for its own neighbour.
        if (block.place.kind == pdf::TextKind::Mark || !runs_along || own_texts_.contains(paragraph.texts[0]))
            continue;
        paragraph.place = lines[0];
        for (const Rect& line : lines)
            paragraph.place = pdf::united(paragraph.place, line);
        for (const Rect& line : lines)
            long_lines += line.width() > 0.75 * paragraph.place.width();
        // Running text has three lines or more, at least half of them nearly full. With widths of
        // 200, 200, 195 and 60, three exceed 150, and at size 10 the paragraph must also be wider
        // than 100.
        paragraph.is_running = lines.size() >= 3 && 2 * long_lines >= lines.size() &&
                               paragraph.place.width() > 10 * paragraph.size;
        paragraphs_.push_back(std::move(paragraph));
    }
}

const pdf::TextBlock& PageParts::block_of(const Paragraph& paragraph) const {
    return *page_.read(page_.reading().text_ids[paragraph.texts[0]]).block;
}

std::u32string PageParts::text_of(const Paragraph& paragraph) const {
    std::u32string text;
    for (const pdf::TextRun& run : block_of(paragraph).runs)
        text += code_points(run.text);
    return text;
}

// As it parts footnotes from the text.
bool PageParts::has_short_rule_above(const Rect& place, double size) const {
    return std::ranges::any_of(page_.painting().shapes, [&](const pdfobj::PaintedShape& shape) {
        const Rect rule = block_.from_page.bounds(shape.bounds);
        // The rule begins where the text does and is clearly shorter than it. At size 8 above a
        // note 200 wide, it is between 24 and 120 long and lies from 4 below the note's top to 12
        // above it.
        return rule.height() < 2 && rule.width() > 3 * size && rule.width() < 0.6 * place.width() &&
               std::abs(rule.left - place.left) < size && rule.bottom > place.top - 0.5 * size &&
               rule.top < place.top + 1.5 * size;
    });
}

// Page numbers, addresses of firms and footnotes stay at the foot, however much stands above them.
// They are the last lines of a page, with a gap above them or in smaller type.
void PageParts::find_foot() {
    // Climbs from the lowest paragraph in groups and stops at the first group that does not belong
    // to the foot, so that nothing above body text is taken. The pointers lead into paragraphs_
    // and hold only until the foot is erased from it.
    std::vector<const Paragraph*> from_below;
    for (const Paragraph& paragraph : paragraphs_)
        from_below.push_back(&paragraph);
    std::ranges::sort(from_below, {}, [](const Paragraph* p) { return p->place.bottom; });

    const double size = block_.pieces[0].size;
    const double own_bottom = block_.lines.back().baseline;
    double highest = paper_.bottom;
    std::size_t taken = 0;
    for (std::size_t i = 0; i < from_below.size();) {
        // Side by side, or right below each other.
        Rect place = from_below[i]->place;
        double largest = 0;
        bool is_number = false;
        std::size_t end = i;
        for (; end < from_below.size(); ++end) {
            const Paragraph& next = *from_below[end];
            // With the group's top at 50 and type of size 8, a paragraph whose bottom is at 53
            // still joins, one at 55 does not. The first always joins itself, so each round moves
            // on.
            if (next.place.bottom > place.top + 0.5 * next.size) break;
            place = pdf::united(place, next.place);
            largest = std::max(largest, next.size);
            if (next.lines.size() == 1) is_number |= is_page_number(text_of(next));
        }
        // The nearest text above the group, be it the block or another paragraph. Without either
        // the gap has no limit.
        double above = own_bottom > place.bottom ? own_bottom : unlimited;
        if (end < from_below.size()) above = std::min(above, from_below[end]->place.bottom);
        const double gap = above - place.top;
        const double part = (place.top - paper_.bottom) / paper_.height();
        // A short paragraph may end the text as well: other pages tell.
        const auto is_apart = [&] {
            // A page number is telling in itself, so a small gap is enough and it may stand a
            // little higher than other lines.
            if (is_number) return gap > 0.15 * size && part < 0.16;
            if (gap < 0.5 * size || part > 0.12) return false;
            const Paragraph& first = *from_below[i];
            // For a block of size 10 this asks for type below 9.3, or for a gap above 16 over
            // something that is not running text, or for words that repeat.
            return largest < 0.93 * size || (gap > 1.6 * size && !first.is_running) ||
                   page_.words().repeats(block_of(first));
        };
        // Notes may reach higher than other lines of the foot: up to 0.3 of the paper by their
        // small type, and up to 0.4 below a short rule.
        const bool is_note =
            part < 0.4 && gap > 0.15 * size &&
            ((largest < 0.93 * size && part < 0.3) || has_short_rule_above(place, size));
        // A group that does not lie wholly below the block cannot be its foot, whatever it looks
        // like.
        if (own_bottom < place.top || !(is_note || is_apart())) break;
        highest = place.top;
        taken = i = end;
    }
    if (taken == 0) return;
    for (std::size_t i = 0; i < taken; ++i) {
        foot_.push_back(from_below[i]->place);
        for (const std::size_t text : from_below[i]->texts)
            is_fixed_[text] = true;
    }
    // What is blank there, or drawn once more.
    for (std::size_t i = 0; i < texts_.size(); ++i) {
        const TextExtent& text = texts_[i];
        // foot() already knows the places added above. The middle of the letters decides, so that
        // a text which only touches the edge stays free.
        is_fixed_[i] |=
            !own_texts_.contains(i) && text.baseline + text.size / 2 < foot(text.start, text.end);
    }
    // Goes by the marks just set, so it has to come after them. find_columns must not see the
    // foot, which could pass for a line across all columns.
    std::erase_if(paragraphs_, [&](const Paragraph& p) { return is_fixed_[p.texts[0]] != 0; });
    // The line above it, or that of a frame around the rest.
    double lowest = own_bottom;
    for (const Paragraph& paragraph : paragraphs_)
        lowest = std::min(lowest, paragraph.place.bottom);
    for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
        const Rect place = block_.from_page.bounds(shape.bounds);
        const bool is_rule = place.height() < 3 && place.width() > 3 * size;
        // The rule must lie below all remaining text and close to the foot: at size 10 with the
        // foot's top at 60, its lower edge is below 80. As a part of the foot it keeps text from
        // running through it.
        if (is_rule && place.top < lowest && place.bottom < highest + 2 * size)
            foot_.push_back(place);
    }
}

// The lowest place that text between left and right may reach, and never below the margin. With a
// number from 280 to 300 that stands between heights 30 and 40, text from 50 to 250 may go down to
// 30, but text from 50 to 550 only to 40.
double PageParts::foot(double left, double right) const {
    double limit = margin_;
    for (const Rect& place : foot_) {
        const bool is_below = place.left < right && place.right > left;
        // Beside a page number there is room, but not below it.
        limit = std::max(limit, is_below ? place.top : place.bottom);
    }
    return limit;
}

// The block may be a short heading of it.
Rect PageParts::own_column() const {
    const Rect own{block_.left(), block_.lines.back().baseline, block_.right(),
                   block_.lines.front().baseline + block_.pieces[0].size};
    const Paragraph* narrowest = nullptr;
    for (const Paragraph& paragraph : paragraphs_) {
        // Running text that covers most of the block's width shows how wide the column is. The
        // narrowest counts, because a paragraph across several columns would cover the block as
        // well.
        if (!paragraph.is_running || shared_width(paragraph.place, own) < 0.8 * own.width())
            continue;
        if (!narrowest || paragraph.place.width() < narrowest->place.width())
            narrowest = &paragraph;
    }
    if (!narrowest) return own;
    // Only the sides are widened; the height stays that of the block, as find_columns uses it to
    // tell what is above and below.
    return {std::min(own.left, narrowest->place.left), own.bottom,
            std::max(own.right, narrowest->place.right), own.top};
}

// Whether the column is one of a table: its paragraphs begin where those beside them do, also when
// these end elsewhere.
bool PageParts::shares_rows(const std::vector<const Paragraph*>& column, const Rows& own) const {
    const auto is_among = [](const std::vector<double>& places, double place) {
        // Needs sorted places, which rows_of provides.
        const auto next = std::ranges::lower_bound(places, place - same_line);
        return next != places.end() && *next < place + same_line;
    };
    std::size_t running = 0, beginning = 0, ending = 0, sharing = 0, count = 0;
    for (const Paragraph* paragraph : column) {
        if (paragraph->is_running) {
            ++running;
            beginning += is_among(own.firsts, paragraph->lines.front());
            ending += is_among(own.lasts, paragraph->lines.back());
        }
        for (const double line : paragraph->lines) {
            ++count;
            sharing += is_among(own.lines, line);
        }
    }
    // Columns of plain text on a common grid can begin and end alike, so paragraphs that all end
    // together do not make a table, nor does a single one. Of three that all begin on a row, at
    // most two may end on one.
    if (running > 0) return running > 1 && beginning == running && ending < running;
    // Short entries have only their lines to go by: three of five on common rows are enough.
    return 2 * sharing >= count;
}

PageParts::Rows PageParts::rows_of(const Rect& column) const {
    Rows rows;
    // The block is not among paragraphs_, so its own lines are added first. The section's limits
    // must be known by now, as paragraphs outside it are passed over.
    for (const BlockLine& line : block_.lines)
        rows.lines.push_back(line.baseline);
    rows.firsts.push_back(rows.lines.front());
    rows.lasts.push_back(rows.lines.back());
    for (const Paragraph& paragraph : paragraphs_) {
        if (!is_in_section(paragraph.place) || shared_width(paragraph.place, column) <= 0) continue;
        rows.firsts.push_back(paragraph.lines.front());
        rows.lasts.push_back(paragraph.lines.back());
        rows.lines.insert(rows.lines.end(), paragraph.lines.begin(), paragraph.lines.end());
    }
    for (std::vector<double>* places : {&rows.firsts, &rows.lasts, &rows.lines})
        std::ranges::sort(*places);
    return rows;
}

// From left to right.
std::vector<std::vector<const PageParts::Paragraph*>> PageParts::side_by_side(
    std::vector<const Paragraph*> paragraphs) {
    std::ranges::sort(paragraphs, {}, [](const Paragraph* p) { return p->place.left; });
    std::vector<std::vector<const Paragraph*>> columns;
    double right = -unlimited;
    for (const Paragraph* paragraph : paragraphs) {
        // A column ends where nothing so far reaches further right: 50 to 200, 60 to 180 and 220
        // to 400 make two columns. One paragraph from 50 to 400 would join them all, which is why
        // find_columns groups again once it knows the section.
        if (columns.empty() || paragraph->place.left >= right) columns.emplace_back();
        columns.back().push_back(paragraph);
        right = std::max(right, paragraph->place.right);
    }
    return columns;
}

Rect PageParts::around(const std::vector<const Paragraph*>& paragraphs) {
    Rect place = paragraphs.front()->place;
    for (const Paragraph* paragraph : paragraphs)
        place = pdf::united(place, paragraph->place);
    return place;
}

void PageParts::find_columns() {
    // Groups the paragraphs twice: first those of the whole page, to find the lines that run
    // across, and then only those between these lines.
    const Rect own = own_column();
    std::vector<const Paragraph*> others;
    for (const Paragraph& paragraph : paragraphs_) {
        if (shared_width(paragraph.place, own) <= 0) others.push_back(&paragraph);
    }
    std::vector<Rect> sides;
    for (const auto& column : side_by_side(others))
        sides.push_back(around(column));
    // A line over all columns ends them.
    for (const Paragraph& paragraph : paragraphs_) {
        if (shared_width(paragraph.place, own) <= 0) continue;
        const bool crosses = std::ranges::any_of(sides, [&](const Rect& side) {
            // Reaching into a neighbour by up to one type size is put down to a ragged edge.
            return shared_width(paragraph.place, side) > paragraph.size;
        });
        if (!crosses) continue;
        // The nearest line across wins on either side, so the section only ever gets smaller. What
        // overlaps the block in height sets no limit.
        if (paragraph.place.bottom >= own.top - same_line) {
            section_top_ = std::min(section_top_, paragraph.place.bottom);
        } else if (paragraph.place.top <= own.bottom + same_line) {
            section_bottom_ = std::max(section_bottom_, paragraph.place.top);
        }
    }
    std::erase_if(others, [&](const Paragraph* p) { return !is_in_section(p->place); });
    const Rows rows = rows_of(own);
    const auto columns = side_by_side(others);
    const auto add_columns = [&](const auto& from_nearest) {
        bool is_beyond = false;  // another column that stays
        for (const auto& column : from_nearest) {
            // What begins below the block follows it.
            const Rect place = around(column);
            // Columns that begin below the block, or share its rows as in a table, move along with
            // it. From the first one that stays, all further out stay too, even if their rows
            // agree.
            is_beyond = is_beyond || (place.top > own.bottom && !shares_rows(column, rows));
            if (is_beyond) columns_.push_back(place);
        }
    };
    const auto is_before = [&](const auto& column) { return column[0]->place.left < own.left; };
    // Works because the columns come sorted from left to right, with the leftmost paragraph first
    // in each. Those on the left are then reversed, so that both sides are walked from the nearest
    // outwards.
    const auto first = std::ranges::partition_point(columns, is_before);
    add_columns(std::ranges::subrange(first, columns.end()));
    add_columns(std::ranges::subrange(columns.begin(), first) | std::views::reverse);
}

bool PageParts::is_beside(const Rect& place) const {
    // The middle decides on which side of a line across the place lies. Its height is not compared
    // with that of the column, so what stands above or below the column's paragraphs belongs to it
    // too, as long as its width fits within 2 units.
    const double middle = (place.bottom + place.top) / 2;
    if (middle >= section_top_ || middle <= section_bottom_) return false;
    return std::ranges::any_of(columns_, [&](const Rect& column) {
        return place.left >= column.left - 2 && place.right <= column.right + 2;
    });
}

std::optional<double> PageParts::lowest_beside() const {
    // Without a column that stays there is no lowest one, and the minimum of an empty range would
    // be undefined.
    if (columns_.empty()) return std::nullopt;
    return std::ranges::min(columns_, {}, &Rect::bottom).bottom;
}

}  // namespace orvan::edit
