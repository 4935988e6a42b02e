/*
 * Removes words from what content streams and records say besides their visible letters. For
 * layers that are off, HiddenTexts joins the hidden letters of a page or form into one text,
 * remembers which letter each sign came from, and cuts the letters of the words the visitor picks.
 * Notes does the same for comments and property lists, by rewriting the stream around them.
 * Records are parsed as JSON, changed string by string and written out again. In each case no
 * answer from the visitor means that nothing is written back.
 */
#include "content_texts.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>
#include <vector>

#include "base/unicode.h"
#include "pdf/drawn_fonts.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/shown_layers.h"
#include "pdfobj/text_string.h"
#include "redact/cutting/text_cut.h"
#include "redact/words/compared_words.h"

namespace orvan::redact {

namespace {

using pdfobj::PagePainting;
using pdfobj::PaintedText;
using Json = nlohmann::ordered_json;

// Gives null for a text that doesn't start with a brace, and a discarded value, not an exception,
// for broken JSON. Neither is an object, which is_record relies on.
Json parsed_record(const std::string& text) {
    if (!text.starts_with('{')) return {};
    return Json::parse(text, nullptr, false);
}

// Other things may refer to a record by these, so changed_record passes over them.
bool is_key(const std::string& member) {
    return member == "id" || member == "uuid";
}

class HiddenTexts {
  public:
    HiddenTexts(const pdfobj::Document& document, const ChangeText& visit)
        : shown_(document), fonts_(pdf::drawn_letters), visit_(visit) {}

    // The content of a page or form without these words; none when it has none. `holder` has its
    // resources, and `is_hidden` says that all of it lies in such a layer.
    std::optional<std::string> remaining(QPDFObjectHandle holder, const std::string& content,
                                         bool is_hidden) {
        // A page may get its resources from a node above it in the page tree.
        QPDFObjectHandle resources = pdfobj::inherited(holder, "/Resources");
        if (!is_hidden && !names_hidden_layer(resources)) return std::nullopt;
        const PagePainting painting = pdfobj::read_painting(holder, content, fonts_);
        // said and places grow together: places[i] is the number of the letter that sign i came
        // from. Letters that are seen are counted too, though they add no sign. If a seen letter
        // comes first, then a hidden glyph that reads "fi" and a hidden "x", said is "fix" and
        // places is 1, 1, 2.
        std::u32string said;
        std::vector<std::size_t> places;  // of each sign among all letters
        std::size_t count = 0;
        for (const PaintedText& text : painting.texts) {
            const bool is_seen = !is_hidden && !lies_in_hidden_layer(painting, text, resources);
            for (const pdfobj::TextElement& element :
                 pdfobj::text_elements(text.operand, *text.state->font)) {
                if (element.is_letter && !is_seen) said += text.state->font->text(element.code);
                // A wide gap stands for a space that was never written: -250 adds one, -120 does
                // not.
                constexpr double between_words = -200;
                if (!element.is_letter && element.gap < between_words) said += U' ';
                // A space takes the number of the letter that comes next, for count has not moved
                // on yet.
                places.resize(said.size(), count);
                count += element.is_letter;
            }
            if (!text.is_followed) said += U' ';
            places.resize(said.size(), count);
        }
        std::set<std::size_t> gone;
        for_each_word(said, [&](const std::u32string& word, std::size_t begin, std::size_t end) {
            const auto first = places.begin() + static_cast<std::ptrdiff_t>(begin);
            const auto last = places.begin() + static_cast<std::ptrdiff_t>(end);
            // A letter may belong to a word and to a pair. Once a word of the pair has gone, the
            // pair no longer stands there and need not be asked about.
            const bool has_gone =
                std::any_of(first, last, [&](std::size_t place) { return gone.contains(place); });
            if (is_pair(word) && has_gone) return;  // because of one of them
            // Passes the signs as they stand in the content, and not the word that for_each_word
            // made of them.
            if (visit_(utf8_of(std::u32string_view(said).substr(begin, end - begin))))
                gone.insert(first, last);
        });
        if (gone.empty()) return std::nullopt;
        // Must run in step with count above, with one question for each letter in the same order.
        // Otherwise the cut would hit other letters than those of the words.
        std::size_t next = 0;  // letters are judged one after the other
        ContentCuts cuts;
        CutSequences sequences;
        std::u32string removed;
        // The place of a letter on the page plays no part here, so the matrix is the identity and
        // the arguments of the question are ignored.
        cut_texts(
            painting, Matrix(), [&](auto&&...) { return gone.contains(next++); }, cuts, sequences,
            removed);
        return remaining_content(holder, content, painting, cuts, fonts_);
    }

    // A missing entry is no dictionary and so counts as not off.
    bool is_off(QPDFObjectHandle layer) const {
        return layer.isDictionary() && !shown_.contains(layer);
    }

  private:
    bool names_hidden_layer(QPDFObjectHandle resources) const {
        // Spares reading the painting of a page whose resources name no layer that is off.
        return std::ranges::any_of(pdfobj::values_of(pdfobj::entry_of(resources, "/Properties")),
                                   [&](const QPDFObjectHandle& layer) { return is_off(layer); });
    }

    bool lies_in_hidden_layer(const PagePainting& painting, const PaintedText& text,
                              QPDFObjectHandle resources) const {
        // Climbs from the innermost mark to the outermost, where the parent is negative. One layer
        // that is off is enough to hide the text, even if marks of other kinds lie between.
        for (int at = text.mark; at >= 0;) {
            const pdfobj::Mark& mark = painting.marks[static_cast<std::size_t>(at)];
            if (mark.tag == "/OC" &&
                is_off(pdfobj::resource(resources, "/Properties", mark.properties)))
                return true;
            at = mark.parent;
        }
        return false;
    }

