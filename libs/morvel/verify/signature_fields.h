#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "../changes/change_limits.h"
#include "../core/errors.h"
#include "byte_range.h"
#include "pdfobj/document.h"

namespace morvel {

enum class SubFilterKind : std::uint8_t {
    EtsiCadesDetached,
    AdbePkcs7Detached,
    AdbePkcs7Sha1,
    EtsiRfc3161,  // a document time-stamp
    Other,
};

// A signature dictionary that a field holds and that is sound enough to be checked.
struct ExtractedSignature {
    std::string field_name;
    orvan::Bytes contents;  // the CMS without the padding behind it
    std::optional<std::string> reason;
    std::optional<std::string> signing_time;  // /M as written
    SubFilterKind subfilter_kind = SubFilterKind::Other;
    std::string subfilter;  // without the slash; "missing" when there is none
    ByteRange byte_range{};
    orvan::pdfobj::ObjectId field;  // {0, 0} for one that stands directly in an array
    ChangeLimits limits;
};

enum class InvalidSignatureReason : std::uint8_t {
    FieldTypeConflict,
    ValueNotDictionary,
    ByteRangeMissing,
    ByteRangeMalformed,
    ContentsMissing,
    ContentsNotString,
    ContentsEmpty,
    SharedSignatureDictionary,
    WidgetOverridesValue,
    ClaimedByMultipleParents,
    LostByItsField,
};

struct Unsigned {};

using SignatureValue = std::variant<Unsigned, ExtractedSignature, InvalidSignatureReason>;

struct SignatureFieldRecord {
    std::string name;  // the partial names from the root down, joined with "."
    // The field's object, or for one that stands directly in an array, where it was found.
    std::variant<orvan::pdfobj::ObjectId, std::string> key;
    SignatureValue value;
    // The signature of several fields, with the first of them, or one that its field has lost. It
    // is no field's own, but stays to be checked: it must not be that easy to hide.
    std::optional<ExtractedSignature> shared = {};
};

struct SignatureFields {
    std::vector<SignatureFieldRecord> records;
    // Where the form contradicts itself, as some honest ones do. Its other fields are read all the
    // same: nobody gets rid of a signature by spoiling a field.
    std::optional<VerifyError> fault = {};
};

// Every signature field, also those that neither the form nor a page lists. A forger gains from
// readers that disagree: what would let one signature count twice, or one field hide another, makes
// the field invalid.
SignatureFields read_signature_fields(const orvan::pdfobj::Document& document);

// The same for a file's bytes.
SignatureFields list_signature_fields(const orvan::SharedBytes& pdf,
                                      const std::optional<orvan::pdfobj::Password>& password = {});

// Throws VerifyError for a form that contradicts itself.
std::vector<SignatureFieldRecord> extract_signature_fields_strict(
    const orvan::pdfobj::Document& document);

// Adds the signatures that an earlier state of the file has and these records have not: whoever
// replaces one may not make it forgotten.
void add_replaced_signatures(std::vector<SignatureFieldRecord>& records,
                             const orvan::SharedBytes& pdf,
                             const std::optional<orvan::pdfobj::Password>& password);

// The signatures of these records in the order in which they were applied.
std::vector<ExtractedSignature> signatures_in_order(std::vector<SignatureFieldRecord> records);

}  // namespace morvel
