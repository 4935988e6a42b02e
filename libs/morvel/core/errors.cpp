#include "errors.h"

#include <array>

namespace morvel {

namespace {

struct Layer {
    const char* name;
    std::array<const char*, 11> texts;  // in the order of the kinds
};

template <typename Kind>
constexpr Layer layer{};

template <>
constexpr Layer layer<CryptoFailure>{
    "Crypto error: ",
    {"PKCS#12 loading error: ", "PEM parsing error: ", "PKCS#8 key error: ",
     "unsupported key type: ", "signing operation failed: ", "certificate error: ", "I/O error: "}};
template <>
constexpr Layer layer<CmsFailure>{"CMS error: ",
                                  {"DER encoding error: ", "CMS builder error: ",
                                   "missing required attribute: ", "unsupported algorithm: "}};
template <>
constexpr Layer layer<TspFailure>{"TSP error: ",
                                  {"TSA HTTP request failed: ", "TSA returned error status: ",
                                   "invalid timestamp response: ", "invalid timestamp response: "}};
template <>
constexpr Layer layer<LtvFailure>{
    "LTV error: ",
    {"OCSP error: ", "CRL error: ", "certificate chain error: ", "DSS construction error: ",
     "revocation check error: ", "X.509 extension validation error: "}};
template <>
constexpr Layer layer<VerifyFailure>{
    "Verification error: ",
    {"no signatures found in PDF",
     "signature field not found: ", "ByteRange integrity check failed", "CMS verification failed: ",
     "certificate chain validation failed: ", "signature is expired or not yet valid",
     "certificate has been revoked: "}};
template <>
constexpr Layer layer<TrustFailure>{
    "Trust error: ",
    {"certificate parse error: ", "path is not a directory: ", "certificate chain is empty", "", "",
     "", "untrusted root: no trust anchor found for issuer ", "signature verification failed: ",
     "unsupported signature algorithm: ", "trust store not configured for ", "I/O error: "}};
template <>
constexpr Layer layer<AppearanceFailure>{
    "Visual signature error: ",
    {"invalid signature dimensions: ", "image processing error: ", "font error: ",
     "font parsing error: ", "font subsetting error: ", "appearance generation error: "}};

}  // namespace

template <typename FailureKind>
LayerError<FailureKind>::LayerError(Kind kind, const std::string& detail)
    : MorvelError(layer<Kind>.name, layer<Kind>.texts.at(static_cast<std::size_t>(kind)) + detail),
      kind_(kind) {}

template class LayerError<CryptoFailure>;
template class LayerError<CmsFailure>;
template class LayerError<TspFailure>;
template class LayerError<LtvFailure>;
template class LayerError<VerifyFailure>;
template class LayerError<TrustFailure>;
template class LayerError<AppearanceFailure>;

CoreError CoreError::object_library(const std::string& text) {
    return CoreError("PDF objects: " + text);
}

CoreError CoreError::no_valid_xref() {
    return CoreError("PDF does not contain a valid cross-reference table");
}

CoreError CoreError::signature_too_large(std::uint64_t actual, std::uint64_t allocated) {
    return CoreError("Signature exceeds allocated /Contents placeholder size (" +
                     std::to_string(actual) + " > " + std::to_string(allocated) + ")");
}

CoreError CoreError::acro_form(const std::string& text) {
    return CoreError("AcroForm dictionary error: " + text);
}

CoreError CoreError::invalid_structure(const std::string& text) {
    return CoreError("invalid PDF structure: " + text);
}

}  // namespace morvel
