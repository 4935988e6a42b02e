/*
 * Leads a visitor through the texts of a document outside the plain drawing of letters, tells it
 * whether people see each one, and writes back what it answers. visit_texts takes the reachable
 * objects one by one; Holder reads a single dictionary or array and puts those within it on a
 * stack that both share. Strings, scripts, addresses and records each have their own way of being
 * read and changed. Names by which things are found come afterwards, tree by tree, because they
 * have to stay distinct and match what refers to them.
 */
#include "file_texts.h"

#include <algorithm>
#include <set>

#include "base/word_list.h"
#include "content_texts.h"
#include "form_names.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/text_string.h"
#include "redact/cutting/content_traces.h"
#include "redact/traces/metadata_packet.h"
#include "redact/traces/private_copies.h"
#include "redact/words/text_readings.h"

namespace orvan::redact {

namespace {

using pdfobj::ObjectSet;
using VisitText = std::function<std::optional<std::string>(TextPlace, const std::string&)>;

// Dates, keys, and what only programs read.
constexpr std::string_view keys_without_text =
    "/Dests /ModDate /Lang /M /Contents /CreationDate /Registry /Ordering /Cert /Signature "
    "/ColorSpace /DA";
// What annotations and fields have besides what people see of them.
constexpr std::string_view unseen_keys = "/TU /TM /D /Dest /A /AA /PA /NM /FS /DV";

// A field without /FT may be a mere branch that groups others, known by having both a name and
// children. A widget counts as well, even when its name stands in its parent.
bool is_field(QPDFObjectHandle dictionary) {
    return dictionary.hasKey("/FT") || (dictionary.hasKey("/T") && dictionary.hasKey("/Kids")) ||
           dictionary.getKey("/Subtype").isNameAndEquals("/Widget");
}

// Viewers fill the window of a comment with the comment's own text.
bool is_unseen(QPDFObjectHandle annotation) {
    return pdfobj::is_hidden(annotation) || annotation.getKey("/Subtype").isNameAndEquals("/Popup");
}

// The visitor gets the whole stream as one text. Any answer empties the stream, since a change
// inside it could break a format that isn't known here.
void visit_private(QPDFObjectHandle stream, const ChangeText& change) {
    Bytes data;
    pdfobj::append_decoded_data(data, stream);
    if (change(pdfobj::decode_text(std::string(as_text(data))))) pdfobj::replace_data(stream, {});
}

void visit_content(QPDFObjectHandle stream, const ChangeText& change) {
    Bytes data;
    if (!pdfobj::append_decoded_data(data, stream)) return;
    if (const auto other = changed_notes(as_text(data), change))
        pdfobj::replace_data(stream, as_bytes(*other));
}

void visit_metadata(QPDFObjectHandle stream, const ChangeText& change) {
    QPDFObjectHandle type = stream.getDict().getKey("/Type");
    // Either mark is enough, as a packet may carry just one of them.
    const bool is_metadata = type.isNameAndEquals("/Metadata") ||
                             stream.getDict().getKey("/Subtype").isNameAndEquals("/XML");
    if (!is_metadata) return;
    if (const auto other = changed_metadata(packet_text(stream), change))
        pdfobj::replace_data(stream, as_bytes(*other));
}

// A stretch of a script from begin up to, but without, end.
struct Part {
    std::size_t begin, end;
};

// The next words between quotes or in a comment.
Part next_words(std::string_view script, std::size_t place) {
    // A search that finds no end gives npos, which becomes the end of the script, so an unclosed
    // comment or string runs to there.
    const auto until = [&](std::size_t begin, std::size_t end) {
        return Part{begin, std::min(end, script.size())};
    };
    for (; place < script.size(); ++place) {
        const std::string_view two = script.substr(place, 2);
        if (two == "//") return until(place + 2, script.find_first_of("\r\n", place));
        if (two == "/*") return until(place + 2, script.find("*/", place + 2));
        if (two[0] != '"' && two[0] != '\'' && two[0] != '`') continue;
        std::size_t end = place + 1;
        // A backslash takes the next sign with it, so an escaped quote doesn't end the string. The
        // step of two may pass the end of the script, which until() puts right.
        while (end < script.size() && script[end] != two[0])
            end += script[end] == '\\' ? 2 : 1;
        return until(place + 1, end);
    }
    return {place, place};
}

std::optional<std::string> changed_script(const std::string& script, const ChangeText& change) {
    std::string out;
    std::size_t copied = 0;
    // Starting one past the end steps over the closing quote, which would otherwise open a new
    // string. A part that begins at or behind the end of the script means that none is left.
    for (Part part = next_words(script, 0); part.begin < script.size();
         part = next_words(script, part.end + 1)) {
        const auto other = change(script.substr(part.begin, part.end - part.begin));
        if (!other) continue;
        out += script.substr(copied, part.begin - copied) + *other;
        copied = part.end;
    }
    // A part starts behind a quote or comment sign, so a replaced one can't end at 0.
    if (copied == 0) return std::nullopt;
    return out + script.substr(copied);
}

// Of an action that opens a web page or a letter: without the parts that many addresses share.
std::string words_of_address(std::string_view address) {
    const std::size_t scheme = address.find(':');
    if (scheme != address.npos) address.remove_prefix(scheme + 1);
    while (address.starts_with('/'))
        address.remove_prefix(1);
    if (address.starts_with("www.")) address.remove_prefix(4);
    // Escapes are resolved after the front is trimmed, so that words separated by %20 are read as
    // words.
    std::string words = unescaped(address, '%');
    const std::size_t host_end = std::min(words.find_first_of("/?#"), words.size());
    const std::size_t country = words.rfind('.', host_end);  // or ".com"
    constexpr std::size_t longest = 5;
    // The ending goes when it has at most five signs with its dot: ".info" has five and goes,
    // ".museum" has seven and stays. Without a dot, country is npos and nothing is erased.
    if (country < host_end && host_end - country <= longest) {
        words.erase(country, host_end - country);
    }
    return words;
}

ObjectSet contents_of_pages(const pdfobj::Document& document) {
    ObjectSet contents;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        contents.merge(content_streams(page));
    return contents;
}

// One entry of the stack in visit_texts. The place is handed down from the holder around it, and
// is Said for an object of the document.
struct Open {
    QPDFObjectHandle holder;  // an object, or a dictionary or array within it
    TextPlace place = TextPlace::Said;
    bool lists_names = false;  // which are read from their trees
};

// The texts of one dictionary or array, and what stands within it.
class Holder {
  public:
    Holder(const Open& open, std::vector<Open>& opened, const ObjectSet& annotations,
           const VisitText& visit)
        : holder_(open.holder),
          open_(open),
          opened_(opened),
          annotations_(annotations),
          visit_(visit) {}

