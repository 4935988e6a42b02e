/*
 * Builds the inventory of a PDF's signature fields, with what each one's value amounts to. A
 * FieldWalk goes through the form, then the page annotations, then the listed objects; a field
 * reached again is recognised by its object id, so the order decides which path claims it. The
 * walk carries a FieldContext down from parent to child and turns the ends of the tree into
 * records, which later passes correct for shared dictionaries and extend by signatures no field
 * holds. Contradictions become a fault beside the records. Further functions add signatures from
 * earlier file states and sort them.
 */
#include "signature_fields.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "../core/errors.h"
#include "form_field.h"
#include "pdfobj/cursor.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/text_string.h"
#include "signature_contents.h"

namespace morvel {

namespace {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::ObjectId;
using FieldKey = std::variant<ObjectId, std::string>;

// Deeper than any form; the walk is recursive.
constexpr std::size_t deepest_tree = 200;

VerifyError tree_failure(const std::string& text) {
    return VerifyError(VerifyError::Kind::CmsVerification, "signature field inventory: " + text);
}

// Gives "12 0 R is not a dictionary" for object 12 of generation 0. Callers sort out direct
// objects first, as these have no number to show.
std::string reference_text(QPDFObjectHandle object) {
    const ObjectId id = id_of(object);
    return std::to_string(id.number) + " " + std::to_string(id.generation) +
           " R is not a dictionary";
}

SubFilterKind subfilter_kind(const std::string& name) {
    if (name == "ETSI.CAdES.detached") return SubFilterKind::EtsiCadesDetached;
    if (name == "adbe.pkcs7.detached") return SubFilterKind::AdbePkcs7Detached;
    if (name == "adbe.pkcs7.sha1") return SubFilterKind::AdbePkcs7Sha1;
    if (name == "ETSI.RFC3161") return SubFilterKind::EtsiRfc3161;
    return SubFilterKind::Other;
}

// Opens functions of some viewers for a form. No field shows it, and nobody signs the document
// with it.
bool only_grants_usage(QPDFObjectHandle signature) {
    QPDFObjectHandle references = signature.getKey("/Reference");
    // The empty array has to be refused here: all_of holds for no elements and would take such a
    // signature for a usage right. One reference with another method is enough for false.
    if (!references.isArray() || references.getArrayNItems() == 0) return false;
    return std::ranges::all_of(references.getArrayAsVector(), [](QPDFObjectHandle reference) {
        QPDFObjectHandle method = reference.getKeyIfDict("/TransformMethod");
        return method.isNameAndEquals("/UR3") || method.isNameAndEquals("/UR");
    });
}

// Made for a single run over one document, since run() moves the records out at the end. claims_
// remembers who first reached a field object, in_progress_ holds the objects on the current path
// down the tree, and finished_ those that get no second walk.
class FieldWalk {
  public:
    explicit FieldWalk(const Document& document) : document_(document) {}

    // The walks come first because both later passes work on found_. The outer attempts let a
    // failure of the form or of the page list itself pass, so the next walk still runs;
    // walk_objects() has its attempt inside the loop.
    SignatureFields run() {
        attempt([&] { walk_form(); });
        attempt([&] { walk_annotations(); });
        walk_objects();
        mark_shared_dictionaries();
        find_lost_signatures();
        for (Found& found : found_)
            result_.records.push_back(std::move(found.record));
        return std::move(result_);
    }

  private:
    // None for a field that is entered from outside, else the parent.
    using Owner = std::optional<FieldKey>;

    struct Claim {
        Owner owner;
        std::string name;
        bool is_signature = false;
    };

    struct Found {
        SignatureFieldRecord record;
        std::optional<ObjectId> dictionary;  // the signature dictionary, when it is an object
    };

