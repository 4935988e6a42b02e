/*
 * Decodes an X.509 certificate twice from one buffer: a walk over the DER yields views of the raw
 * octets, and OpenSSL reads the same octets for names and the public key. Parsing copies the input
 * into a shared Decoded, fills it in the order of the fields and from then on holds it as const.
 * The views and borrowed pointers handed out stay valid as long as one copy of the certificate
 * lives. A PEM text is split into blocks that take the same path one by one.
 */
#include "certificate.h"

#include <openssl/err.h>
#include <openssl/pem.h>

#include <algorithm>
#include <utility>

#include "base/unicode.h"
#include "der_fields.h"
#include "openssl.h"

namespace morvel {

namespace {

using X509Ptr = std::unique_ptr<X509, Release<X509_free>>;

// For fields that must be there. An optional field has to be recognised by its first octet
// beforehand, as a wrong tag throws.
DerTlv take(ByteView& rest, std::uint8_t tag, const char* what) {
    const DerTlv element = take_element(rest, what);
    if (element.tag != tag) throw DerError(std::string(what) + ": unexpected tag");
    return element;
}

std::string name_text(const X509_NAME* name) {
    // Without ESC_MSB, or every letter beyond ASCII would come out as hexadecimal pairs.
    constexpr unsigned long flags = XN_FLAG_RFC2253 & ~ASN1_STRFLGS_ESC_MSB;
    const BioPtr out(BIO_new(BIO_s_mem()));
    if (!out || X509_NAME_print_ex(out.get(), name, 0, flags) < 0) return {};
    char* text = nullptr;
    // The text belongs to the BIO, which is freed on return, so the result has to be a string of
    // its own.
    const long length = BIO_get_mem_data(out.get(), &text);
    return orvan::seen_text({text, length > 0 ? static_cast<std::size_t>(length) : 0});
}

std::optional<std::string> common_name_of(const X509_NAME* name) {
    // The last one in the encoding is the most specific.
    int found = -1;
    // OpenSSL searches behind the index it is given, so -1 starts at the first entry and each hit
    // is the start of the next search. A negative result ends the loop.
    for (int i = -1; (i = X509_NAME_get_index_by_NID(name, NID_commonName, i)) >= 0;)
        found = i;
    if (found < 0) return std::nullopt;
    unsigned char* text = nullptr;
    const int length =
        ASN1_STRING_to_UTF8(&text, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, found)));
    // A failed conversion has allocated nothing, so there is nothing to free on this path.
    if (length < 0) return std::nullopt;
    std::string seen =
        orvan::seen_text({reinterpret_cast<const char*>(text), static_cast<std::size_t>(length)});
    OPENSSL_free(text);
    return seen;
}

}  // namespace

// Lives behind a shared_ptr and is filled once. The octets must not change after the constructor,
// or the views would point to freed memory.
struct Certificate::Decoded {
    struct Extension {
        std::string oid;
        ByteView value;
    };

    explicit Decoded(ByteView input) : der(input.begin(), input.end()) {}

    Bytes der;  // the views below point into it
    ByteView tbs, signature_algorithm, signature_value;
    ByteView serial, issuer, subject, public_key_info;
    UtcTime not_before, not_after;
    std::vector<Extension> extensions;
    X509Ptr x509;

    void read_tbs(ByteView fields);
    void read_extensions(ByteView explicit_element);
};

void Certificate::Decoded::read_tbs(ByteView fields) {
    // The version is optional: a certificate of version 1 starts with its serial number.
    if (!fields.empty() && fields[0] == 0xA0) take_element(fields, "version");
    serial = take(fields, 0x02, "serialNumber").value;
    take(fields, 0x30, "signature");
    // Names and key are kept with their headers, so they can be compared or put into another
    // structure as they are. The serial is kept without one.
    issuer = take(fields, 0x30, "issuer").whole;
    ByteView validity = take(fields, 0x30, "validity").value;
    not_before = parse_time(take_element(validity, "notBefore"));
    not_after = parse_time(take_element(validity, "notAfter"));
    subject = take(fields, 0x30, "subject").whole;
    public_key_info = take(fields, 0x30, "subjectPublicKeyInfo").whole;
    // Optional fields are left at the end. The unique identifiers are stepped over, and just tag 3
    // holds extensions.
    while (!fields.empty()) {
        const DerTlv element = take_element(fields, "tbsCertificate");
        if (element.tag == 0xA3) read_extensions(element.value);
    }
}

void Certificate::Decoded::read_extensions(ByteView explicit_element) {
    ByteView list = take(explicit_element, 0x30, "extensions").value;
    while (!list.empty()) {
        ByteView fields = take(list, 0x30, "extension").value;
        std::string oid = read_oid(take(fields, 0x06, "extnID").value);
        // The flag may be missing, as false is its default. It is skipped and not stored. The
        // octet string's content is kept undecoded for whoever asks for that OID.
        if (!fields.empty() && fields[0] == 0x01) take_element(fields, "critical");
        extensions.push_back({std::move(oid), take(fields, 0x04, "extnValue").value});
    }
}