    const pdfobj::ShownLayers shown_;
    pdfobj::FontTable fonts_;
    const ChangeText& visit_;
};

// Keeps three positions in step: seen_ is the end of the last operation read, copied_ the end of
// what out_ already covers, and out_ the new content up to there.
class Notes {
  public:
    Notes(std::string_view content, const ChangeText& visit) : content_(content), visit_(visit) {}

    std::optional<std::string> changed() {
        pdfobj::for_each_operation(content_, [this](const pdfobj::Operation& operation) {
            // The gap before an operation comes before its properties, so that replacements are
            // made from front to back.
            read_comment(operation.begin);
            if (operation.name == "BDC" || operation.name == "DP") read_properties(operation);
            seen_ = operation.end;
            return true;
        });
        // A comment may also follow the last operation.
        read_comment(content_.size());
        if (copied_ == 0) return std::nullopt;
        return out_ + std::string(content_.substr(copied_));
    }

  private:
    // What stands between two operations.
    void read_comment(std::size_t end) {
        const std::string_view comment = content_.substr(seen_, end - seen_);
        if (comment.find('%') != comment.npos && says_word(comment)) replace(seen_, end, "\n");
    }

    void read_properties(const pdfobj::Operation& operation) {
        const auto& operands = operation.operands;
        // A property list may also be given by name; then the last operand is no dictionary, and
        // the operation stays as it is.
        if (operands.size() < 2 || !operands.back().starts_with("<<")) return;
        // Keys and values stand in a row, as in an array.
        const std::string entries = "[" + std::string(operands.back().substr(2));
        std::string remaining;
        bool is_changed = false;
        for (const std::string_view entry : pdfobj::array_elements(entries)) {
            const bool is_text = entry[0] == '(' || (entry[0] == '<' && !entry.starts_with("<<"));
            // Keys and numbers are passed on untouched, so the visitor is asked about strings
            // alone.
            const bool goes = is_text && says_word(pdfobj::string_operand(entry));
            is_changed |= goes;
            remaining += goes ? "()" : std::string(entry) + ' ';
        }
        if (!is_changed) return;
        // Writes the whole operation anew: /Span <</Alt (x)>> BDC becomes /Span<</Alt ()>>BDC when
        // x has to go.
        replace(operation.begin, operation.end,
                std::string(operands[0]) + "<<" + remaining + ">>" + std::string(operation.name));
    }

    bool says_word(std::string_view text) const {
        return visit_(pdfobj::decode_text(std::string(text))).has_value();
    }

    void replace(std::size_t begin, std::size_t end, const std::string& text) {
        // With copied_ at 10 and a replacement for 25 to 30, this adds signs 10 to 24 and the new
        // text, and the next copy starts at 30.
        out_ += std::string(content_.substr(copied_, begin - copied_)) + text;
        copied_ = end;
    }

    std::string_view content_;
    const ChangeText& visit_;
    std::string out_;
    std::size_t copied_ = 0;
    std::size_t seen_ = 0;
};

}  // namespace

std::optional<std::string> changed_notes(std::string_view content, const ChangeText& visit) {
    // Most contents have none, and this saves reading them.
    if (content.find("<<") == content.npos && content.find('%') == content.npos) {
        return std::nullopt;
    }
    return Notes(content, visit).changed();
}

void visit_hidden_layers(const pdfobj::Document& document, const ChangeText& visit) {
    // Without this entry the document has no layers to switch.
    if (!document.catalog().hasKey("/OCProperties")) return;
    HiddenTexts texts(document, visit);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        const std::string content = pdfobj::page_content(page).text;
        if (const auto remaining = texts.remaining(page, content, false))
            pdfobj::set_page_content(document, page, {*remaining});
    }
    // Forms are drawn from pages or other forms and have content of their own. A form may also be
    // put in a layer as a whole, by its own /OC entry, and then all its letters count as hidden.
    for (QPDFObjectHandle form : pdfobj::reachable_objects(document)) {
        Bytes data;
        if (!form.isFormXObject() || !pdfobj::append_decoded_data(data, form)) continue;
        const std::string content(as_text(data));
        const bool is_hidden = texts.is_off(form.getDict().getKey("/OC"));
        // The dictionary of the form is the holder, for its resources are listed there.
        if (const auto remaining = texts.remaining(form.getDict(), content, is_hidden))
            pdfobj::replace_data(form, as_bytes(*remaining));
    }
}

bool is_record(const std::string& text) {
    return parsed_record(text).is_object();
}

std::optional<std::string> changed_record(const std::string& record, const ChangeText& change) {
    Json whole = parsed_record(record);
    bool is_changed = false;
    // Pointers into the record, still to be read. They stay valid because a change puts one string
    // in the place of another and doesn't resize an object or array.
    std::vector<Json*> open{&whole};
    while (!open.empty()) {
        Json& value = *open.back();
        open.pop_back();
        if (value.is_string()) {
            const auto other = change(value.get<std::string>());
            if (!other) continue;
            value = *other;
            is_changed = true;
        } else if (value.is_object()) {
            for (auto& [member, part] : value.items())
                if (!is_key(member)) open.push_back(&part);
        } else if (value.is_array()) {
            for (Json& part : value)
                open.push_back(&part);
        }
    }
    if (!is_changed) return std::nullopt;
    // Written on one line, with signs beyond ASCII kept as they are. Broken UTF-8 is replaced,
    // where the default would throw.
    return whole.dump(-1, ' ', false, Json::error_handler_t::replace);
}

}  // namespace orvan::redact