    // What contradicts itself takes nothing else along. Nobody goes there again.
    template <typename Walk>
    void attempt(const Walk& walk) {
        try {
            walk();
        } catch (const VerifyError& error) {
            // The first failure is the one reported. What is still in progress is the failed path
            // from its entry point down, and it counts as finished from here on. Kids on it that
            // had not been reached stay open, so a later pass can still find them by themselves.
            if (!result_.fault) result_.fault = error;
            finished_.merge(in_progress_);
            in_progress_.clear();
        }
    }

    void walk_form();
    void walk_annotations();
    void walk_objects();
    void walk_from(QPDFObjectHandle annotation, const std::string& label);
    void walk(QPDFObjectHandle field, FieldContext context, const std::string& label,
              const Owner& owner, std::size_t depth);
    bool enter(ObjectId id, const FieldContext& context, const Owner& owner);
    QPDFObjectHandle field_of_widget(QPDFObjectHandle widget) const;
    FieldContext context_from_parents(QPDFObjectHandle field) const;
    void record(const FieldKey& key, const FieldContext& context);
    void record_conflict(ObjectId id, const std::string& name);
    void mark_shared_dictionaries();
    void find_lost_signatures();
    SignatureValue read_signature(QPDFObjectHandle signature, const std::string& name) const;

