/*
 * Makes new files from chosen pages of a source, one by extract_pages() or several in parallel by
 * extract_parts(), which share one PageSource. A choice that is_whole() accepts becomes a copy of
 * the entire file; any other is built up in an empty document by extract_part(). The latter holds
 * the source's turn while it works with the source document, so parts wait for each other there
 * and do the rest side by side.
 */
#include "page_extract.h"

#include <optional>

#include "../fonts/used_letters.h"
#include "../full_writer.h"
#include "../page_tree.h"
#include "../reachable_objects.h"
#include "base/parallel.h"
#include "base/short_reading.h"
#include "page_order.h"
#include "tag_order.h"
#include "whole_copy.h"

namespace orvan::pdfobj {

void keep_shown_letters(const Document& document, Usage shown) {
    if (shown.codes.empty()) return;
    // Comes before the choice of fonts, as that relies on the completed `shown`.
    UsageSurvey(shown).add_rest(document, reachable_objects(document));
    ObjectSet fonts;
    for (const auto& [number, codes] : shown.codes) {
        // The codes are filed by object number alone, so the fonts must have generation 0, as
        // newly made objects do.
        if (!shown.whole_fonts.contains(number)) fonts.insert({number, 0});
    }
    keep_used_letters(document, shown, fonts, LostLetters::Known);
}

Bytes extract_part(const PageSource& source, const std::vector<std::uint16_t>& indices,
                   const ExtractOptions& options) {
    const auto target = Document::create_empty();
    const std::vector<std::size_t> pages(indices.begin(), indices.end());
    Usage shown;
    std::unique_lock turn(source.turn());
    // The import also fills `shown`, which is needed once the turn is given back.
    set_pages(target, source.import_pages(target, pages, {}, options.leaving_with, &shown));
    if (!source.labels().empty()) {
        std::vector<std::optional<PageLabel>> labels;
        // Labels follow the order of the new pages: with indices {4, 7}, pages 0 and 1 get those
        // of the source's pages 4 and 7.
        for (const std::size_t page : pages)
            labels.emplace_back(source.labels()[page]);
        write_page_labels(target, labels);
    }
    settle_tags(target, is_tagged(source.document()));
    turn.unlock();
    if (options.only_shown_letters) keep_shown_letters(target, std::move(shown));
    write_outline(target, source.bookmarks_to(pages));
    if (options.take_along) {
        // Taken again because the callback is handed the source document. What it adds comes after
        // the fonts were cut and is not surveyed.
        turn.lock();
        options.take_along(source.document(), target);
        turn.unlock();
    }
    return write_document(target,
                          {.protection = options.protection, .object_streams = source.is_packed()});
}

namespace {

Bytes extract(const PageSource& source, const SharedBytes& file,
              const std::vector<std::uint16_t>& indices, const ExtractOptions& options) {
    // A whole copy starts from the file's bytes and needs no turn. None of the steps of
    // extract_part() run then, `take_along` included.
    if (!is_whole(indices, source.page_count())) return extract_part(source, indices, options);
    return write_document(whole_copy(file, options.pictures),
                          {.protection = options.protection, .object_streams = source.is_packed()});
}

}  // namespace

void extract_parts(const PageSource& source, const SharedBytes& file,
                   const std::vector<std::vector<std::uint16_t>>& parts,
                   const std::function<void(std::size_t part, Bytes file)>& use,
                   const ExtractOptions& options) {
    // Fetched before the work spreads over threads, then handed to each part.
    ShortReading* const reading = ShortReading::current();
    run_parallel(parts.size(), [&](std::size_t part, std::size_t) {
        const ShortReading::Help help(reading);
        // `use` is called from within the parallel work, so it must cope with calls at the same
        // time and in any order; `part` tells which one is ready.
        use(part, extract(source, file, parts[part], options));
    });
}

Bytes extract_pages(const SharedBytes& file, const std::vector<std::uint16_t>& indices,
                    const ExtractOptions& options) {
    const PageSource source(file, options.pictures);
    return extract(source, file, indices, options);
}

}  // namespace orvan::pdfobj
