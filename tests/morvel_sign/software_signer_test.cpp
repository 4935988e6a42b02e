/*
 * Covers how private keys are loaded and how they sign. ECDSA with a derived nonce is compared
 * with published values, while signatures of loaded keys are verified by openssl from the
 * certificate's public key. Key files are made by openssl in a temporary folder under a name that
 * also becomes the certificate's common name, so a test can tell whose certificate it got. Damaged
 * or incomplete files are told apart by exact messages.
 */
#include "morvel/signer/software_signer.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "morvel/core/certificate.h"
#include "morvel/core/errors.h"
#include "morvel/signer/deterministic_ecdsa.h"
#include "support/hex.h"
#include "support/key_files.h"
#include "support/temp_folder.h"

namespace morvel {

namespace {

using orvan::TempFolder;
using orvan::test::from_hex;
using orvan::test::make_key_file;
using orvan::test::run_in;

const std::string rsa_2048 = "RSA -pkeyopt rsa_keygen_bits:2048";
const std::string p384 = "EC -pkeyopt ec_paramgen_curve:P-384";

SoftwareSigner load(const std::filesystem::path& file, const char* password = "secret") {
    return load_pkcs12_signer(orvan::read_file(file), SecretText(password));
}

// Only CryptoError is turned into text; another exception type fails the test.
std::string load_error(const std::filesystem::path& file, const char* password = "secret") {
    try {
        load(file, password);
    } catch (const CryptoError& error) {
        return error.what();
    }
    return "no error";
}

// Writes an ECPrivateKey by hand: version 1, the scalar, and the curve's identifier under tag A0.
// The optional public key is omitted, and OpenSSL computes it from the scalar.
KeyPtr curve_key(const char* curve, const std::string& scalar) {
    const Bytes encoded = der_sequence(
        {der_integer(1), der_octet_string(from_hex(scalar)), der(0xA0, der_oid(curve))});
    // d2i_PrivateKey moves the pointer it is given, so it gets one of its own.
    const std::uint8_t* position = encoded.data();
    return KeyPtr(
        d2i_PrivateKey(EVP_PKEY_EC, nullptr, &position, static_cast<long>(encoded.size())));
}

// RFC 6979, appendices A.2.5 and A.2.6: the text "sample".
TEST(DeterministicEcdsa, GivesThePublishedValues) {
    const KeyPtr p256_key = curve_key("1.2.840.10045.3.1.7",
                                      "C9AFA9D845BA75166B5C215767B1D693"
                                      "4E50C3DB36E89B127B8A622B120F6721");
    // r begins with EF and s with F7. Both have the top bit set and get a leading 00, which makes
    // 33 octets (21) each and 2 * 35 = 70 (46) for the sequence.
    EXPECT_EQ(
        orvan::hex_upper(sign_deterministic_ecdsa(
            p256_key.get(), compute_digest(DigestAlgorithm::Sha256, orvan::as_bytes("sample")))),
        "3046022100EFD48B2AACB6A8FD1140DD9CD45E81D69D2C877B56AAF991C34D0EA84EAF3716"
        "022100F7CB1C942D657C41D436C7A1B6E29F65F3E900DBB9AFF4064DC4AB2F843ACDA8");

    const KeyPtr p384_key = curve_key("1.3.132.0.34",
                                      "6B9D3DAD2E1B8C1C05B19875B6659F4DE23C3B667BF297BA"
                                      "9AA47740787137D896D5724E4C70A825F872C9EA60D2EDF5");
    // The same sum for P-384: 48 octets and a leading 00 make 49 (31), and 2 * 51 = 102 (66).
    EXPECT_EQ(
        orvan::hex_upper(sign_deterministic_ecdsa(
            p384_key.get(), compute_digest(DigestAlgorithm::Sha384, orvan::as_bytes("sample")))),
        "306602310094EDBB92A5ECB8AAD4736E56C691916B3F88140666CE9FA73D64C4EA95AD133C"
        "81A648152E44ACF96E36DD1E80FABE4602310099EF4AEB15F178CEA1FE40DB2603138F130E"
        "740A19624526203B6351D0A3A94FA329C145786E679E7B82C71A38628AC8");
}

TEST(DeterministicEcdsa, FitsTheDigestToTheCurve) {
    // 62 zeros and 05 make the 32 octets of the scalar 5. Comparing whole signatures below works
    // only because the nonce comes from key and digest; a random one would make them differ.
    const KeyPtr key = curve_key("1.2.840.10045.3.1.7", std::string(62, '0') + "05");
    const auto sign = [&](const Bytes& digest) {
        return sign_deterministic_ecdsa(key.get(), digest);
    };
    // P-256 uses the leftmost 256 bits, so the last 16 of 48 octets have no effect.
    EXPECT_EQ(sign(Bytes(48, 7)), sign(Bytes(32, 7)));
    // A short digest counts as a number, so 20 octets equal the same octets behind 12 zeros.
    // resize keeps the zeros and fills only the 20 new places with 7.
    Bytes padded(12, 0);
    padded.resize(32, 7);
    EXPECT_EQ(sign(Bytes(20, 7)), sign(padded));
    // A digest above the group's order is reduced by it.
    EXPECT_NO_THROW(sign(Bytes(32, 0xFF)));
    // Padding has a lower bound: 20 octets are accepted, 15 are not.
    EXPECT_THROW(sign(Bytes(15, 7)), CryptoError);
}

TEST(SoftwareSigner, SignaturesVerifyOutside) {
    const TempFolder folder;
    const std::tuple<std::string, std::string, SignatureAlgorithm, const char*> kinds[] = {
        {"rsa", rsa_2048, SignatureAlgorithm::RsaPkcs1v15, "-sha256"},
        {"p256", "EC -pkeyopt ec_paramgen_curve:P-256", SignatureAlgorithm::EcdsaP256, "-sha256"},
        {"p384", p384, SignatureAlgorithm::EcdsaP384, "-sha384"},
    };
    // openssl hashes this file itself, so it must hold exactly the text given to sign, which takes
    // the message and not its digest.
    orvan::write_file(folder / "data", orvan::as_bytes("what is signed"));
    for (const auto& [name, key, algorithm, digest] : kinds) {
        make_key_file(folder.path(), name, key);
        const SoftwareSigner signer = load(folder / (name + ".p12"));
        // The algorithm follows from the key in the file; the caller does not choose it.
        EXPECT_EQ(signer.signature_algorithm(), algorithm);
        orvan::write_file(folder / "signature", signer.sign(orvan::as_bytes("what is signed")));
        run_in(folder.path(), "openssl x509 -pubkey -noout -in " + name + ".pem > public.pem && " +
                                  "openssl dgst " + digest +
                                  " -verify public.pem -signature signature data");
    }
}

TEST(KeyFile, OldAndNewFilesGiveTheSignerFirst) {
    const TempFolder folder;
    // The three files differ in how the contents are encrypted. The last two use ciphers that
    // OpenSSL 3 keeps in its legacy provider, and the last has 40-bit RC2 for both the key and the
    // certificates.
    const std::pair<std::string, std::string> forms[] = {
        {"modern", ""},
        {"old", "-legacy"},
        {"older", "-legacy -keypbe PBE-SHA1-RC2-40 -certpbe PBE-SHA1-RC2-40"},
    };
    for (const auto& [name, options] : forms) {
        make_key_file(folder.path(), name, rsa_2048, options);
        const SoftwareSigner signer = load(folder / (name + ".p12"));
        // ASSERT, because the lines below read the chain's second entry.
        ASSERT_EQ(signer.certificate_chain_der().size(), 2u) << name;
        EXPECT_EQ(signer.certificate_chain_der()[0], signer.certificate_der());
        EXPECT_EQ(Certificate::parse(signer.certificate_der()).common_name(), name);
        EXPECT_EQ(Certificate::parse(signer.certificate_chain_der()[1]).common_name(),
                  "Test authority");
    }
    // The authority stands before the signer's certificate and again behind it. The loader must
    // therefore pick the certificate that matches the key, not the first one, and drop the
    // repeated one, which leaves two.
    run_in(folder.path(),
           "openssl pkey -in old.key -aes256 -passout pass:secret > old.txt && "
           "cat authority.pem old.pem authority.pem >> old.txt");
    const SoftwareSigner signer = load(folder / "old.txt");
    ASSERT_EQ(signer.certificate_chain_der().size(), 2u);
    EXPECT_EQ(Certificate::parse(signer.certificate_der()).common_name(), "old");
}

TEST(KeyFile, SaysWhatIsWrong) {
    const TempFolder folder;
    make_key_file(folder.path(), "good");
    make_key_file(folder.path(), "curve", "EC -pkeyopt ec_paramgen_curve:P-521");
    // Derives broken files from the good one: a certificate without key, a key without
    // certificate, a PKCS#12 file cut after 700 octets, and PEM text whose key is encrypted.
    run_in(folder.path(),
           "openssl pkcs12 -export -nokeys -in good.pem -passout pass:secret -out keyless.p12 && "
           "openssl pkcs12 -export -inkey good.key -nocerts -passout pass:secret -out bare.p12 && "
           "head -c 700 good.p12 > short.p12 && openssl pkey -in good.key -aes256 "
           "-passout pass:secret > locked.txt && cat good.pem >> locked.txt");
    // An encrypted part that has no contents.
    orvan::write_file(folder / "empty.p12", from_hex("3023020103301E06092A864886F70D010701A011040F"
                                                     "300D300B06092A864886F70D010706"));
    // A PKCS#12 file carries a checksum keyed by the password, which lets a wrong password be told
    // from damage. An encrypted PEM key has none, so its message names both. good.pem holds just a
    // certificate, and the P-521 key is readable but of a curve that is not supported.
    const std::tuple<const char*, const char*, std::string> cases[] = {
        {"empty.p12", "secret", "PKCS#12 loading error: not a PKCS#12 file, or damaged"},
        {"good.p12", "wrong", "PKCS#12 loading error: the password is wrong"},
        {"good.p12", "", "PKCS#12 loading error: the password is wrong"},
        {"keyless.p12", "secret", "PKCS#12 loading error: the file holds no private key"},
        {"bare.p12", "secret", "certificate error: no certificate for the private key"},
        {"short.p12", "secret", "PKCS#12 loading error: not a PKCS#12 file, or damaged"},
        {"good.pem", "secret", "PEM parsing error: the file holds no private key"},
        {"locked.txt", "wrong",
         "PEM parsing error: the private key cannot be read: wrong password or damaged"},
        {"curve.p12", "secret",
         "PKCS#8 key error: could not parse private key as RSA, ECDSA P-256, or ECDSA P-384"},
    };
    for (const auto& [file, password, text] : cases) {
        EXPECT_EQ(load_error(folder / file, password), text) << file;
    }
}

}  // namespace

}  // namespace morvel
