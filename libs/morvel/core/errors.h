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
    enum class Kind {
        ObjectLibrary,
        NoValidXref,
        SignatureTooLarge,
        AcroForm,
        InvalidStructure,
    };
    static CoreError object_library(const std::string& text);
    static CoreError no_valid_xref();
    static CoreError signature_too_large(std::uint64_t actual, std::uint64_t allocated);
    static CoreError acro_form(const std::string& text);
    static CoreError invalid_structure(const std::string& text);
    Kind kind() const { return kind_; }

  private:
    CoreError(Kind kind, const std::string& text)
        : MorvelError("PDF core error: ", text), kind_(kind) {}
    Kind kind_;
};

// Key material and raw signing.
class CryptoError : public MorvelError {
  public:
    enum class Kind { Pkcs12, Pem, Pkcs8, UnsupportedKey, SigningFailed, Certificate, Io };
    CryptoError(Kind kind, const std::string& detail);
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

class CmsError : public MorvelError {
  public:
    enum class Kind { DerEncoding, Builder, MissingAttribute, UnsupportedAlgorithm };
    CmsError(Kind kind, const std::string& detail);
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

class AlgorithmNotAllowed : public MorvelError {
  public:
    explicit AlgorithmNotAllowed(const std::string& text)
        : MorvelError("Algorithm not allowed: ", text) {}
};

class TspError : public MorvelError {
  public:
    enum class Kind { Request, Status, InvalidResponse, OutdatedServer };
    TspError(Kind kind, const std::string& detail);
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

class LtvError : public MorvelError {
  public:
    enum class Kind {
        Ocsp,
        Crl,
        CertificateChain,
        DssConstruction,
        RevocationCheck,
        X509Extension,
    };
    LtvError(Kind kind, const std::string& detail);
    static LtvError ocsp(const std::string& detail) { return {Kind::Ocsp, detail}; }
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

// The verification cannot be carried out as a whole.
class VerifyError : public MorvelError {
  public:
    enum class Kind {
        NoSignatures,
        SignatureFieldNotFound,
        ByteRangeIntegrity,
        CmsVerification,
        ChainValidation,
        ExpiredOrNotYetValid,
        Revoked,
    };
    explicit VerifyError(Kind kind, const std::string& detail = {});
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

class TrustError : public MorvelError {
  public:
    enum class Kind {
        CertificateParse,
        NotADirectory,
        EmptyChain,
        ChainBroken,
        NotYetValid,
        Expired,
        UntrustedRoot,
        SignatureVerification,
        UnsupportedAlgorithm,
        NotConfigured,
        Io,
    };
    // `text` is the whole message for the kinds with more than one value in theirs.
    TrustError(Kind kind, const std::string& detail);
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

class AppearanceError : public MorvelError {
  public:
    enum class Kind {
        InvalidDimensions,
        ImageProcessing,
        Font,
        FontParsing,
        FontSubsetting,
        Generation,
    };
    AppearanceError(Kind kind, const std::string& detail);
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

class InspectError : public MorvelError {
  public:
    enum class Kind { Parse, ObjectNotFound, NotDictionary, NoContents, EmptyContents };
    explicit InspectError(const std::string& parse_detail);
    InspectError(Kind kind, std::uint32_t object_number);
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

}  // namespace morvel