Certificate Certificate::parse(ByteView der) {
    // Keeps the first element and drops what follows it. The views below must come from this copy,
    // as the caller's buffer may be gone later.
    const auto decoded = std::make_shared<Decoded>(read_der_tlv(der).whole);
    ByteView input = decoded->der;
    ByteView fields = take(input, 0x30, "certificate").value;
    const DerTlv tbs = take(fields, 0x30, "tbsCertificate");
    decoded->tbs = tbs.whole;
    decoded->signature_algorithm = take(fields, 0x30, "signatureAlgorithm").whole;
    const ByteView bits = take(fields, 0x03, "signatureValue").value;
    // The first octet of a BIT STRING counts its unused bits, so there must be one before it can
    // be cut off.
    if (bits.empty()) throw DerError("signatureValue: empty BIT STRING");
    decoded->signature_value = bits.subspan(1);
    decoded->read_tbs(tbs.value);

    // d2i_X509 moves the pointer it is given, hence a separate variable.
    const unsigned char* position = decoded->der.data();
    decoded->x509.reset(d2i_X509(nullptr, &position, static_cast<long>(decoded->der.size())));
    if (!decoded->x509) throw DerError("certificate: not readable as X.509");
    return Certificate(decoded);
}

std::vector<Certificate> Certificate::parse_file(ByteView pem_or_der) {
    // Without a PEM header the input is taken as a single DER certificate.
    if (orvan::as_text(pem_or_der).find("-----BEGIN ") == std::string_view::npos) {
        return {parse(pem_or_der)};
    }
    std::vector<Certificate> certificates;
    const BioPtr in(BIO_new_mem_buf(pem_or_der.data(), static_cast<int>(pem_or_der.size())));
    unsigned char* data = nullptr;
    long length = 0;
    while (PEM_bytes_read_bio(&data, &length, nullptr, PEM_STRING_X509, in.get(), nullptr,
                              nullptr) == 1) {
        // Copied and freed before parsing, because parse may throw and the buffer would then leak.
        const Bytes der(data, data + length);
        OPENSSL_free(data);
        certificates.push_back(parse(der));
    }
    // The end of the text also shows up as an error, "no start line"; another reason means a
    // damaged block, for which the whole text is refused. The reason must be read before the queue
    // is cleared, and clearing keeps it from turning up in later OpenSSL calls.
    const bool at_end = ERR_GET_REASON(ERR_peek_last_error()) == PEM_R_NO_START_LINE;
    ERR_clear_error();
    if (certificates.empty() || !at_end) throw DerError("no readable certificate in the PEM text");
    return certificates;
}

const Bytes& Certificate::der() const {
    return decoded_->der;
}
ByteView Certificate::tbs() const {
    return decoded_->tbs;
}
ByteView Certificate::signature_algorithm() const {
    return decoded_->signature_algorithm;
}
ByteView Certificate::signature_value() const {
    return decoded_->signature_value;
}
ByteView Certificate::subject() const {
    return decoded_->subject;
}
ByteView Certificate::issuer() const {
    return decoded_->issuer;
}
ByteView Certificate::serial() const {
    return decoded_->serial;
}
ByteView Certificate::public_key_info() const {
    return decoded_->public_key_info;
}
UtcTime Certificate::not_before() const {
    return decoded_->not_before;
}
UtcTime Certificate::not_after() const {
    return decoded_->not_after;
}

std::string Certificate::subject_text() const {
    return name_text(X509_get_subject_name(x509()));
}

std::string Certificate::issuer_text() const {
    return name_text(X509_get_issuer_name(x509()));
}

std::optional<std::string> Certificate::common_name() const {
    return common_name_of(X509_get_subject_name(x509()));
}

std::optional<std::string> Certificate::issuer_common_name() const {
    return common_name_of(X509_get_issuer_name(x509()));
}

// The first match wins if an OID occurs twice. An extension with empty content gives an empty
// view, while nullopt means that there is none.
std::optional<ByteView> Certificate::extension(std::string_view oid) const {
    for (const Decoded::Extension& extension : decoded_->extensions) {
        if (extension.oid == oid) return extension.value;
    }
    return std::nullopt;
}

X509* Certificate::x509() const {
    return decoded_->x509.get();
}

EVP_PKEY* Certificate::public_key() const {
    return X509_get0_pubkey(x509());
}

// Says that both names have the same octets, not that the certificate was signed with its own key.
// The same name in another string type counts as different.
bool Certificate::self_issued() const {
    return std::ranges::equal(subject(), issuer());
}

}  // namespace morvel
