/*
 * Collects the streams of embedded files in two rounds: while going through the reachable objects
 * it adds those that a file specification holds under /EF, and puts streams marked /EmbeddedFile
 * aside, to be added at the end without a name.
 */
#include "attached_files.h"

#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

std::string name_of_file(QPDFObjectHandle holder) {
    // The first that is not empty wins, the Unicode name before the others.
    for (const char* key : {"/UF", "/F", "/Unix", "/DOS", "/Mac"}) {
        const auto name = pdfobj::pdf_object_text(pdfobj::entry_of(holder, key));
        if (name && !name->empty()) return *name;
    }
    return {};
}

}  // namespace

std::vector<AttachedFile> attached_files(const pdfobj::Document& document) {
    std::vector<AttachedFile> streams;
    std::vector<QPDFObjectHandle> nameless;
    pdfobj::ObjectSet found;
    const auto add = [&](const std::string& name, QPDFObjectHandle object) {
        if (object.isStream() && found.insert(pdfobj::id_of(object)).second) {
            streams.push_back({name, object});
        }
    };
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        if (object.isStream() && object.getDict().isDictionaryOfType("/EmbeddedFile")) {
            nameless.push_back(object);
        }
        pdfobj::for_each_part(object, [&](const QPDFObjectHandle& part) {
            for (const QPDFObjectHandle& file : pdfobj::values_of(pdfobj::entry_of(part, "/EF")))
                add(name_of_file(part), file);
        });
    }
    // Only now, as `add` keeps the first entry for an object and its name may turn up late.
    for (const QPDFObjectHandle& object : nameless)
        add("", object);
    return streams;
}

}  // namespace orvan::redact
