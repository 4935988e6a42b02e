/*
 * Gathers what a document tells about itself outside its page content: metadata, attachments,
 * bookmarks, carriers of private data and descriptions. Each search collects short lines of text
 * and hands them to found_items, which makes the finding from them. The list of attachments serves
 * two searches, so an index file among them is reported in both. Only the removal of descriptions
 * changes the document.
 */
#include <algorithm>
#include <array>
#include <set>

#include "base/numbers.h"
#include "base/unicode.h"
#include "entry_removal.h"
#include "finding.h"
#include "findings.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/destinations.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/structure/outline.h"
#include "pictures.h"
#include "redact/traces/attached_files.h"
#include "redact/traces/metadata_packet.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;

template <typename Visit>
void for_each_description(const pdfobj::Document& document, const Visit& visit) {
    for_each_dictionary(document, [&](QPDFObjectHandle dictionary) {
        // Structure elements may describe with any of the three keys, other dictionaries only with
        // /Alt. Example: an /ActualText in a dictionary that has no /P is passed over.
        const bool is_element = dictionary.getKey("/S").isName() && dictionary.hasKey("/P");
        for (const char* key : {"/Alt", "/ActualText", "/E"}) {
            const bool may_describe = is_element || std::string_view(key) == "/Alt";
            if (may_describe && dictionary.getKey(key).isString()) visit(dictionary, key);
        }
    });
}

// Keeps lines in the order in which they first came and drops repeated ones. The same value often
// stands both in /Info and in an XMP packet; if both get the same label, they become one line and
// count once. Lines are compared after their values were shortened.
class MetadataLines {
  public:
    void add(const std::string& label, const std::string& value) {
        std::string line = label + ": " + shortened(value);
        // The set takes a copy, so this has to come before the line is moved away.
        if (known_.insert(line).second) lines_.push_back(std::move(line));
    }
    const std::vector<std::string>& lines() const { return lines_; }

  private:
    std::vector<std::string> lines_;
    std::set<std::string> known_;
};

// Used in two ways: as the order in which entries are told, and as the sign by which
// information_entries knows a dictionary of this sort.
constexpr std::array standard{"/Title",   "/Author",   "/Subject",      "/Keywords",
                              "/Creator", "/Producer", "/CreationDate", "/ModDate"};

void add_info(MetadataLines& lines, QPDFObjectHandle info) {
    if (!info.isDictionary()) return;
    const auto add = [&](const std::string& key) {
        if (const auto text = readable_text(info.getKey(key))) lines.add(shown_name(key), *text);
    };
    for (const char* key : standard)
        add(key);
    // Then the entries that programs add under keys of their own. The standard ones were told
    // above and are skipped.
    for (const std::string& key : info.getKeys()) {
        if (std::ranges::find(standard, key) == standard.end()) add(key);
    }
}

// As /Info calls them.
std::string label_of(std::string_view entry) {
    // The names differ in more than their prefix: dc:subject holds what /Info calls keywords, and
    // dc:description what it calls the subject. Without this table the same value would appear
    // twice under different labels, or under a misleading one.
    static constexpr std::array<std::pair<std::string_view, const char*>, 6> labels{
        {{"dc:creator", "Author"},
         {"dc:title", "Title"},
         {"dc:subject", "Keywords"},
         {"dc:description", "Subject"},
         {"xmp:CreatorTool", "Creator"},
         {"photoshop:AuthorsPosition", "Author position"}}};
    for (const auto& [name, label] : labels)
        if (name == entry) return label;
    // Cuts off the prefix: "pdf:Producer" becomes "Producer". Without a colon, find returns npos,
    // adding 1 wraps to 0, and the whole entry stays.
    return std::string(entry.substr(entry.find(':') + 1));
}

// Prefers the size that the file states for itself, since /Length is that of the stored data,
// which may be compressed. Without either the size is 0. Negative numbers become 0 as well,
// because the conversion would turn -1 into an enormous size.
std::uint64_t size_of(QPDFObjectHandle data) {
    QPDFObjectHandle size = entry_of(data.getDict().getKey("/Params"), "/Size");
    if (!size.isInteger()) size = data.getDict().getKey("/Length");
    return static_cast<std::uint64_t>(std::max(size.isInteger() ? size.getIntValue() : 0LL, 0LL));
}

