/*
 * Hands the texts that a PDF holds outside its page contents to a callback and, for the greater
 * part, writes its answers back. visit_texts goes through the reachable objects, reads streams by
 * their kind, and walks the dictionaries and arrays nested directly in an object with a stack. A
 * nested holder inherits from its parent whether its texts are shown or merely said. Name trees,
 * older destinations and the index of the structure come last, as their names are keys and not
 * values.
 */
#include "file_texts.h"

#include <algorithm>
#include <array>
#include <set>

#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

using Visit = std::function<std::optional<std::string>(TextPlace, const std::string&)>;

template <std::size_t size>
bool is_among(const std::array<std::string_view, size>& names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}

// Dates, keys, and what only programs read. Names are read from their trees.
constexpr std::array<std::string_view, 17> keys_without_text{
    "/Names",    "/Limits",   "/Dests", "/URI",       "/Producer",  "/Creator",
    "/ModDate",  "/Lang",     "/NM",    "/M",         "/Contents",  "/CreationDate",
    "/Registry", "/Ordering", "/Cert",  "/Signature", "/ColorSpace"};

// A field that merely groups others may have neither /Rect nor /FT, so a name together with /Kids
// counts too. Structure elements also have /T, but list their children under /K.
bool is_shown(QPDFObjectHandle dictionary) {
    return dictionary.hasKey("/Rect") || dictionary.hasKey("/FT") ||
           (dictionary.hasKey("/T") && dictionary.hasKey("/Kids"));
}

// Says what things are, element by element: the words between the tags, and in the values of
// attributes. Elements that programs write about themselves are left alone.
class Metadata {
  public:
    Metadata(std::string_view text, const Visit& visit) : text_(text), visit_(visit) {}

    // Copies the text to out_ on the way, with the answers put in. Without an answer the copy is
    // dropped, and the stream stays untouched.
    std::optional<std::string> changed() {
        while (place_ < text_.size()) {
            if (text_[place_] == '<') {
                read_tag();
            } else {
                read_words(std::min(text_.find('<', place_), text_.size()), element_);
            }
        }
        if (!is_changed_) return std::nullopt;
        return std::move(out_);
    }

  private:
    // Judges a name by both sides of its first colon: "xmlns:dc" goes by its prefix,
    // "xmp:ModifyDate" by its ending. Without a colon the whole name stands for both, so a bare
    // "xmlns" is found too.
    static bool is_technical(std::string_view name) {
        const auto colon = name.find(':');
        const std::string_view space = name.substr(0, colon);
        const std::string_view own = colon == name.npos ? name : name.substr(colon + 1);
        static constexpr std::array<std::string_view, 9> spaces{
            "xmlns", "xml", "x", "xmpMM", "stEvt", "stRef", "pdfaid", "pdfuaid", "pdfaExtension"};
        static constexpr std::array<std::string_view, 5> names{"format", "Producer", "CreatorTool",
                                                               "about", "xmptk"};
        return is_among(spaces, space) || is_among(names, own) || own.ends_with("Date");
    }

    void read_words(std::size_t end, std::string_view name) {
        const std::string words(text_.substr(place_, end - place_));
        place_ = end;
        const auto other = is_technical(name) ? std::nullopt : visit_(TextPlace::Said, words);
        is_changed_ |= other.has_value();
        out_ += other.value_or(words);
    }

    // `end` can be npos when the text breaks off within a tag; it then means the end of the text.
    void copy_to(std::size_t end) {
        end = std::min(end, text_.size());
        out_ += text_.substr(place_, end - place_);
        place_ = end;
    }

    void read_tag() {
        const std::size_t begin = place_ + 1;
        const std::size_t name_end = text_.find_first_of(" \t\r\n/>", begin);
        const std::string_view name =
            text_.substr(std::min(begin, text_.size()), name_end - std::min(begin, text_.size()));
        // Lists stand within what they belong to.
        const bool is_list = name.starts_with("rdf:") && name != "rdf:Description";
        // A closing tag has an empty name here, because its slash ends the name at once, and
        // leaves element_ as it is. Words in an rdf:li within dc:title are therefore judged as
        // dc:title.
        if (!name.empty() && name.front() != '?' && !is_list) element_ = name;
        copy_to(name_end);
        while (place_ < text_.size() && text_[place_] != '>') {
            const std::size_t stop = text_.find_first_of("\"'>", place_);
            if (stop >= text_.size() || text_[stop] == '>') return copy_to(stop);
            std::string_view attribute = text_.substr(place_, stop - place_);
            const std::size_t first = attribute.find_first_not_of(" \t\r\n/");
            attribute.remove_prefix(std::min(first, attribute.size()));
            attribute = attribute.substr(0, attribute.find_first_of("= \t\r\n"));
            const char quote = text_[stop];
            copy_to(stop + 1);
            // The value runs to the same quote that opened it, so a '>' or the other kind of quote
            // inside doesn't end the tag.
            read_words(std::min(text_.find(quote, place_), text_.size()), attribute);
            copy_to(place_ + 1);
        }
        copy_to(place_ + 1);
    }

