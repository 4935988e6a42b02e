#include "page_reading.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "pdf/text/search/matching.h"
#include "spelling.h"

namespace orvan::redact {

namespace {

// The rules of a table may part its rows only, or its columns.
bool are_in_one_cell(const pdf::TextBlock& one, const pdf::TextBlock& other) {
    constexpr float rounding = 1e-4F;
    const std::optional<pdf::TableCell>&place = one.place.in_table, &next = other.place.in_table;
    const bool is_same_column = !place || !next || place->columns == next->columns;
    return is_same_column && one.cell && other.cell &&
           std::abs(one.cell->x - other.cell->x) < rounding &&
           std::abs(one.cell->y - other.cell->y) < rounding;
}

bool is_running(const pdf::TextBlock& block) {
    return pdf::holds_sentences(block.place.kind) && !block.cell;
}

// Puts the texts of a page behind each other.
class Reader {
  public:
    explicit Reader(const pdf::PageTextLayout& page)
        : page_(page), is_read_(page.size()), beside_(page.size()), is_behind_(page.size()) {
        find_rows();
    }

    std::vector<ReadText> read() {
        std::vector<ReadText> readings;
        for (std::size_t first = 0; first < page_.size(); ++first) {
            if (is_read_[first]) continue;
            ReadText& reading = readings.emplace_back();
            std::optional<std::size_t> next = first;
            for (std::size_t last = first; next; next = next_of(last)) {
                if (*next != first)
                    add_joint(reading, *next,
                              are_in_one_cell(page_[last], page_[*next]) ? text_gap : text_end);
                add(reading, *next);
                last = *next;
            }
        }
        for (std::size_t first = 0; first < page_.size(); ++first) {
            if (is_behind_[first]) continue;
            ReadText row;
            row.is_row = true;
            std::optional<std::size_t> next = first;
            for (std::size_t last = first; next; next = beside_[last]) {
                if (*next != first)
                    add_joint(row, *next, are_drawn_as_one(last, *next) ? text_gap : text_end);
                add(row, *next);
                last = *next;
            }
            if (beside_[first]) readings.push_back(std::move(row));
        }
        return readings;
    }

  private:
    // Puts texts side by side of which one ends near where the next begins.
    void find_rows() {
        constexpr float widest_gap =
            2.8F;  // in type sizes; the columns of a table are further apart
        for (std::size_t i = 0; i < page_.size(); ++i) {
            if (!may_be_in_row(i)) continue;
            const pdf::LinePlace& line = page_[i].place.lines.front();
            float nearest = widest_gap * line.size;
            for (std::size_t next = 0; next < page_.size(); ++next) {
                if (next == i || !may_be_in_row(next) || is_in_box(next) != is_in_box(i) ||
                    page_[next].place.direction != page_[i].place.direction)
                    continue;
                const pdf::LinePlace& place = page_[next].place.lines.front();
                const float gap = place.left - line.right;
                if (gap < -line.size / 4 || gap >= nearest ||
                    !pdf::are_on_one_line(line.baseline, place.baseline, line.size))
                    continue;
                nearest = gap;
                beside_[i] = next;
            }
            if (beside_[i]) is_behind_[*beside_[i]] = true;
        }
    }

    bool may_be_in_row(std::size_t block) const {
        return page_[block].place.lines.size() == 1 && (!page_[block].cell || is_in_box(block));
    }

    // Forms have a box for each digit of a number.
    bool is_in_box(std::size_t block) const {
        const std::u32string text = page_[block].cell ? pdf::block_text(page_[block]) : U"";
        return text.size() == 1 && text[0] >= U'0' && text[0] <= U'9';
    }

    void add(ReadText& reading, std::size_t block) {
        is_read_[block] = true;
        const pdf::CharacterTable table = pdf::build_character_table(page_[block].runs);
        std::vector<bool> are_note_marks;
        for (std::size_t run = 0; run < page_[block].runs.size(); ++run)
            are_note_marks.push_back(is_note_mark(page_[block], run));
        std::uint32_t line = 0;
        for (std::uint32_t i = 0; i < table.size(); ++i) {
            reading.codes += are_note_marks[table[i].run] ? U' ' : table[i].code;
            reading.sources.push_back({block, i, line});
            line += table[i].code == U'\n';
        }
    }

    bool are_drawn_as_one(std::size_t block, std::size_t next) const {
        constexpr float widest_gap = 1.1F;  // in type sizes
        const pdf::LinePlace& line = page_[block].place.lines.front();
        if (is_in_box(block)) return true;
        return page_[block].id % pdf::next_cell_id == page_[next].id % pdf::next_cell_id &&
               page_[next].place.lines.front().left - line.right < widest_gap * line.size;
    }

    static void add_joint(ReadText& reading, std::size_t next, char32_t joint) {
        reading.codes += joint;
        reading.sources.push_back({next, 0, 0});
    }

    std::optional<std::size_t> next_of(std::size_t last) const {
        const pdf::TextBlock& block = page_[last];
        for (std::size_t next = last + 1; next < page_.size(); ++next)
            if (!is_read_[next] && are_in_one_cell(block, page_[next])) return next;
        if (block.cell || block.place.lines.empty()) return std::nullopt;
        const std::optional<std::size_t> below = line_below(block);
        if (below) return is_read_[*below] ? std::nullopt : below;
        return next_column(last);
    }

    std::optional<std::size_t> line_below(const pdf::TextBlock& block) const {
        constexpr float next_line = 2;  // in type sizes
        const pdf::LinePlace& line = block.place.lines.back();
        std::optional<std::size_t> nearest;
        float least = (next_line + 0.25F) * line.size;
        for (std::size_t i = 0; i < page_.size(); ++i) {
            const pdf::TextBlock& other = page_[i];
            if (other.cell || other.place.lines.empty() ||
                other.place.direction != block.place.direction)
                continue;
            const pdf::LinePlace& place = other.place.lines.front();
            const float down = line.baseline - place.baseline;
            const bool is_below = down > line.size / 2 && place.left < line.right &&
                                  line.left < place.right &&
                                  pdf::are_of_one_size(line.size, place.size);
            if (!is_below || down >= least) continue;
            nearest = i;
            least = down;
        }
        return nearest;
    }

    std::optional<std::size_t> next_column(std::size_t last) const {
        const pdf::TextBlock& block = page_[last];
        if (!is_running(block)) return std::nullopt;
        for (std::size_t next = last + 1; next < page_.size(); ++next) {
            if (!is_running(page_[next]) || page_[next].place.lines.empty()) continue;
            const pdf::LinePlace &line = block.place.lines.back(),
                                 &top = page_[next].place.lines.front();
            const bool is_beside = page_[next].place.direction == block.place.direction &&
                                   top.left > line.left && top.baseline > line.baseline;
            return is_beside && !is_read_[next] ? std::optional(next) : std::nullopt;
        }
        return std::nullopt;
    }

    const pdf::PageTextLayout& page_;
    std::vector<bool> is_read_;
    std::vector<std::optional<std::size_t>> beside_;  // the next text of the row
    std::vector<bool> is_behind_;
};

}  // namespace

std::vector<ReadText> read_on(const pdf::PageTextLayout& page) {
    return Reader(page).read();
}

}  // namespace orvan::redact
