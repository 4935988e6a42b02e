/*
 * Groups the placed texts of a page into paragraphs by position and type size alone. LineFinder
 * gathers texts that overlap in height into lines, cut_into_segments parts each line at wide gaps,
 * and group_paragraphs walks the segments from the top of the page down, adding each to a
 * paragraph above it or opening a new one. Heights grow upwards, so a line further down has
 * smaller values. The texts are moved from stage to stage, and append_segment finally writes the
 * missing line feeds and blanks into them.
 */
#include "paragraphs.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/unicode.h"
#include "text_style.h"

namespace orvan::pdf {

namespace {

struct Line {
    Rect band;
    std::vector<PlacedText> texts;
};

// Texts of one line that no wide gap parts.
struct Segment {
    Rect band;
    // The largest type size among its texts.
    float size = 0;
    std::size_t line = 0;
    std::vector<PlacedText> texts;
};

struct OpenParagraph {
    Paragraph paragraph;
    // Taken from the first segment and left unchanged, so that small differences from line to line
    // cannot add up.
    float size = 0;
    std::size_t last_line = 0;
};

// Finds the first line that a text lies on without looking at all of them: lines are listed by the
// strips of the page that they reach into.
class LineFinder {
  public:
    // Needs at least one text, and all those that will be added, as the strips are laid between
    // the lowest and the highest of them.
    explicit LineFinder(const std::vector<PlacedText>& texts) {
        bottom_ = texts.front().bounds.bottom;
        double top = texts.front().bounds.top;
        for (const PlacedText& text : texts) {
            bottom_ = std::min(bottom_, text.bounds.bottom);
            top = std::max(top, text.bounds.top);
        }
        // The lower limit prevents a division by zero when all texts lie flat at one height. A
        // page with texts from 36 to 804 gets strips of 768 / 1024 = 0.75.
        strip_height_ = std::max((top - bottom_) / strip_count, 1e-6);
    }

    std::vector<Line> take() { return std::move(lines_); }

    void add(PlacedText text) {
        const Rect bounds = text.bounds;
        const std::optional<std::size_t> found = find(bounds);
        const std::size_t line = found.value_or(lines_.size());
        if (!found) lines_.push_back({bounds, {}});
        const Rect before = lines_[line].band;
        lines_[line].band = united(before, bounds);
        lines_[line].texts.push_back(std::move(text));
        // A line is listed once in every strip that its band reaches into. When a text widens the
        // band from strips 10 to 14 to strips 9 to 14, only strip 9 is new; listing the others
        // again would make find() slower with each text.
        for (std::size_t strip = strip_of(lines_[line].band.bottom);
             strip <= strip_of(lines_[line].band.top); ++strip) {
            const bool is_listed =
                found && strip >= strip_of(before.bottom) && strip <= strip_of(before.top);
            if (!is_listed) strips_[strip].push_back(line);
        }
    }

  private:
    static constexpr std::size_t strip_count = 1024;

    std::size_t strip_of(double y) const {
        // The topmost edge would fall just behind the last strip, at 1024, and is drawn back to
        // 1023.
        return static_cast<std::size_t>(
            std::clamp((y - bottom_) / strip_height_, 0.0, double{strip_count - 1}));
    }

    std::optional<std::size_t> find(const Rect& bounds) const {
        std::optional<std::size_t> first;
        for (std::size_t strip = strip_of(bounds.bottom); strip <= strip_of(bounds.top); ++strip) {
            for (const std::size_t line : strips_[strip]) {
                // The line that was begun first wins, whatever strip it turns up in, just as if
                // all lines were searched in order.
                if (first && line >= *first) continue;
                const Rect& band = lines_[line].band;
                const double overlap =
                    std::min(band.top, bounds.top) - std::max(band.bottom, bounds.bottom);
                // Nearly half of the lower height must be shared. A text from 106 to 114 joins a
                // band from 100 to 112: they share 6, and 0.45 * 8 = 3.6 would do. Raised and
                // lowered characters can thus stay in their line.
                if (overlap >= 0.45 * std::min(band.height(), bounds.height())) first = line;
            }
        }
        return first;
    }

