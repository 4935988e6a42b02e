/*
 * Gathers what a PDF's signature dictionaries state, along with the validation data stored for
 * them. The search walks the form tree, passing inherited entries down in a context, and then goes
 * through the listed objects for fields that the walk did not reach. Both ways end in one
 * inspection step, which records an indirect signature dictionary only once, and the results are
 * then sorted by byte range. The yes-or-no query runs the same search but stops at the first hit.
 */
#include "signature_inventory.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "../core/errors.h"
#include "../verify/form_field.h"
#include "../verify/signature_contents.h"
#include "field_lock.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/text_string.h"
#include "widget_placement.h"

namespace morvel {

namespace {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::ObjectId;

// Deeper than any form.
constexpr std::size_t most_levels = 200;

std::optional<std::string> name_of(QPDFObjectHandle value) {
    if (!value.isName()) return std::nullopt;
    return orvan::pdfobj::decode_text(value.getName().substr(1));
}

// When several /DocMDP references have parameters, the last one wins. The level is reported as
// written, without a range check.
std::optional<std::int64_t> read_docmdp(QPDFObjectHandle references) {
    std::optional<std::int64_t> permissions;
    if (!references.isArray()) return permissions;
    for (QPDFObjectHandle reference : references.getArrayAsVector()) {
        if (!reference.isDictionary()) continue;
        if (!reference.getKey("/TransformMethod").isNameAndEquals("/DocMDP")) continue;
        QPDFObjectHandle parameters = reference.getKey("/TransformParams");
        if (!parameters.isDictionary()) continue;
        QPDFObjectHandle level = parameters.getKey("/P");
        // 2 is the level that the PDF standard assumes when /P is absent; a /P that is not an
        // integer is treated alike.
        permissions = level.isInteger() ? level.getIntValue() : 2;
    }
    return permissions;
}

InspectedSignature describe(QPDFObjectHandle signature) {
    InspectedSignature result;
    result.filter = name_of(signature.getKey("/Filter"));
    result.subfilter = name_of(signature.getKey("/SubFilter"));
    result.signer_name = signature_text(signature, "/Name");
    result.reason = signature_text(signature, "/Reason");
    result.location = signature_text(signature, "/Location");
    result.contact_info = signature_text(signature, "/ContactInfo");
    result.signing_time = signature_text(signature, "/M");
    result.byte_range = read_byte_range(signature.getKey("/ByteRange"));
    result.docmdp_permissions = read_docmdp(signature.getKey("/Reference"));
    return result;
}

// A read that finds no contents adds no key, so there may be fewer than two. The order matters,
// because find_vri() tries the keys from the front.
std::vector<std::string> vri_keys_of(const Document& document, QPDFObjectHandle signature) {
    std::vector<std::string> keys;
    for (const auto read : {padded_contents, signature_contents}) {
        if (const auto contents = read(document, signature))
            keys.push_back(compute_vri_key(*contents));
    }
    return keys;
}

// Good for one search: the visited ids and the hit flag are not reset, and run() moves the results
// out.
class Inventory {
  public:
    explicit Inventory(const Document& document) : document_(document) {}

    std::vector<InspectedSignature> run() {
        find(false);
        sort();
        return std::move(signatures_);
    }

    bool finds_any() {
        find(true);
        return is_any_found_;
    }

  private:
    // The form comes first, because its walk marks the fields it has seen and the second pass
    // skips those. With `any_will_do` set, only the flag is filled in, not the list.
    void find(bool any_will_do) {
        any_will_do_ = any_will_do;
        QPDFObjectHandle form = document_.catalog().getKey("/AcroForm");
        QPDFObjectHandle fields = orvan::pdfobj::entry_of(form, "/Fields");
        if (fields.isArray()) {
            for (const QPDFObjectHandle& field : fields.getArrayAsVector())
                walk(field, {}, 0);
        }
        // A signature is not less there because the form does not list it.
        for (const ObjectId id : document_.listed()) {
            if (is_done()) return;
            if (visited_.contains(id)) continue;
            QPDFObjectHandle object = document_.object(id);
            if (object.isDictionary() && looks_like_field(object)) inspect_stray(object);
        }
    }

    bool is_done() const { return any_will_do_ && is_any_found_; }

