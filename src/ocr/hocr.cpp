/*
 * Turns hOCR markup into a flat list of words with their boxes, baselines, confidence and line.
 * read_hocr has libxml2 build a tree, empties the words that were still open at the end, and walks
 * the tree with read_elements. The walk hands the nearest enclosing line down to the words, each
 * of which keeps a copy. Measurements come out of title attributes through property, which gives
 * as many numbers as were asked for or none.
 */
#include "hocr.h"

#include <libxml/parser.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <optional>

#include "base/numbers.h"
#include "base/unicode.h"
#include "base/word_list.h"

namespace orvan::ocr {

namespace {

// The view borrows libxml's memory and must not outlive the node or buffer behind it.
std::string_view view(const xmlChar* text) {
    return text != nullptr ? reinterpret_cast<const char*>(text) : std::string_view();
}

// The first numbers of a property in an element's title, such as "bbox 10 20 110 60; x_wconf 87".
// None unless there are so many.
std::optional<std::vector<float>> property(std::string_view title, std::string_view name,
                                           std::size_t count) {
    constexpr std::string_view separators = " ;";
    const std::size_t at = title.find(name);
    if (at == title.npos) return std::nullopt;
    title.remove_prefix(at + name.size());
    std::vector<float> numbers;
    while (numbers.size() < count) {
        // When nothing but separators is left, the search gives npos; the minimum turns that into
        // the remaining length, as remove_prefix must not go past the end.
        title.remove_prefix(std::min(title.find_first_not_of(separators), title.size()));
        const std::string_view text = title.substr(0, title.find_first_of(separators));
        const auto number = parse_number<float>(text);
        if (!number || !std::isfinite(*number)) return std::nullopt;
        numbers.push_back(*number);
        title.remove_prefix(text.size());
    }
    return numbers;
}

// Lines that stand upright have no baseline or one that is steeper than any text. They are read
// downwards, unless the turn is told.
Running running_of(std::string_view title, const PixelBox& box,
                   const std::optional<std::vector<float>>& baseline) {
    if (const auto angle = property(title, "textangle", 1)) {
        constexpr Running turned[] = {Running::Right, Running::Up, Running::Left, Running::Down};
        // Counts quarter turns, and the mask wraps them into the table: 90 gives 1, Up; 270 gives
        // 3, Down; -90 gives -1, which the mask also makes 3.
        return turned[std::lround(angle->front() / 90) & 3];
    }
    const bool has_level_baseline = baseline && std::abs(baseline->front()) <= 1;
    // A missing baseline alone does not make a line upright; its box must also be higher than
    // wide.
    return !has_level_baseline && box.height() > box.width() ? Running::Down : Running::Right;
}

Line read_line(std::string_view title, const PixelBox& box) {
    Line line{.box = box};
    const auto baseline = property(title, "baseline", 2);
    line.running = running_of(title, box, baseline);
    if (baseline && line.running == Running::Right) {
        line.slope = (*baseline)[0];
        line.offset = (*baseline)[1];
    }
    const auto size = property(title, "x_size", 1);
    const auto descent = property(title, "x_descenders", 1);
    if (size && size->front() > 0) line.size = size->front();
    // Needs the size from the line before: std::clamp requires an upper limit that is not below
    // the lower one. With size 30, descenders of 20 become 15, and negative ones become 0.
    if (descent && line.size > 0) line.descent = std::clamp(descent->front(), 0.0F, line.size / 2);
    return line;
}

// An attribute without a value has no child node and reads as empty, like a missing one.
std::string_view attribute(const xmlNode* element, const char* name) {
    const xmlAttr* found = xmlHasProp(element, reinterpret_cast<const xmlChar*>(name));
    return found != nullptr && found->children != nullptr ? view(found->children->content) : "";
}

std::string text_of(const xmlNode* element) {
    // libxml2 returns a new copy with the text of nested elements joined, which has to be released
    // with xmlFree. The string is made before that happens.
    const std::unique_ptr<xmlChar, void (*)(void*)> text(xmlNodeGetContent(element), xmlFree);
    return std::string(trimmed(view(text.get())));
}

// Elements that stand side by side in a line.
void read_elements(const xmlNode* element, const Line& line, std::vector<Word>& words) {
    for (; element != nullptr; element = element->next) {
        if (element->type != XML_ELEMENT_NODE) continue;
        const std::string_view kind = attribute(element, "class");
        const std::string_view title = attribute(element, "title");
        const auto corners = property(title, "bbox", 4);
        const PixelBox box =
            corners ? PixelBox{(*corners)[0], (*corners)[1], (*corners)[2], (*corners)[3]}
                    : PixelBox();
        if (kind == "ocrx_word") {
            constexpr float usual_confidence = 95;
            const auto confidence = property(title, "x_wconf", 1);
            // The baseline is taken at the word's left edge. With a line box from x 10 and bottom
            // 60, offset -5 and slope 0.01, a word starting at x 110 gets 60 - 5 + 1 = 56.
            const Word word{
                .text = text_of(element),
                .box = box,
                .baseline = line.box.y1 + line.offset + line.slope * (box.x0 - line.box.x0),
                .confidence = confidence ? confidence->front() : usual_confidence,
                .line = line};
            // A word without a box or without text is dropped; read_hocr relies on this for the
            // words it empties.
            if (corners && !word.text.empty()) words.push_back(word);
            continue;
        }
        const bool is_line =
            corners && has_word("ocr_line ocr_header ocr_caption ocr_textfloat", kind);
        // Elements that are no line pass on the one around them, so a word nested deeper still
        // gets its line.
        read_elements(element->children, is_line ? read_line(title, box) : line, words);
    }
}

}  // namespace

std::vector<Word> read_hocr(std::string_view hocr) {
    // xmlParseChunk takes the length as an int, so longer input gives no words rather than a wrong
    // length.
    if (hocr.size() > std::numeric_limits<int>::max()) return {};
    const std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxtPtr)> parser(
        xmlCreatePushParserCtxt(nullptr, nullptr, nullptr, 0, nullptr), xmlFreeParserCtxt);
    if (!parser) return {};
    // Its document type names a file on the network, which nobody needs.
    xmlCtxtUseOptions(parser.get(), XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING);
    xmlParseChunk(parser.get(), hocr.data(), static_cast<int>(hocr.size()), 1);
    // Freeing the parser does not free the tree it built, so the tree needs an owner of its own.
    const std::unique_ptr<xmlDoc, void (*)(xmlDocPtr)> document(parser->myDoc, xmlFreeDoc);
    // A word in which the markup breaks off does not count.
    for (xmlNode* open = parser->node; open != nullptr; open = open->parent) {
        // The parser's current node is the innermost element still open, and its parents are open
        // too. The way up ends at the document node, which has no attributes.
        if (attribute(open, "class") == "ocrx_word") xmlNodeSetContent(open, nullptr);
    }
    std::vector<Word> words;
    if (document) read_elements(document->children, {}, words);
    return words;
}

}  // namespace orvan::ocr