    const Document& document_;
    SignatureFields result_;
    std::vector<Found> found_;
    std::set<FieldKey> recorded_;
    std::map<ObjectId, Claim> claims_;
    std::set<ObjectId> in_progress_, finished_;
};

std::vector<QPDFObjectHandle> read_field_collection(QPDFObjectHandle collection) {
    // An absent key reads as a direct null and means an empty list. A reference whose target is
    // null goes on to the error below, since it names a list that is not there.
    if (collection.isNull() && !collection.isIndirect()) return {};
    if (!collection.isArray()) {
        throw tree_failure(collection.isIndirect() ? "referenced field collection is not an array"
                                                   : "field collection is not an array");
    }
    return collection.getArrayAsVector();
}

void require_field(QPDFObjectHandle entry) {
    if (entry.isDictionary()) return;
    if (!entry.isIndirect()) throw tree_failure("signature field entry is not a dictionary");
    throw tree_failure("invalid signature field reference: " + reference_text(entry));
}

void FieldWalk::walk_form() {
    QPDFObjectHandle form = document_.catalog().getKey("/AcroForm");
    if (form.isNull()) return;
    if (!form.isDictionary()) {
        if (!form.isIndirect()) throw tree_failure("AcroForm is not a dictionary");
        throw tree_failure("invalid AcroForm reference: " + reference_text(form));
    }
    std::size_t index = 0;
    for (const QPDFObjectHandle& field : read_field_collection(form.getKey("/Fields"))) {
        // Each root has its own attempt, so a broken tree does not stop the next one. The empty
        // owner says that no field claims it. The label, "acroform/2" for the third entry, becomes
        // the key of a field that stands directly in the array.
        attempt([&] { walk(field, {}, "acroform/" + std::to_string(index++), {}, 0); });
    }
}

void FieldWalk::walk_annotations() {
    std::size_t page_number = 0;
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(document_)) {
        ++page_number;
        QPDFObjectHandle annotations = page.getKey("/Annots");
        if (annotations.isNull()) continue;
        if (!annotations.isArray()) {
            // Ends the whole pass, not just this page. Fields on later pages can still turn up in
            // walk_objects() if they are objects of their own.
            throw tree_failure(annotations.isIndirect() ? "referenced page Annots is not an array"
                                                        : "page Annots is not an array");
        }
        for (int i = 0; i < annotations.getArrayNItems(); ++i) {
            QPDFObjectHandle annotation = annotations.getArrayItem(i);
            // A deleted annotation often leaves its reference behind.
            if (!annotation.isDictionary() || !looks_like_field(annotation)) continue;
            attempt([&] {
                walk_from(annotation, "page/" + std::to_string(page_number) + "/annotation/" +
                                          std::to_string(i));
            });
        }
    }
}

// The label names the field, not the widget that led to it: a widget of field 12 0 gives
// "object/12.0", and the second kid standing directly in that field's array gets the key
// "object/12.0/1".
void FieldWalk::walk_objects() {
    for (const ObjectId id : document_.listed()) {
        QPDFObjectHandle object = document_.object(id);
        if (!object.isDictionary() || !looks_like_field(object)) continue;
        attempt([&] {
            const ObjectId field = id_of(field_of_widget(object));
            walk_from(object, "object/" + std::to_string(field.number) + "." +
                                  std::to_string(field.generation));
        });
    }
}

QPDFObjectHandle parent_of(QPDFObjectHandle field) {
    QPDFObjectHandle parent = field.getKey("/Parent");
    // Claims and cycle tests go by object id, which a direct parent does not have. A null parent
    // is passed on and means that the field is a root.
    if (!parent.isNull() && !parent.isIndirect()) {
        throw tree_failure("field Parent is not an indirect reference");
    }
    return parent;
}

// Walks the field to which an annotation or object belongs, unless that was done already.
void FieldWalk::walk_from(QPDFObjectHandle annotation, const std::string& label) {
    QPDFObjectHandle field = field_of_widget(annotation);
    if (field.isIndirect() && finished_.contains(id_of(field))) return;
    // Its parent may be walked later and then finds the field claimed in its own name.
    QPDFObjectHandle parent = parent_of(field);
    const Owner owner = parent.isNull() ? Owner() : Owner(id_of(parent));
    walk(field, context_from_parents(field), label, owner, 0);
}

QPDFObjectHandle FieldWalk::field_of_widget(QPDFObjectHandle widget) const {
    std::set<ObjectId> seen;
    while (is_pure_widget(widget)) {
        // Just the first widget can be direct, since parent_of() insists on references. From there
        // on the ids are remembered, so a loop ends at the first repeated one.
        if (widget.isIndirect() && !seen.insert(id_of(widget)).second) {
            throw tree_failure("cyclic signature widget Parent chain");
        }
        if (seen.size() > deepest_tree) throw tree_failure("the field tree is too deep");
        QPDFObjectHandle parent = parent_of(widget);
        if (parent.isNull()) break;
        if (!parent.isDictionary()) {
            throw tree_failure("invalid annotation field: " + reference_text(parent));
        }
        widget = parent;
    }
    return widget;
}

FieldContext FieldWalk::context_from_parents(QPDFObjectHandle field) const {
    std::vector<QPDFObjectHandle> ancestors;
    std::set<ObjectId> seen;
    for (QPDFObjectHandle next = parent_of(field); !next.isNull(); next = parent_of(next)) {
        if (!seen.insert(id_of(next)).second) {
            throw tree_failure("cyclic signature field Parent chain");
        }
        if (!next.isDictionary()) {
            throw tree_failure("invalid Parent field reference: " + reference_text(next));
        }
        if (ancestors.size() == deepest_tree) throw tree_failure("the field tree is too deep");
        ancestors.push_back(next);
    }
    FieldContext context;
    // Collected from the bottom up, applied from the root down, in the order in which walk() would
    // have met them. For field 9 under 7 under 3 this applies 3, then 7; walk() adds 9 itself, so
    // the field is not among its ancestors.
    for (auto ancestor = ancestors.rbegin(); ancestor != ancestors.rend(); ++ancestor) {
        context.apply(*ancestor);
    }
    return context;
}

// Records the field if it is an end of the tree, else descends to its kids. The context comes by
// value, so what a field adds reaches its own subtree and not its siblings.
void FieldWalk::walk(QPDFObjectHandle field, FieldContext context, const std::string& label,
                     const Owner& owner, std::size_t depth) {
    require_field(field);
    if (depth > deepest_tree) throw tree_failure("the field tree is too deep");
    context.apply(field);

    const bool is_object = field.isIndirect();
    const ObjectId id = id_of(field);
    if (is_object && !enter(id, context, owner)) return;
    const FieldKey key = is_object ? FieldKey(id) : FieldKey(label);

    std::vector<QPDFObjectHandle> kids = read_field_collection(field.getKey("/Kids"));
    std::size_t pure_widgets = 0;
    for (const QPDFObjectHandle& kid : kids) {
        require_field(kid);
        if (is_pure_widget(kid)) ++pure_widgets;
    }
    // Kids are either all appearances of this field or all fields below it. With three pure
    // widgets among three kids the field is an end of the tree, as it is without kids (0 < 0 is
    // false); with none of three it descends, and with one of three it fails.
    if (pure_widgets > 0 && pure_widgets < kids.size()) {
        throw tree_failure("signature field mixes widget appearances and child fields");
    }
    if (pure_widgets < kids.size()) {
        for (std::size_t i = 0; i < kids.size(); ++i) {
            walk(kids[i], context, label + "/" + std::to_string(i), key, depth + 1);
        }
    } else {
        record(key, context);
    }
    if (is_object) {
        // Comes after the kids, so that one of them leading back here still finds this object in
        // progress and is reported as a cycle.
        in_progress_.erase(id);
        finished_.insert(id);
    }
}

// Whether the field's subtree is still to be walked.
bool FieldWalk::enter(ObjectId id, const FieldContext& context, const Owner& owner) {
    // The cycle test goes before the claims: a kid leading back to its ancestor would otherwise
    // pass for a second claim and could be recorded as a conflict.
    if (in_progress_.contains(id)) throw tree_failure("cyclic signature field Kids tree");
    const bool is_signature = context.type == FieldContext::Type::Signature;
    // An earlier claim is left as it is, so a field keeps its first owner. The same owner coming
    // again, such as a form that lists field 5 twice, is no conflict and stops at finished_.
    const auto [claim, is_new] =
        claims_.try_emplace(id, Claim{owner, context.qualified_name(), is_signature});
    if (!is_new && claim->second.owner != owner) {
        if (!is_signature && !claim->second.is_signature) {
            throw tree_failure("one field dictionary is claimed by multiple parents");
        }
        // The name is taken from a claim that sees a signature field, the present one if it does,
        // else the first.
        record_conflict(id, is_signature ? context.qualified_name() : claim->second.name);
        return false;
    }
    if (finished_.contains(id)) return false;
    in_progress_.insert(id);
    return true;
}

// The first claim may have recorded the field already, or not if it saw no signature there. A
// record that exists is overwritten in place, so the field has one record, and its dictionary
// still counts as in use.
void FieldWalk::record_conflict(ObjectId id, const std::string& name) {
    constexpr auto reason = InvalidSignatureReason::ClaimedByMultipleParents;
    if (recorded_.insert(id).second) {
        found_.push_back({{name, id, reason}, {}});
        return;
    }
    for (Found& found : found_) {
        if (found.record.key == FieldKey(id)) found.record.value = reason;
    }
}

void FieldWalk::record(const FieldKey& key, const FieldContext& context) {
    const bool malformed = context.type == FieldContext::Type::Malformed && context.value;
    if (!context.type_conflict && !malformed && context.type != FieldContext::Type::Signature) {
        return;
    }
    if (!recorded_.insert(key).second) return;

    Found found{{context.qualified_name(), key, Unsigned()}, {}};
    // The conflicts go before any reading, because it is not certain then which type or value
    // holds. The dictionary stays empty, so mark_shared_dictionaries() does not count this field
    // as a user.
    if (context.type_conflict || malformed) {
        found.record.value = InvalidSignatureReason::FieldTypeConflict;
    } else if (context.value_conflict) {
        found.record.value = InvalidSignatureReason::WidgetOverridesValue;
    } else if (context.value) {
        // Noted even if read_signature() then rejects the value: a dictionary with a defect is
        // still held by this field.
        if (context.value->isIndirect()) found.dictionary = id_of(*context.value);
        found.record.value = read_signature(*context.value, found.record.name);
    }
    found_.push_back(std::move(found));
}

SignatureValue FieldWalk::read_signature(QPDFObjectHandle signature,
                                         const std::string& name) const {
    using Reason = InvalidSignatureReason;
    // The first test that fails gives the reason. An ExtractedSignature therefore has a
    // well-formed range and contents that are not empty; whether they fit the file's bytes is not
    // looked at here.
    if (!signature.isDictionary()) return Reason::ValueNotDictionary;
    if (!signature.hasKey("/ByteRange")) return Reason::ByteRangeMissing;
    const std::optional<ByteRange> range = read_byte_range(signature.getKey("/ByteRange"));
    if (!range) return Reason::ByteRangeMalformed;
    if (!signature.hasKey("/Contents")) return Reason::ContentsMissing;
    std::optional<Bytes> contents = signature_contents(document_, signature);
    if (!contents) return Reason::ContentsNotString;
    if (contents->empty()) return Reason::ContentsEmpty;

    ExtractedSignature result;
    result.field_name = name;
    result.contents = std::move(*contents);
    result.reason = signature_text(signature, "/Reason");
    result.signing_time = signature_text(signature, "/M");
    QPDFObjectHandle subfilter = signature.getKey("/SubFilter");
    result.subfilter = subfilter.isName() ? subfilter.getName().substr(1) : "missing";
    result.subfilter_kind = subfilter_kind(result.subfilter);
    result.byte_range = *range;
    result.limits = read_change_limits(signature);
    return result;
}

// No two fields may show one signature as theirs.
void FieldWalk::mark_shared_dictionaries() {
    std::map<ObjectId, std::vector<SignatureFieldRecord*>> users;
    for (Found& found : found_) {
        if (found.dictionary) users[*found.dictionary].push_back(&found.record);
    }
    for (const auto& [dictionary, records] : users) {
        if (records.size() == 1) continue;
        auto* signature = std::get_if<ExtractedSignature>(&records.front()->value);
        // The signature has to be moved out before the loop overwrites the values. If fields A and
        // B hold dictionary 20 and A was found first, A keeps the signature in shared and both
        // become SharedSignatureDictionary.
        if (signature) records.front()->shared = std::move(*signature);
        for (SignatureFieldRecord* record : records)
            record->value = InvalidSignatureReason::SharedSignatureDictionary;
    }
}

void FieldWalk::find_lost_signatures() {
    std::set<ObjectId> in_use;
    for (const Found& found : found_)
        if (found.dictionary) in_use.insert(*found.dictionary);
    for (const ObjectId id : document_.listed()) {
        QPDFObjectHandle field = document_.object(id);
        // After a fault some fields may have been left out of the walk, so their /V does not
        // excuse a signature and it is reported as lost. Without a fault, /V counts even where
        // record() noted no dictionary, as after a type conflict.
        const bool was_read = !result_.fault && field.isDictionary();
        if (was_read && field.getKey("/FT").isNameAndEquals("/Sig"))
            in_use.insert(id_of(field.getKey("/V")));
    }
    for (const ObjectId id : document_.listed()) {
        QPDFObjectHandle object = document_.object(id);
        if (!object.isDictionary() || !object.hasKey("/ByteRange") || in_use.contains(id) ||
            only_grants_usage(object)) {
            continue;
        }
        SignatureValue value = read_signature(object, "(removed)");
        auto* signature = std::get_if<ExtractedSignature>(&value);
        if (signature == nullptr) continue;
        // With no field to name, the key is the id of the signature dictionary itself.
        found_.push_back(
            {{"(removed)", id, InvalidSignatureReason::LostByItsField, *signature}, id});
    }
}

}  // namespace

