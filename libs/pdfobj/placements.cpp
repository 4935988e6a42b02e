/*
 * Collects one row for each placed object and turns the rows into cross-reference data, as a text
 * table or as binary rows for a stream. Rows may come in any order; number_streams() turns stream
 * counts into object numbers, and complete() sorts the rows and fills gaps. Both writers walk the
 * rows through for_each_run(), so they need complete() to have run first.
 */
#include "placements.h"

#include <algorithm>

#include "syntax.h"

namespace orvan::pdfobj {

void Placements::number_streams(std::uint32_t first) {
    for (Row& row : rows_) {
        // With `first` 40, stream 1 becomes 40 and stream 3 becomes 42. A second call would shift
        // them again.
        if (row.stream > 0) row.stream += first - 1;
    }
}

bool Placements::is_sparse() const {
    std::uint32_t highest = 0;
    for (const Row& row : rows_)
        highest = std::max(highest, row.id.number);
    return highest > 2 * rows_.size();
}

void Placements::complete() {
    constexpr std::uint16_t never_reused = 65535;
    const auto by_number = [](const Row& a, const Row& b) { return a.id.number < b.id.number; };
    rows_.push_back({{0, never_reused}, 0, 0, 0});
    std::sort(rows_.begin(), rows_.end(), by_number);

    // A file written in one go lists every number. Where almost all of them are free only the used
    // ones are listed, or a few objects with huge numbers would make a huge table.
    const std::size_t used = rows_.size();
    // Ten rows are filled up when the highest number is 8087 (8087 / 8 is 1010), but not when it
    // is 8088.
    if (rows_.back().id.number / 8 > used + 1000) return;
    // The free rows go behind the first `used` ones, which keep their order and places until the
    // second sort.
    for (std::size_t i = 1; i < used; ++i) {
        const std::uint32_t next = rows_[i].id.number;
        for (std::uint32_t free = rows_[i - 1].id.number + 1; free < next; ++free) {
            rows_.push_back({{free, never_reused}, 0, 0, 0});
        }
    }
    std::sort(rows_.begin(), rows_.end(), by_number);
}

template <typename Visit>
void Placements::for_each_run(Visit visit) const {
    std::size_t first = 0;
    // One step past the last row closes the last run: numbers 0, 1, 2, 5, 6 give (0, 3) and (3,
    // 2).
    for (std::size_t i = 1; i <= rows_.size(); ++i) {
        if (i < rows_.size() && rows_[i].id.number == rows_[i - 1].id.number + 1) continue;
        visit(first, i - first);
        first = i;
    }
}

void Placements::write_table(Bytes& out) const {
    append(out, "xref\n");
    for_each_run([&](std::size_t first, std::size_t count) {
        append_integer(out, rows_[first].id.number);
        out.push_back(' ');
        append_integer(out, count);
        out.push_back('\n');
        for (std::size_t i = first; i < first + count; ++i) {
            // Ten digits, a blank, five digits and an ending of four bytes make the 20 bytes of an
            // entry.
            append_padded(out, rows_[i].offset, 10);
            out.push_back(' ');
            append_padded(out, rows_[i].id.generation, 5);
            append(out, rows_[i].offset > 0 ? " n \n" : " f \n");
        }
    });
}

Bytes Placements::stream_rows(Dictionary& dictionary) const {
    std::uint64_t largest = 0;
    for (const Row& row : rows_) {
        largest = std::max({largest, row.offset, std::uint64_t{row.stream}});
    }
    std::size_t width = 1;
    // The largest value sets the width: 65535 takes 2 bytes, 70000 takes 3. The limit of 8 keeps
    // the shift below 64 bits.
    while (width < 8 && largest >> (8 * width) != 0)
        ++width;

    Array index;
    Bytes rows;
    for_each_run([&](std::size_t first, std::size_t count) {
        index.push_back(rows_[first].id.number);
        index.push_back(count);
        for (std::size_t i = first; i < first + count; ++i) {
            const Row& row = rows_[i];
            const bool packed = row.stream > 0;
            rows.push_back(packed ? 2 : row.offset > 0 ? 1 : 0);
            append_big_endian(rows, packed ? row.stream : row.offset, width);
            append_big_endian(rows, packed ? row.index : row.id.generation, 2);
        }
    });
    dictionary.set("W", Array{1, width, 2});
    dictionary.set("Index", std::move(index));
    return rows;
}

}  // namespace orvan::pdfobj
