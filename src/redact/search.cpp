/*
 * Searches a document for phrases or a pattern and answers the places as rectangles on its pages,
 * along with the kind of each page. The blocks of a page are searched one by one, then words that
 * are broken between blocks, then texts that read otherwise than they are drawn, and last the
 * annotations. Hits are gathered by page in one list that these steps share, so their order
 * matters. The request is read from JSON, and the result is written as JSON with one entry for
 * each rectangle.
 */
#include "search.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <tuple>

#include "annotation_texts.h"
#include "base/app_error.h"
#include "base/json_records.h"
#include "base/packed_values.h"
#include "base/parallel.h"
#include "base/unicode.h"
#include "block_search.h"
#include "line_rooms.h"
#include "pdf/text/line_rects.h"
#include "pdf/text/page_texts.h"

namespace orvan::redact {

namespace {

using pdf::CharacterTable;
using pdf::SearchHit;

constexpr std::size_t pages_at_once = 16;

std::vector<SearchHit> search_page(std::size_t page, const pdf::PageTextLayout& text,
                                   const SearchSpec& spec) {
    std::vector<SearchHit> hits;
    for (const pdf::TextBlock& block : text) {
        // The positions of a span count characters of this table, so the hit has to be built from
        // the same one.
        const CharacterTable table = pdf::build_character_table(block.runs);
        for (const Span& span : find_in_block(spec, block, table)) {
            hits.push_back(pdf::build_search_hit(page, block.id, table, span.start, span.end));
        }
    }
    return hits;
}

using PageHits = std::vector<SearchHit>;

// Of texts of the pages themselves.
void cover_rooms(std::vector<PageHits>& hits, const RoomTexts& rooms,
                 const std::vector<PageKind>& kinds) {
    for (const auto& [page, text] : rooms) {
        const bool is_scan = page < kinds.size() && kinds[page] == PageKind::InvisibleOcrOnly;
        std::map<std::uint64_t, CharacterTable> tables;
        for (const pdf::TextBlock& block : text)
            tables.emplace(block.id, pdf::build_character_table(block.runs));
        for (SearchHit& hit : hits[page]) {
            const auto table = tables.find(hit.block_id);
            // A hit whose block is missing in this second reading, or which reaches beyond its
            // end, keeps the rectangles that it has.
            if (table == tables.end() || hit.end > table->second.size()) continue;
            hit.rects = is_scan ? scanned_rooms(table->second, hit.start, hit.end)
                                : pdf::line_rects(table->second, hit.start, hit.end);
        }
    }
}

// Unless they were found already, as what is drawn mostly reads as it should.
void add_misleading(std::vector<PageHits>& hits, const RoomTexts& texts, const SearchSpec& spec) {
    constexpr std::uint64_t first_id = std::uint64_t{1} << 39;  // none of the page's own
    for (const auto& [page, text] : texts) {
        const PageHits& known = hits[page];
        const auto is_known = [&](const NormRect& rect) {
            // The centre decides, as the rectangles of two readings seldom agree exactly. One from
            // 0.20 to 0.30 has its centre at 0.25 and is known if a hit covers 0.24 to 0.40, given
            // that the heights match as well.
            const float x = rect.x + rect.width / 2, y = rect.y + rect.height / 2;
            return std::ranges::any_of(known, [&](const SearchHit& hit) {
                return std::ranges::any_of(hit.rects, [&](const NormRect& other) {
                    return x >= other.x && x <= other.x + other.width && y >= other.y &&
                           y <= other.y + other.height;
                });
            });
        };
        for (SearchHit& hit : search_page(page, text, spec)) {
            // A hit is left out if each of its rectangles is known, and so is one without
            // rectangles. Hits added in this loop count as known for those after them.
            if (std::ranges::all_of(hit.rects, is_known)) continue;
            hit.block_id += first_id;
            hits[page].push_back(std::move(hit));
        }
    }
}

// Goes on in another paragraph, or on the next page.
bool ends_in_a_word(const pdf::TextBlock& block) {
    std::u32string text;
    for (const pdf::TextRun& run : block.runs)
        text += code_points(run.text);
    while (!text.empty() && u_isUWhiteSpace(static_cast<UChar32>(text.back())))
        text.pop_back();
    constexpr std::u32string_view hyphens = U"-\u00AD\u2010";
    // "exam-" goes on elsewhere, with or without blanks behind it; "12-" and a lone hyphen do not.
    return text.size() > 1 && hyphens.find(text.back()) != hyphens.npos &&
           u_isUAlphabetic(static_cast<UChar32>(text[text.size() - 2]));
}

// A word that is broken where a page or column ends has its rest somewhere at the beginning of a
// paragraph. Which one that is shows only by the word.
class BrokenWords {
  public:
    BrokenWords(const SearchSpec& spec, std::vector<std::vector<SearchHit>>& hits)
        : spec_(spec), hits_(hits) {}

