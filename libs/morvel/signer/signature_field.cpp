/*
 * Builds the dictionaries of a signature and its field as plain values; numbering and writing them
 * is up to the caller. The object ids passed in tie them together: the field points to the
 * signature, and a locking signature to the catalog. A lock takes two parts that must agree, the
 * reference in the signature and the lock object of the field. It also needs a recent enough
 * version, which is settled on the catalog before that is written.
 */
#include "signature_field.h"

#include "../core/errors.h"
#include "pdfobj/text_string.h"

namespace morvel {

namespace {

using orvan::pdfobj::Array;
using orvan::pdfobj::Dictionary;
using orvan::pdfobj::Name;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::String;

// Gives 132: the widget is printed, and viewers do not let users move or delete it.
constexpr int print_and_locked = 4 + 128;  // annotation flags

String text_string(const std::string& text) {
    return String{orvan::pdfobj::encode_text(text)};
}

// "1.7" as (1, 7).
std::optional<std::pair<int, int>> parse_pdf_version(const std::string& text) {
    const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
    // Exactly one digit on each side of the point: "1.7" is read, "1.10" and "2" are not.
    if (text.size() != 3 || text[1] != '.' || !is_digit(text[0]) || !is_digit(text[2])) {
        return std::nullopt;
    }
    return std::pair(text[0] - '0', text[2] - '0');
}

// Says that the signature locks the form's fields, all of them, as make_field_lock() says for the
// field.
Dictionary lock_reference(ObjectId catalog) {
    return {{"Type", Name{"SigRef"}},
            {"TransformMethod", Name{"FieldMDP"}},
            {"TransformParams",
             Dictionary{
                 {"Type", Name{"TransformParams"}}, {"Action", Name{"All"}}, {"V", Name{"1.2"}}}},
            {"Data", catalog}};
}

}  // namespace

Dictionary make_signature_dictionary(const SignerConfig& config, ObjectId catalog) {
    Dictionary signature{
        {"Type", Name{"Sig"}},
        {"Filter", Name{"Adobe.PPKLite"}},
        {"SubFilter", Name{config.pkcs7_detached ? "adbe.pkcs7.detached" : "ETSI.CAdES.detached"}},
        {"ByteRange", Array{0, 0, 0, 0}},
        {"Contents", String{"", true}},
    };
    // Entries without a value are left out instead of being written empty.
    if (config.reason) signature.set("Reason", text_string(*config.reason));
    if (config.location) signature.set("Location", text_string(*config.location));
    if (config.contact_info) signature.set("ContactInfo", text_string(*config.contact_info));
    if (config.stated_time) {
        const std::int64_t seconds = config.stated_time->time_since_epoch().count();
        signature.set("M", String{orvan::pdfobj::format_pdf_date(seconds)});
    }
    // The caller must give the field its /Lock under the same condition.
    if (config.lock_field) signature.set("Reference", Array{lock_reference(catalog)});
    return signature;
}

Dictionary make_signature_field(const SignerConfig& config, ObjectId signature,
                                const std::array<float, 4>& rect) {
    return {{"FT", Name{"Sig"}},
            {"T", text_string(config.field_name)},
            {"V", signature},
            {"Type", Name{"Annot"}},
            {"Subtype", Name{"Widget"}},
            {"Rect", Array{rect[0], rect[1], rect[2], rect[3]}},
            {"F", print_and_locked}};
}

Dictionary sign_field(Dictionary field, ObjectId signature) {
    field.set("V", signature);
    // Replaces the old flags instead of adding to them, so a field that was hidden (2) ends up
    // with 132 and is shown.
    field.set("F", print_and_locked);
    return field;
}

Dictionary make_field_lock() {
    return {{"Type", Name{"SigFieldLock"}}, {"Action", Name{"All"}}};
}

// The later of the two versions counts, compared by major and then minor number. Header 1.4 with
// catalog 1.3 gives 1.4, so the catalog is set to 1.5; header 1.3 with catalog 1.6 stays as it is.
// The header cannot be raised itself, because the file's own bytes are not changed.
void require_field_lock_version(const std::string& header_version, Dictionary& catalog) {
    auto version = parse_pdf_version(header_version);
    if (!version) throw CoreError::invalid_structure("malformed PDF header version for FieldMDP");
    if (const auto* entry = catalog.find("Version")) {
        const auto* name = entry->as<Name>();
        if (!name) {
            throw CoreError::invalid_structure("catalog /Version must be a name for FieldMDP");
        }
        const auto newer = parse_pdf_version(name->text);
        if (!newer) throw CoreError::invalid_structure("malformed catalog /Version for FieldMDP");
        version = std::max(version, newer);
    }
    if (*version < std::pair(1, 5)) catalog.set("Version", Name{"1.5"});
}

}  // namespace morvel
