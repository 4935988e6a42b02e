/*
 * Works out the text columns of a page from its paragraphs and finds the one a paragraph belongs
 * to. The constructor takes the extent of each table cell and of each paragraph that fills its
 * lines, and add() merges it into an earlier column with fitting edges or keeps it as a new one.
 * around() ranks the columns found. What it returns points into this object and must not outlive
 * it.
 */
#include "text_columns.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace orvan::pdf {

TextColumn extent_of(const Paragraph& paragraph) {
    // Needs at least one line. The lines run from the top down, so the first gives the top and the
    // last the bottom.
    const TextLine& first = paragraph.lines.front();
    const TextLine& last = paragraph.lines.back();
    TextColumn extent{unlimited, -unlimited, last.shape.baseline,
                      first.shape.baseline + first.shape.size, first.right_to_left, first.is_cell};
    for (const TextLine& line : paragraph.lines) {
        extent.left = std::min(extent.left, line.shape.left);
        extent.right = std::max(extent.right, line.shape.right);
    }
    return extent;
}

bool TextColumn::has_even_edge(double size) const {
    // The line that sets the edge counts itself, so a second one has to end there as well. With
    // size 10 and the edge at 300, ends at 300 and 299 are enough.
    return std::ranges::count_if(ends, [&](double end) { return right - end < 0.12 * size; }) > 1;
}

bool fills_lines(const Paragraph& paragraph) {
    const auto flowing = std::ranges::count_if(paragraph.lines, &TextLine::flows_on);
    // The added 1 allows for a last line that does not flow on: three lines need one that flows,
    // five need two.
    return flowing > 0 && 2 * flowing + 1 >= std::ssize(paragraph.lines);
}

TextColumns::TextColumns(const std::vector<Paragraph>& paragraphs) {
    for (const Paragraph& paragraph : paragraphs) {
        TextColumn column = extent_of(paragraph);
        if (!column.is_of_table && !fills_lines(paragraph)) continue;
        for (const TextLine& line : paragraph.lines) {
            if (column.is_of_table || line.flows_on) column.ends.push_back(line.shape.right);
        }
        add(std::move(column), paragraph.lines.front().shape.size);
    }
}

// Where lines are ragged, each paragraph alone ends before the edge of its column.
void TextColumns::add(TextColumn column, double size) {
    for (TextColumn& other : columns_) {
        const bool begin_together =
            other.right_to_left == column.right_to_left &&
            other.is_of_table == column.is_of_table &&
            std::abs(other.left - column.left) < (column.is_of_table ? same_place : 0.5 * size);
        const double widths = std::abs(other.right - column.right);
        // Right edges of running text may differ by less than a fifth of the new width: under 60
        // for a column from 100 to 400. In tables the left edges alone decide.
        if (!begin_together || (!column.is_of_table && widths >= (column.right - column.left) / 5))
            continue;
        other.left = std::min(other.left, column.left);
        other.right = std::max(other.right, column.right);
        other.bottom = std::min(other.bottom, column.bottom);
        other.top = std::max(other.top, column.top);
        other.ends.insert(other.ends.end(), column.ends.begin(), column.ends.end());
        return;
    }
    columns_.push_back(std::move(column));
}

const TextColumn* TextColumns::around(const Paragraph& paragraph) const {
    const TextColumn own = extent_of(paragraph);
    const double size = paragraph.lines.front().shape.size;
    const TextColumn* best = nullptr;
    // The next one above or below it, and of several the narrowest.
    std::tuple<double, double> least;
    for (const TextColumn& column : columns_) {
        const bool is_around =
            column.right_to_left == own.right_to_left && column.is_of_table == own.is_of_table &&
            (own.is_of_table ? std::abs(column.left - own.left) < same_place
                             : column.left < own.left + size && column.right > own.right - size);
        if (!is_around) continue;
        // Zero when both overlap in height, otherwise the gap between them.
        const double distance = std::max({column.bottom - own.top, own.bottom - column.top, 0.0});
        const std::tuple rank(distance, column.right - column.left);
        // `least` starts at zero, which nothing could beat, so the first match is taken without
        // comparing. On a tie the earlier column stays.
        if (best && rank >= least) continue;
        best = &column;
        least = rank;
    }
    return best;
}

}  // namespace orvan::pdf
