/*
 * Converts bookmark trees between JSON and nodes. Both directions recurse once per level of
 * nesting; reading counts the levels as it descends, writing follows the nodes it is given.
 */
#include "bookmark_nodes.h"

#include <nlohmann/json.hpp>

#include "base/json_records.h"

namespace orvan::commands {

using pdfobj::BookmarkNode;

namespace {

// Every level takes room on the stack. Outlines that are read have at most 100.
constexpr int most_levels = 128;

std::vector<BookmarkNode> read_level(const nlohmann::json& value, int level) {
    // The top list counts as level 1, so 128 nested lists pass and the 129th throws before its
    // nodes are read.
    if (level > most_levels) throw ValueError("recursion limit exceeded");
    const auto read_node = [level](const Record& record) {
        BookmarkNode node{
            read_text(record.required("title")), read_u16(record.required("page")), {}};
        const nlohmann::json& children = record.with_default("children");
        // Null children leave the node's own list empty, which is where the recursion ends.
        if (!children.is_null()) node.children = read_level(children, level + 1);
        return node;
    };
    return read_list(value, [&](const nlohmann::json& node) {
        return read_record(node, "struct BookmarkNode", {"title", "page", "children"}, read_node);
    });
}

}  // namespace

std::vector<BookmarkNode> read_bookmarks(const nlohmann::json& value) {
    return read_level(value, 1);
}

void write_bookmarks(JsonWriter& json, const std::vector<BookmarkNode>& nodes) {
    json.list(nodes, [](JsonWriter& out, const BookmarkNode& node) {
        out.object({{"title", node.title},
                    {"page", node.page},
                    {"children", node.children, write_bookmarks}});
    });
}

}  // namespace orvan::commands
