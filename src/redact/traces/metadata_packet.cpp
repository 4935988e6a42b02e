/*
 * Reads an XMP packet in one pass and hands the words in its elements, attributes and CDATA to a
 * callback that may replace them. What does not change is copied as it stands, and a packet
 * without a change yields no value. `changed_metadata` uses this to rewrite, and `read_metadata`
 * to list entries, with a callback that changes nothing. Both look for tags in single bytes, so
 * UTF-16 has to go through `packet_text` first. `without_previews` cuts thumbnails out by plain
 * search.
 */
#include "metadata_packet.h"

#include <algorithm>

#include "base/unicode.h"
#include "base/word_list.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/text_string.h"
#include "redact/words/text_readings.h"

namespace orvan::redact {

namespace {

using ChangeEntry =
    std::function<std::optional<std::string>(std::string_view name, const std::string& words)>;

// Element by element. Those that only programs read are left alone.
class Metadata {
  public:
    Metadata(std::string_view text, const ChangeEntry& change) : text_(text), change_(change) {}

    std::optional<std::string> changed() {
        while (place_ < text_.size()) {
            if (text_.substr(place_, 4) == "<!--") {
                read_part(4, "-->", "");
            } else if (text_.substr(place_, 9) == "<![CDATA[") {
                read_part(9, "]]>", element_);
            } else if (text_[place_] == '<') {
                read_tag();
            } else {
                read_words(std::min(text_.find('<', place_), text_.size()), element_);
            }
        }
        if (!is_changed_) return std::nullopt;
        return std::move(out_);
    }

  private:
    static std::string_view own_name(std::string_view name) {
        // Without a colon, `npos + 1` is 0 and the whole name stays.
        return name.substr(name.find(':') + 1);
    }

    static bool is_technical(std::string_view name) {
        // `xmp:CreateDate` is technical by its space and its ending together.
        const std::string_view own = own_name(name), space = name.substr(0, name.find(':'));
        // In other spaces, people name entries of their own: "ClientID".
        return has_word("xmlns xml x pdfaid pdfuaid pdfaExtension", space) ||
               has_word("format about xmptk parseType resource", own) ||
               (has_word("xmp xap xmpMM xapMM stEvt", space) &&
                (own.ends_with("Date") || own.ends_with("ID")));
    }

    static bool is_program(std::string_view name) {
        return has_word("Producer CreatorTool softwareAgent", own_name(name));
    }

    void read_words(std::size_t end, std::string_view name) {
        const std::string words(text_.substr(place_, end - place_));
        place_ = end;
        // The callback sees decoded letters, but words it leaves alone go out as they were
        // spelled. A change to the name of a program empties it. Technical entries are not shown
        // to the callback at all.
        auto other = is_technical(name) ? std::nullopt : change_(name, decoded_letters(words));
        if (other && is_program(name)) other = "";
        is_changed_ |= other.has_value();
        out_ += other.value_or(words);
    }

    // In which tags have no meaning.
    void read_part(std::size_t opening, std::string_view closing, std::string_view name) {
        // The opening goes first, so that the search for the end begins behind it. Without a
        // closing, the part runs to the end of the text.
        copy_to(place_ + opening);
        read_words(std::min(text_.find(closing, place_), text_.size()), name);
        copy_to(place_ + closing.size());
    }

    // Entries of people's own, which are called as they like.
    bool is_own_name(std::string_view name) {
        if (name.starts_with('/')) name.remove_prefix(1);
        // Asks about the name without its slash, so that the opening and the closing tag put the
        // same question. They have to be renamed alike to match: `pdfx:Client` becomes `pdfx:_` in
        // both.
        return name.starts_with("pdfx:") && change_("", std::string(own_name(name)));
    }

    void copy_to(std::size_t end) {
        end = std::min(end, text_.size());
        out_ += text_.substr(place_, end - place_);
        place_ = end;
    }