    void visit() {
        if (holder_.isArray()) visit_items();
        if (holder_.isDictionary()) visit_entries();
    }

  private:
    void visit_items() {
        // The colours of a picture.
        if (holder_.getArrayNItems() > 0 && holder_.getArrayItem(0).isNameAndEquals("/Indexed")) {
            return;
        }
        for (int i = 0; i < holder_.getArrayNItems(); ++i) {
            QPDFObjectHandle item = holder_.getArrayItem(i);
            // Changing a name here would leave the tree out of order; visit_names does it for the
            // tree as a whole.
            if (open_.lists_names && item.isString()) continue;
            read(item, open_.place,
                 [&](const QPDFObjectHandle& changed) { holder_.setArrayItem(i, changed); });
        }
    }

    void visit_entries() {
        bool is_changed = false;
        // The map is a copy, so entries may be replaced or removed during the loop.
        for (const auto& [name, entry] : holder_.getDictAsMap()) {
            const std::string& key = name;
            QPDFObjectHandle value = entry;
            const TextPlace place = place_of(key);
            // Of the trailer, where it holds bytes and no text.
            const bool is_key_of_file = key == "/ID" && holder_.hasKey("/Root");
            if (key == "/URI" && value.isString()) continue;  // read with what leads to it
            // In an annotation this is its text, while in a page it leads to the drawing and in a
            // signature it holds bytes.
            const bool is_comment = key == "/Contents" && holder_.hasKey("/Subtype");
            // In a shown place even the keys listed as having no text are read.
            const bool has_text =
                place == TextPlace::Shown || is_comment || !has_word(keys_without_text, key);
            if (is_key_of_file || !has_text) continue;
            const auto replace = [&](const QPDFObjectHandle& changed) {
                holder_.replaceKey(key, changed);
                is_changed = true;
            };
            if (value.isArray() && (key == "/Names" || key == "/Limits")) {
                opened_.push_back({value, place, true});
            } else if (key == "/JS") {
                read_script(value, replace);
            } else if ((key == "/D" || key == "/Dest") && value.isName()) {
                // A link to a place by its name. visit_older_names offers the same name, slash
                // included, so the visitor must answer the same both times or the link loses its
                // target.
                if (const auto other = visit_(place, value.getName())) {
                    replace(QPDFObjectHandle::newName(*other));
                }
            } else if ((key == "/Producer" || key == "/Creator") && value.isString()) {
                // A gap in a name that everybody knows would tell the word.
                if (visit_(place, pdfobj::decode_text(value.getStringValue()))) {
                    holder_.removeKey(key);
                }
            } else {
                read(value, place, replace);
            }
        }
        // It draws the same text.
        if (is_changed && is_unseen(holder_)) holder_.removeKey("/AP");
    }

