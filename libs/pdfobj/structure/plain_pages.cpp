/*
 * Rewrites what readers understand in different ways, and tells whether there was such a thing.
 * settle_pages() deals with the page tree, the /Contents entries and the way streams are packed;
 * settle_drawings() with stream entries, colour spaces and the operations that pages, forms and
 * patterns draw with. Both go through the listed objects and collect the answers of small
 * functions that change the document in place. They do so with |=, which calls the function on its
 * right even when the answer is true already; with || later parts would be left as they were.
 */
#include "plain_pages.h"

#include <algorithm>
#include <initializer_list>
#include <optional>

#include "../content_stream.h"
#include "../page_tree.h"
#include "../plain_content.h"
#include "../plain_resources.h"
#include "../resources.h"
#include "../stream_data.h"
#include "../stream_packing.h"
#include "dictionary_parts.h"
#include "object_set.h"
#include "page_order.h"

namespace orvan::pdfobj {

namespace {

bool is_one_of(QPDFObjectHandle name, std::initializer_list<const char*> names) {
    return std::ranges::any_of(names,
                               [&](const char* other) { return name.isNameAndEquals(other); });
}

bool has_any(QPDFObjectHandle holder, std::initializer_list<const char*> keys) {
    return std::ranges::any_of(keys, [&](const char* key) { return holder.hasKey(key); });
}

// How many pages are under the node; none when readers can find others there.
std::optional<long long> count_pages(QPDFObjectHandle node, ObjectSet& seen, int depth = 0) {
    // Limits the recursion. `seen` ends it for circles, and also refuses a page that stands in two
    // places, since readers may count it once or twice.
    constexpr int deepest_tree = 50;
    QPDFObjectHandle kids = entry_of(node, "/Kids"), count = entry_of(node, "/Count");
    if (depth == deepest_tree || !node.isIndirect() || !seen.insert(id_of(node)).second)
        return std::nullopt;
    if (node.isDictionaryOfType("/Page")) {
        // A page with entries of a node could be taken for either.
        if (has_any(node, {"/Kids", "/Count"})) return std::nullopt;
        return 1;
    }
    if (!node.isDictionaryOfType("/Pages") || !kids.isArray() || !count.isInteger() ||
        node.hasKey("/Contents")) {
        return std::nullopt;
    }
    // The sum has to agree with /Count at each node: a page beside a node of two pages needs a
    // /Count of 3 above them. Each kid also has to name this node as its /Parent. One mismatch
    // anywhere makes the whole tree count as unclear.
    long long pages = 0;
    for (const QPDFObjectHandle& kid : kids.getArrayAsVector()) {
        const auto more = count_pages(kid, seen, depth + 1);
        if (!more || id_of(entry_of(kid, "/Parent")) != id_of(node)) return std::nullopt;
        pages += *more;
    }
    return pages == count.getIntValue() ? std::optional(pages) : std::nullopt;
}

// A plain tree is left alone. Otherwise the pages are listed first, then lose the entries that
// make them look like nodes, and set_pages() places them anew in the order of that list.
bool settle_tree(const Document& document) {
    if (has_plain_page_tree(document)) return false;
    const std::vector<QPDFObjectHandle> pages = free_pages(document);
    for (QPDFObjectHandle page : pages) {
        for (const char* key : {"/Kids", "/Count"})
            page.removeKey(key);
    }
    set_pages(document, pages);
    return true;
}

// To some readers an entry that is null hides what the page inherits.
bool has_null_entry(QPDFObjectHandle page) {
    return std::ranges::any_of(page.getDictAsMap(), [](const auto& entry) {
        return QPDFObjectHandle(entry.second).isNull();
    });
}

bool settle_contents(QPDFObjectHandle page) {
    std::vector<QPDFObjectHandle> parts = values_under(page, "/Contents");
    // The entry is written again only if something other than a stream was among the parts.
    if (std::erase_if(parts, [](QPDFObjectHandle part) { return !part.isStream(); }) == 0)
        return false;
    page.replaceKey("/Contents", QPDFObjectHandle::newArray(parts));
    return true;
}

// Without what readers take in different ways: then they all show the same, if it is still what
// this program shows. None for a drawing without such.
std::optional<std::string> without_stumbling_blocks(std::string_view drawing,
                                                    QPDFObjectHandle resources,
                                                    PlainNames::Known& known) {
    PlainContent grammar(drawing);
    PlainNames names(drawing, resources, known);
    std::string plain;
    // `kept` is where the text not yet copied begins, `end` is where the last operation ended. In
    // "q X Q" with X refused, "q" and a line break are copied at X, `kept` moves behind X, and "
    // Q" follows at the end.
    std::size_t kept = 0, end = 0;
    const bool is_whole = for_each_operation(drawing, [&](const Operation& operation) {
        // What the grammar refuses is not shown to `names`, as it will not be in the result.
        if (!grammar.takes(operation) || !names.takes(operation)) {
            plain.append(drawing.substr(kept, end - kept)) += '\n';
            // What it marks has an end.
            if (operation.name == "BDC" || operation.name == "BMC") plain += "/Span BMC ";
            kept = operation.end;
        }
        end = operation.end;
        return true;
    });
    // With `kept` at 0 nothing was refused. If reading stopped early, the text is still rewritten,
    // and ends behind the last operation that was read.
    if (kept == 0 && is_whole) return std::nullopt;
    return plain.append(drawing.substr(kept, is_whole ? drawing.npos : end - kept));
}

// Some readers heed what stands for the plain colours, or has their names.
bool settle_colours(QPDFObjectHandle resources) {
    QPDFObjectHandle spaces = entry_of(resources, "/ColorSpace");
    bool has_changed = false;
    for (const std::string key : {"/DefaultGray", "/DefaultRGB", "/DefaultCMYK", "/DeviceGray",
                                  "/DeviceRGB", "/DeviceCMYK", "/Pattern"}) {
        QPDFObjectHandle space = entry_of(spaces, key);
        // Only the three /Default names may stay, and only with a measured space: /DefaultRGB as
        // [/ICCBased ...] is kept, while /DeviceRGB goes whatever it holds.
        const bool is_measured =
            key.starts_with("/Default") && colour_parts(space) &&
            is_one_of(items_of(space)[0], {"/ICCBased", "/CalGray", "/CalRGB"});
        if (space.isNull() || is_measured) continue;
        spaces.removeKey(key);
        has_changed = true;
    }
    return has_changed;
}

bool settle_page(const Document& document, QPDFObjectHandle page, PlainNames::Known& known) {
    QPDFObjectHandle resources = inherited(page, "/Resources");
    // Comes before the content is looked at, so that PlainNames gets the resources without the
    // spaces removed here. They may be inherited, and then change for other pages, too.
    const bool has_new_colours = settle_colours(resources);
    const auto plain = without_stumbling_blocks(page_content(page).text, resources, known);
    if (plain) set_page_content(document, page, {*plain});
    return plain.has_value() || has_new_colours;
}

// Of forms, patterns and letters.
bool settle_drawing(QPDFObjectHandle drawing, QPDFObjectHandle resources,
                    PlainNames::Known& known) {
    const bool has_new_colours = settle_colours(resources);
    Bytes content;
    append_decoded_data(content, drawing);
    const auto plain = without_stumbling_blocks(as_text(content), resources, known);
    if (plain) replace_data(drawing, as_bytes(*plain));
    return plain.has_value() || has_new_colours;
}

// Nobody sees what these hold, and some programs expect to find it unpacked.
bool is_drawn(QPDFObjectHandle entries) {
    return !is_one_of(entries.getKey("/Type"), {"/Metadata", "/EmbeddedFile", "/XRef", "/ObjStm"});
}

// The last filter is the one that gives the picture; filters before it only wrap its data.
bool is_picture(QPDFObjectHandle entries, const StreamFilter& last) {
    return entries.getKey("/Subtype").isNameAndEquals("/Image") &&
           is_one_of(last.name, {"/DCTDecode", "/JPXDecode", "/CCITTFaxDecode", "/JBIG2Decode"});
}

// Three cases: unpacked data must not contain the words that end a stream or object; other data
// must have /FlateDecode as its only filter and unpack without damage; pictures may have their own
// filter alone or within one /FlateDecode. So [/FlateDecode /DCTDecode] passes if its outer layer
// unpacks, and [/ASCII85Decode /DCTDecode] does not.
bool is_packed_soundly(QPDFObjectHandle stream) {
    QPDFObjectHandle entries = stream.getDict();
    std::vector<StreamFilter> filters = read_filters(entries.getDictAsMap());
    if (filters.empty()) {  // some look for its end, and some go by its length
        Bytes data;
        append_stored_data(data, stream);
        return as_text(data).find("endstream") == std::string_view::npos &&
               as_text(data).find("endobj") == std::string_view::npos;
    }
    const bool is_deflated = filters[0].name.isNameAndEquals("/FlateDecode");
    if (!is_picture(entries, filters.back())) {
        // Unpacking stops at 67108864 bytes, and data that gets this far counts as sound. This
        // bounds the memory for streams that unpack to very much more.
        constexpr std::size_t enough = 1 << 26;
        Bytes data;
        return filters.size() == 1 && is_deflated &&
               (append_decoded_data(data, stream, enough) || data.size() == enough);
    }
    // The picture's own data is not decoded here.
    if (filters.size() == 1) return true;
    const std::optional<PackedStream> packed = read_stream(stream);
    return filters.size() == 2 && is_deflated && packed && unpack(*packed, Predictor::Undo);
}

bool settle_stream(QPDFObjectHandle stream) {
    if (is_packed_soundly(stream)) return false;
    Bytes data;
    append_decoded_data(data, stream);  // of damaged data, what can be read
    replace_data(stream, data);
    return true;
}

// Other places for the data, what is for pictures within contents only, and ways to pack it that
// some readers do not know.
bool settle_packing(QPDFObjectHandle entries) {
    bool has_changed = false;
    for (const char* key : {"/F", "/FFilter", "/FDecodeParms", "/DP"}) {
        // Asked before the key is removed, or the answer would be lost.
        has_changed |= entries.hasKey(key);
        entries.removeKey(key);
    }
    // A filter outside this list only makes the answer true; the entry stays as it is.
    for (const StreamFilter& filter : read_filters(entries.getDictAsMap())) {
        has_changed |=
            !is_one_of(filter.name, {"/FlateDecode", "/LZWDecode", "/ASCII85Decode",
                                     "/ASCIIHexDecode", "/RunLengthDecode", "/CCITTFaxDecode",
                                     "/JBIG2Decode", "/DCTDecode", "/JPXDecode"});
    }
    return has_changed;
}

}  // namespace

bool has_plain_page_tree(const Document& document) {
    ObjectSet seen;
    return count_pages(document.catalog().getKey("/Pages"), seen).has_value();
}

bool settle_pages(const Document& document) {
    bool has_changed = settle_tree(document);
    for (const ObjectId id : document.listed()) {
        QPDFObjectHandle object = document.object(id);
        // has_null_entry() changes nothing, it only reports, so it need not be asked once
        // settle_contents() has said true.
        if (object.isDictionaryOfType("/Page"))
            has_changed |= settle_contents(object) || has_null_entry(object);
        // Locked streams are passed over, as their data cannot be read here.
        if (object.isStream() && is_drawn(object.getDict()) && !document.is_locked(object))
            has_changed |= settle_stream(object);
    }
    // Such as of lengths that are wrong, and of numbers that no object can have.
    return has_changed || document.qpdf().anyWarnings();
}

bool settle_drawings(const Document& document) {
    bool has_changed = false;
    // One for the whole run, handed on to each drawing and page.
    PlainNames::Known known;
    for (const ObjectId id : document.listed()) {
        QPDFObjectHandle object = document.object(id);
        if (!object.isStream() || document.is_locked(object)) continue;
        QPDFObjectHandle entries = object.getDict();
        // The entries come first: settle_drawing() decodes the data, and by then those that point
        // elsewhere for it are gone.
        if (is_drawn(entries)) has_changed |= settle_packing(entries);
        if (is_one_of(entries.getKey("/Subtype"), {"/Form", "/Image"}))
            has_changed |= drop_unknown_entries(object);
        if (object.isFormXObject() || entries.hasKey("/PatternType"))
            has_changed |= settle_drawing(object, entries.getKey("/Resources"), known);
    }
    for (QPDFObjectHandle page : read_pages(document))
        has_changed |= settle_page(document, page, known);
    return has_changed;
}

}  // namespace orvan::pdfobj