    // The context is passed by value, so each kid starts from its parent's state and siblings do
    // not affect one another.
    void walk(QPDFObjectHandle field, FieldContext context, std::size_t depth) {
        if (!field.isDictionary() || depth > most_levels || is_done()) return;
        // Stops loops and repeated fields. Direct objects have no id to remember, so for them the
        // depth limit alone ends the descent.
        if (field.isIndirect() && !visited_.insert(id_of(field)).second) return;
        context.apply(field);
        inspect(field, context);
        QPDFObjectHandle kids = field.getKey("/Kids");
        if (!kids.isArray()) return;
        for (const QPDFObjectHandle& kid : kids.getArrayAsVector()) {
            // A pure widget is part of the field just inspected, and its place is looked up from
            // there.
            if (QPDFObjectHandle(kid).isDictionary() && !is_pure_widget(kid)) {
                walk(kid, context, depth + 1);
            }
        }
    }

    // Rebuilds the context that a walk from the root would have given: it climbs /Parent, then
    // applies the path from the top down. For field 9 under 4, first 4 is applied, then 9, so that
    // the entries nearest the field come last.
    void inspect_stray(QPDFObjectHandle field) {
        std::vector<QPDFObjectHandle> path;
        std::set<ObjectId> seen;
        for (QPDFObjectHandle next = field; next.isDictionary() && path.size() < most_levels;
             next = next.getKey("/Parent")) {
            // A /Parent loop ends the climb; what was collected so far is still used.
            if (next.isIndirect() && !seen.insert(id_of(next)).second) break;
            path.push_back(next);
        }
        FieldContext context;
        for (auto next = path.rbegin(); next != path.rend(); ++next)
            context.apply(*next);
        inspect(field, context);
    }

    // Also lets through fields whose type is malformed or contradictory, so that a damaged
    // signature field is reported rather than dropped. Such a field can never be given a lock
    // below.
    void inspect(QPDFObjectHandle field, const FieldContext& context) {
        const bool may_be_signature = context.type == FieldContext::Type::Signature ||
                                      context.type == FieldContext::Type::Malformed ||
                                      context.type_conflict;
        if (!may_be_signature || !context.value) return;
        QPDFObjectHandle signature = *context.value;
        // One that was made unreadable is not less there.
        is_any_found_ |= signature.isDictionary() || signature.isNull();
        // The yes-or-no search leaves here, before the costly lookups are built.
        if (any_will_do_ || !signature.isDictionary()) return;
        if (!locks_) locks_.emplace(document_);
        if (!placements_) placements_.emplace(document_);

        const std::optional<ObjectId> owner = locks_->owner_of(field);
        if (signature.isIndirect()) {
            // The index is the place that the result will take at the push_back below, so nothing
            // in between may return or add another entry.
            const auto [known, is_new] =
                by_dictionary_.try_emplace(id_of(signature), Known{signatures_.size(), owner});
            if (!is_new) {
                // One dictionary used by two fields keeps the entry of the first, but loses its
                // lock unless both objects surely belong to the same field. If dictionary 12 is
                // the value of field 5 and then of field 8, there is one entry, named after 5,
                // without a lock. An unknown owner counts as a different one.
                const bool same_field = owner && owner == known->second.owner;
                if (!same_field) signatures_[known->second.index].field_lock.reset();
                return;
            }
        }
        InspectedSignature result = describe(signature);
        result.vri_keys = vri_keys_of(document_, signature);
        if (!context.partial_names.empty()) result.field_name = context.qualified_name();
        const WidgetPlacement placement = placements_->of_field(field);
        result.page_index = placement.page_index;
        result.rect = placement.rect;
        // A direct dictionary has no number by which it could be fetched later, and gets no lock
        // either.
        if (signature.isIndirect()) {
            result.object_number = id_of(signature).number;
            const bool plain = context.type == FieldContext::Type::Signature &&
                               !context.type_conflict && !context.value_conflict;
            if (plain && locks_->locks_all(field, signature)) result.field_lock = "all";
        }
        signatures_.push_back(std::move(result));
    }

    // Entries without a byte range go last, as false sorts before true. The others go by the end
    // of the first span, then by the start of the second: [0 100 300 50] comes before [0 400 600
    // 50], since a signature appended later has its gap further back.
    void sort() {
        std::ranges::stable_sort(signatures_, {}, [](const InspectedSignature& signature) {
            const auto& range = signature.byte_range;
            return std::tuple(!range, range ? (*range)[1] : 0, range ? (*range)[2] : 0,
                              std::string_view(signature.field_name ? *signature.field_name : ""));
        });
    }

    // The index holds only until sort() reorders the list.
    struct Known {
        std::size_t index;
        std::optional<ObjectId> owner;
    };

