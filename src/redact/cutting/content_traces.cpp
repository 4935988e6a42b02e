/*
 * Works on what surrounds a content: the resources it draws on, the objects it can reach, and what
 * its marked sequences say of it. The functions share no state; each works from the handles and
 * content it is given, and some change those dictionaries in place. Where it matters what a
 * content names, the operations are walked first and the dictionaries changed or answers given by
 * what they asked for. Sequences are known by number alone, so whoever fills CutSequences must
 * count them as silent_openings does.
 */
#include "content_traces.h"

#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/marked_content.h"

namespace orvan::redact {

using pdfobj::Operation;

// Changes the form's own resources. A name asked for again is found there the second time, so it
// is borrowed and listed once; a name that `outer` lacks too is left alone.
BorrowedEntries complete_resources(QPDFObjectHandle form, QPDFObjectHandle outer,
                                   const std::string& content) {
    QPDFObjectHandle resources = form.getKey("/Resources");
    // Taken before the walk, since borrowing can add groups. A form with /Font but no /XObject
    // gets a borrowed font reported, but not a borrowed image.
    const std::set<std::string> own_groups = resources.getKeys();
    BorrowedEntries borrowed;
    pdfobj::for_each_operation(content, [&](const Operation& operation) {
        const auto asked = pdfobj::asked_resource(operation);
        if (!asked || !pdfobj::resource(resources, asked->group, asked->name).isNull()) return true;
        QPDFObjectHandle found = pdfobj::resource(outer, asked->group, asked->name);
        if (found.isNull()) return true;
        QPDFObjectHandle entries = pdfobj::dictionary_in(resources, asked->group);
        entries.replaceKey(pdfobj::name_operand(asked->name), found);
        if (own_groups.contains(asked->group))
            borrowed.emplace_back(entries, pdfobj::name_operand(asked->name));
        return true;
    });
    return borrowed;
}

void prune_properties(QPDFObjectHandle resources, const std::string& content) {
    QPDFObjectHandle entries = resources.getKey("/Properties");
    if (!entries.isDictionary()) return;
    std::set<std::string> used;
    pdfobj::for_each_operation(content, [&](const Operation& operation) {
        const bool names_one = operation.name == "BDC" || operation.name == "DP";
        if (names_one && !operation.operands.empty()) {
            // In "/Span /P1 BDC" the last operand, /P1, names the entry.
            used.insert(pdfobj::name_operand(operation.operands.back()));
        }
        return true;
    });
    // The map is a copy, so entries can be removed while going through it.
    for (const auto& [name, properties] : entries.getDictAsMap()) {
        const bool is_layer = pdfobj::entry_of(properties, "/Type").isName();
        if (!used.contains(name) && !is_layer) entries.removeKey(name);
    }
}

pdfobj::ObjectSet content_streams(QPDFObjectHandle page) {
    // A set, so a stream that /Contents lists twice counts once.
    pdfobj::ObjectSet streams = pdfobj::ids_of(pdfobj::values_under(page, "/Contents"));
    streams.erase(pdfobj::ObjectId());  // those that are no objects of their own
    return streams;
}

// Looks one level deep: forms found here have resources of their own, which need another call.
// `objects` is added to, so calls can share one set.
void add_drawable(QPDFObjectHandle resources, pdfobj::ObjectSet& objects) {
    if (!resources.isDictionary()) return;
    for (const char* group : {"/XObject", "/Pattern", "/Shading", "/ExtGState"}) {
        QPDFObjectHandle entries = resources.getKey(group);
        if (!entries.isDictionary()) continue;
        for (const auto& [name, entry] : entries.getDictAsMap()) {
            const bool is_mask = std::string_view(group) == "/ExtGState";
            // A graphics state draws nothing itself; the group of its soft mask does.
            QPDFObjectHandle object =
                is_mask ? pdfobj::entry_of(pdfobj::entry_of(entry, "/SMask"), "/G") : entry;
            // Shadings can be plain dictionaries, patterns and images count only as streams.
            const bool is_gradient = std::string_view(group) == "/Shading" && object.isDictionary();
            if (object.isStream() || is_gradient) objects.insert(pdfobj::id_of(object));
        }
    }
}

pdfobj::ObjectSet fonts_in(QPDFObjectHandle holder) {
    pdfobj::ObjectSet fonts;
    QPDFObjectHandle entries = holder.getKey("/Resources").getKey("/Font");
    if (!entries.isDictionary()) return fonts;
    for (auto& [name, font] : entries.getDictAsMap()) {
        // A font written in place has no object number to be known by.
        if (font.isIndirect() && font.isDictionary()) fonts.insert(pdfobj::id_of(font));
    }
    return fonts;
}

std::map<std::size_t, std::string> silent_openings(QPDFObjectHandle holder,
                                                   const std::string& content,
                                                   const CutSequences& sequences,
                                                   std::set<long long>& numbers) {
    std::map<std::size_t, std::string> openings;
    std::size_t sequence = 0;
    pdfobj::for_each_operation(content, [&](const Operation& operation) {
        if (operation.name != "BDC" && operation.name != "BMC") return true;
        const auto& operands = operation.operands;
        // The count goes up first, so that skipped sequences have numbers too; behind another test
        // it would fall out of step with `sequences`. Operands without properties, as in BMC, have
        // nothing to silence, and /OC names a layer.
        if (!sequences.contains(sequence++) || operands.size() < 2 || operands[0] == "/OC") {
            return true;
        }
        // Properties are either a name to look up or a dictionary written in place.
        QPDFObjectHandle properties =
            operands[1].starts_with('/')
                ? pdfobj::resource(holder.getKey("/Resources"), "/Properties", operands[1])
                : QPDFObjectHandle::parse(std::string(operands[1]));
        if (!properties.isDictionary()) return true;
        // Before the return for unchanged properties, so a sequence that has only a number still
        // reports it.
        if (QPDFObjectHandle number = properties.getKey("/MCID"); number.isInteger()) {
            numbers.insert(number.getIntValue());
        }
        // Whatever else they say may be the text in other words.
        QPDFObjectHandle silent = QPDFObjectHandle::newDictionary();
        // What is not listed goes: "/Span <</MCID 3 /ActualText (x)>> BDC" keeps only /MCID.
        for (const char* key : {"/MCID", "/Type", "/Subtype", "/Attached", "/BBox", "/Lang"}) {
            if (properties.hasKey(key)) silent.replaceKey(key, properties.getKey(key));
        }
        if (operands[0] == pdfobj::header_footer_mark && properties.hasKey("/Id")) {
            silent.replaceKey("/Id", properties.getKey("/Id"));
        }
        // Equal keys mean nothing was dropped, so the opening can stay as written.
        if (silent.getKeys() == properties.getKeys()) return true;
        // Written in place even where a name stood, so the named entry itself is not changed for
        // its other users.
        openings[operation.begin] = std::string(operands[0]) + ' ' + silent.unparse() + " BDC";
        return true;
    });
    return openings;
}

QPDFObjectHandle new_form(const pdfobj::Document& document, QPDFObjectHandle entries,
                          const std::string& content) {
    // The stream gets its own data, so /Length and /Filter of the old one must not come along.
    QPDFObjectHandle form = pdfobj::new_stream(document, as_bytes(content));
    // Programs keep what they drew in entries of their own, to change it later.
    for (const char* key : {"/Type", "/Subtype", "/FormType", "/BBox", "/Matrix", "/Resources",
                            "/Group", "/OC", "/StructParent", "/StructParents", "/PatternType",
                            "/PaintType", "/TilingType", "/XStep", "/YStep"}) {
        if (entries.hasKey(key)) form.getDict().replaceKey(key, entries.getKey(key));
    }
    return form;
}

}  // namespace orvan::redact
