#include "plain_pages.h"

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <set>

#include "../content_stream.h"
#include "../page_tree.h"
#include "../raw_object.h"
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
    constexpr int deepest_tree = 50;
    QPDFObjectHandle kids = entry_of(node, "/Kids"), count = entry_of(node, "/Count");
    if (depth == deepest_tree || !node.isIndirect() || !seen.insert(id_of(node)).second)
        return std::nullopt;
    if (node.isDictionaryOfType("/Page")) {
        if (has_any(node, {"/Kids", "/Count"})) return std::nullopt;
        return 1;
    }
    if (!node.isDictionaryOfType("/Pages") || !kids.isArray() || !count.isInteger() ||
        node.hasKey("/Contents")) {
        return std::nullopt;
    }
    long long pages = 0;
    for (const QPDFObjectHandle& kid : kids.getArrayAsVector()) {
        const auto more = count_pages(kid, seen, depth + 1);
        if (!more || id_of(entry_of(kid, "/Parent")) != id_of(node)) return std::nullopt;
        pages += *more;
    }
    return pages == count.getIntValue() ? std::optional(pages) : std::nullopt;
}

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
    if (std::erase_if(parts, [](QPDFObjectHandle part) { return !part.isStream(); }) == 0)
        return false;
    page.replaceKey("/Contents", QPDFObjectHandle::newArray(parts));
    return true;
}

// Readers that do not know its colours find its end in different places.
bool has_odd_colours(const Operation& picture, QPDFObjectHandle resources) {
    static const std::set<std::string_view> known{"/G",          "/RGB",       "/CMYK",      "/I",
                                                  "/DeviceGray", "/DeviceRGB", "/DeviceCMYK"};
    const auto& entries = picture.operands;
    for (std::size_t i = 0; i + 1 < entries.size(); i += 2) {
        const std::string_view colours = entries[i + 1];
        if ((entries[i] == "/CS" || entries[i] == "/ColorSpace") && colours.starts_with('/') &&
            !known.contains(colours) && resource(resources, "/ColorSpace", colours).isNull())
            return true;
    }
    return false;
}

// Some readers end a drawing where others read on: at a state taken back that nobody has saved, at
// properties that are no dictionary, at odd pictures, and at words that do not fit their operands.
// None for a drawing without such.
std::optional<std::string> without_stumbling_blocks(std::string_view drawing,
                                                    QPDFObjectHandle resources) {
    std::string plain;
    std::size_t depth = 0, kept = 0;
    const auto replace = [&](const Operation& operation, const std::string& text) {
        plain.append(drawing.substr(kept, operation.begin - kept)).append(text);
        kept = operation.end;
    };
    for_each_operation(drawing, [&](const Operation& operation) {
        if (operation.name == "q") ++depth;
        if (operation.name == "Q" && depth-- == 0) {
            depth = 0;
            replace(operation, "");
            return true;
        }
        const bool is_sound = std::ranges::all_of(operation.operands, [](std::string_view operand) {
            return !operand.starts_with("<<") || read_raw_value(operand, 0);
        });
        if (!is_sound && operation.name == "BDC") {
            replace(operation, "/Span BMC");
        } else if (!is_sound || !has_its_operands(operation) ||
                   (operation.name == "BI" && has_odd_colours(operation, resources))) {
            replace(operation, "");
        }
        return true;
    });
    if (kept == 0) return std::nullopt;
    return plain.append(drawing.substr(kept));
}

bool settle_drawing(const Document& document, QPDFObjectHandle page) {
    const auto plain =
        without_stumbling_blocks(page_content(page).text, inherited(page, "/Resources"));
    if (plain) set_page_content(document, page, {*plain});
    return plain.has_value();
}

// Nobody sees what these hold, and some programs expect to find it unpacked.
bool is_drawn(QPDFObjectHandle entries) {
    return !is_one_of(entries.getKey("/Type"), {"/Metadata", "/EmbeddedFile", "/XRef", "/ObjStm"});
}

bool is_picture(QPDFObjectHandle entries, const StreamFilter& last) {
    return entries.getKey("/Subtype").isNameAndEquals("/Image") &&
           is_one_of(last.name, {"/DCTDecode", "/JPXDecode", "/CCITTFaxDecode", "/JBIG2Decode"});
}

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
    if (!is_picture(entries, filters.back()))
        return filters.size() == 1 && is_deflated && can_be_decoded(stream);
    if (filters.size() == 1) return true;
    const std::optional<PackedStream> packed = read_stream(stream);
    return filters.size() == 2 && is_deflated && packed && unpack(*packed, Predictor::Undo);
}

bool settle_stream(QPDFObjectHandle stream) {
    // Other places for the data, and what is for pictures within contents only.
    const auto odd_entries = {"/F", "/FFilter", "/FDecodeParms", "/DP"};
    QPDFObjectHandle entries = stream.getDict();
    const bool is_odd = has_any(entries, odd_entries);
    for (const char* key : odd_entries)
        entries.removeKey(key);
    if (is_packed_soundly(stream)) return is_odd;
    Bytes data;
    append_decoded_data(data, stream);  // of damaged data, what can be read
    replace_data(stream, data);
    return true;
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
        if (object.isDictionaryOfType("/Page"))
            has_changed |= settle_contents(object) || has_null_entry(object);
        if (object.isStream() && is_drawn(object.getDict()) && !document.is_locked(object))
            has_changed |= settle_stream(object);
    }
    for (QPDFObjectHandle page : read_pages(document))
        has_changed |= settle_drawing(document, page);
    // Such as of lengths that are wrong, and of numbers that no object can have.
    return has_changed || document.qpdf().anyWarnings();
}

}  // namespace orvan::pdfobj
