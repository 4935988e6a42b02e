/*
 * Takes words that a redaction has removed from the pages out of the manifest's templates as well.
 * header_footer_words reads the words under each entry's marks, once before the redaction and once
 * after it, and forget_words compares the two page by page, so the pages must keep their order in
 * between. Template words are matched one at a time by reads_like_template, so that one with
 * "{page}" in it fits whatever number stands on the page.
 */
#include "header_footer_words.h"

#include <algorithm>
#include <sstream>

#include "header_footer_sections.h"
#include "header_footer_text.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"

namespace orvan::stamp_content {

namespace {

std::vector<std::string> words_of(const std::string& text) {
    std::istringstream in(text);
    std::vector<std::string> words;
    for (std::string word; in >> word;)
        words.push_back(word);
    return words;
}

// Whether a word of a template is more than signs and what stands for a number or the date. A
// number that goes from one page still counts the others.
bool tells_something(std::string word) {
    // "{page}/{pages}" leaves "/" and tells nothing; "p.{page}" leaves "p." and does. Any byte
    // beyond ASCII counts as a letter.
    for (const std::string_view token : {"{page}", "{pages}", "{date}"})
        for (std::size_t at = 0; (at = word.find(token)) != word.npos;)
            word.erase(at, token.size());
    return std::ranges::any_of(word, [](unsigned char c) {
        return c >= 0x80 || (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') ||
               (c >= 'a' && c <= 'z');
    });
}

using Words = std::multiset<std::string>;

// What is left of a template without the words that no longer stand where they stood, or nowhere.
std::string left_of(const std::string& text, const Words& gone, const Words& there,
                    const std::string& date) {
    std::string left;
    for (const std::string& word : words_of(text)) {
        const auto reads_so = [&](const std::string& one) {
            return reads_like_template(one, word, date);
        };
        // With the template "Draft {page} plan", "plan" gone and "Draft" and "1" still there,
        // "Draft {page}" is left. Being gone from one page outweighs standing on another, as the
        // template serves all of them.
        if (tells_something(word) &&
            (std::ranges::any_of(gone, reads_so) || std::ranges::none_of(there, reads_so))) {
            continue;
        }
        left += (left.empty() ? "" : " ") + word;
    }
    return left;
}

}  // namespace

HeaderFooterWords header_footer_words(const pdfobj::Document& document) {
    HeaderFooterWords found;
    if (!read_header_footer_manifest(document)) return found;
    // Widths of zero will do, as the letters are used here and not their places.
    pdfobj::FontTable fonts([](const std::string&, char32_t) { return 0.0; });
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    for (std::size_t index = 0; index < pages.size(); ++index) {
        const std::string content = pdfobj::page_content(pages[index]).text;
        for (const MarkedSection& section : marked_sections(pages[index], content)) {
            const auto painting = pdfobj::read_painting(pages[index], section.in(content), fonts);
            // Makes the key even if the section has no words; forget_words keeps an entry for its
            // key alone.
            auto& words = found[{section.entry_id, index}];
            for (const pdfobj::PaintedText& text : painting.texts)
                for (std::string& word : words_of(letters_of(text)))
                    words.insert(std::move(word));
        }
    }
    return found;
}

void forget_words(HeaderFooterManifest& manifest, const HeaderFooterWords& before,
                  const HeaderFooterWords& after) {
    // Nothing on the pages tells what became of an entry without marked sections, so its templates
    // cannot be checked and it goes as a whole.
    std::erase_if(manifest.entries, [&](const HeaderFooterEntry& entry) {
        return std::ranges::none_of(
            before, [&](const auto& known) { return known.first.first == entry.id; });
    });
    for (HeaderFooterEntry& entry : manifest.entries) {
        Words gone;
        Words there;
        for (const auto& [place, words] : before) {
            if (place.first != entry.id) continue;
            const auto found = after.find(place);
            // A page whose sections are all gone has lost all its words.
            const Words left = found == after.end() ? Words() : found->second;
            // Counts matter: if "plan" stood twice on a page and now stands once, it is gone,
            // though it is also in `there`.
            std::ranges::copy_if(words, std::inserter(gone, gone.end()), [&](const auto& word) {
                return left.count(word) < words.count(word);
            });
            there.insert(left.begin(), left.end());
        }
        for (auto& text : entry.spec.texts) {
            if (!text) continue;
            *text = left_of(*text, gone, there, entry.applied_date);
            if (text->empty()) text.reset();
        }
    }
}

}  // namespace orvan::stamp_content
