/*
 * Turns the list of applied headers and footers into JSON and back, and keeps it as one string
 * under a key of the document's catalog. Reading decodes and parses that string, tries the form
 * with a list of entries and then the form with a single one; the caller gets a list in either
 * case, and nullopt where the text fits neither. Writing replaces the whole string, so a change
 * means to read the manifest, alter it and write it back.
 */
#include "header_footer_manifest.h"

#include <nlohmann/json.hpp>

#include "base/app_error.h"
#include "base/json_records.h"
#include "pdfobj/text_string.h"

namespace orvan::stamp_content {

namespace {

using nlohmann::json;

constexpr const char* catalog_key = "/OrvanHeaderFooter";

// `onPages` is not among these members, so on_pages is empty in whatever comes out of a stored
// manifest.
HeaderFooterEntry read_entry(const json& value) {
    return read_members(value, "struct HeaderFooterEntry",
                        Member{"id", &HeaderFooterEntry::id, read_text},
                        Member{"spec", &HeaderFooterEntry::spec, read_header_footer_spec},
                        Member{"appliedDate", &HeaderFooterEntry::applied_date, read_text});
}

HeaderFooterManifest read_manifest(const json& value) {
    return read_members(value, "struct HeaderFooterManifest",
                        Member{"version", &HeaderFooterManifest::version, read_u8},
                        Member{"entries", &HeaderFooterManifest::entries, list_of(read_entry)});
}

// An entry that was stored without an id gets the same one at every reading, or nobody could name
// it to change it.
std::string id_of_text(std::string_view text) {
    std::string id;
    // Each seed gives 64 bits, which are 16 hex digits, so there are 32 in all. The second seed is
    // the first with its halves swapped, so that the two runs over the same text differ.
    for (const std::uint64_t seed : {0xCBF29CE484222325u, 0x84222325CBF29CE4u}) {
        std::uint64_t hash = seed;  // FNV-1a
        for (const char c : text)
            hash = (hash ^ static_cast<std::uint8_t>(c)) * 0x100000001B3;
        for (int shift = 60; shift >= 0; shift -= 4)
            id += "0123456789abcdef"[hash >> shift & 15];
    }
    id[12] = '4';  // in the form of all others
    id[16] = '8';
    // The positions count the dashes that are already in, so they have to rise: the 32 digits
    // become groups of 8, 4, 4, 4 and 12.
    for (const std::size_t dash : {8u, 13u, 18u, 23u})
        id.insert(dash, 1, '-');
    return id;
}

// The first form of the manifest: one header or footer for the document.
HeaderFooterManifest read_single_entry(const json& value, std::string_view text) {
    return read_record(value, "struct V1", {"spec", "appliedDate"}, [&](const Record& record) {
        HeaderFooterEntry entry;
        // Made from the stored text and not from the parsed value. Once the manifest is written
        // again, the id is stored with its entry and no longer derived.
        entry.id = id_of_text(text);
        entry.spec = read_header_footer_spec(record.required("spec"));
        entry.applied_date = read_text(record.required("appliedDate"));
        return HeaderFooterManifest{2, {std::move(entry)}};
    });
}

}  // namespace

HeaderFooterSpec read_header_footer_spec(const json& value) {
    return read_record(value, "struct HeaderFooterSpec",
                       {"headerLeft", "headerCenter", "headerRight", "footerLeft", "footerCenter",
                        "footerRight", "fontSize", "color", "marginPts", "pages", "startNumber"},
                       [](const Record& record) {
                           HeaderFooterSpec spec;
                           // Key and text share one index: slot 4 is "footerCenter" in both
                           // arrays. A text may be missing, while the members below are required.
                           for (std::size_t slot = 0; slot < spec.texts.size(); ++slot)
                               spec.texts[slot] = record.optional_text(header_footer_slots[slot]);
                           spec.font_size = read_f32(record.required("fontSize"));
                           spec.color = read_rgba_color(record.required("color"));
                           spec.margin_pts = read_f32(record.required("marginPts"));
                           spec.pages = read_list(record.required("pages"), read_u16);
                           spec.start_number = read_i32(record.required("startNumber"));
                           return spec;
                       });
}

void write_header_footer_entries(JsonWriter& json, const std::vector<HeaderFooterEntry>& entries) {
    json.begin_array();
    // The names are bound to the members of HeaderFooterEntry by position, so a new or moved
    // member has to be followed here.
    for (const auto& [id, spec, applied_date, on_pages] : entries) {
        json.begin_object().key("id").value(id).key("spec").begin_object();
        for (std::size_t slot = 0; slot < spec.texts.size(); ++slot)
            json.key(header_footer_slots[slot]).value(spec.texts[slot]);
        json.members({{"fontSize", spec.font_size},
                      {"color", spec.color, write_rgba_color},
                      {"marginPts", spec.margin_pts},
                      {"pages", spec.pages},
                      {"startNumber", spec.start_number}});
        json.end_object().key("appliedDate").value(applied_date);
        // The stored manifest goes through this same loop, so entries that are meant for it have
        // to come with on_pages empty.
        if (on_pages) {
            json.key("onPages").object(
                {{"texts", on_pages->texts}, {"hasOldNumbers", on_pages->has_old_numbers}});
        }
        json.end_object();
    }
    json.end_array();
}

std::optional<HeaderFooterManifest> read_header_footer_manifest(const pdfobj::Document& document) {
    QPDFObjectHandle catalog = document.catalog();
    if (!catalog.isDictionary()) return std::nullopt;
    QPDFObjectHandle stored = catalog.getKey(catalog_key);
    if (!stored.isString() || stored.isIndirect()) return std::nullopt;
    // A redaction may have put a black box into it, in the characters of other texts.
    const std::string text = pdfobj::decode_text(stored.getStringValue());
    try {
        const json value = parse_strict_json(text);
        // The form is found by trying, not by the version number. A ValueError from the second
        // attempt leaves the inner handler and is caught by the outer one.
        try {
            return read_manifest(value);
        } catch (const ValueError&) {
            return read_single_entry(value, text);
        }
    } catch (const ValueError&) {
        return std::nullopt;
    }
}

void write_header_footer_manifest(const pdfobj::Document& document,
                                  const HeaderFooterManifest& manifest) {
    QPDFObjectHandle catalog = document.catalog();
    if (!catalog.isDictionary()) throw AppError("This PDF has no catalog.");
    JsonWriter json;
    json.object({{"version", manifest.version},
                 {"entries", manifest.entries, write_header_footer_entries}});
    catalog.replaceKey(catalog_key, QPDFObjectHandle::newString(json.text()));
}

void remove_header_footer_manifest(const pdfobj::Document& document) {
    // Without a catalog there is nothing to remove, so that is no error here as it is for writing.
    // Neither is a missing key.
    QPDFObjectHandle catalog = document.catalog();
    if (catalog.isDictionary()) catalog.removeKey(catalog_key);
}

}  // namespace orvan::stamp_content
