#include "new_files.h"

#include "page_import.h"
#include "page_order.h"
#include "pdfobj/full_writer.h"

namespace orvan::combine {

Bytes extract_pages(const SharedBytes& file, const std::vector<std::uint16_t>& indices) {
    const auto document = pdfobj::Document::open(file);
    set_page_order(document, {indices.begin(), indices.end()});
    reduce_to_pages(document);
    return pdfobj::write_document(document);
}

Bytes combine_pages(const std::vector<SharedBytes>& files, const std::vector<CombinePageRef>& pages,
                    const std::vector<bookmarks::BookmarkNode>& outline) {
    const auto target = pdfobj::Document::create_empty();
    std::vector<QPDFObjectHandle> combined(pages.size());
    for (std::size_t i = 0; i < files.size(); ++i) {
        // All pages of one file come over together, so that they share fonts and pictures.
        std::vector<std::size_t> places;
        std::vector<std::size_t> order;
        for (std::size_t place = 0; place < pages.size(); ++place) {
            if (pages[place].source != i) continue;
            places.push_back(place);
            order.push_back(pages[place].page_index);
        }
        const auto source = pdfobj::Document::open(files[i]);
        set_page_order(source, order);
        const std::vector<QPDFObjectHandle> imported = import_pages(target, source);
        for (std::size_t k = 0; k < places.size(); ++k)
            combined[places[k]] = imported.at(k);
    }
    for (std::size_t place = 0; place < pages.size(); ++place) {
        if (pages[place].quarter_turns == 0) continue;
        combined[place].replaceKey("/Rotate",
                                   QPDFObjectHandle::newInteger(pages[place].quarter_turns * 90));
    }
    set_pages(target, combined);
    if (!outline.empty()) bookmarks::write_outline(target, outline);
    return pdfobj::write_document(target);
}

}  // namespace orvan::combine
