/*
 * Answers requests about a document's bookmarks and links. Reading goes through ask_document as
 * ReadDocument, and its result is written as JSON; changes go through change_document and are
 * answered by change_answer. Each Key names an argument and the reader for its value, so the
 * functions in bookmarks and links get typed values and never see JSON.
 */
#include "bookmark_nodes.h"
#include "bookmarks/bookmarks.h"
#include "document_requests.h"
#include "links/links.h"

namespace orvan::commands {

using pdf::RequestKind;

namespace {

void write_link(JsonWriter& json, const links::LinkEntry& entry) {
    json.object(
        {{"index", entry.index}, {"rect", entry.rect, write_norm_rect}, {"url", entry.url}});
}

}  // namespace

Answer list_bookmarks(AppState& state, const Arguments& arguments) {
    return written_answer(write_bookmarks, ask_document(state, RequestKind::ReadDocument, arguments,
                                                        bookmarks::list_bookmarks));
}

// Runs as ArrangePages, while the link changes below run as ChangePages. The bookmarks come as one
// argument, read as a whole by read_bookmarks.
Answer set_bookmarks(AppState& state, const Arguments& arguments) {
    return change_answer(change_document(state, RequestKind::ArrangePages, arguments,
                                         bookmarks::set_bookmarks,
                                         Key{"bookmarks", read_bookmarks}));
}

Answer list_links(AppState& state, const Arguments& arguments) {
    return list_answer(ask_document(state, RequestKind::ReadDocument, arguments, links::list_links,
                                    Key{"page", read_u16}),
                       write_link);
}

// Each page is written as an array of two and not as an object: page 3 with one link gives 3
// followed by a list with that link's record.
Answer list_links_pages(AppState& state, const Arguments& arguments) {
    const auto write_page = [](JsonWriter& json, const links::PageLinks& links) {
        const auto& [page, entries] = links;
        json.begin_array().value(page).list(entries, write_link).end_array();
    };
    return list_answer(ask_document(state, RequestKind::ReadDocument, arguments,
                                    links::list_links_pages, Key{"pages", list_of(read_u16)}),
                       write_page);
}

Answer add_link(AppState& state, const Arguments& arguments) {
    return change_answer(change_document(state, RequestKind::ChangePages, arguments,
                                         links::add_link, Key{"page", read_u16},
                                         Key{"rect", read_norm_rect}, Key{"url", read_text}));
}

// Page and index together name the link. Both are read as 16-bit numbers, and the index has the
// same key in the records that write_link produces.
Answer remove_link(AppState& state, const Arguments& arguments) {
    return change_answer(change_document(state, RequestKind::ChangePages, arguments,
                                         links::remove_link, Key{"page", read_u16},
                                         Key{"index", read_u16}));
}

}  // namespace orvan::commands
