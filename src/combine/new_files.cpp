/*
 * Builds one new PDF from chosen pages of several files. combine_pages() opens the sources in
 * parallel, imports the wanted pages file by file and puts them at their requested places.
 * Rotation, page tree, labels and tags follow, and after them `finish` and the outline. A single
 * file taken whole and unturned leaves early as a copy of itself.
 */
#include "new_files.h"

#include <algorithm>
#include <optional>

#include "base/parallel.h"
#include "base/short_reading.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/page_extract.h"
#include "pdfobj/structure/page_order.h"
#include "pdfobj/structure/page_source.h"
#include "pdfobj/structure/tag_order.h"
#include "pdfobj/structure/whole_copy.h"

namespace orvan::combine {

namespace {

// Side by side, as each is read whole.
std::vector<pdfobj::PageSource> open_sources(const std::vector<SharedBytes>& files) {
    std::vector<std::optional<pdfobj::PageSource>> opened(files.size());
    // Fetched on the calling thread and handed to the workers, which each join this same reading.
    ShortReading* const reading = ShortReading::current();
    run_parallel(files.size(), [&](std::size_t i, std::size_t) {
        const ShortReading::Help help(reading);
        // Each task fills the slot of its own file, so the order of the files holds whichever is
        // read first.
        opened[i].emplace(files[i]);
    });
    std::vector<pdfobj::PageSource> sources;
    for (std::optional<pdfobj::PageSource>& source : opened)
        sources.push_back(std::move(*source));
    return sources;
}

}  // namespace

Bytes combine_pages(const std::vector<SharedBytes>& files, const std::vector<CombinePageRef>& pages,
                    const std::vector<pdfobj::BookmarkNode>& outline, const Finish& finish) {
    const auto target = pdfobj::Document::create_empty();
    const std::vector<pdfobj::PageSource> sources = open_sources(files);
    std::vector<QPDFObjectHandle> combined(pages.size());
    std::vector<std::optional<pdfobj::PageLabel>> labels(pages.size());
    bool has_labels = false;
    std::optional<pdfobj::Tagged> tagged;
    pdfobj::Usage shown;
    const bool is_one_paper =
        files.size() == 1 && std::ranges::all_of(pages, [](const CombinePageRef& page) {
            return page.quarter_turns == 0;
        });
    for (std::size_t i = 0; i < files.size(); ++i) {
        // All pages of one file come over together, so that they share fonts and pictures.
        std::vector<std::size_t> places;
        std::vector<std::uint16_t> indices;
        for (std::size_t place = 0; place < pages.size(); ++place) {
            // For pages from files 0, 1, 0 the first round collects places 0 and 2. places and
            // indices grow together, so entry k of both means the same page.
            if (pages[place].source != i) continue;
            places.push_back(place);
            indices.push_back(pages[place].page_index);
        }
        if (is_one_paper && pdfobj::is_whole(indices, sources[0].page_count())) {
            const pdfobj::Document whole = pdfobj::whole_copy(files[0]);
            // Written even when empty, unlike further down, where the target starts as an empty
            // document. This way out returns before `finish` is called.
            pdfobj::write_outline(whole, outline);
            return pdfobj::write_document(whole, {.object_streams = sources[0].is_packed()});
        }
        const pdfobj::PageSource& source = sources[i];
        const auto imported =
            source.import_pages(target, {indices.begin(), indices.end()}, {}, {}, &shown);
        const pdfobj::Tagged is_source = pdfobj::is_tagged(source.document());
        // The first file has no earlier result to be joined with, so it stands in for both sides.
        // Without files, tagged stays unset and the tags are not settled.
        tagged = pdfobj::together(tagged.value_or(is_source), is_source);
        const std::vector<pdfobj::PageLabel>& known_labels = source.labels();
        has_labels |= !known_labels.empty();
        for (std::size_t k = 0; k < places.size(); ++k) {
            combined[places[k]] = imported[k];
            // Pages from files without labels keep an empty entry, so the list still has one place
            // per page.
            if (!known_labels.empty()) labels[places[k]] = known_labels[indices[k]];
        }
    }
    for (std::size_t place = 0; place < pages.size(); ++place) {
        // Zero writes nothing and leaves the page the rotation it came with; 3 turns are written
        // as 270.
        if (pages[place].quarter_turns == 0) continue;
        combined[place].replaceKey("/Rotate",
                                   QPDFObjectHandle::newInteger(pages[place].quarter_turns * 90));
    }
    pdfobj::set_pages(target, combined);
    if (has_labels) pdfobj::write_page_labels(target, labels);
    if (tagged) pdfobj::settle_tags(target, *tagged);
    pdfobj::keep_shown_letters(target, std::move(shown));
    if (finish) finish(sources, target);
    if (!outline.empty()) pdfobj::write_outline(target, outline);
    return pdfobj::write_document(
        target, {.object_streams = std::ranges::any_of(sources, &pdfobj::PageSource::is_packed)});
}

}  // namespace orvan::combine
