/*
 * Reads page texts whose characters have boxes of the Room kind, and turns a range of such
 * characters into rectangles that cover whole words of a scan. The reading runs in copies of the
 * process through request_apart: a copy packs its layouts into bytes, and the caller unpacks them
 * and files them by page number. read_rooms takes the given pages as they say, while
 * read_misleading_texts joins what pages draw with what they say once their fonts are corrected.
 * scanned_rooms works on a character table alone and needs no engine.
 */
#include "line_rooms.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/packed_values.h"
#include "base/parallel.h"
#include "page_kind.h"
#include "pdf/object_edit.h"
#include "pdf/text/packed_layout.h"
#include "pdf/text/page_inspection.h"
#include "pdf/text/search/line_rects.h"
#include "pdfobj/fonts/untold_texts.h"
#include "pdfobj/full_writer.h"

namespace orvan::redact {

namespace {

constexpr const char* unread_texts = "Could not inspect page text.";
constexpr std::size_t pages_at_once = 16;

using PageNumbers = std::vector<std::size_t>;

// In a copy of the process.
Bytes read_pages(pdf::EngineDocument& document, PageNumbers pages, bool as_drawn) {
    std::vector<Bytes> texts;
    for (const std::size_t page : pages) {
        texts.emplace_back();
        const auto reading = as_drawn ? pdf::TextReading::AsDrawn : pdf::TextReading::AsSaid;
        texts.back() = pdf::pack_layout(
            pdf::inspect_page_text(document.pdfium(), page, reading, pdf::CharBoxes::Room));
    }
    Bytes packed;
    pack(packed, texts);
    return packed;
}

// In a copy of the process. One text for each page, or none at all.
Bytes read_corrected(pdf::EngineDocument& document) {
    std::vector<Bytes> texts;
    const pdfobj::Document objects = pdf::read_objects(document, unread_texts);
    // Where this returns false the list stays empty, and read_misleading_texts then has nothing to
    // add.
    if (pdfobj::tell_texts_of_fonts(objects)) {
        const auto corrected = pdf::PdfiumDocument::load(share(pdfobj::write_document(objects)));
        for (int page = 0; page < corrected.page_count(); ++page) {
            texts.push_back(pdf::pack_layout(
                pdf::inspect_page_text(corrected, static_cast<std::size_t>(page),
                                       pdf::TextReading::AsSaid, pdf::CharBoxes::Room)));
        }
    }
    Bytes packed;
    pack(packed, texts);
    return packed;
}

RoomTexts read(pdf::Engine& engine, pdf::RequestKind kind, const std::string& document_id,
               const PageNumbers& pages, bool as_drawn) {
    // Rounded up: 40 pages make (40 + 15) / 16 = 3 parts of 16, 16 and 8 pages. No pages make no
    // parts and so no request.
    std::vector<RoomTexts> parts((pages.size() + pages_at_once - 1) / pages_at_once);
    // Each call writes only to its own entry of `parts`, so the calls need no lock.
    run_parallel(parts.size(), [&](std::size_t part, std::size_t) {
        const auto first = pages.begin() + static_cast<std::ptrdiff_t>(part * pages_at_once);
        const std::size_t count = std::min(pages_at_once, pages.size() - part * pages_at_once);
        const PageNumbers own(first, first + static_cast<std::ptrdiff_t>(count));
        const Bytes answer =
            engine.request_apart(kind, document_id, unread_texts, read_pages, own, as_drawn);
        const auto texts = Unpacker(answer).take<std::vector<Bytes>>();
        // The texts come in the order of `own`, so the index leads back to the page number. A page
        // with an empty text gets no entry.
        for (std::size_t i = 0; i < texts.size(); ++i)
            if (!texts[i].empty()) parts[part][own[i]] = pdf::unpack_layout(texts[i]);
    });
    RoomTexts all;
    for (RoomTexts& part : parts)
        all.merge(part);
    return all;
}

bool is_blank(const pdf::TextCharacter& character) {
    return u_isUWhiteSpace(static_cast<UChar32>(character.code)) != 0;
}

// What lies beside `word` and has its own letters: the edges may not reach into it.
void keep_clear(NormRect& edges, const NormRect& word, const NormRect& other) {
    // Taken before a side moves, so that a new x or y leaves the opposite side where it was. The
    // neighbour is compared with the ungrown word, as the edges may already reach into it. With a
    // word from 0.20 to 0.30, edges up to 0.33 and a neighbour from 0.31 on, the edges end at
    // 0.31. A neighbour that overlaps the word itself changes nothing.
    const float right = edges.x + edges.width, bottom = edges.y + edges.height;
    const bool is_on_line = other.y < word.y + word.height && word.y < other.y + other.height;
    const bool is_on_column = other.x < word.x + word.width && word.x < other.x + other.width;
    if (is_on_line && other.x >= word.x + word.width) {
        edges.width = std::min(right, other.x) - edges.x;
    } else if (is_on_line && other.x + other.width <= word.x) {
        edges.x = std::max(edges.x, other.x + other.width);
        edges.width = right - edges.x;
    } else if (is_on_column && other.y >= word.y + word.height) {
        edges.height = std::min(bottom, other.y) - edges.y;
    } else if (is_on_column && other.y + other.height <= word.y) {
        edges.y = std::max(edges.y, other.y + other.height);
        edges.height = bottom - edges.y;
    }
}

}  // namespace

RoomTexts read_rooms(pdf::Engine& engine, pdf::RequestKind kind, const std::string& document_id,
                     const std::set<std::size_t>& pages) {
    return read(engine, kind, document_id, PageNumbers(pages.begin(), pages.end()), false);
}

RoomTexts read_misleading_texts(pdf::Engine& engine, pdf::RequestKind kind,
                                const std::string& document_id,
                                const std::set<std::size_t>& saying) {
    RoomTexts texts =
        read(engine, kind, document_id, PageNumbers(saying.begin(), saying.end()), true);
    const Bytes answer = engine.request_apart(kind, document_id, unread_texts, read_corrected);
    std::size_t number = 0;
    for (const Bytes& text : Unpacker(answer).take<std::vector<Bytes>>()) {
        // read_corrected gives a text for each page from 0 on, so the count is the page number. A
        // page outside `saying` gets its entry here; in the others these characters follow the
        // drawn ones.
        pdf::PageTextLayout& page = texts[number++];
        std::ranges::move(pdf::unpack_layout(text), std::back_inserter(page));
    }
    return texts;
}

std::vector<NormRect> scanned_rooms(const pdf::CharacterTable& table, std::size_t start,
                                    std::size_t end) {
    // The range first grows to whole words, so a hit inside a word covers all of it. A character
    // without a box ends a word just as a blank does.
    const auto ends_word = [&](std::size_t i) { return !table[i].box || is_blank(table[i]); };
    while (start > 0 && !ends_word(start - 1))
        --start;
    while (end < table.size() && !ends_word(end))
        ++end;
    std::vector<NormRect> words = pdf::line_rects(table, start, end);
    if (words.empty()) return words;
    // Many programs draw a word with the blank behind it, and stretch both over the word's place.
    const bool ends_run = end < table.size() && table[end].box &&
                          table[end].run == table[end - 1].run &&
                          (end + 1 == table.size() || table[end + 1].run != table[end].run);
    if (ends_run) words.back() = pdf::united(words.back(), *table[end].box);
    const auto find_letter = [&](std::size_t from, int step) {
        const pdf::TextCharacter* letter = nullptr;
        // A step of -1 wraps around as an unsigned number, and the sum still goes back by one.
        // Below 0 it becomes huge, which ends the loop; so does a start of 0, where `start - 1` is
        // already past the table.
        for (std::size_t i = from; i < table.size() && !letter; i += static_cast<std::size_t>(step))
            if (pdf::visible_box(table[i])) letter = &table[i];
        return letter;
    };
    // The ungrown rectangles are kept, since the tests below have to compare with the place of the
    // word and not with its grown edges.
    const std::vector<NormRect> cores = words;
    for (std::size_t i = 0; i < words.size(); ++i) {
        words[i] = with_scanned_edges(cores[i]);
        // Recognition often ends the last word of a line too early, and nothing stands behind it.
        const pdf::TextCharacter* next = find_letter(end, 1);
        // A line ends where another rectangle follows, where no visible letter follows, or where
        // the next one stands further left. The word then gains 0.7 of its height, at most up to
        // the page's right edge: a height of 0.02 adds 0.014. Rectangles that are not wider than
        // high are left alone.
        const bool ends_line = i + 1 < words.size() || !next || next->box->x < cores[i].x;
        if (ends_line && cores[i].width > cores[i].height)
            words[i].width = std::min(words[i].width + 0.7F * cores[i].height, 1 - words[i].x);
        // Comes after the growing, so that it also takes back what the longer line end covers of a
        // neighbour.
        for (const pdf::TextCharacter* other : {find_letter(start - 1, -1), find_letter(end, 1)})
            if (other) keep_clear(words[i], cores[i], *other->box);
    }
    return words;
}

}  // namespace orvan::redact