    const Document& document_;
    bool any_will_do_ = false;
    bool is_any_found_ = false;
    std::vector<InspectedSignature> signatures_;
    std::set<ObjectId> visited_;
    std::map<ObjectId, Known> by_dictionary_;
    // Made for the first signature only: most files have none.
    std::optional<FieldLocks> locks_;
    std::optional<WidgetPlacements> placements_;
};

// The certificates and so on that a document keeps for checking its signatures.
class DssReader {
  public:
    // One reader serves one store, as all its streams draw on the same allowance. Entries of /VRI
    // that are not dictionaries are skipped.
    std::optional<DssSnapshot> read(QPDFObjectHandle dss) {
        if (!dss.isDictionary()) return std::nullopt;
        DssSnapshot snapshot{read_streams(dss.getKey("/Certs")),
                             read_streams(dss.getKey("/OCSPs")),
                             read_streams(dss.getKey("/CRLs")),
                             {}};
        QPDFObjectHandle vri = dss.getKey("/VRI");
        if (!vri.isDictionary()) return snapshot;
        for (auto [key, entry] : vri.getDictAsMap()) {
            if (!entry.isDictionary()) continue;
            // Here the keys are singular, /Cert, /OCSP and /CRL, unlike the plural ones at the top
            // level. The name loses its slash to match the computed keys.
            snapshot.vri.push_back({key.substr(1), read_streams(entry.getKey("/Cert")),
                                    read_streams(entry.getKey("/OCSP")),
                                    read_streams(entry.getKey("/CRL"))});
        }
        return snapshot;
    }

  private:
    // Elements that are not streams are passed over, so positions in the result may differ from
    // those in the array.
    std::vector<Bytes> read_streams(QPDFObjectHandle array) {
        std::vector<Bytes> streams;
        if (!array.isArray()) return streams;
        for (QPDFObjectHandle stream : array.getArrayAsVector()) {
            if (!stream.isStream()) continue;
            Bytes data;
            // If decoding fails, the stored bytes are kept instead. What had been decoded by then
            // is charged too, so failing streams also use up the allowance.
            if (!orvan::pdfobj::append_decoded_data(data, stream, left_)) {
                take(data.size());
                data.clear();
                orvan::pdfobj::append_stored_data(data, stream);
            }
            take(data.size());
            streams.push_back(std::move(data));
        }
        return streams;
    }

    void take(std::size_t size) {
        // A size equal to the rest is refused as well, so `left_` stays above zero and the
        // subtraction cannot wrap around.
        if (size >= left_) throw InspectError("the validation data is too large");
        left_ -= size;
    }

    // For all together: small streams can unfold to gigabytes, and be named a thousand times.
    std::size_t left_ = 256u << 20;
};

}  // namespace

// An earlier key wins over a later one, wherever their entries stand in the store. The pointer
// leads into `store` and is valid only as long as its list is unchanged.
const VriSnapshot* find_vri(const DssSnapshot& store, const InspectedSignature& signature) {
    for (const std::string& key : signature.vri_keys) {
        const auto entry = std::ranges::find(store.vri, key, &VriSnapshot::key);
        if (entry != store.vri.end()) return &*entry;
    }
    return nullptr;
}

// Turns a PdfError from opening or from reading into an InspectError. The overload that takes a
// Document does not translate it.
SignatureInventory inspect_signatures(const orvan::SharedBytes& pdf) {
    try {
        return inspect_signatures(Document::open(pdf));
    } catch (const orvan::pdfobj::PdfError& error) {
        throw InspectError(std::string("failed to parse PDF: ") + error.what());
    }
}

SignatureInventory inspect_signatures(const Document& document) {
    return {Inventory(document).run(), DssReader().read(document.catalog().getKey("/DSS"))};
}

// The plain text search spares unsigned files the walk through all objects. A hit proves nothing
// yet, since the text may stand anywhere, so the search for fields decides.
bool has_signatures(const Document& document) {
    // A signature lies open in the file, beside the range that it covers.
    if (orvan::as_text(document.bytes()).find("/ByteRange") == std::string_view::npos) return false;
    return Inventory(document).finds_any();
}

Bytes read_signature_contents(const Document& document, std::uint32_t object_number) {
    const std::string name = "object " + std::to_string(object_number);
    // Looked up by number alone; the first listed match counts.
    const auto id = std::ranges::find(document.listed(), object_number, &ObjectId::number);
    if (id == document.listed().end()) throw InspectError(name + " not found");
    QPDFObjectHandle signature = document.object(*id);
    if (!signature.isDictionary()) throw InspectError(name + " is not a dictionary");
    std::optional<Bytes> contents = signature_contents(document, signature);
    if (!contents) throw InspectError(name + " has no /Contents entry");
    // Contents made up only of padding come back empty, which is a different error from having no
    // string at all.
    if (contents->empty()) throw InspectError(name + " has empty /Contents");
    return std::move(*contents);
}

}  // namespace morvel
