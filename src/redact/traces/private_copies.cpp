/*
 * Takes out of a PDF what repeats its content away from what the pages show. The trailer keeps
 * only a few known entries, metadata loses its previews, private streams that are not plain text
 * lose their data, and drawings go that wait for a pointer or belong to no listed page.
 * private_streams and listed_annotations only collect ids; the two removals that call them decide
 * what is cut or spared. The changes are made in the document itself.
 */
#include "private_copies.h"

#include "base/unicode.h"
#include "base/word_list.h"
#include "metadata_packet.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::redact {

namespace {

// Where data belongs to the document although it does not say what it is.
constexpr std::string_view known_keys =
    "/Contents /ToUnicode /FontFile /FontFile2 /FontFile3 /CIDToGIDMap /CIDSet /Encoding "
    "/UseCMap /SMask /Mask /G /TR /TR2 /BG /BG2 /UCR /UCR2 /HT /Function /Shading /Thumb "
    "/DestOutputProfile /JS /RV /RC /V /Sound /OnInstantiate";

// Under a name that no viewer knows.
bool is_private(QPDFObjectHandle holder, const std::string& key, QPDFObjectHandle value) {
    // Such a key counts whatever its value is: "/ab:Data" with a plain dictionary is private, and
    // streams are then looked for below it.
    if (key == "/PieceInfo" || key.find(':') != std::string::npos) return true;
    // Without a type the keys may be free names, as in a list of resources, so they prove nothing.
    // With one, a stream under "/Thumb" passes, while one under "/Copy" is private.
    const bool has_known_names = holder.hasKey("/Type") || holder.hasKey("/Subtype");
    return has_known_names && value.isStream() && !has_word(known_keys, key);
}

}  // namespace

pdfobj::ObjectSet private_streams(const std::vector<QPDFObjectHandle>& objects) {
    // Where the second walk starts. These need not be streams themselves: a private dictionary can
    // hold some further down.
    std::vector<QPDFObjectHandle> open;
    for (QPDFObjectHandle object : objects) {
        QPDFObjectHandle entries = pdfobj::entries_of(object);
        if (!entries.isDictionary()) continue;
        for (const auto& [key, value] : entries.getDictAsMap())
            if (is_private(entries, key, value)) open.push_back(value);
    }
    pdfobj::ObjectSet streams, seen;
    pdfobj::enter_objects(open, seen, [&](QPDFObjectHandle object) {
        QPDFObjectHandle entries = pdfobj::entries_of(object);
        // Others are parts of the document, or say what they are.
        if (entries.isDictionary() && (entries.hasKey("/Type") || entries.hasKey("/Subtype")))
            return false;
        if (object.isStream()) streams.insert(pdfobj::id_of(object));
        return true;
    });
    return streams;
}

void remove_unknown_entries(QPDFObjectHandle trailer) {
    // getKeys hands out a set of its own, so removing entries does not disturb the loop.
    for (const std::string& key : trailer.getKeys())
        if (!has_word("/Root /Info /ID /Size /Prev /Encrypt", key)) trailer.removeKey(key);
}

void remove_private_copies(const pdfobj::Document& document) {
    remove_unknown_entries(document.trailer());
    const std::vector<QPDFObjectHandle> objects = pdfobj::reachable_objects(document);
    for (QPDFObjectHandle object : objects) {
        QPDFObjectHandle entries = pdfobj::entries_of(object);
        if (entries.isDictionary()) entries.removeKey("/PieceInfo");
    }
    const pdfobj::ObjectSet private_ones = private_streams(objects);
    for (QPDFObjectHandle object : objects) {
        const bool is_metadata =
            object.isStream() && object.getDict().getKey("/Subtype").isNameAndEquals("/XML");
        if (!is_metadata && !private_ones.contains(pdfobj::id_of(object))) continue;
        // Metadata is dealt with here even if it lies below a private key; going on to the next
        // object keeps it from being emptied as data.
        if (is_metadata) {
            if (const auto other = without_previews(packet_text(object))) {
                pdfobj::replace_data(object, as_bytes(*other));
            }
            continue;
        }
        Bytes data;
        const bool is_whole = pdfobj::append_decoded_data(data, object);
        // Text that can be read stays. "Hi" in UTF-16 is 00 48 00 69, which passes as UTF-8, so
        // only the search for a zero turns it away.
        const std::string_view text = as_text(data);
        if (!is_whole || !is_utf8(text) || text.find('\0') != text.npos) {
            // The stream stays an object, with empty data, so that references to it still lead to
            // one.
            pdfobj::replace_data(object, {});
        }
    }
}

using pdfobj::id_of;
using pdfobj::ObjectSet;

ObjectSet listed_annotations(const pdfobj::Document& document) {
    ObjectSet annotations;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page))
            annotations.insert(id_of(annotation.object));
    }
    return annotations;
}

void remove_unshown_drawings(const pdfobj::Document& document) {
    ObjectSet shown = listed_annotations(document);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        // Otherwise the loop below would take a listed page for a left-over one and empty it.
        shown.insert(id_of(page));
        for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page)) {
            // Shown only while somebody points there, or presses a button.
            QPDFObjectHandle drawings = pdfobj::entry_of(annotation.object, "/AP");
            for (const char* key : {"/R", "/D"})
                if (drawings.isDictionary()) drawings.removeKey(key);
        }
    }
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        if (!object.isDictionary() || shown.contains(id_of(object))) continue;
        if (object.hasKey("/Rect")) object.removeKey("/AP");
        QPDFObjectHandle contents = object.getKey("/Contents");  // of a comment, these are a text
        if (!contents.isStream() && !contents.isArray()) continue;
        for (const std::string& key : object.getKeys())
            if (key != "/Type" && key != "/Parent") object.removeKey(key);
    }
}

}  // namespace orvan::redact
