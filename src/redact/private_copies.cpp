/*
 * Empties streams that programs keep for themselves in a document, unless they are readable text,
 * and takes previews out of XML metadata. private_streams finds the former by walking from private
 * entries, and remove_private_copies then goes once through all reachable objects and replaces
 * data in place, so references to a stream still lead to one.
 */
#include "private_copies.h"

#include "base/unicode.h"
#include "markup_texts.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"

namespace orvan::redact {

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
        // Each indirect object is opened once, which ends cycles. Direct ones have no id of their
        // own and are walked wherever they occur.
        if (object.isIndirect() && !seen.insert(pdfobj::id_of(object)).second) continue;
        QPDFObjectHandle entries = object.isStream() ? object.getDict() : object;
        // Others are parts of the document, or say what they are.
        if (entries.isDictionary() && (entries.hasKey("/Type") || entries.hasKey("/Subtype"))) {
            // The walk does not go on beneath such an object either.
            continue;
        }
        if (object.isStream()) streams.insert(pdfobj::id_of(object));
        for (const QPDFObjectHandle& value : pdfobj::values_of(object))
            open.push_back(value);
    }
    return streams;
}

void remove_private_copies(const pdfobj::Document& document) {
    const std::vector<QPDFObjectHandle> objects = pdfobj::reachable_objects(document);
    const pdfobj::ObjectSet private_ones = private_streams(objects);
    for (QPDFObjectHandle object : objects) {
        const bool is_metadata =
            object.isStream() && object.getDict().getKey("/Subtype").isNameAndEquals("/XML");
        // Metadata is handled as such even if it is private too, so it is never emptied here.
        if (!is_metadata && !private_ones.contains(pdfobj::id_of(object))) continue;
        Bytes data;
        const bool is_whole = pdfobj::append_decoded_data(data, object);
        const std::string_view text = as_text(data);
        if (is_metadata) {
            if (const auto other = without_previews(text)) {
                pdfobj::replace_data(object, as_bytes(*other));
            }
        } else if (!is_whole || !is_utf8(text) || text.find('\0') != text.npos) {
            // Only text that decodes as a whole is kept. A zero character is valid UTF-8, so it
            // needs its own test to tell binary data.
            pdfobj::replace_data(object, {});
        }
    }
}

}  // namespace orvan::redact
