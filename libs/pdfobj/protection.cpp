/*
 * Carries a document's encryption over to what is written, or sets up a new one. Protection::of
 * takes the file key, ciphers and /Encrypt entries from an opened document, while
 * Protection::create makes them from passwords. Afterwards encrypt_string and encrypt_stream pick
 * the cipher for their kind of data and hand over to encrypt, which derives the object's key and
 * runs RC4 or AES. What crypt_filter names must agree with what encrypt_stream did, or readers
 * would decrypt the stream wrongly. The functions at the end list the byte forms that a typed
 * password can take.
 */
#include "protection.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>
#include <memory>
#include <numeric>
#include <qpdf/QUtil.hh>

#include "base/unicode.h"

namespace orvan::pdfobj {

namespace {

using Cipher = Protection::Cipher;

// The throw stands behind the switch, so a method outside the enumeration ends there too, as
// e_unknown does.
Cipher cipher_from(QPDF::encryption_method_e method) {
    switch (method) {
        case QPDF::e_none:
            return Cipher::None;
        case QPDF::e_rc4:
            return Cipher::Rc4;
        case QPDF::e_aes:
            return Cipher::Aes128;
        case QPDF::e_aesv3:
            return Cipher::Aes256;
        case QPDF::e_unknown:
            break;
    }
    throw PdfError(PdfError::Kind::Unsupported, "the document's encryption is not supported");
}

// OpenSSL offers this cipher only through a provider that need not be installed.
Bytes rc4(const std::string& key, ByteView data) {
    // The key must not be empty, as its size is a divisor below. Decryption is the same operation,
    // and the result is as long as the data.
    std::uint8_t state[256];
    std::iota(std::begin(state), std::end(state), std::uint8_t{0});
    std::uint8_t j = 0;
    // Counts in size_t because a std::uint8_t never reaches 256; j, on the other hand, is meant to
    // wrap there.
    for (std::size_t i = 0; i < 256; ++i) {
        j = static_cast<std::uint8_t>(j + state[i] +
                                      static_cast<std::uint8_t>(key[i % key.size()]));
        std::swap(state[i], state[j]);
    }
    Bytes out(data.size());
    std::uint8_t i = 0;
    j = 0;
    for (std::size_t at = 0; at < data.size(); ++at) {
        // The index is raised before its first use, so the stream starts from state[1], and it
        // wraps from 255 to 0.
        j = static_cast<std::uint8_t>(j + state[++i]);
        std::swap(state[i], state[j]);
        out[at] = data[at] ^ state[static_cast<std::uint8_t>(state[i] + state[j])];
    }
    return out;
}

void check(bool success) {
    if (!success) throw std::runtime_error("the document could not be encrypted");
}

// A random initialisation vector, then the data in CBC mode, padded.
Bytes aes(const EVP_CIPHER* cipher, const std::string& key, ByteView data) {
    constexpr int block = 16;
    // OpenSSL is given a bare pointer and reads as many bytes as the cipher wants, so a shorter
    // key would be read past its end.
    check(key.size() == static_cast<std::size_t>(EVP_CIPHER_get_key_length(cipher)));
    // Room for the vector, the full blocks and one more, since padding adds 1 to 16 bytes even
    // where the data fills its blocks. 20 bytes give 16 + 16 + 16 = 48, 16 bytes also give 48, and
    // no data gives 32.
    Bytes out(block + data.size() / block * block + block);
    // Written where the result begins, because the reader needs the vector in front of the data.
    // Encryption below takes it from there.
    check(RAND_bytes(out.data(), block) == 1);

    // Held by a unique_ptr so that the context is also freed when a check throws.
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(
        EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    check(context &&
          EVP_EncryptInit_ex(context.get(), cipher, nullptr,
                             reinterpret_cast<const std::uint8_t*>(key.data()), out.data()) == 1);
    std::uint8_t* to = out.data() + block;
    constexpr std::size_t at_once = 1 << 30;  // OpenSSL counts in int
    int written = 0;
    while (!data.empty()) {
        const ByteView part = data.first(std::min(at_once, data.size()));
        check(EVP_EncryptUpdate(context.get(), to, &written, part.data(),
                                static_cast<int>(part.size())) == 1);
        // Moves on by what was written, not by what was read, as OpenSSL may hold back an
        // unfinished block until the final call.
        to += written;
        data = data.subspan(part.size());
    }
    // Writes the last, padded block, and does so for empty data too, where the loop never ran.
    check(EVP_EncryptFinal_ex(context.get(), to, &written) == 1);
    return out;
}

// The permission bits of the standard security handler. Unused bits are set, as is the one for
// access by screen readers, which no document may forbid.
int permission_bits(const Permissions& permissions) {
    // With all permissions this becomes FFFFFFFC, which is -4 as the signed number that /P holds;
    // with none it is -3392. The two lowest bits stay clear in both cases.
    std::uint32_t bits = 0xFFFFF2C0;
    if (permissions.print) bits |= 1U << 2 | 1U << 11;  // also in full quality
    if (permissions.modify) bits |= 1U << 3;
    if (permissions.copy) bits |= 1U << 4;
    if (permissions.annotate) bits |= 1U << 5;
    if (permissions.fill_forms) bits |= 1U << 8;
    if (permissions.assemble) bits |= 1U << 10;
    return static_cast<int>(bits);
}

void copy_entries(Dictionary& copy, QPDFObjectHandle original,
                  std::initializer_list<const char*> keys) {
    for (const char* key : keys) {
        QPDFObjectHandle value = original.getKey(std::string("/") + key);
        // A missing key reads as null and is left out, and so are arrays and dictionaries. /CF is
        // therefore built separately in copy_of.
        if (value.isScalar() && !value.isNull()) copy.set(key, from_qpdf(value));
    }
}

// The entries of an /Encrypt dictionary that count, without references to other objects.
Dictionary copy_of(QPDFObjectHandle encryption) {
    Dictionary copy;
    copy_entries(copy, encryption,
                 {"Filter", "V", "R", "Length", "P", "O", "U", "OE", "UE", "Perms", "StmF", "StrF",
                  "EFF", "EncryptMetadata"});
    Dictionary filters;
    // Copies the crypt filters that one of these entries names and no others. Two uses of the same
    // name set the same filter again, and a name that /CF doesn't define, such as Identity, is
    // passed over.
    for (const char* use : {"StmF", "StrF", "EFF"}) {
        const Value* value = copy.find(use);
        const Name* name = value ? value->as<Name>() : nullptr;
        if (name == nullptr) continue;
        QPDFObjectHandle original = encryption.getKey("/CF");
        // Leaves the loop at once, since without /CF the other uses would find no filter either.
        if (!original.isDictionary()) break;
        original = original.getKey("/" + name->text);
        if (!original.isDictionary()) continue;
        Dictionary filter;
        copy_entries(filter, original, {"AuthEvent", "CFM", "Length"});
        filters.set(name->text, std::move(filter));
    }
    if (!filters.empty()) copy.set("CF", std::move(filters));
    return copy;
}

}  // namespace

std::optional<Protection> Protection::of(const Document& document) {
    if (document.has_locked_attachments()) return std::nullopt;
    int revision = 0;
    int permissions = 0;
    int version = 0;
    QPDF::encryption_method_e streams = QPDF::e_none;
    QPDF::encryption_method_e strings = QPDF::e_none;
    QPDF::encryption_method_e attachments = QPDF::e_none;
    if (!document.qpdf().isEncrypted(revision, permissions, version, streams, strings,
                                     attachments)) {
        return std::nullopt;
    }
    // Before version 4 there was one cipher for all.
    if (version < 4) streams = strings = attachments = QPDF::e_rc4;

    Protection protection;
    protection.dictionary_ = copy_of(document.trailer().getKey("/Encrypt"));
    QPDFObjectHandle file_id = document.trailer().getKey("/ID");
    // Without an identifier the string stays empty. The first of the two is taken, as key
    // derivation uses that one.
    if (file_id.isArray() && file_id.getArrayItem(0).isString()) {
        protection.first_file_id_ = file_id.getArrayItem(0).getStringValue();
    }
    protection.file_key_ = document.qpdf().getEncryptionKey();
    protection.version_ = version;
    protection.revision_ = revision;
    // From here on cipher_from may throw, even if the unsupported method concerns a single kind of
    // data.
    protection.string_cipher_ = cipher_from(strings);
    protection.stream_cipher_ = cipher_from(streams);
    protection.attachment_cipher_ = cipher_from(attachments);
    const Value* encrypts_metadata = protection.dictionary_.find("EncryptMetadata");
    const bool* stated = encrypts_metadata ? encrypts_metadata->as<bool>() : nullptr;
    // Metadata counts as encrypted unless version 4 or later says false outright; an entry that
    // isn't a boolean is treated like a missing one.
    protection.encrypts_metadata_ = version < 4 || stated == nullptr || *stated;
    return protection;
}

Protection Protection::create(const std::string& user_password, const std::string& owner_password,
                              const Permissions& permissions) {
    Protection protection;
    protection.version_ = 5;
    protection.revision_ = 6;
    protection.string_cipher_ = Cipher::Aes256;
    protection.stream_cipher_ = Cipher::Aes256;
    protection.attachment_cipher_ = Cipher::Aes256;

    // With an empty owner password, everybody who can open the file could lift its restrictions.
    const std::string user = stored_password(user_password);
    const std::string owner = owner_password.empty() ? user : stored_password(owner_password);
    // The same number goes into /P and into the computation of /Perms, because readers compare the
    // two.
    const int permission = permission_bits(permissions);
    std::string o, u, oe, ue, perms;
    // 5, 6 and 32 are version, revision and key length in bytes. They must match V, R and the
    // filter's Length below. The call also fills file_key_, which later encryption uses.
    QPDF::compute_encryption_parameters_V5(user.c_str(), owner.c_str(), 5, 6, 32, permission, true,
                                           "", protection.file_key_, o, u, oe, ue, perms);
    const Dictionary filter{{"AuthEvent", Name{"DocOpen"}}, {"CFM", Name{"AESV3"}}, {"Length", 32}};
    // /Length counts bits here but bytes in the filter. No EncryptMetadata entry is needed, as its
    // default is true, like the argument above and encrypts_metadata_. No EFF is needed either,
    // since attachments share the cipher of other streams.
    protection.dictionary_ = {{"Filter", Name{"Standard"}},
                              {"V", 5},
                              {"R", 6},
                              {"Length", 256},
                              {"P", permission},
                              {"O", String{o, true}},
                              {"U", String{u, true}},
                              {"OE", String{oe, true}},
                              {"UE", String{ue, true}},
                              {"Perms", String{perms, true}},
                              {"CF", Dictionary{{"StdCF", filter}}},
                              {"StmF", Name{"StdCF"}},
                              {"StrF", Name{"StdCF"}}};
    return protection;
}

Protection::~Protection() {
    // A plain overwrite of memory that is about to be freed may be optimised away; this call
    // isn't. Copies hold keys of their own and wipe them in their own destructors.
    OPENSSL_cleanse(file_key_.data(), file_key_.size());
}

Password Protection::key() const {
    // The key goes out as hexadecimal digits, two for a byte, so 32 bytes become 64 characters.
    // The flag tells it from a typed password.
    Password key(hex_lower(as_bytes(file_key_)));
    key.is_key = true;
    return key;
}

// The id is that of the object that contains the string. The result can be longer than the text:
// with AES an empty string becomes 32 bytes.
std::string Protection::encrypt_string(ObjectId id, const std::string& plain) const {
    if (string_cipher_ == Cipher::None) return plain;
    return std::string(as_text(encrypt(string_cipher_, id, as_bytes(plain))));
}

Bytes Protection::encrypt_stream(ObjectId id, ByteView plain, StreamKind kind) const {
    // Has to test the same condition as crypt_filter, which names Identity for metadata left
    // readable.
    if (kind == StreamKind::Metadata && !encrypts_metadata_)
        return Bytes(plain.begin(), plain.end());
    return encrypt(kind == StreamKind::Attachment ? attachment_cipher_ : stream_cipher_, id, plain);
}

std::optional<std::string> Protection::crypt_filter(StreamKind kind) const {
    if (kind == StreamKind::Metadata && !encrypts_metadata_) return "Identity";
    // Streams that use the document's default need no filter of their own. What remains below are
    // attachments with a different cipher; they name the /EFF filter, or Identity where there is
    // none.
    if (kind != StreamKind::Attachment || attachment_cipher_ == stream_cipher_) return std::nullopt;
    const Value* filter = dictionary_.find("EFF");
    const Name* name = filter ? filter->as<Name>() : nullptr;
    return name ? name->text : "Identity";
}

Bytes Protection::encrypt(Cipher cipher, ObjectId id, ByteView plain) const {
    if (cipher == Cipher::None) return Bytes(plain.begin(), plain.end());
    // Below version 5 the key is mixed from the file key and the object's number and generation,
    // so data encrypted under one id can't be moved to another. AES-128 adds a salt of its own,
    // hence the flag. From version 5 on, the file key is used as it is.
    const std::string key =
        QPDF::compute_data_key(file_key_, static_cast<int>(id.number), id.generation,
                               cipher == Cipher::Aes128, version_, revision_);
    switch (cipher) {
        case Cipher::None:
            break;
        case Cipher::Rc4:
            return rc4(key, plain);
        case Cipher::Aes128:
            return aes(EVP_aes_128_cbc(), key, plain);
        case Cipher::Aes256:
            return aes(EVP_aes_256_cbc(), key, plain);
    }
    return {};
}

std::string stored_password(const std::string& typed) {
    constexpr std::size_t counted_bytes = 127;
    // Cuts by bytes, so a character may be split: after 126 ASCII letters, just the first byte of
    // a two-byte letter remains. Creating and opening must cut alike for the password to match.
    return typed.substr(0, counted_bytes);
}

std::vector<std::string> password_forms(const std::string& typed) {
    std::vector<std::string> forms{stored_password(typed)};
    const auto add = [&](const std::string& form) {
        // A linear search keeps the order of likelihood, which sorting would lose, and the list is
        // short.
        if (std::ranges::find(forms, form) == forms.end()) forms.push_back(form);
    };
    for (const std::string& form : QUtil::possible_repaired_encodings(typed))  // PDFDocEncoding too
        add(form);
    for (const char* charset : {"windows-1250", "windows-1251", "ISO-8859-2"}) {
        if (const std::optional<std::string> form = encoded(typed, charset)) add(*form);
    }
    // Some programs know Western letters only and write a question mark for every other.
    std::string western;
    for (const char32_t c : code_points(typed))
        western += c < 256 ? static_cast<char>(c) : '?';
    add(western);
    return forms;
}

}  // namespace orvan::pdfobj
