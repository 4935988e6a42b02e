#include "bookmark_nodes.h"
#include "bookmarks/bookmarks.h"
#include "command.h"
#include "document_change.h"
#include "links/links.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

namespace {

void write_link(JsonWriter& json, const links::LinkEntry& entry) {
    json.object(
        {{"index", entry.index}, {"rect", entry.rect, write_norm_rect}, {"url", entry.url}});
}

}  // namespace

Answer list_bookmarks(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    return written_answer(
        write_bookmarks,
        state.engine.request(RequestKind::ListBookmarks, document_id, bookmarks::list_bookmarks));
}

Answer set_bookmarks(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::vector<pdfobj::BookmarkNode> nodes = arguments.read("bookmarks", read_bookmarks);
    return change_answer(change_document(
        state, RequestKind::SetBookmarks, document_id,
        [&](EngineDocument& document) { bookmarks::set_bookmarks(document, nodes); }));
}

Answer list_links(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    return list_answer(state.engine.request(RequestKind::ListLinks, document_id,
                                            [&](EngineDocument& document) {
                                                return links::list_links(document, page);
                                            }),
                       write_link);
}

Answer list_links_pages(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::vector<std::uint16_t> pages = arguments.page_indices("pages");
    const std::vector<links::PageLinks> listed = state.engine.request(
        RequestKind::ListLinksPages, document_id,
        [&](EngineDocument& document) { return links::list_links_pages(document, pages); });
    return list_answer(listed, [](JsonWriter& json, const links::PageLinks& links) {
        const auto& [page, entries] = links;
        json.begin_array().value(page).list(entries, write_link).end_array();
    });
}

Answer add_link(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const NormRect rect = arguments.read("rect", read_norm_rect);
    const std::string url = arguments.text("url");
    return change_answer(change_document(
        state, RequestKind::AddLink, document_id,
        [&](EngineDocument& document) { links::add_link(document, page, rect, url); }));
}

Answer remove_link(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const std::uint16_t index = arguments.page_index("index");
    return change_answer(change_document(
        state, RequestKind::RemoveLink, document_id,
        [&](EngineDocument& document) { links::remove_link(document, page, index); }));
}

}  // namespace orvan::commands
