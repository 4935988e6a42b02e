#include "file_texts.h"

#include <algorithm>
#include <array>

#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

using Visit = std::function<std::optional<std::string>(TextPlace, const std::string&)>;

template <std::size_t size>
bool is_among(const std::array<std::string_view, size>& names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}

// Identifiers, dates, keys, and what only programs read.
constexpr std::array<std::string_view, 21> keys_without_text{
    "/ID",       "/IDTree",   "/Names",    "/Limits", "/Dests",     "/D",       "/URI",
    "/Producer", "/Creator",  "/ModDate",  "/Lang",   "/NM",        "/M",       "/CreationDate",
    "/Registry", "/Ordering", "/Contents", "/Cert",   "/Signature", "/Headers", "/ColorSpace"};

bool is_shown(QPDFObjectHandle dictionary) {
    return dictionary.hasKey("/Rect") || dictionary.hasKey("/FT") ||
           (dictionary.hasKey("/T") && dictionary.hasKey("/Kids"));
}

// Says what things are, element by element: the words between the tags, and in the values of
// attributes. Elements that programs write about themselves are left alone.
class Metadata {
  public:
    Metadata(std::string_view text, const Visit& visit) : text_(text), visit_(visit) {}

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
        while (end < script.size() && script[end] != script[begin])
            end += script[end] == '\\' ? 2 : 1;
        end = std::min(end, script.size());
        const std::string words = script.substr(begin + 1, end - begin - 1);
        const auto other = visit(TextPlace::Said, words);
        is_changed |= other.has_value();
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
    const TextPlace place = is_shown(holder) ? TextPlace::Shown : open.place;
    for (const auto& [key, value] : holder.getDictAsMap()) {
        if (place != TextPlace::Shown && is_among(keys_without_text, key)) continue;
        read(value, place, key == "/JS", [&, name = key](const QPDFObjectHandle& changed) {
            holder.replaceKey(name, changed);
        });
    }
}

}  // namespace

void visit_texts(const pdfobj::Document& document, const Visit& visit) {
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        if (object.isStream()) visit_stream(object, visit);
        std::vector<Open> open{{object.isStream() ? object.getDict() : object}};
        while (!open.empty()) {
            const Open next = open.back();
            open.pop_back();
            visit_holder(next, open, visit);
        }
    }
}

}  // namespace orvan::redact