    void look_for_rest(std::size_t page, const pdf::TextBlock& begun, std::size_t next_page,
                       const pdf::PageTextLayout& next) {
        for (const pdf::TextBlock& rest : next) {
            // Any block may hold the rest except the begun one itself. Those without runs are
            // passed over, since look_in puts a line break into the first run.
            if (rest.runs.empty() || (page == next_page && rest.id == begun.id)) continue;
            look_in(page, begun, next_page, rest);
        }
    }

  private:
    void look_in(std::size_t page, const pdf::TextBlock& begun, std::size_t next_page,
                 const pdf::TextBlock& rest) {
        pdf::TextBlock whole = begun;
        whole.runs.insert(whole.runs.end(), rest.runs.begin(), rest.runs.end());
        // Both blocks are searched as one text with a line break between them, as if the word were
        // broken at the end of an ordinary line.
        whole.runs[begun.runs.size()].text.insert(0, 1, '\n');
        const CharacterTable table = pdf::build_character_table(whole.runs);
        const auto border =
            static_cast<std::uint32_t>(pdf::build_character_table(begun.runs).size());
        for (const Span& span : find_in_block(spec_, whole, table)) {
            // Only spans with characters on both sides are wanted; what lies within one block is
            // found by the search of its page. With 10 characters in the begun block, the break is
            // character 10 and the rest begins at 11.
            if (span.start >= border || span.end <= border + 1) continue;
            SearchHit hit = pdf::build_search_hit(page, begun.id, table, span.start, span.end);
            // One span becomes two hits with the same text and snippet, one in each block. With
            // the border at 10, a span from 5 to 14 gives 5 to 10 in the begun block and 0 to 3 in
            // the rest.
            hit.end = border;
            hit.rects = pdf::line_rects(table, span.start, border);
            add(hit);
            hit.page = next_page;
            hit.block_id = rest.id;
            hit.start = 0;
            hit.end = span.end - border - 1;
            hit.rects = pdf::line_rects(table, border + 1, span.end);
            add(hit);
        }
    }

    void add(const SearchHit& hit) {
        const auto place = [](const SearchHit& one) {
            return std::tuple(one.block_id, one.start, one.end);
        };
        // The same beginning may match with several rests, and would otherwise be listed once for
        // each.
        std::vector<SearchHit>& known = hits_[hit.page];
        if (std::ranges::find(known, place(hit), place) == known.end()) known.push_back(hit);
    }

    const SearchSpec& spec_;
    std::vector<std::vector<SearchHit>>& hits_;  // by page
};

std::vector<PageKind> page_kinds(pdf::Engine& engine, const std::string& document_id) {
    const std::size_t count = engine.request(
        pdf::RequestKind::RedactSearch, document_id,
        [](auto& document) { return static_cast<std::size_t>(document.pdfium().page_count()); });
    // Rounded up, so that 40 pages make three parts: 0 to 16, 16 to 32 and 32 to 40. Each task
    // writes to its own part, which needs no lock, and joining the parts in order restores the
    // order of the pages.
    std::vector<std::vector<PageKind>> parts((count + pages_at_once - 1) / pages_at_once);
    run_parallel(parts.size(), [&](std::size_t part, std::size_t) {
        const std::size_t first = part * pages_at_once;
        const std::size_t end = std::min(first + pages_at_once, count);
        const Bytes answer = engine.request_apart(
            pdf::RequestKind::RedactSearch, document_id, "Could not inspect page text.",
            [](pdf::EngineDocument& document, std::size_t from, std::size_t to) {
                // The answer travels as plain bytes, one for each page.
                Bytes kinds;
                for (std::size_t page = from; page < to; ++page)
                    kinds.push_back(static_cast<std::uint8_t>(page_kind(document.pdfium(), page)));
                return kinds;
            },
            first, end);
        for (const std::uint8_t kind : answer)
            parts[part].push_back(static_cast<PageKind>(kind));
    });
    std::vector<PageKind> kinds;
    for (const auto& part : parts)
        kinds.insert(kinds.end(), part.begin(), part.end());
    return kinds;
}

PatternId read_pattern(const nlohmann::json& value) {
    for (const PatternRow& row : pattern_catalogue()) {
        if (read_text(value) == row.name) return row.id;
    }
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
                               // A single phrase becomes a list of one, so that the search has one
                               // case less.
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
                               // A flag that is null counts as off.
                               return !given.is_null() && read_flag(given);
                           };
                           spec.whole_word = flag("wholeWord");
                           spec.case_sensitive = flag("caseSensitive");
                           return spec;
                       });
}