// Kilobytes are cut off and not rounded: 2047 bytes give "1 KB". From 1,048,576 bytes on there is
// one decimal, so 1,572,864 bytes give "1.5 MB".
std::string size_text(std::uint64_t size) {
    constexpr std::uint64_t kilobyte = 1024, megabyte = 1024 * kilobyte;
    if (size < kilobyte) return std::to_string(size) + " bytes";
    if (size < megabyte) return std::to_string(size / kilobyte) + " KB";
    std::string text;
    append_fixed(text, static_cast<double>(size) / megabyte, 1);
    return text + " MB";
}

struct Attachment {
    std::string name;
    std::optional<std::uint64_t> size;  // in bytes
};

std::vector<Attachment> list_attachments(const pdfobj::Document& document) {
    std::vector<Attachment> list;
    for (const auto& [name, data] : attached_files(document)) {
        const bool is_named = !is_all_white_space(name);
        list.push_back({is_named ? shortened(name) : "(unnamed attachment)", size_of(data)});
    }
    // The document as an office program edits it: pairs of a format and data.
    QPDFObjectHandle copies = document.trailer().getKey("/AdditionalStreams");
    // Stops before a last entry that has no partner: of three entries only the first two are read.
    for (int i = 0; copies.isArray() && i + 1 < copies.getArrayNItems(); i += 2) {
        QPDFObjectHandle format = copies.getArrayItem(i), data = copies.getArrayItem(i + 1);
        // The name of the format, without its slash, serves as the name of the attachment. If the
        // data is no stream, the size stays unknown and is later left out of the text.
        list.push_back({shortened(format.isName() ? format.getName().substr(1) : ""),
                        data.isStream() ? std::optional(size_of(data)) : std::nullopt});
    }
    return list;
}

}  // namespace

std::vector<std::string> information_entries(QPDFObjectHandle dictionary) {
    std::vector<std::string> keys;
    for (const char* key : {"/Info", "/I"}) {
        QPDFObjectHandle info = dictionary.getKey(key);
        // /I in particular means other things in other dictionaries. One that states a type is
        // taken for something else, and the rest must have text under at least one standard key:
        // one with a string under /Title passes, one with only a name under /S does not.
        if (!info.isDictionary() || info.hasKey("/Type") || info.hasKey("/Subtype")) continue;
        const auto tells = [&](const char* entry) { return info.getKey(entry).isString(); };
        if (std::ranges::any_of(standard, tells)) keys.emplace_back(key);
    }
    // These two count by being there, whatever they hold.
    for (const char* key : {"/PTEX.FileName", "/PTEX.InfoDict"})
        if (dictionary.hasKey(key)) keys.emplace_back(key);
    return keys;
}

HiddenDataFinding find_metadata(const pdfobj::Document& document) {
    MetadataLines found;
    // Many programs make them of headings and of what links say, and they would be lost among the
    // rest.
    std::vector<std::string> places;
    for (const QPDFObjectHandle& name : pdfobj::Destinations(document).names())
        if (const auto text = readable_text(name)) places.push_back(*text);
    // All names together make one line, so they add only one to the count of metadata values.
    if (!places.empty()) found.add("Link destinations", sample_list(places));
    add_info(found, document.trailer().getKey("/Info"));
    for_each_dictionary(document, [&](QPDFObjectHandle dictionary) {
        for (const std::string& key : information_entries(dictionary)) {
            QPDFObjectHandle entry = dictionary.getKey(key);
            // Does nothing if the entry is no dictionary. Entries that are plain text, such as a
            // file name, are left to the next line.
            add_info(found, entry);
            if (const auto text = readable_text(entry)) found.add(shown_name(key), *text);
        }
    });
    // Goes by the type of the listed objects and not by a path from the catalog, so a packet is
    // found whether it belongs to the document, a page or a picture.
    for (const pdfobj::ObjectId& id : document.listed()) {
        QPDFObjectHandle object = document.object(id);
        if (!object.isStream() || !object.getDict().getKey("/Type").isNameAndEquals("/Metadata")) {
            continue;
        }
        for (const auto& [name, words] : read_metadata(packet_text(object)))
            found.add(label_of(name), words);
    }
    for (const std::string& told : notes_of_pictures(document))
        found.add("Photo", told);
    return found_items(HiddenDataCategory::Metadata, found.lines(), "metadata value",
                       "metadata values", ". Covers the /Info dictionary and every XMP packet.");
}

