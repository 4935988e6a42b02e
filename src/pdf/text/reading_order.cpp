#include <algorithm>

#include "paragraphs.h"

namespace orvan::pdf {

namespace {

using Group = std::vector<const Passage*>;

// Columns stand apart; the lines of one column need not.
constexpr double narrowest_gutter = 3;

// Beyond this a page is no text for reading, and the search for its order would take too long.
constexpr std::size_t most_passages = 3000;

enum class Along { Columns, Rows };

// Cuts the group wherever a straight line passes between its passages.
std::vector<Group> cut(Group group, Along along) {
    // Both grow in the direction in which the parts are read.
    const auto begin = [along](const Passage* p) {
        return along == Along::Columns ? p->bounds.left : -p->bounds.top;
    };
    const auto end = [along](const Passage* p) {
        return along == Along::Columns ? p->bounds.right : -p->bounds.bottom;
    };
    const double narrowest = along == Along::Columns ? narrowest_gutter : 0;
    std::ranges::stable_sort(group, {}, begin);
    std::vector<Group> parts;
    double reach = 0;
    for (const Passage* passage : group) {
        if (parts.empty() || begin(passage) - reach >= narrowest) {
            parts.emplace_back();
            reach = end(passage);
        }
        reach = std::max(reach, end(passage));
        parts.back().push_back(passage);
    }
    return parts;
}

// Side by side, columns of running text have long passages, cells of a table short ones.
bool is_table(const Group& group) {
    std::size_t lines = 0;
    for (const Passage* passage : group)
        lines += passage->lines.size();
    return lines <= 2 * group.size();
}

// Rows above each other that one gutter goes through belong together: columns whose passages
// happen to end at the same height.
std::vector<Group> join_columns(std::vector<Group> rows) {
    std::vector<Group> joined;
    for (Group& row : rows) {
        if (!joined.empty()) {
            Group both = joined.back();
            both.insert(both.end(), row.begin(), row.end());
            if (cut(both, Along::Columns).size() > 1) {
                joined.back() = std::move(both);
                continue;
            }
        }
        joined.push_back(std::move(row));
    }
    return joined;
}

void put_in_order(const Group& group, bool right_to_left, Group& ordered) {
    std::vector<Group> columns = cut(group, Along::Columns);
    std::vector<Group> rows = cut(group, Along::Rows);
    if (columns.size() == 1 && rows.size() == 1) {  // they reach into each other
        ordered.insert(ordered.end(), rows.front().begin(), rows.front().end());
        return;
    }
    std::vector<Group> parts;
    if (columns.size() == 1) {
        parts = join_columns(std::move(rows));
    } else if (rows.size() > 1 && is_table(group)) {
        parts = std::move(rows);
    } else {
        parts = std::move(columns);
        if (right_to_left) std::ranges::reverse(parts);
    }
    for (const Group& part : parts)
        put_in_order(part, right_to_left, ordered);
}

}  // namespace

void sort_by_reading_order(std::vector<Passage>& passages) {
    if (passages.size() > most_passages) return;
    Group group;
    std::size_t right_to_left = 0;
    for (const Passage& passage : passages) {
        group.push_back(&passage);
        if (passage.lines.front().right_to_left) ++right_to_left;
    }
    Group ordered;
    put_in_order(group, 2 * right_to_left > group.size(), ordered);
    std::vector<Passage> sorted;
    for (const Passage* passage : ordered)
        sorted.push_back(std::move(passages[static_cast<std::size_t>(passage - passages.data())]));
    passages = std::move(sorted);
}

}  // namespace orvan::pdf