SignatureFields read_signature_fields(const Document& document) {
    return FieldWalk(document).run();
}

std::vector<SignatureFieldRecord> extract_signature_fields_strict(const Document& document) {
    SignatureFields fields = read_signature_fields(document);
    if (fields.fault) throw VerifyError(*fields.fault);
    return std::move(fields.records);
}

SignatureFields list_signature_fields(const orvan::SharedBytes& pdf,
                                      const std::optional<orvan::pdfobj::Password>& password) {
    try {
        const Document document = Document::open(pdf, {.password = password});
        SignatureFields fields = read_signature_fields(document);
        document.require_readable();  // or signatures could be missing
        return fields;
    } catch (const orvan::pdfobj::PdfError& error) {
        throw VerifyError(VerifyError::Kind::CmsVerification,
                          std::string("failed to parse PDF: ") + error.what());
    }
}

void add_replaced_signatures(std::vector<SignatureFieldRecord>& records,
                             const orvan::SharedBytes& pdf,
                             const std::optional<orvan::pdfobj::Password>& password) {
    constexpr std::string_view key = "/ByteRange";
    constexpr std::size_t most_states = 100;  // honest files have a few, each with its signature
    const auto signature_of = [](const SignatureFieldRecord& record) {
        const auto* signature = std::get_if<ExtractedSignature>(&record.value);
        // The record's own signature goes first, then the one in shared; null when there is
        // neither.
        return signature || !record.shared ? signature : &*record.shared;
    };
    std::set<ByteRange> known;
    for (const SignatureFieldRecord& record : records)
        if (const auto* signature = signature_of(record)) known.insert(signature->byte_range);
    const std::string_view file = orvan::as_text(*pdf);
    std::size_t state_count = 0;
    // Searches the raw bytes, because an object that a later update has replaced can no longer be
    // reached through the document, while its text still stands in the file.
    for (std::size_t at = file.find(key); at != file.npos; at = file.find(key, at + 1)) {
        orvan::pdfobj::Cursor cursor(file, at + key.size());
        cursor.take_space();
        if (!cursor.take("[")) continue;
        // A number that cannot be read becomes 0, and a last number of 0 rules the place out. The
        // insert below stands last in its condition, so a range is remembered after it has passed
        // the other tests, and its state is opened once.
        ByteRange range{};
        for (std::uint64_t& number : range)
            number = cursor.take_number().value_or(0);
        // Elsewhere, as in an attached file, these places mean something else.
        if (range[3] == 0 || !check_byte_range_integrity(*pdf, range).intact() ||
            !known.insert(range).second) {
            continue;
        }
        if (++state_count > most_states) throw tree_failure("too many replaced signatures");
        // Opening the file just up to the end of the range shows it as it was when that signature
        // was made, without what later updates appended.
        const Document state = Document::open(pdf, {.password = password, .length = end_of(range)});
        for (SignatureFieldRecord& record : read_signature_fields(state).records) {
            const auto* signature = signature_of(record);
            if (!signature || signature->byte_range != range) continue;
            // The copy has to come before value is overwritten, since the pointer may lead into
            // value, or into shared itself.
            record.shared = ExtractedSignature(*signature);
            record.value = InvalidSignatureReason::LostByItsField;
            records.push_back(std::move(record));
        }
    }
}

std::vector<ExtractedSignature> signatures_in_order(std::vector<SignatureFieldRecord> records) {
    std::vector<ExtractedSignature> signatures;
    for (SignatureFieldRecord& record : records) {
        auto* signature = std::get_if<ExtractedSignature>(&record.value);
        if (!signature && record.shared) signature = &*record.shared;
        if (signature) {
            const ObjectId* field = std::get_if<ObjectId>(&record.key);
            // A record with a string key leaves field at {0, 0}.
            if (field) signature->field = *field;
            signatures.push_back(std::move(*signature));
        }
    }
    // A later signature's value lies further back in the file.
    std::ranges::stable_sort(signatures, {}, [](const ExtractedSignature& signature) {
        // Compares the length of the first span, then the start of the second: [0 1000 3000 500]
        // comes before [0 4000 6000 700]. The name settles equal ranges, and after that the order
        // of the records stays.
        return std::tuple(signature.byte_range[1], signature.byte_range[2],
                          std::string_view(signature.field_name));
    });
    return signatures;
}

}  // namespace morvel
