#pragma once

#include <optional>
#include <string>

#include "document.h"
#include "value.h"

namespace orvan::pdfobj {

struct Permissions {
    bool print = true;
    bool copy = true;
    bool modify = true;
    bool annotate = true;
    bool fill_forms = true;
    bool assemble = true;
};

// What is needed to write a document encrypted: the /Encrypt dictionary, the first file identifier
// (older key derivations depend on it) and the file key. Protected documents are worked on in the
// clear, in memory; whatever is saved as the same document gets its protection back through this,
// so the same passwords and permissions go on working.
class Protection {
  public:
    // The protection of a document that was opened with its password; none for an open one, and
    // for one whose attachments stay locked.
    // Throws PdfError for encryptions that can be read but not written.
    static std::optional<Protection> of(const Document& document);

    // AES-256, revision 6. An empty user password lets everybody open the file; an empty owner
    // password means the user password.
    static Protection create(const std::string& user_password, const std::string& owner_password,
                             const Permissions& permissions);

    ~Protection();  // wipes the key
    Protection(const Protection&) = default;
    Protection(Protection&&) noexcept = default;
    Protection& operator=(const Protection&) = default;
    Protection& operator=(Protection&&) noexcept = default;

    enum class Cipher { None, Rc4, Aes128, Aes256 };

    // Documents may leave their metadata readable and may encrypt attachments in another way, or
    // nothing but these.
    enum class StreamKind { Ordinary, Metadata, Attachment };

    // Opens the document, and whatever was written with its protection since.
    Password key() const;

    const Dictionary& dictionary() const { return dictionary_; }
    const std::string& first_file_id() const { return first_file_id_; }
    // Whether the key was derived from the identifier, which then must be written with it.
    bool depends_on_file_id() const { return revision_ < 5; }
    int revision() const { return revision_; }

    // Whether attachments are encrypted like the other streams.
    bool covers_attachments_alike() const { return attachment_cipher_ == stream_cipher_; }

    std::string encrypt_string(ObjectId id, const std::string& plain) const;
    Bytes encrypt_stream(ObjectId id, ByteView plain, StreamKind kind = StreamKind::Ordinary) const;

    // The /Crypt filter that streams of this kind have to name; none where the default holds.
    std::optional<std::string> crypt_filter(StreamKind kind) const;

  private:
    Protection() = default;
    Bytes encrypt(Cipher cipher, ObjectId id, ByteView plain) const;

    Dictionary dictionary_;
    std::string first_file_id_;
    std::string file_key_;
    int version_ = 0;
    int revision_ = 0;
    Cipher string_cipher_ = Cipher::None;
    Cipher stream_cipher_ = Cipher::None;
    Cipher attachment_cipher_ = Cipher::None;
    bool encrypts_metadata_ = true;
};

// What a typed password may be in a file, each once, the likeliest first. Encryptions before
// AES-256 define a password by its bytes, and programs have made these from several character sets.
std::vector<std::string> password_forms(const std::string& typed);

// The form for AES-256: UTF-8, of which 127 bytes count.
std::string stored_password(const std::string& typed);

}  // namespace orvan::pdfobj