SearchResult search(pdf::Engine& engine, const std::string& document_id, const SearchSpec& spec,
                    const std::string& annotated_id) {
    constexpr pdf::RequestKind kind = pdf::RequestKind::RedactSearch;
    struct PageWords {
        PageHits hits;
        std::vector<pdf::TextBlock> begun;  // their last word goes on elsewhere
    };
    SearchResult result;
    result.pages = page_kinds(engine, document_id);
    auto pages = pdf::map_page_texts<PageWords>(
        engine, kind, document_id, [&](std::size_t page, const pdf::PageTextLayout& text) {
            PageWords found{search_page(page, text, spec), {}};
            std::ranges::copy_if(text, std::back_inserter(found.begun), ends_in_a_word);
            return found;
        });
    std::vector<PageHits> hits;
    // The hits move out, while the begun blocks stay in `pages` for the loop below.
    for (PageWords& page : pages)
        hits.push_back(std::move(page.hits));
    BrokenWords broken(spec, hits);
    for (std::size_t page = 0; page < pages.size(); ++page) {
        // The rest is looked for on the same page, where another column may hold it, and on the
        // next page if there is one.
        for (std::size_t next = page; next < std::min(page + 2, pages.size()); ++next) {
            // Texts are read a second time here, which pages without a broken word are spared.
            if (pages[page].begun.empty()) break;
            const auto text = pdf::read_page_text(engine, kind, document_id, next);
            for (const pdf::TextBlock& block : pages[page].begun)
                broken.look_for_rest(page, block, next, text);
        }
    }
    // Gathered after the broken words, as these may bring the first hit of a page.
    std::set<std::size_t> found;
    for (std::size_t page = 0; page < hits.size(); ++page)
        if (!hits[page].empty()) found.insert(page);
    // This has to come before the other texts are added: it finds the text of a hit by its block
    // id alone, and would take theirs for blocks of the page.
    cover_rooms(hits, read_rooms(engine, kind, document_id, found), result.pages);
    add_misleading(hits, read_misleading_texts(engine, kind, document_id, hits.size()), spec);
    for (const AnnotationText& shown : read_annotation_texts(engine, kind, annotated_id)) {
        if (shown.page >= hits.size()) continue;  // the document has changed meanwhile
        for (SearchHit& hit : search_page(shown.page, shown.text, spec)) {
            // Where the annotation has one place for all of its text, the hit gets that instead of
            // the places of its letters.
            if (shown.whole) hit.rects = {*shown.whole};
            hits[shown.page].push_back(std::move(hit));
            if (shown.whole) break;  // one place, however often the words stand in it
        }
    }
    for (std::vector<SearchHit>& page : hits) {
        // By block and position, so that the parts found later stand among the others. The
        // misleading texts come behind the page's own because of their high ids. Equal hits stay
        // in the order in which they were added.
        std::ranges::stable_sort(page, {}, [](const SearchHit& hit) {
            return std::tuple(hit.block_id, hit.start, hit.end);
        });
        result.hits.insert(result.hits.end(), page.begin(), page.end());
    }
    return result;
}

void write_search_result(JsonWriter& json, const SearchResult& result) {
    json.begin_object().key("hits").begin_array();
    for (const SearchHit& hit : result.hits) {
        // The id is made of the place: the first rectangle of a hit on page 3, in block 7, from 5
        // to 10, is "3:7:5:10:0".
        const std::string place = std::to_string(hit.page) + ":" + std::to_string(hit.block_id) +
                                  ":" + std::to_string(hit.start) + ":" + std::to_string(hit.end) +
                                  ":";
        // A hit that runs over two lines makes two entries, with segments 0 and 1 of 2. One
        // without rectangles is not written.
        for (std::size_t i = 0; i < hit.rects.size(); ++i) {
            json.begin_object();
            json.key("page").value(hit.page);
            write_norm_rect(json.key("rect"), hit.rects[i]);
            json.key("snippet").value(hit.snippet);
            json.key("matched").value(hit.text);
            json.key("id").value(place + std::to_string(i));
            json.key("segment").value(i);
            json.key("segmentCount").value(hit.rects.size());
            json.end_object();
        }
    }
    json.end_array().key("pages").begin_array();
    for (const PageKind kind : result.pages)
        json.value(name_of(kind));
    json.end_array().end_object();
}

}  // namespace orvan::redact