    // A list may be too long to show all of its choices.
    TextPlace place_of(std::string_view key) {
        // In a field /T is a name that the page doesn't show; in other annotations it falls
        // through to the rule below.
        if (has_word(unseen_keys, key) || (key == "/T" && is_field(holder_)) || key == "/Opt") {
            return TextPlace::Said;
        }
        return is_shown() ? TextPlace::Shown : open_.place;
    }

    // On its page, where people find it. What a note says shows only to who opens it.
    bool is_shown() {
        // A field without a place of its own may have widgets among its children that show its
        // value, so its entries count as shown.
        if (!holder_.hasKey("/Rect")) return is_field(holder_) && holder_.hasKey("/Kids");
        if (!is_field(holder_) && !holder_.getKey("/Subtype").isNameAndEquals("/FreeText")) {
            return false;
        }
        // An annotation that is an object of its own must be listed by a page to be seen. A direct
        // one has no id to look up and is taken as listed.
        const bool is_listed =
            !holder_.isIndirect() || annotations_.contains(pdfobj::id_of(holder_));
        return is_listed && !is_unseen(holder_);
    }

    template <typename Replace>
    void read(QPDFObjectHandle value, TextPlace place, const Replace& replace) {
        // Comes before the test for indirect values, so that an action which is an object of its
        // own is also cut off from what leads to it.
        QPDFObjectHandle address = pdfobj::entry_of(value, "/URI");
        // An address with a gap leads elsewhere.
        if (address.isString() &&
            visit_(TextPlace::Said, words_of_address(address.getStringValue()))) {
            replace(QPDFObjectHandle::newNull());
            return;
        }
        // Such a value is among the objects that visit_texts goes through, so following it here
        // would read it twice, or without end in a circle. A string has no entries to visit there
        // and is read now.
        if (value.isIndirect() && !value.isString()) return;
        if (value.isDictionary() || value.isArray()) opened_.push_back({value, place});
        if (!value.isString()) return;
        const std::string text = pdfobj::decode_text(value.getStringValue());
        const auto other =
            is_record(text)
                ? changed_record(text, [&](const std::string& part) { return visit_(place, part); })
                : visit_(place, text);
        if (other) replace(pdfobj::text_object(*other));
    }

    template <typename Replace>
    void read_script(QPDFObjectHandle script, const Replace& replace) {
        // Nobody sees a script on the page, wherever it hangs.
        const auto change = [&](const std::string& text) { return visit_(TextPlace::Said, text); };
        if (script.isString()) {
            const auto other = changed_script(pdfobj::decode_text(script.getStringValue()), change);
            if (other) replace(pdfobj::text_object(*other));
        } else if (script.isStream()) {
            Bytes data;
            pdfobj::append_decoded_data(data, script);
            const auto other = changed_script(std::string(as_text(data)), change);
            // The stream is changed in place, so its holder needs no new value.
            if (other) pdfobj::replace_data(script, as_bytes(*other));
        }
    }

