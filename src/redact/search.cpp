#include "search.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

#include "base/app_error.h"
#include "base/json_records.h"
#include "base/packed_values.h"
#include "base/parallel.h"
#include "base/unicode.h"
#include "pdf/text/folding.h"
#include "pdf/text/line_rects.h"
#include "pdf/text/page_texts.h"

namespace orvan::redact {

namespace {

using pdf::CharacterTable;
using pdf::SearchHit;

constexpr char32_t soft_hyphen = 0xAD;
constexpr std::size_t pages_at_once = 16;

struct Span {
    std::uint32_t start = 0;  // in the block's text
    std::uint32_t end = 0;
    auto operator<=>(const Span&) const = default;
};
using Spans = std::set<Span>;

// Some programs write the hyphens of their words as soft ones, which mean nothing elsewhere.
bool has_soft_hyphens(const CharacterTable& table) {
    return std::any_of(table.begin(), table.end(),
                       [](const pdf::TextCharacter& c) { return c.code == soft_hyphen; });
}

pdf::TextBlock with_plain_hyphens(const pdf::TextBlock& block) {
    pdf::TextBlock plain = block;
    for (pdf::TextRun& run : plain.runs) {
        std::string text;
        for (const char32_t code : code_points(run.text))
            append_utf8(text, code == soft_hyphen ? U'-' : code);
        run.text = text;
    }
    return plain;
}

void find_phrases(const std::vector<std::string>& phrases, const SearchSpec& spec,
                  const pdf::TextBlock& block, Spans& spans) {
    for (const std::string& phrase : phrases) {
        const pdf::TextQuery query(phrase, spec.case_sensitive, spec.whole_word);
        for (const pdf::TextMatch& match : query.find_in(block))
            spans.insert({match.start, match.start + match.length});
    }
}

// The block's text as patterns are looked for in it. A number or address that is broken at the end
// of a line is found only when nothing is put in between.
struct PassText {
    std::string text;
    std::vector<std::uint32_t> sources;  // for each byte the character it comes from
};

enum class LineEnds { Blanks, Joined };
enum class SoftHyphens { Nothing, Hyphens };

PassText pass_text(const CharacterTable& table, LineEnds line_ends, SoftHyphens soft_hyphens) {
    std::u32string codes;
    for (const pdf::TextCharacter& character : table) {
        const bool counts = soft_hyphens == SoftHyphens::Hyphens && character.code == soft_hyphen;
        codes += counts ? U'-' : character.code;
    }
    const pdf::FoldedText folded = pdf::fold_text(codes, true, pdf::Lines::OfAQuery);
    const auto ends_line = [&](std::uint32_t at) {
        for (; at < codes.size() && u_isUWhiteSpace(static_cast<UChar32>(codes[at])); ++at) {
            if (codes[at] == U'\n') return true;
        }
        return false;
    };
    PassText pass;
    for (std::size_t i = 0; i < folded.codes.size(); ++i) {
        const std::uint32_t source = folded.sources[i];
        const bool is_left_out =
            folded.codes[i] == U' ' && line_ends == LineEnds::Joined && ends_line(source);
        if (is_left_out) continue;
        append_utf8(pass.text, folded.codes[i]);
        pass.sources.resize(pass.text.size(), source);
    }
    return pass;
}

void find_patterns(PatternId pattern, const CharacterTable& table, Spans& spans) {
    const auto search = [&](LineEnds line_ends, SoftHyphens soft_hyphens) {
        const PassText pass = pass_text(table, line_ends, soft_hyphens);
        for (const PatternMatch& match : find_pattern(pattern, pass.text))
            spans.insert({pass.sources[match.begin], pass.sources[match.end - 1] + 1});
    };
    const bool twice = has_soft_hyphens(table);
    for (const LineEnds line_ends : {LineEnds::Blanks, LineEnds::Joined}) {
        search(line_ends, SoftHyphens::Nothing);
        if (twice) search(line_ends, SoftHyphens::Hyphens);
    }
}

// Recognition knows where a word lies in the picture, but not where its letters do.
void cover_scanned_words(SearchHit& hit, const CharacterTable& table) {
    const auto is_blank = [&](std::size_t i) {
        return !table[i].box || u_isUWhiteSpace(static_cast<UChar32>(table[i].code));
    };
    std::size_t start = hit.start, end = hit.end;
    while (start > 0 && !is_blank(start - 1))
        --start;
    while (end < table.size() && !is_blank(end))
        ++end;
    hit.rects = pdf::line_rects(table, start, end);
    for (NormRect& rect : hit.rects)
        rect = with_scanned_edges(rect);
}

std::vector<SearchHit> search_page(std::size_t page, const pdf::PageTextLayout& text,
                                   const SearchSpec& spec, PageKind kind) {
    std::vector<SearchHit> hits;
    for (const pdf::TextBlock& block : text) {
        const CharacterTable table = pdf::build_character_table(block.runs);
        Spans spans;
        if (const auto* phrases = std::get_if<std::vector<std::string>>(&spec.query)) {
            find_phrases(*phrases, spec, block, spans);
            if (has_soft_hyphens(table)) {
                find_phrases(*phrases, spec, with_plain_hyphens(block), spans);
            }
        } else {
            find_patterns(std::get<PatternId>(spec.query), table, spans);
        }
        for (const Span& span : spans) {
            hits.push_back(pdf::build_search_hit(page, block.id, table, span.start, span.end));
            if (kind == PageKind::InvisibleOcrOnly) cover_scanned_words(hits.back(), table);
        }
    }
    std::stable_sort(hits.begin(), hits.end(), [](const SearchHit& a, const SearchHit& b) {
        return std::tie(a.block_id, a.start, a.end) < std::tie(b.block_id, b.start, b.end);
    });
    return hits;
}

std::vector<PageKind> page_kinds(pdf::Engine& engine, const std::string& document_id) {
    const std::size_t count = engine.request(
        pdf::RequestKind::RedactSearch, document_id,
        [](auto& document) { return static_cast<std::size_t>(document.pdfium().page_count()); });
    std::vector<std::vector<PageKind>> parts((count + pages_at_once - 1) / pages_at_once);
    run_parallel(parts.size(), [&](std::size_t part, std::size_t) {
        const std::size_t first = part * pages_at_once;
        const std::size_t end = std::min(first + pages_at_once, count);
        const Bytes answer = engine.request_apart(
            pdf::RequestKind::RedactSearch, document_id, "Could not inspect page text.",
            [](pdf::EngineDocument& document, std::size_t from, std::size_t to) {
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
                               return !given.is_null() && read_flag(given);
                           };
                           spec.whole_word = flag("wholeWord");
                           spec.case_sensitive = flag("caseSensitive");
                           return spec;
                       });
}

SearchResult search(pdf::Engine& engine, const std::string& document_id, const SearchSpec& spec) {
    SearchResult result;
    result.pages = page_kinds(engine, document_id);
    const auto pages = pdf::map_page_texts<std::vector<SearchHit>>(
        engine, pdf::RequestKind::RedactSearch, document_id,
        [&](std::size_t page, const pdf::PageTextLayout& text) {
            const bool is_known = page < result.pages.size();
            return search_page(page, text, spec,
                               is_known ? result.pages[page] : PageKind::Searchable);
        });
    for (const std::vector<SearchHit>& page : pages)
        result.hits.insert(result.hits.end(), page.begin(), page.end());
    return result;
}

void write_search_result(JsonWriter& json, const SearchResult& result) {
    json.begin_object().key("hits").begin_array();
    for (const SearchHit& hit : result.hits) {
        const std::string place = std::to_string(hit.page) + ":" + std::to_string(hit.block_id) +
                                  ":" + std::to_string(hit.start) + ":" + std::to_string(hit.end) +
                                  ":";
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
