#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>

namespace morvel {

// Every failure of the library. what() is the text of the layer that failed; display() puts the
// layer's name before it, as the library's entry points report it: "PDF core error: ...".
//
// Verdicts (a broken signature, an untrusted chain, a revoked certificate) are values, not errors.
class MorvelError : public std::runtime_error {
  public:
    std::string display() const { return prefix_ + std::string(what()); }

  protected:
    MorvelError(const char* prefix, const std::string& text)
        : std::runtime_error(text), prefix_(prefix) {}

  private:
    const char* prefix_;
};

// PDF structure, placeholders, writing.
class CoreError : public MorvelError {
  public:
    static CoreError object_library(const std::string& text);
    static CoreError no_valid_xref();
    static CoreError signature_too_large(std::uint64_t actual, std::uint64_t allocated);
    static CoreError acro_form(const std::string& text);
    static CoreError invalid_structure(const std::string& text);

  private:
    explicit CoreError(const std::string& text) : MorvelError("PDF core error: ", text) {}
};

// One text for each kind of failure in a layer; the detail follows it.
template <typename FailureKind>
class LayerError : public MorvelError {
  public:
    using Kind = FailureKind;
    LayerError(Kind kind, const std::string& detail = {});
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

// Key material and raw signing.
enum class CryptoFailure { Pkcs12, Pem, Pkcs8, UnsupportedKey, SigningFailed, Certificate, Io };
using CryptoError = LayerError<CryptoFailure>;

enum class CmsFailure { DerEncoding, Builder, MissingAttribute, UnsupportedAlgorithm };
using CmsError = LayerError<CmsFailure>;

class AlgorithmNotAllowed : public MorvelError {
  public:
    explicit AlgorithmNotAllowed(const std::string& text)
        : MorvelError("Algorithm not allowed: ", text) {}
};

enum class TspFailure { Request, Status, InvalidResponse, OutdatedServer };
using TspError = LayerError<TspFailure>;

enum class LtvFailure {
    Ocsp,
    Crl,
    CertificateChain,
    DssConstruction,
    RevocationCheck,
    X509Extension,
};
using LtvError = LayerError<LtvFailure>;
inline LtvError ocsp_error(const std::string& detail) {
    return LtvError(LtvFailure::Ocsp, detail);
}

// The verification cannot be carried out as a whole.
enum class VerifyFailure {
    NoSignatures,
    SignatureFieldNotFound,
    ByteRangeIntegrity,
    CmsVerification,
    ChainValidation,
    ExpiredOrNotYetValid,
    Revoked,
};
using VerifyError = LayerError<VerifyFailure>;

enum class TrustFailure {
    CertificateParse,
    NotADirectory,
    EmptyChain,
    ChainBroken,  // this one and the next two bring their whole text
    NotYetValid,
    Expired,
    UntrustedRoot,
    SignatureVerification,
    UnsupportedAlgorithm,
    NotConfigured,
    Io,
};
using TrustError = LayerError<TrustFailure>;

enum class AppearanceFailure {
    InvalidDimensions,
    ImageProcessing,
    Font,
    FontParsing,
    FontSubsetting,
    Generation,
};
using AppearanceError = LayerError<AppearanceFailure>;

class InspectError : public MorvelError {
  public:
    explicit InspectError(const std::string& text) : MorvelError("Inspect error: ", text) {}
};

}  // namespace morvel