    void read_tag() {
        const std::size_t begin = place_ + 1;
        // From `begin + 1`, or the slash of a closing tag would end the name.
        const std::size_t name_end = text_.find_first_of(" \t\r\n/>", begin + 1);
        const std::string_view name =
            text_.substr(std::min(begin, text_.size()), name_end - std::min(begin, text_.size()));
        // Lists stand within what they belong to.
        const std::string_view opened = name.substr(name.starts_with('/') ? 1 : 0);
        const bool is_list = opened.starts_with("rdf:") && opened != "rdf:Description";
        // Words in `rdf:li` within `rdf:Alt` within `dc:title` thus go by the name `dc:title`.
        if (!name.empty() && name.front() != '?' && !is_list) element_ = name;
        if (is_own_name(name)) {
            out_ += name.front() == '/' ? "</pdfx:_" : "<pdfx:_";
            place_ = begin + name.size();
            is_changed_ = true;
        }
        copy_to(name_end);
        while (place_ < text_.size() && text_[place_] != '>') {
            // Quotes are looked for as well, since a value may hold a '>' that does not end the
            // tag.
            const std::size_t stop = text_.find_first_of("\"'>", place_);
            if (stop >= text_.size() || text_[stop] == '>') return copy_to(stop + 1);
            std::string_view attribute = text_.substr(place_, stop - place_);
            // Of a stretch such as ` rdf:about=` this leaves `rdf:about`, the name by which the
            // value is judged.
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
    const ChangeEntry& change_;
    std::size_t place_ = 0;
    std::string_view element_;
    std::string out_;
    bool is_changed_ = false;
};

}  // namespace

std::string packet_text(QPDFObjectHandle stream) {
    Bytes data;
    pdfobj::append_decoded_data(data, stream);
    const std::string text(as_text(data));
    if (text.starts_with("\xFE\xFF") || text.starts_with("\xFF\xFE")) {
        return pdfobj::decode_text(text);
    }
    // UTF-16 without a mark: an ASCII sign at the start has its zero byte first when the high byte
    // leads, and second otherwise. The fitting mark is put in front before decoding.
    if (text.starts_with('\0')) return pdfobj::decode_text("\xFE\xFF" + text);
    if (text.size() > 1 && text[1] == '\0') return pdfobj::decode_text("\xFF\xFE" + text);
    return text;
}

std::optional<std::string> changed_metadata(std::string_view packet, const ChangeText& change) {
    const ChangeEntry change_words = [&](std::string_view, const std::string& words) {
        return change(words);
    };
    return Metadata(packet, change_words).changed();
}

std::vector<std::pair<std::string, std::string>> read_metadata(std::string_view packet) {
    std::vector<std::pair<std::string, std::string>> entries;
    const ChangeEntry read = [&](std::string_view name, const std::string& words) {
        // Words without a prefixed name, or of white space alone, make no entry.
        const bool is_entry = name.find(':') != name.npos && !is_all_white_space(words);
        // Pieces of one list join: the items `a` and `b` of `dc:subject` become one entry, `a b`.
        const bool goes_on = is_entry && !entries.empty() && entries.back().first == name;
        if (goes_on) entries.back().second += ' ' + std::string(trimmed(words));
        if (is_entry && !goes_on) entries.emplace_back(name, trimmed(words));
        return std::nullopt;
    };
    Metadata(packet, read).changed();
    return entries;
}

std::optional<std::string> without_previews(std::string_view packet) {
    constexpr std::string_view name = ":Thumbnails";
    std::string out;
    std::size_t copied = 0;
    for (std::size_t place = packet.find(name); place != packet.npos;
         place = packet.find(name, place + 1)) {
        const std::size_t begin = packet.rfind('<', place);
        // Passes over closing tags and what lies in a piece that was cut before.
        if (begin == packet.npos || begin < copied || packet[begin + 1] == '/') continue;
        const std::string closing =
            "</" + std::string(packet.substr(begin + 1, place - begin - 1)) + std::string(name);
        // Without a closing tag, the search from `npos` finds nothing either, and the element
        // stays.
        const std::size_t end = packet.find('>', packet.find(closing, place));
        if (end == packet.npos) continue;
        out += packet.substr(copied, begin - copied);
        copied = end + 1;
    }
    if (copied == 0) return std::nullopt;
    return out += packet.substr(copied);
}

}  // namespace orvan::redact
