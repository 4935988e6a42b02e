#include "new_files.h"

#include <optional>

#include "base/parallel.h"
#include "page_order.h"
#include "page_source.h"
#include "pdfobj/full_writer.h"

namespace orvan::combine {

namespace {

Bytes extract_from(const PageSource& source, const std::vector<std::uint16_t>& indices) {
    const auto target = pdfobj::Document::create_empty();
    set_pages(target, source.import_pages(target, {indices.begin(), indices.end()}));
    return pdfobj::write_document(target);
}

}  // namespace

void extract_parts(const SharedBytes& file, const std::vector<std::vector<std::uint16_t>>& parts,
                   const std::function<void(std::size_t part, Bytes file)>& use) {
    std::vector<std::optional<PageSource>> sources(worker_count());
    run_parallel(parts.size(), [&](std::size_t part, std::size_t worker) {
        if (!sources[worker]) sources[worker].emplace(file);
        use(part, extract_from(*sources[worker], parts[part]));
    });
}

Bytes extract_pages(const SharedBytes& file, const std::vector<std::uint16_t>& indices) {
    return extract_from(PageSource(file), indices);
}

Bytes combine_pages(const std::vector<SharedBytes>& files, const std::vector<CombinePageRef>& pages,
                    const std::vector<bookmarks::BookmarkNode>& outline) {
    const auto target = pdfobj::Document::create_empty();
    std::vector<PageSource> sources;
    std::vector<QPDFObjectHandle> combined(pages.size());
    for (std::size_t i = 0; i < files.size(); ++i) {
        // All pages of one file come over together, so that they share fonts and pictures.
        std::vector<std::size_t> places;
        std::vector<std::size_t> indices;
        for (std::size_t place = 0; place < pages.size(); ++place) {
            if (pages[place].source != i) continue;
            places.push_back(place);
            indices.push_back(pages[place].page_index);
        }
        sources.emplace_back(files[i]);
        const auto imported = sources.back().import_pages(target, indices);
        for (std::size_t k = 0; k < places.size(); ++k)
            combined[places[k]] = imported[k];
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