    std::string_view text_;
    const Visit& visit_;
    std::size_t place_ = 0;
    std::string_view element_;
    std::string out_;
    bool is_changed_ = false;
};

// Some programs keep their own copy of what they wrote, under names that no viewer knows.
pdfobj::ObjectSet private_streams(const std::vector<QPDFObjectHandle>& objects) {
    std::vector<QPDFObjectHandle> open;
    for (QPDFObjectHandle object : objects) {
        QPDFObjectHandle entries = object.isStream() ? object.getDict() : object;
        if (!entries.isDictionary()) continue;
        for (const auto& [key, value] : entries.getDictAsMap())
            if (key == "/PieceInfo" || key.find(':') != std::string::npos) open.push_back(value);
    }
    pdfobj::ObjectSet streams, seen;
    while (!open.empty()) {
        QPDFObjectHandle object = open.back();
        open.pop_back();
        // Objects can refer back to each other, and the walk would not end without this. Direct
        // ones have no id, but can't form a circle by themselves.
        if (object.isIndirect() && !seen.insert(pdfobj::id_of(object)).second) continue;
        QPDFObjectHandle entries = object.isStream() ? object.getDict() : object;
        // Others are parts of the document, or say what they are.
        if (entries.isDictionary() && (entries.hasKey("/Type") || entries.hasKey("/Subtype"))) {
            continue;
        }
        if (object.isStream()) streams.insert(pdfobj::id_of(object));
        for (const QPDFObjectHandle& value : pdfobj::values_of(object))
            open.push_back(value);
    }
    return streams;
}

// The answer serves as a yes or no: whatever it says, the stream is emptied as a whole.
void visit_private(QPDFObjectHandle stream, const Visit& visit) {
    Bytes data;
    pdfobj::append_decoded_data(data, stream);
    const auto other = visit(TextPlace::Said, pdfobj::decode_text(std::string(as_text(data))));
    if (other) pdfobj::replace_data(stream, {});
}

// Metadata is written anew if something in it changed. The content of an attached file is only
// reported, and the answer to it isn't used. Other streams are passed over here.
void visit_stream(QPDFObjectHandle stream, const Visit& visit) {
    QPDFObjectHandle type = stream.getDict().getKey("/Type");
    const bool is_metadata = type.isNameAndEquals("/Metadata") ||
                             stream.getDict().getKey("/Subtype").isNameAndEquals("/XML");
    if (!is_metadata && !type.isNameAndEquals("/EmbeddedFile")) return;
    Bytes data;
    pdfobj::append_decoded_data(data, stream);
    if (is_metadata) {
        const auto other = Metadata(as_text(data), visit).changed();
        if (other) pdfobj::replace_data(stream, as_bytes(*other));
    } else {
        visit(TextPlace::Attachment, pdfobj::decode_text(std::string(as_text(data))));
    }
}

// Only what stands between quotes.
std::optional<std::string> changed_script(const std::string& script, const Visit& visit) {
    std::string out;
    bool is_changed = false;
    for (std::size_t place = 0; place < script.size();) {
        const std::size_t begin = std::min(script.find_first_of("\"'`", place), script.size());
        out += script.substr(place, begin + 1 - place);
        if (begin == script.size()) break;
        std::size_t end = begin + 1;
        // A backslash takes the next character with it, so an escaped quote doesn't end the
        // string. With a backslash as the last character, `end` gets one too far, hence the limit
        // below.
        while (end < script.size() && script[end] != script[begin])
            end += script[end] == '\\' ? 2 : 1;
        end = std::min(end, script.size());
        const std::string words = script.substr(begin + 1, end - begin - 1);
        const auto other = visit(TextPlace::Said, words);
        is_changed |= other.has_value();
        // If the closing quote is missing, `end` is the length of the script: substr adds nothing,
        // and `place` moves past the end, which stops the loop.
        out += other.value_or(words) + script.substr(end, 1);
        place = end + 1;
    }
    return is_changed ? std::optional(out) : std::nullopt;
}

struct Open {
    QPDFObjectHandle holder;  // an object, or a dictionary or array within it
    TextPlace place = TextPlace::Said;
};

