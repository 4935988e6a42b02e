/*
 * Groups areas by page and turns them into marks in PDF coordinates, measured in each page's
 * visible frame.
 */
#include "marked_page.h"

#include <map>

#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::redact {

std::vector<MarkedPage> find_marked_pages(const pdfobj::Document& objects,
                                          const std::vector<Area>& areas) {
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    std::map<std::size_t, MarkedPage> marked;
    for (const Area& area : areas) {
        // Areas on pages 4, 1 and 4 give two entries, page 1 and then page 4 with two marks, as
        // the map sorts by index.
        MarkedPage& page = marked[area.page];
        page.document = &objects;
        page.index = area.page;
        page.page = pages.at(area.page);
        page.frame = pdfobj::displayed_visible_frame(page.page);
        page.marks.push_back(pdfobj::norm_rect_to_pdf(page.frame, area.rect));
    }
    std::vector<MarkedPage> list;
    for (auto& [index, page] : marked) {
        pdfobj::make_objects_of_annotations(objects, page.page);
        list.push_back(std::move(page));
    }
    return list;
}

}  // namespace orvan::redact
