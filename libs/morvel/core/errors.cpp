/*
 * Builds the messages of the library's exceptions. Most constructors pick a fixed opening from a
 * table by the numeric value of their kind and append the caller's detail; CoreError uses named
 * factories and InspectError a switch instead. The base class stores the finished text for what()
 * and keeps the layer's prefix apart for display(). Tables and enumerations must therefore stay in
 * step, row by row.
 */
#include "errors.h"

#include <array>

namespace morvel {

namespace {

// One text per kind, in the order of the enumeration; the detail follows it.
template <typename Kind, std::size_t N>
std::string text_of(const std::array<const char*, N>& texts, Kind kind, const std::string& detail) {
    // The detail is appended as it is, so the separator has to be part of the table's text. A kind
    // without a row throws std::out_of_range in place of the intended error.
    return texts.at(static_cast<std::size_t>(kind)) + detail;
}

// The array's size follows from its rows, so the compiler doesn't notice a missing one. A kind
// inserted in the middle needs its text at the same place, or later kinds get the wrong words.
constexpr std::array crypto_texts{
    "PKCS#12 loading error: ",
    "PEM parsing error: ",
    "PKCS#8 key error: ",
    "unsupported key type: ",
    "signing operation failed: ",
    "certificate error: ",
    "I/O error: ",
};

constexpr std::array cms_texts{
    "DER encoding error: ",
    "CMS builder error: ",
    "missing required attribute: ",
    "unsupported algorithm: ",
};

// Two kinds share one text, so callers that must tell an outdated server from an invalid response
// have to ask kind().
constexpr std::array tsp_texts{
    "TSA HTTP request failed: ", "TSA returned error status: ", "invalid timestamp response: ",
    "invalid timestamp response: ",  // OutdatedServer
};

constexpr std::array ltv_texts{
    "OCSP error: ",
    "CRL error: ",
    "certificate chain error: ",
    "DSS construction error: ",
    "revocation check error: ",
    "X.509 extension validation error: ",
};

// Rows without a closing colon are complete sentences for an empty detail; a detail given with
// them would follow without a space.
constexpr std::array verify_texts{
    "no signatures found in PDF",
    "signature field not found: ",
    "ByteRange integrity check failed",
    "CMS verification failed: ",
    "certificate chain validation failed: ",
    "signature is expired or not yet valid",
    "certificate has been revoked: ",
};

// The empty rows hold the places of their kinds; removing one would shift the texts of the kinds
// after it.
constexpr std::array trust_texts{
    "certificate parse error: ",
    "path is not a directory: ",
    "certificate chain is empty",
    "",  // ChainBroken, NotYetValid and Expired bring their whole text
    "",
    "",
    "untrusted root: no trust anchor found for issuer ",
    "signature verification failed: ",
    "unsupported signature algorithm: ",
    "trust store not configured for ",
    "I/O error: ",
};

constexpr std::array appearance_texts{
    "invalid signature dimensions: ", "image processing error: ", "font error: ",
    "font parsing error: ",           "font subsetting error: ",  "appearance generation error: ",
};

// The object number is the only detail here. Kind::NoContents with 12 gives "object 12 has no
// /Contents entry".
std::string inspect_text(InspectError::Kind kind, std::uint32_t object_number) {
    const std::string object = "object " + std::to_string(object_number);
    switch (kind) {
        case InspectError::Kind::Parse:
            // Leaves the switch for the general text at the end, which also serves a value outside
            // the enumeration. There is no default label, so compilers can warn about a kind that
            // isn't handled.
            break;
        case InspectError::Kind::ObjectNotFound:
            return object + " not found";
        case InspectError::Kind::NotDictionary:
            return object + " is not a dictionary";
        case InspectError::Kind::NoContents:
            return object + " has no /Contents entry";
        case InspectError::Kind::EmptyContents:
            return object + " has empty /Contents";
    }
    return "failed to parse PDF: " + object;
}

}  // namespace

CoreError CoreError::object_library(const std::string& text) {
    // The factories are the only way in from outside, since the constructor is private; each ties
    // its kind to its wording.
    return {Kind::ObjectLibrary, "PDF objects: " + text};
}

CoreError CoreError::no_valid_xref() {
    return {Kind::NoValidXref, "PDF does not contain a valid cross-reference table"};
}

CoreError CoreError::signature_too_large(std::uint64_t actual, std::uint64_t allocated) {
    // With 9000 and 8192 the text ends in "(9000 > 8192)". The sizes are only reported here; the
    // caller makes the comparison.
    return {Kind::SignatureTooLarge, "Signature exceeds allocated /Contents placeholder size (" +
                                         std::to_string(actual) + " > " +
                                         std::to_string(allocated) + ")"};
}

CoreError CoreError::acro_form(const std::string& text) {
    return {Kind::AcroForm, "AcroForm dictionary error: " + text};
}

CoreError CoreError::invalid_structure(const std::string& text) {
    return {Kind::InvalidStructure, "invalid PDF structure: " + text};
}

// Kind::Pem with the detail "no key" gives "PEM parsing error: no key" from what() and "Crypto
// error: PEM parsing error: no key" from display(). The base keeps only the pointer to the prefix,
// so it has to be a string literal or live as long.
CryptoError::CryptoError(Kind kind, const std::string& detail)
    : MorvelError("Crypto error: ", text_of(crypto_texts, kind, detail)), kind_(kind) {}

CmsError::CmsError(Kind kind, const std::string& detail)
    : MorvelError("CMS error: ", text_of(cms_texts, kind, detail)), kind_(kind) {}

TspError::TspError(Kind kind, const std::string& detail)
    : MorvelError("TSP error: ", text_of(tsp_texts, kind, detail)), kind_(kind) {}

LtvError::LtvError(Kind kind, const std::string& detail)
    : MorvelError("LTV error: ", text_of(ltv_texts, kind, detail)), kind_(kind) {}

VerifyError::VerifyError(Kind kind, const std::string& detail)
    : MorvelError("Verification error: ", text_of(verify_texts, kind, detail)), kind_(kind) {}

TrustError::TrustError(Kind kind, const std::string& detail)
    : MorvelError("Trust error: ", text_of(trust_texts, kind, detail)), kind_(kind) {}

AppearanceError::AppearanceError(Kind kind, const std::string& detail)
    : MorvelError("Visual signature error: ", text_of(appearance_texts, kind, detail)),
      kind_(kind) {}

// For parse failures that come with a reason instead of an object number; the kind is always
// Parse.
InspectError::InspectError(const std::string& parse_detail)
    : MorvelError("Inspect error: ", "failed to parse PDF: " + parse_detail), kind_(Kind::Parse) {}

InspectError::InspectError(Kind kind, std::uint32_t object_number)
    : MorvelError("Inspect error: ", inspect_text(kind, object_number)), kind_(kind) {}

}  // namespace morvel