    QPDFObjectHandle holder_;
    const Open& open_;
    std::vector<Open>& opened_;
    const ObjectSet& annotations_;  // of all pages
    const VisitText& visit_;
};

// Attached files, places to go to and scripts are listed by names, of which no two may be the same.
void visit_names(const pdfobj::Document& document, const std::string& key,
                 const ChangeText& change) {
    std::vector<pdfobj::NamedObject> objects = pdfobj::read_names(document, key);
    std::set<std::string> names;
    bool is_changed = false;
    for (pdfobj::NamedObject& object : objects) {
        std::string name = pdfobj::decode_text(object.name);
        if (auto other = change(name)) {
            // Two names that come out alike are told apart by an underscore: with "x" already
            // taken, the second becomes "x_", a third "x__".
            while (names.contains(*other))
                *other += '_';
            name = std::move(*other);
            object.name = pdfobj::encode_text(name);
            is_changed = true;
        }
        names.insert(std::move(name));
    }
    if (is_changed) pdfobj::write_names(document, key, objects);
}

void visit_older_names(QPDFObjectHandle places, const ChangeText& change) {
    if (!places.isDictionary()) return;
    // Works on a copy of the entries, as the dictionary changes meanwhile. The names keep their
    // slash.
    for (const auto& [name, place] : places.getDictAsMap()) {
        const auto other = change(name);
        if (!other) continue;
        places.removeKey(name);
        places.replaceKey(*other, place);
    }
}

// People may add entries under names of their own.
void visit_own_entries(QPDFObjectHandle info, const ChangeText& change) {
    constexpr std::string_view known =
        "/Title /Author /Subject /Keywords /Creator /Producer /CreationDate /ModDate /Trapped";
    if (!info.isDictionary()) return;
    // The name itself gives the word away, so the entry goes together with its value. Values under
    // names that stay were read with the other texts.
    for (const std::string& name : info.getKeys())
        if (!has_word(known, name) && change(name)) info.removeKey(name);
}

// The structure can be read without its index.
void visit_index(QPDFObjectHandle structure, const ChangeText& change) {
    bool is_changed = false;
    // Asks about each name even after a hit, as a visitor may be gathering words. One hit is
    // enough to drop the whole index.
    for (const auto& element : pdfobj::read_name_tree(pdfobj::entry_of(structure, "/IDTree")))
        is_changed |= change(pdfobj::decode_text(element.name)).has_value();
    if (is_changed) structure.removeKey("/IDTree");
}

}  // namespace

void visit_texts(const pdfobj::Document& document, const VisitText& visit) {
    // Texts without a place of their own on the page go to the visitor as Said.
    const ChangeText change = [&](const std::string& text) { return visit(TextPlace::Said, text); };
    std::vector<QPDFObjectHandle> objects = pdfobj::reachable_objects(document);
    // These sets are made before the loop starts to change objects.
    const ObjectSet private_ones = private_streams(objects);
    const ObjectSet annotations = listed_annotations(document);
    const ObjectSet contents = contents_of_pages(document);
    // The trailer is added by hand, since it is no numbered object. A direct /Info dictionary
    // would be reached through it.
    objects.push_back(document.trailer());
    for (QPDFObjectHandle object : objects) {
        if (object.isStream()) {
            const bool is_form = object.getDict().getKey("/Subtype").isNameAndEquals("/Form");
            // Other streams, such as pictures and fonts, hold no operations to look through.
            if (is_form || contents.contains(pdfobj::id_of(object))) visit_content(object, change);
            visit_metadata(object, change);
            if (private_ones.contains(pdfobj::id_of(object))) visit_private(object, change);
        }
        // For a stream these are the entries of its dictionary.
        std::vector<Open> open{{pdfobj::entries_of(object)}};
        while (!open.empty()) {
            // A copy, because Holder keeps a reference to it while pushing to the stack, which may
            // move the elements.
            const Open next = open.back();
            open.pop_back();
            Holder(next, open, annotations, visit).visit();
        }
    }
    for (const std::string& key : pdfobj::entry_of(document.catalog(), "/Names").getKeys())
        visit_names(document, key, change);
    visit_older_names(document.catalog().getKey("/Dests"), change);
    visit_own_entries(document.trailer().getKey("/Info"), change);
    change_form_names(document, change);
    change_style_names(document, change);
    visit_index(document.catalog().getKey("/StructTreeRoot"), change);
    // Reads the contents again, by now with the changes made to their notes above.
    visit_hidden_layers(document, change);
}

}  // namespace orvan::redact
