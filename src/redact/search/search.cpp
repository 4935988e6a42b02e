/*
 * Turns a search request into rectangles on the pages of a document and writes them as JSON. Pages
 * are first searched one by one, then across each page end; after that, separately read texts
 * refine the rectangles or add hits of their own. Hits are gathered in one list per page, indexed
 * by page number, and the numbers of found phrases in a set from which the missing ones follow.
 * The order counts: rectangles are refined before they are carried over to the other half of a
 * torn line, and both come before misleading texts are compared with what is covered already.
 */
#include "search.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <ranges>
#include <set>
#include <tuple>

#include "base/app_error.h"
#include "base/json_records.h"
#include "base/parallel.h"
#include "base/text_order.h"
#include "page_reading.h"
#include "page_search.h"
#include "pdf/pages_apart.h"
#include "pdf/text/page_texts.h"
#include "pdf/text/search/line_rects.h"
#include "redact/reading/annotation_texts.h"
#include "redact/reading/line_rooms.h"

namespace orvan::redact {

namespace {

using pdf::CharacterTable;

// Accents and vowel points that are characters of their own go with the last letter.
std::uint32_t end_with_marks(const CharacterTable& table, std::uint32_t end) {
    // With a mark at index 5, an `end` of 5 becomes 6, so the accent is covered with its letter.
    // The bound is tested first because `end` may equal the size of the table.
    while (end < table.size() && is_mark(table[end].code))
        ++end;
    return end;
}

// The first part gives the hit its block, start and end; later parts add text and rectangles and
// are noted in `further`. `found` must have at least one part, as the optional is read without a
// test at the end.
SearchHit make_hit(std::size_t page, const pdf::PageTextLayout& text, const FoundPhrase& found) {
    std::optional<SearchHit> hit;
    for (const Part& part : found) {
        const pdf::TextBlock& block = text[part.block];
        const CharacterTable table = pdf::build_character_table(block.runs);
        const std::uint32_t end = end_with_marks(table, part.end);
        SearchHit next = build_search_hit(page, block.id, table, part.start, end);
        if (!hit) {
            hit = std::move(next);
            continue;
        }
        // Three parts "A", "B", "C" become "ABC", as in the boxes of a form, while two parts
        // "Anna", "Berg" become "Anna Berg". The length is that of the part, not up to the
        // extended `end`, so an added mark doesn't make a word of a letter.
        const bool are_letters = found.size() > 2 && part.end - part.start == 1;
        hit->text += (are_letters ? "" : " ") + next.text;
        // The context around the first part alone would mislead once the phrase goes on elsewhere,
        // so the joined text replaces it.
        hit->snippet = hit->text;
        hit->rects.insert(hit->rects.end(), next.rects.begin(), next.rects.end());
        hit->further.push_back({block.id, part.start, end});
    }
    return std::move(*hit);
}

using PhraseNumbers = std::set<std::size_t>;  // of those that were looked for

// Adds what was found to `phrases`.
std::vector<SearchHit> search_page(std::size_t page, const pdf::PageTextLayout& text,
                                   const SearchSpec& spec, PhraseNumbers& phrases) {
    FoundOnPage found = find_on_page(spec, text);
    // Numbers are only added, so one set can be passed through several searches and tells in the
    // end which phrases were found anywhere.
    phrases.merge(found.phrases);
    std::vector<SearchHit> hits;
    for (const FoundPhrase& place : found.places)
        hits.push_back(make_hit(page, text, place));
    return hits;
}

using PageHits = std::vector<SearchHit>;

// A box around a slanting word would take half of the page along.
std::vector<NormRect> letter_rects(const CharacterTable& table, std::size_t start,
                                   std::size_t end) {
    std::vector<NormRect> rects;
    for (std::size_t i = start; i < end; ++i)
        if (const NormRect* box = pdf::visible_box(table[i])) rects.push_back(*box);
    // Only neighbours are compared, which is enough here: the letters of a scanned word follow one
    // another with the same box.
    rects.erase(std::ranges::unique(rects).begin(), rects.end());  // scans have one for each word
    return rects;
}

// Nobody knows where the letters of a scanned word are.
std::vector<NormRect> scanned_rects(const CharacterTable& table, std::size_t start,
                                    std::size_t end) {
    // Both ends move outwards until they meet a character without a visible box. A hit from 3 to 6
    // in a run of boxes from 0 to 9 becomes 0 to 9, so the whole word is covered.
    while (start > 0 && pdf::visible_box(table[start]) && pdf::visible_box(table[start - 1]))
        --start;
    while (end > 0 && end < table.size() && pdf::visible_box(table[end - 1]) &&
           pdf::visible_box(table[end]))
        ++end;
    return letter_rects(table, start, end);
}

// Of texts of the pages themselves.
void cover_rooms(std::vector<PageHits>& hits, const RoomTexts& rooms) {
    for (const auto& [page, text] : rooms) {
        // Blocks are matched by id and not by position, since the hits know only the ids.
        std::map<std::uint64_t, const pdf::TextBlock*> blocks;
        for (const pdf::TextBlock& block : text)
            blocks.emplace(block.id, &block);
        for (SearchHit& hit : hits[page]) {
            // The hit's own fields hold its first span and `further` the rest; together they are
            // all the places of the phrase.
            std::vector<BlockSpan> spans{{hit.block_id, hit.start, hit.end}};
            spans.insert(spans.end(), hit.further.begin(), hit.further.end());
            std::vector<NormRect> rects;
            for (const auto& [block_id, start, end] : spans) {
                const auto block = blocks.find(block_id);
                if (block == blocks.end()) continue;
                const CharacterTable table = pdf::build_character_table(block->second->runs);
                // Start and end are positions in the character table, so a span that reaches past
                // the end of this one can't be measured with it.
                if (end > table.size()) continue;
                // Being over an image decides first, even for slanting text, because the boxes of
                // single letters can't be relied on there. Otherwise a direction of 0, 90, 180 or
                // 270 takes whole lines, and one of 15 takes letter by letter.
                const auto rects_of = block->second->over_image                  ? scanned_rects
                                      : block->second->place.direction % 90 != 0 ? letter_rects
                                                                                 : pdf::line_rects;
                const std::vector<NormRect> places = rects_of(table, start, end);
                rects.insert(rects.end(), places.begin(), places.end());
            }
            // If no span gave a rectangle, the hit keeps those that make_hit measured.
            if (!rects.empty()) hit.rects = std::move(rects);
        }
    }
}

// Whether the middle of a place is found already.
bool has_place(const PageHits& hits, const NormRect& rect) {
    // Comparing the middle lets boxes of slightly different sizes count as the same place: a box
    // at x 0.2 with width 0.1 is judged by 0.25 alone. The edges of the other box count as inside.
    const float x = rect.x + rect.width / 2, y = rect.y + rect.height / 2;
    return std::ranges::any_of(hits, [&](const SearchHit& hit) {
        return std::ranges::any_of(hit.rects, [&](const NormRect& other) {
            return x >= other.x && x <= other.x + other.width && y >= other.y &&
                   y <= other.y + other.height;
        });
    });
}

// Unless they were found already, as what is drawn mostly reads as it should.
void add_misleading(std::vector<PageHits>& hits, const RoomTexts& texts, const SearchSpec& spec,
                    PhraseNumbers& phrases) {
    constexpr std::uint64_t first_id = std::uint64_t{1} << 39;  // none of the page's own
    for (const auto& [page, text] : texts) {
        // A reference, not a copy: hits added in the loop below count as known for those that
        // follow.
        const PageHits& known = hits[page];
        const auto is_known = [&](const NormRect& rect) { return has_place(known, rect); };
        for (SearchHit& hit : search_page(page, text, spec, phrases)) {
            // This is also true of a hit without any rectangles, so such a hit is left out. Its
            // phrase still counts as found, as search_page has noted the number by then.
            if (std::ranges::all_of(hit.rects, is_known)) continue;
            hit.block_id += first_id;
            hits[page].push_back(std::move(hit));
        }
    }
}

// Of the text that goes on from page to page. Its last line may look like a header.
bool is_body(const pdf::TextBlock& block) {
    const pdf::TextKind kind = block.place.kind;
    return !block.runs.empty() && kind != pdf::TextKind::Footer && kind != pdf::TextKind::Mark &&
           kind != pdf::TextKind::Note;
}

// What the search of one page leaves for the later steps. `tops` begins with the first body block
// and `bottoms` with the last, so `bottoms` runs against the reading order.
struct PageWords {
    PageHits hits;
    PhraseNumbers phrases;
    // From the edges of the page inwards, of what may go on from page to page.
    std::vector<pdf::TextBlock> tops, bottoms;
};

// Lets running lines be compared although their page numbers differ: "Page 3" and "Page 4" both
// become "Page ".
std::string without_figures(const pdf::TextBlock& block) {
    std::string text;
    for (const pdf::TextRun& run : block.runs)
        std::ranges::copy_if(run.text, std::back_inserter(text),
                             [](char c) { return c < '0' || c > '9'; });
    return text;
}

// Those that aren't printed in the same place of the other page as well, as headers and footers
// are: one page alone doesn't tell them.
std::vector<pdf::TextBlock> without_repeated(std::vector<pdf::TextBlock> texts,
                                             const std::vector<pdf::TextBlock>& others) {
    // Both the height and the text must agree, so a sentence that merely recurs elsewhere on the
    // other page stays. `texts` is a copy, and the caller's list is still whole for
    // complete_torn_lines.
    std::erase_if(texts, [&](const pdf::TextBlock& text) {
        return std::ranges::any_of(others, [&](const pdf::TextBlock& other) {
            return std::abs(other.bbox.y - text.bbox.y) < 1e-3F &&
                   without_figures(other) == without_figures(text);
        });
    });
    return texts;
}

// Lays the head of a page beside the foot of the one before, where the next column would be.
void move_to_next_column(pdf::TextBlock& text) {
    // Only the place and the cell are changed, not the runs. Rectangles built from the runs
    // therefore still belong to the block's real page.
    constexpr float page = 20'000;  // in points; none is larger
    for (pdf::LinePlace& line : text.place.lines) {
        line.left += page;
        line.right += page;
        line.baseline += page;
    }
    if (text.cell) text.cell->x += 1;
}

// What begins at the foot of a page and ends at the head of the next one has a place on each.
std::array<PageHits, 2> look_over_page_end(const SearchSpec& spec, std::size_t page,
                                           const PageWords& words, const PageWords& next,
                                           PhraseNumbers& phrases) {
    pdf::PageTextLayout both = without_repeated(words.bottoms, next.bottoms);
    // `bottoms` starts at the edge of the page, so it has to be turned round to be read forwards;
    // `tops` is in reading order already.
    std::ranges::reverse(both);
    const std::size_t first_of_next = both.size();
    for (pdf::TextBlock& text : without_repeated(next.tops, words.tops)) {
        move_to_next_column(text);
        both.push_back(std::move(text));
    }
    std::array<PageHits, 2> hits;
    // With nothing left on one of the sides, no phrase can reach across.
    if (first_of_next == 0 || first_of_next == both.size()) return hits;
    FoundOnPage found = find_on_page(spec, both);
    phrases.merge(found.phrases);
    for (const FoundPhrase& place : found.places) {
        const auto border = std::ranges::find_if(
            place, [&](const Part& part) { return part.block >= first_of_next; });
        // A phrase that lies wholly on one side is a matter for the search of that page and would
        // be found twice. With `first_of_next` at 3, parts in blocks 2 and 3 are kept, and parts
        // in 1 and 2 are not.
        if (border == place.begin() || border == place.end()) continue;
        // The parts index into `both`, but make_hit stores the ids of the blocks, so cover_rooms
        // can find them again on their own pages.
        SearchHit foot = make_hit(page, both, FoundPhrase(place.begin(), border));
        SearchHit head = make_hit(page + 1, both, FoundPhrase(border, place.end()));
        foot.text += " " + head.text;
        // Each half shows the whole phrase: "Anna" at the foot and "Berg" at the head both read
        // "Anna Berg".
        head.text = foot.snippet = head.snippet = foot.text;
        hits[0].push_back(std::move(foot));
        hits[1].push_back(std::move(head));
    }
    return hits;
}

// The letters of a text's first or last line.
CharacterTable letters_at(const pdf::TextBlock& block, bool is_last) {
    CharacterTable letters = pdf::build_character_table(block.runs);
    // Turned round, the last line comes first, and cutting at the first line break leaves just
    // that line: "ab\ncd" gives "dc". The backward order does no harm to the comparison, which
    // looks for each letter anywhere in the other line.
    if (is_last) std::ranges::reverse(letters);
    letters.erase(std::ranges::find(letters, U'\n', &pdf::TextCharacter::code), letters.end());
    // complete_torn_lines reads the box of each letter without a test, so those that have none
    // must go.
    std::erase_if(letters, [](const auto& letter) { return !pdf::visible_box(letter); });
    return letters;
}

// Browsers draw a line through which a page ends on both pages, half on each: what is found in the
// one half goes from the other as well. Some signs stand on one page only.
void complete_torn_lines(std::vector<PageHits>& hits, const std::vector<PageWords>& pages) {
    constexpr std::uint64_t first_id = std::uint64_t{1} << 38;  // none of the page's own
    for (std::size_t page = 0; page + 1 < pages.size(); ++page) {
        if (pages[page].bottoms.empty() || pages[page + 1].tops.empty()) continue;
        const std::array lines{letters_at(pages[page].bottoms.front(), true),
                               letters_at(pages[page + 1].tops.front(), false)};
        const auto [shorter, longer] = std::ranges::minmax(lines, {}, &CharacterTable::size);
        const auto stands_in_both = [&](const pdf::TextCharacter& letter) {
            return std::ranges::any_of(longer, [&](const pdf::TextCharacter& other) {
                return other.code == letter.code && std::abs(other.box->x - letter.box->x) < 1e-3F;
            });
        };
        // The shorter line needs more than four fifths of the longer one's letters: 45 of 50 pass,
        // 40 of 50 don't. Each of its letters must also stand in the longer one at nearly the same
        // x, which two different lines of text hardly fulfil.
        const bool is_torn = !shorter.empty() && 5 * shorter.size() > 4 * longer.size() &&
                             std::ranges::all_of(shorter, stands_in_both);
        if (!is_torn) continue;
        const auto place_of = [&](std::size_t side) {
            return pdf::line_rects(lines[side], 0, lines[side].size()).front();
        };
        for (const std::size_t side : {0, 1}) {
            const NormRect from = place_of(side), to = place_of(1 - side);
            for (SearchHit hit : PageHits(hits[page + side])) {
                // Of the copied hit, only rectangles whose middle lies within the height of the
                // torn line are carried over; the original keeps all of its own.
                std::erase_if(hit.rects, [&](const NormRect& rect) {
                    const float middle = rect.y + rect.height / 2;
                    return middle < from.y || middle > from.y + from.height;
                });
                for (NormRect& rect : hit.rects)
                    rect.y += to.y - from.y;
                // Keeps the second round from sending back what the first one has just carried
                // over.
                std::erase_if(hit.rects, [&](const NormRect& rect) {
                    return has_place(hits[page + 1 - side], rect);
                });
                if (hit.rects.empty()) continue;
                // The page has to change along with the rectangles, because write_search_result
                // takes it from the hit.
                hit.page = page + 1 - side;
                hit.block_id += first_id;
                hits[hit.page].push_back(std::move(hit));
            }
        }
    }
}

PatternId read_pattern(const nlohmann::json& value) {
    for (const PatternRow& row : pattern_catalogue()) {
        if (read_text(value) == row.name) return row.id;
    }
    // Reached when no row has the name. The call must end in an exception, as there is no value to
    // return.
    refuse_value(value, "the name of a pattern");
}

}  // namespace

SearchSpec read_search_spec(const nlohmann::json& value) {
    return read_record(value, "struct RedactSearchSpec", {"query", "wholeWord", "caseSensitive"},
                       [](const Record& record) {
                           SearchSpec spec;
                           const nlohmann::json& query = record.required("query");
                           const nlohmann::json& kind = required_member(query, "kind");
                           const nlohmann::json& sought = required_member(query, "value");
                           if (read_text(kind) == "phrase") {
                               // A single phrase becomes a list of one, so the rest of the search
                               // deals with just two cases: phrases or a pattern.
                               spec.query = std::vector{read_text(sought)};
                           } else if (read_text(kind) == "phrases") {
                               spec.query = read_list(sought, read_text);
                           } else if (read_text(kind) == "pattern") {
                               spec.query = read_pattern(sought);
                           } else {
                               refuse_value(kind, "`phrase`, `phrases` or `pattern`");
                           }
                           const auto flag = [&](std::string_view member) {
                               const nlohmann::json& given = record.with_default(member);
                               // Null counts as false; anything else must be a proper flag.
                               return !given.is_null() && read_flag(given);
                           };
                           spec.whole_word = flag("wholeWord");
                           spec.case_sensitive = flag("caseSensitive");
                           return spec;
                       });
}

SearchResult search(pdf::Engine& engine, const std::string& document_id, const SearchSpec& spec,
                    const std::string& annotated_id) {
    constexpr pdf::RequestKind kind = pdf::RequestKind::ReadDocument;
    SearchResult result;
    result.pages = pdf::read_pages_apart(engine, kind, document_id, "Could not inspect page text.",
                                         pdf::all_pages(engine, kind, document_id),
                                         [](pdf::EngineDocument& document, std::size_t page) {
                                             return page_nature(document.pdfium(), page);
                                         });
    auto pages = pdf::map_page_texts<PageWords>(
        engine, kind, document_id, [&](std::size_t page, pdf::PageTextLayout text) {
            // Annotations are read on their own further down, perhaps from another document, and
            // would otherwise be found twice.
            std::erase_if(text, pdf::is_of_annotation);
            PageWords found;
            found.hits = search_page(page, text, spec, found.phrases);
            constexpr std::size_t most = 8;  // in columns, some footers have as many
            for (const pdf::TextBlock& block : text)
                if (found.tops.size() < most && is_body(block)) found.tops.push_back(block);
            for (const pdf::TextBlock& block : text | std::views::reverse)
                if (found.bottoms.size() < most && is_body(block)) found.bottoms.push_back(block);
            return found;
        });
    // Three pages have two ends. The maximum keeps the unsigned subtraction from wrapping round
    // when there are no pages.
    std::vector<std::array<PageHits, 2>> over_ends(std::max<std::size_t>(pages.size(), 1) - 1);
    std::vector<PhraseNumbers> phrases_over_ends(over_ends.size());
    // Each task writes only to its own element of the two vectors, which have their full size
    // beforehand, and merely reads `pages`; so no lock is needed.
    run_parallel(over_ends.size(), [&](std::size_t page, std::size_t) {
        over_ends[page] =
            look_over_page_end(spec, page, pages[page], pages[page + 1], phrases_over_ends[page]);
    });
    std::vector<PageHits> hits;
    PhraseNumbers phrases;
    for (PageWords& page : pages) {
        // Only the hits are moved out; complete_torn_lines still needs the tops and bottoms in
        // `pages`.
        hits.push_back(std::move(page.hits));
        phrases.merge(page.phrases);
    }
    for (std::size_t page = 0; page < over_ends.size(); ++page) {
        // Side 0 belongs to the page that ends, side 1 to the one after it.
        for (std::size_t side = 0; side < 2; ++side)
            std::ranges::move(over_ends[page][side], std::back_inserter(hits[page + side]));
        phrases.merge(phrases_over_ends[page]);
    }
    // Has to follow the joining above, or pages whose only hits reach over a page end would not
    // have their rooms read.
    std::set<std::size_t> found;
    for (std::size_t page = 0; page < hits.size(); ++page)
        if (!hits[page].empty()) found.insert(page);
    cover_rooms(hits, read_rooms(engine, document_id, found));
    complete_torn_lines(hits, pages);
    std::set<std::size_t> misleading;
    for (std::size_t page = 0; page < result.pages.size(); ++page)
        if (result.pages[page].has_misleading_texts) misleading.insert(page);
    add_misleading(hits, read_misleading_texts(engine, document_id, misleading), spec, phrases);
    for (const AnnotationText& shown : read_annotation_texts(engine, annotated_id)) {
        if (shown.page >= hits.size()) continue;  // the document has changed meanwhile
        for (SearchHit& hit : search_page(shown.page, shown.text, spec, phrases)) {
            if (shown.whole) hit.rects = {*shown.whole};
            // Unlike misleading texts, annotations aren't compared with the hits that are there
            // already. The phrases have been noted for the whole text by now, so stopping at the
            // first hit makes none of them missing.
            hits[shown.page].push_back(std::move(hit));
            if (shown.whole) break;  // one place, however often the words stand in it
        }
    }
    for (std::vector<SearchHit>& page : hits) {
        // The large offsets added to block ids put carried-over and misleading hits behind those
        // with the page's own ids. Hits with equal keys stay in the order in which they were
        // added.
        std::ranges::stable_sort(page, {}, [](const SearchHit& hit) {
            return std::tuple(hit.block_id, hit.start, hit.end);
        });
        result.hits.insert(result.hits.end(), page.begin(), page.end());
    }
    // A pattern has no list of words, so nothing can be missing then. With "Anna", "" and "Berg"
    // wanted and only number 0 found, "Berg" is reported and the empty phrase is passed over.
    if (const auto* wanted = std::get_if<std::vector<std::string>>(&spec.query))
        for (std::size_t i = 0; i < wanted->size(); ++i)
            if (!phrases.contains(i) && !(*wanted)[i].empty())
                result.missing.push_back((*wanted)[i]);
    return result;
}

void write_search_result(JsonWriter& json, const SearchResult& result) {
    json.begin_object().key("hits").begin_array();
    for (const SearchHit& hit : result.hits) {
        // A hit on page 2 in block 7 from 5 to 9 with two rectangles gets the ids "2:7:5:9:0" and
        // "2:7:5:9:1". `segment` and `segmentCount` tell the receiver which rectangles belong
        // together. A hit without rectangles writes nothing.
        const std::string place = std::to_string(hit.page) + ":" + std::to_string(hit.block_id) +
                                  ":" + std::to_string(hit.start) + ":" + std::to_string(hit.end) +
                                  ":";
        for (std::size_t i = 0; i < hit.rects.size(); ++i) {
            json.object({{"page", hit.page},
                         {"rect", hit.rects[i], write_norm_rect},
                         {"snippet", hit.snippet},
                         {"matched", hit.text},
                         {"id", place + std::to_string(i)},
                         {"segment", i},
                         {"segmentCount", hit.rects.size()}});
        }
    }
    std::vector<const char*> kinds;
    std::vector<std::size_t> with_pictures;
    for (const auto& [kind, has_pictures, has_misleading_texts] : result.pages) {
        // Before the push below, the size of `kinds` is the index of the current page, so the two
        // must stay in this order.
        if (has_pictures && kind == PageKind::Searchable) with_pictures.push_back(kinds.size());
        kinds.push_back(name_of(kind));
    }
    json.end_array().members(
        {{"pages", kinds}, {"withPictures", with_pictures}, {"missing", result.missing}});
    json.end_object();
}

}  // namespace orvan::redact