void visit_holder(const Open& open, std::vector<Open>& opened, const Visit& visit) {
    QPDFObjectHandle holder = open.holder;
    const auto read = [&](QPDFObjectHandle value, TextPlace place, bool is_script,
                          const auto& replace) {
        // A script can be a stream that doesn't itself tell what it is, so it is read here, where
        // the key /JS is known.
        if (is_script && value.isStream()) {
            Bytes data;
            pdfobj::append_decoded_data(data, value);
            const auto other = changed_script(std::string(as_text(data)), visit);
            if (other) pdfobj::replace_data(value, as_bytes(*other));
        }
        // Other indirect objects get their own turn in visit_texts. A string has to be read here,
        // since visit_holder passes over what is neither array nor dictionary, and since its key
        // and place are known here. A changed one is put directly into the holder.
        if (value.isIndirect() && !value.isString()) return;
        if (value.isDictionary() || value.isArray()) opened.push_back({value, place});
        if (!value.isString()) return;
        const std::string text = pdfobj::decode_text(value.getStringValue());
        const auto other = is_script ? changed_script(text, visit) : visit(place, text);
        if (other) replace(QPDFObjectHandle::newString(pdfobj::encode_text(*other)));
    };
    if (holder.isArray()) {
        for (int i = 0; i < holder.getArrayNItems(); ++i) {
            read(holder.getArrayItem(i), open.place, false,
                 [&](const QPDFObjectHandle& changed) { holder.setArrayItem(i, changed); });
        }
    }
    if (!holder.isDictionary()) return;
    const TextPlace holder_place = is_shown(holder) ? TextPlace::Shown : open.place;
    for (const auto& [key, value] : holder.getDictAsMap()) {
        const bool names_place = key == "/D" || key == "/Dest";
        const TextPlace place = key == "/TU" || names_place ? TextPlace::Said : holder_place;
        // Beside /Root, in the trailer, /ID holds bytes that identify the file. In other
        // dictionaries, such as structure elements, it is read.
        const bool is_key_of_file = key == "/ID" && holder.hasKey("/Root");
        // The list applies only outside of what is shown: /Contents is text in a comment, but
        // leads to drawing instructions in a page.
        if (is_key_of_file || (place != TextPlace::Shown && is_among(keys_without_text, key))) {
            continue;
        }
        // Older files point to a place by a name object, not a string. getName keeps the slash, as
        // do the keys in visit_older_names, so the callback gets the same text for the pointer and
        // for its target.
        if (names_place && QPDFObjectHandle(value).isName()) {
            const std::string name = QPDFObjectHandle(value).getName();
            if (const auto other = visit(place, name)) {
                holder.replaceKey(key, QPDFObjectHandle::newName(*other));
            }
        }
        read(value, place, key == "/JS", [&, name = key](const QPDFObjectHandle& changed) {
            holder.replaceKey(name, changed);
        });
    }
}

// Attached files and places to go to are listed by names, of which no two may be the same.
void visit_names(const pdfobj::Document& document, const char* key, const Visit& visit) {
    std::vector<pdfobj::NamedObject> objects = pdfobj::read_names(document, key);
    std::set<std::string> names;
    bool is_changed = false;
    for (pdfobj::NamedObject& object : objects) {
        std::string name = pdfobj::decode_text(object.name);
        if (auto other = visit(TextPlace::Said, name)) {
            // If three names in a row are answered with "xxx", they become "xxx", "xxx_" and
            // "xxx__".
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

void visit_older_names(QPDFObjectHandle places, const Visit& visit) {
    if (!places.isDictionary()) return;
    for (const auto& [name, place] : places.getDictAsMap()) {
        const auto other = visit(TextPlace::Said, name);
        if (!other) continue;
        // Removed before the new one is set: if the answer equals the old name, the other order
        // would delete the entry just written.
        places.removeKey(name);
        places.replaceKey(*other, place);
    }
}

// The structure can be read without its index.
void visit_index(QPDFObjectHandle structure, const Visit& visit) {
    bool is_changed = false;
    for (const auto& element : pdfobj::read_name_tree(pdfobj::entry_of(structure, "/IDTree")))
        is_changed |= visit(TextPlace::Said, pdfobj::decode_text(element.name)).has_value();
    // An answer isn't written into the index, it only causes its removal. The |= above doesn't
    // stop at the first answer, so the callback still gets the remaining names.
    if (is_changed) structure.removeKey("/IDTree");
}

}  // namespace

void visit_texts(const pdfobj::Document& document, const Visit& visit) {
    std::vector<QPDFObjectHandle> objects = pdfobj::reachable_objects(document);
    // Found before anything is replaced. These streams have neither /Type nor /Subtype, so
    // visit_stream does nothing with them and leaves them to visit_private.
    const pdfobj::ObjectSet private_ones = private_streams(objects);
    objects.push_back(document.trailer());
    for (QPDFObjectHandle object : objects) {
        if (object.isStream()) {
            visit_stream(object, visit);
            if (private_ones.contains(pdfobj::id_of(object))) visit_private(object, visit);
        }
        std::vector<Open> open{{object.isStream() ? object.getDict() : object}};
        while (!open.empty()) {
            const Open next = open.back();
            open.pop_back();
            visit_holder(next, open, visit);
        }
    }
    for (const char* key : {"/EmbeddedFiles", "/Dests"})
        visit_names(document, key, visit);
    visit_older_names(document.catalog().getKey("/Dests"), visit);
    visit_index(document.catalog().getKey("/StructTreeRoot"), visit);
}

}  // namespace orvan::redact
