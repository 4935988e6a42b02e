/*
 * Reads the text layouts of a document's pages through a cache keyed by document version and page.
 * find_source takes a snapshot of version, page count and cache; find_pages then answers from that
 * cache, or has read_pages read the whole range in a copy of the process and keeps the result. A
 * result counts only if its version equals that of the snapshot, otherwise HasChanged makes
 * with_source begin again with a new one. Kept layouts are packed and include the texts of
 * annotations, so whoever wants the page's own text has those blocks removed after unpacking.
 */
#include "page_texts.h"

#include <algorithm>

#include "annotation_texts.h"
#include "base/parallel.h"
#include "packed_layout.h"
#include "page_text_cache.h"
#include "pdf/object_edit.h"

namespace orvan::pdf {

namespace {

constexpr const char* inspection_failure = "Could not inspect page text.";

constexpr std::size_t inspected_at_once = 16;

// Which document, in which state.
struct Source {
    // Engine and id are held by reference, so a Source must not outlive the call that it was made
    // for.
    Engine& engine;
    RequestKind kind;
    const std::string& document_id;
    // Shared ownership lets find_pages use the cache after the request that fetched it has
    // returned.
    std::shared_ptr<PageTextCache> cache;
    std::uint64_t version = 0;
    std::size_t page_count = 0;
};

struct HasChanged {};

Source find_source(Engine& engine, RequestKind kind, const std::string& document_id) {
    // One request fetches all of it, so that version and page count belong to the same state.
    return engine.request(kind, document_id, [&](EngineDocument& document) {
        return Source{engine,
                      kind,
                      document_id,
                      document.page_texts(),
                      document.version(),
                      static_cast<std::size_t>(document.pdfium().page_count())};
    });
}

struct ReadPages {
    std::uint64_t version = 0;
    std::vector<SharedBytes> texts;
};

// In a copy of the process.
ReadPages read_pages(EngineDocument& document, std::size_t first, std::size_t end) {
    // PDFium lets go of fonts with the last page that needs them, and loading them takes as long as
    // reading: one page stays open for the others.
    const Page keeps_fonts = document.pdfium().load_page(first);
    std::vector<PageTextLayout> own;
    std::vector<std::vector<AnnotationText>> annotations(end - first);
    // As long as this equals `end`, no page with annotation texts has been found.
    std::size_t first_annotated = end;
    for (std::size_t page = first; page < end; ++page) {
        const Page seen = document.pdfium().load_seen_page(page);
        own.push_back(inspect_page_text(seen));
        if (first_annotated == end && has_annotation_texts(seen)) first_annotated = page;
    }
    // One pass over the annotations serves the rest of the range. With pages 16 to 31 and the
    // first annotated one at 20, it covers 20 to 31, and a text of page 20 goes to annotations[4].
    if (first_annotated < end) {
        for (AnnotationText& text : read_annotation_texts(
                 read_objects(document, inspection_failure), first_annotated, end, CharBoxes::Ink))
            annotations[text.page - first].push_back(std::move(text));
    }
    ReadPages read{document.version(), {}};
    for (std::size_t i = 0; i < own.size(); ++i)
        read.texts.push_back(share(
            pack_layout(with_annotation_texts(std::move(own[i]), std::move(annotations[i])))));
    return read;
}

// Throws HasChanged when the document is no longer in that state.
std::vector<SharedBytes> find_pages(const Source& source, std::size_t first, std::size_t end) {
    std::vector<SharedBytes> texts;
    for (std::size_t page = first; page < end; ++page) {
        texts.push_back(source.cache->find(source.version, page));
        // One missing page is enough to have the whole range read, so the search ends here, with
        // the null as last element.
        if (!texts.back()) break;
    }
    if (std::ranges::find(texts, nullptr) == texts.end()) return texts;

    ReadPages read = source.engine.request_apart(source.kind, source.document_id,
                                                 inspection_failure, read_pages, first, end);
    // The document may have changed between snapshot and reading. Pages of two states must not be
    // mixed, nor kept under the older version.
    if (read.version != source.version) throw HasChanged();
    if (read.texts.size() != end - first) throw AppError(inspection_failure);
    for (std::size_t i = 0; i < read.texts.size(); ++i)
        source.cache->keep(source.version, first + i, read.texts[i]);
    return std::move(read.texts);
}

// Again as long as the document changes under the hands.
template <typename Work>
auto with_source(Engine& engine, RequestKind kind, const std::string& document_id, Work work) {
    // Only HasChanged leads to another round; an AppError passes through to the caller.
    for (;;) {
        try {
            return work(find_source(engine, kind, document_id));
        } catch (const HasChanged&) {
            continue;
        }
    }
}

}  // namespace

// A layout read anew here is not kept: it lacks the annotation texts that others expect to find in
// the cache.
PageTextLayout own_page_text(EngineDocument& document, std::size_t page) {
    const SharedBytes known = document.page_texts()->find(document.version(), page);
    return known ? unpack_own_text(*known) : inspect_page_text(document.pdfium(), page);
}

PageTextLayout unpack_own_text(ByteView packed) {
    PageTextLayout layout = unpack_layout(packed);
    std::erase_if(layout, is_of_annotation);
    return layout;
}

PageTextLayout read_page_text(Engine& engine, RequestKind kind, const std::string& document_id,
                              std::size_t page) {
    return with_source(engine, kind, document_id, [&](const Source& source) {
        // Tested against the snapshot's count, before a range of exactly one page is asked for.
        if (page >= source.page_count) throw AppError("That page does not exist.");
        return unpack_layout(*find_pages(source, page, page + 1).front());
    });
}

std::vector<TextFont> read_page_fonts(Engine& engine, RequestKind kind,
                                      const std::string& document_id, std::size_t page,
                                      const PageTextLayout& layout) {
    std::vector<std::uint64_t> texts;
    for (const TextBlock& block : layout) {
        if (is_of_annotation(block)) continue;
        texts.insert(texts.end(), block.object_ids.begin(), block.object_ids.end());
    }
    std::ranges::sort(texts);
    return engine.request_apart(
        kind, document_id, inspection_failure,
        [](EngineDocument& document, std::size_t index, std::vector<std::uint64_t> object_ids) {
            return read_text_fonts(document.pdfium().load_page(index), object_ids);
        },
        page, texts);
}

void visit_page_texts(Engine& engine, RequestKind kind, const std::string& document_id,
                      const std::function<void(std::size_t count)>& start,
                      const std::function<void(std::size_t page, PageTextLayout)>& use) {
    with_source(engine, kind, document_id, [&](const Source& source) {
        // This runs again after each change, and pages that were already used come once more, so
        // whatever `use` collects has to be reset here, as map_page_texts does.
        start(source.page_count);
        // Rounded up so that the last pages get a part of their own: 40 pages make 55 / 16 = 3
        // parts, the last with pages 32 to 39. No pages make no parts.
        const std::size_t parts = (source.page_count + inspected_at_once - 1) / inspected_at_once;
        run_parallel(parts, [&](std::size_t part, std::size_t) {
            const std::size_t first = part * inspected_at_once;
            const std::size_t end = std::min(first + inspected_at_once, source.page_count);
            std::size_t page = first;
            for (const SharedBytes& text : find_pages(source, first, end))
                use(page++, unpack_layout(*text));
        });
    });
}

}  // namespace orvan::pdf