    double bottom_;
    double strip_height_;
    std::vector<Line> lines_;
    // These braces make 1024 empty lists, not one element, as a number does not turn into a vector
    // by itself.
    std::vector<std::vector<std::size_t>> strips_{strip_count};
};

// From left to right as it comes; into reading order when the line is read the other way.
void order_line(std::vector<PlacedText>& texts) {
    const auto reads_back = [](const PlacedText& text) { return text.right_to_left; };
    // Only a majority turns the line around; with equal numbers it stays from left to right.
    if (2 * std::ranges::count_if(texts, reads_back) <= std::ssize(texts)) return;
    std::ranges::reverse(texts);
    // Runs that read from left to right were turned as well and are turned back. With A and B left
    // to right and r1, r2, r3 right to left, A B r1 r2 r3 becomes r3 r2 r1 B A and then r3 r2 r1 A
    // B.
    for (auto first = texts.begin(); first != texts.end();) {
        const auto end = std::find_if(first, texts.end(), reads_back);
        std::reverse(first, end);
        first = end == texts.end() ? end : std::next(end);
    }
}

void cut_into_segments(Line line, std::size_t index, std::vector<Segment>& segments) {
    std::ranges::stable_sort(line.texts, {}, [](const PlacedText& t) { return t.bounds.left; });
    const std::size_t first = segments.size();
    Rect before;
    for (PlacedText& text : line.texts) {
        const Rect bounds = text.bounds;
        const double widest_gap = 1.75 * std::max(before.height(), bounds.height());
        // The first text of a line always opens a segment, as `segments` still ends with those of
        // the line above. Between texts 10 and 12 high, a gap of more than 1.75 * 12 = 21 opens
        // another.
        if (segments.size() == first || bounds.left - before.right > widest_gap) {
            segments.push_back({bounds, text.run.size, index, {}});
        }
        Segment& segment = segments.back();
        segment.band = united(segment.band, bounds);
        segment.size = std::max(segment.size, text.run.size);
        segment.texts.push_back(std::move(text));
        before = bounds;
    }
    // Only now, since the gaps above were measured from left to right.
    for (std::size_t i = first; i < segments.size(); ++i)
        order_line(segments[i].texts);
}

bool opens_with_bullet(const Segment& segment) {
    const TextRun& run = segment.texts.front().run;
    const std::u32string text = code_points(trimmed(run.text));
    if (text.empty()) return false;
    constexpr std::u32string_view bullets = U"\u2022\u2023\u00B7\u25AA\uF0B7\u25CF";
    // One or two characters in a symbol font count as a bullet too, whatever their codes are.
    return bullets.find(text.front()) != bullets.npos ||
           (text.size() < 3 && is_symbol_font_name(run.font_name));
}

double shared_width(const Rect& a, const Rect& b) {
    return std::max(0.0, std::min(a.right, b.right) - std::max(a.left, b.left));
}

bool is_next_line(const OpenParagraph& open, const Segment& segment) {
    // Another segment of the same line stands beside the paragraph, in another column or cell, and
    // does not continue it.
    if (open.last_line == segment.line) return false;
    const double size = open.size;
    // Type of size 12 may differ by 1.44; for small type the tolerance stays at 0.5.
    if (std::abs(segment.size - size) > std::max(0.12 * std::abs(size), 0.5)) return false;
    // Narrowly set lines reach into each other.
    const double gap = open.paragraph.bounds.bottom - segment.band.top;
    // With a band height and type size of 12, the line may reach 6.4 into the paragraph or stand
    // up to 15.6 below it.
    return gap >= -0.45 * segment.band.height() - 1 &&
           gap <= 1.3 * std::max(segment.band.height(), size);
}

// The paragraph that the segment goes on with. Columns are side by side, so that there are several
// to choose from.
OpenParagraph* find_paragraph(std::vector<OpenParagraph>& paragraphs,
                              const std::vector<std::size_t>& open, const Segment& segment) {
    // An item of a list begins a paragraph of its own, however close it stands to the one above.
    if (opens_with_bullet(segment)) return nullptr;
    OpenParagraph* best = nullptr;
    double most_shared = 0;
    for (const std::size_t index : open) {
        OpenParagraph& candidate = paragraphs[index];
        const Rect& band = candidate.paragraph.bounds;
        const double shared = shared_width(band, segment.band);
        // Sharing at most a fifth of the narrower width counts as another column. Without any
        // width shared, this holds for texts of no width too.
        if (shared <= 0.2 * std::min(band.width(), segment.band.width())) continue;
        if (shared < most_shared || !is_next_line(candidate, segment)) continue;
        best = &candidate;
        most_shared = shared;
    }
    // A short or shifted line may share too little width with the paragraph it continues, so the
    // latest paragraph gets a second chance if their left edges are near. The result points into
    // `paragraphs` and holds only until that vector grows.
    if (best || paragraphs.empty()) return best;
    OpenParagraph& last = paragraphs.back();
    const Rect& band = last.paragraph.bounds;
    const double farthest = std::max({band.width(), segment.band.width(), 24.0});
    const bool is_near = std::abs(segment.band.left - band.left) < farthest;
    return is_near && is_next_line(last, segment) ? &last : nullptr;
}

bool begins_with_white_space(const std::string& text) {
    // Compares addresses, which works only while trimmed() returns a view into the text itself.
    return !text.empty() && trimmed(text).data() != text.data();
}
bool ends_with_white_space(const std::string& text) {
    const std::string_view rest = trimmed(text);
    return rest.data() + rest.size() != text.data() + text.size();
}

// Objects of a page do not say that a line ends or a blank stands between them.
void append_segment(Paragraph& paragraph, Segment& segment) {
    // find_paragraph never returns a paragraph for a second segment of the same line, so a segment
    // added to existing texts begins a new line.
    bool is_new_line = !paragraph.texts.empty();
    for (PlacedText& text : segment.texts) {
        std::string& words = text.run.text;
        if (is_new_line) {
            if (!words.starts_with('\n')) words.insert(0, 1, '\n');
        } else if (!paragraph.texts.empty()) {
            const PlacedText& before = paragraph.texts.back();
            // The larger value belongs to the side that the text lies on, so this works in both
            // reading directions. It is negative where the two overlap.
            const double gap = std::max(text.bounds.left - before.bounds.right,
                                        before.bounds.left - text.bounds.right);
            const double height = std::max(text.bounds.height(), before.bounds.height());
            // Texts that lie on each other do not go on with one another either.
            const bool are_apart = before.is_before_blank || gap > 0.2 * height || gap < -height;
            // At a height of 10, a gap of 3 exceeds 0.2 * 10 and gets a blank, unless either text
            // already has white space there.
            if (are_apart && !begins_with_white_space(words) &&
                !ends_with_white_space(before.run.text))
                words.insert(0, 1, ' ');
        }
        is_new_line = false;
        paragraph.texts.push_back(std::move(text));
    }
}

}  // namespace

Rect united(const Rect& a, const Rect& b) {
    return {std::min(a.left, b.left), std::min(a.bottom, b.bottom), std::max(a.right, b.right),
            std::max(a.top, b.top)};
}

std::vector<Paragraph> group_paragraphs(std::vector<PlacedText> texts) {
    if (texts.empty()) return {};
    LineFinder finder(texts);
    double highest = 0;
    for (PlacedText& text : texts) {
        highest = std::max({highest, text.bounds.height(), double{text.run.size}});
        finder.add(std::move(text));
    }
    std::vector<Line> lines = finder.take();
    // From here on a line's index tells its place from the top, which is what last_line is
    // compared with.
    std::ranges::stable_sort(lines, std::greater(), [](const Line& line) { return line.band.top; });
    std::vector<Segment> segments;
    for (std::size_t i = 0; i < lines.size(); ++i)
        cut_into_segments(std::move(lines[i]), i, segments);

    std::vector<OpenParagraph> paragraphs;
    std::vector<std::size_t> open;  // those that a further line could still belong to
    for (Segment& segment : segments) {
        // Paragraphs that ended too far above are no longer searched: with `highest` at 12, those
        // more than 15.6 above the segment. They stay in the result. Indexes are kept because
        // pointers would not survive the growth of `paragraphs`.
        std::erase_if(open, [&](std::size_t index) {
            return paragraphs[index].paragraph.bounds.bottom - segment.band.top > 1.3 * highest;
        });
        OpenParagraph* paragraph = find_paragraph(paragraphs, open, segment);
        if (paragraph) {
            ++paragraph->paragraph.lines;
            paragraph->paragraph.bounds = united(paragraph->paragraph.bounds, segment.band);
        } else {
            // The index is noted before the paragraph exists, when the size still equals it.
            open.push_back(paragraphs.size());
            paragraph = &paragraphs.emplace_back(
                OpenParagraph{{{}, segment.band, 1}, segment.size, segment.line});
        }
        paragraph->last_line = segment.line;
        append_segment(paragraph->paragraph, segment);
    }
    std::vector<Paragraph> done;
    // They come in the order in which they were begun, so columns side by side are mixed until
    // sort_by_reading_order() is applied.
    for (OpenParagraph& paragraph : paragraphs)
        done.push_back(std::move(paragraph.paragraph));
    return done;
}

}  // namespace orvan::pdf