HiddenDataFinding find_attachments(const pdfobj::Document& document) {
    std::vector<std::string> items;
    for (const auto& [name, size] : list_attachments(document))
        items.push_back(size ? name + " (" + size_text(*size) + ")" : name);
    return found_items(HiddenDataCategory::FileAttachments, items, "attachment", "attachments",
                       ". Attached files are removed whole; hidden data INSIDE an attached PDF is "
                       "not examined — save it out and run this on it.");
}

HiddenDataFinding find_bookmarks(const pdfobj::Document& document) {
    std::vector<std::string> titles;
    for (QPDFObjectHandle& item : pdfobj::read_outline_items(document)) {
        // Bookmarks without a readable title are not counted.
        if (const auto title = readable_text(item.getKey("/Title"))) {
            titles.push_back(shortened(*title));
        }
    }
    return found_items(HiddenDataCategory::Bookmarks, titles, "bookmark", "bookmarks",
                       ". Bookmark titles describe the document and are removed with the whole "
                       "outline.");
}

HiddenDataFinding find_search_index(const pdfobj::Document& document) {
    std::vector<std::string> carriers;
    // One holder can give several carriers: one for its thumbnail and one for each key in its
    // /PieceInfo.
    const auto add = [&](QPDFObjectHandle holder, const std::string& label) {
        // A small picture of a page, often as it was long ago.
        if (entry_of(holder, "/Thumb").isStream()) carriers.push_back("thumbnail (" + label + ")");
        QPDFObjectHandle data = entry_of(holder, "/PieceInfo");
        if (!data.isDictionary()) return;
        for (const std::string& key : data.getKeys())
            carriers.push_back("/PieceInfo " + shown_name(key) + " (" + label + ")");
    };
    add(document.catalog(), "document");
    std::size_t page_number = 0;
    pdfobj::ObjectSet told{pdfobj::id_of(document.catalog())};
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        add(page, "page " + std::to_string(++page_number));
        told.insert(pdfobj::id_of(page));
    }
    // Streams such as placed graphics can have private data of their own, in the dictionary that
    // belongs to the stream.
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        if (object.isStream() && !told.contains(pdfobj::id_of(object)))
            add(object.getDict(), "graphic");
    }
    for (const Attachment& attachment : list_attachments(document)) {
        // The last four characters. Taking at least 4 as the length keeps the subtraction from
        // wrapping on shorter names: "ab" starts at 0 and stays whole, while "index.PDX" with its
        // 9 characters starts at 5 and gives ".PDX".
        std::string ending =
            attachment.name.substr(std::max<std::size_t>(attachment.name.size(), 4) - 4);
        // Only ASCII letters are made small, so that ".PDX" matches too. Bytes from 128 on can be
        // parts of longer characters and stay as they are.
        std::ranges::transform(ending, ending.begin(),
                               [](unsigned char c) { return c < 128 ? std::tolower(c) : c; });
        if (ending == ".pdx") carriers.push_back(attachment.name + " (index file)");
    }
    return found_items(
        HiddenDataCategory::SearchIndex, carriers,
        "private-data carrier that could hold an embedded index",
        "private-data carriers that could hold an embedded index",
        ". OrvanPDF cannot confirm any of these IS a search index — they are the carriers one is "
        "stored in, and are also where producers keep ordinary private data. Any file listed here "
        "is also counted under attachments.");
}

std::optional<HiddenDataFinding> find_descriptions(const pdfobj::Document& document) {
    std::vector<std::string> texts;
    for_each_description(document, [&](QPDFObjectHandle dictionary, const char* key) {
        if (const auto text = readable_text(dictionary.getKey(key)))
            texts.push_back(quoted(shortened(*text)));
    });
    // No finding at all, unlike the other searches here, which pass even an empty list on.
    if (texts.empty()) return std::nullopt;
    return found_items(HiddenDataCategory::Descriptions, texts, "description", "descriptions",
                       ". Programs that read the document out say them in place of pictures.");
}

// Removes every string that the walk visits, including those that the search leaves out because
// they have no readable text.
void remove_descriptions(const pdfobj::Document& document) {
    for_each_description(
        document, [](QPDFObjectHandle dictionary, const char* key) { dictionary.removeKey(key); });
}

}  // namespace orvan::redact
