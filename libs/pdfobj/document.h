#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <optional>
#include <qpdf/QPDF.hh>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace orvan::pdfobj {

class FileInput;
class StoredObjects;

class PdfError : public std::runtime_error {
  public:
    enum class Kind {
        Damaged,         // no PDF, or broken beyond repair
        PasswordNeeded,  // encrypted, and the given password (or none) does not open it
        Unsupported,
        Endless,  // made to unfold to more than there is memory for
    };
    PdfError(Kind kind, const std::string& text) : std::runtime_error(text), kind_(kind) {}
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

// Many readers take no object with a higher number.
constexpr std::uint32_t largest_object_number = 8'388'607;

struct ObjectId {
    std::uint32_t number = 0;
    std::uint16_t generation = 0;
    auto operator<=>(const ObjectId&) const = default;
};

// For new objects. Other numbers are unused as well, but something refers to them: such a dead
// reference would come to life with the new object.
struct FreeNumbers {
    std::uint32_t above = 0;
    std::uint32_t below = UINT32_MAX;
};

// What opens an encrypted file: a password, or the key that Protection::key() has kept.
struct Password {
    Password(std::string characters) : text(std::move(characters)) {}
    Password(const char* characters) : text(characters) {}

    std::string text;
    bool is_key = false;  // in hexadecimal digits
};

// The pages of a document in their order.
using PageList = std::shared_ptr<const std::vector<ObjectId>>;

// One parsed file. It holds the file's bytes, since QPDF reads objects out of them whenever they
// are first asked for. One thread at a time.
//
// Traps of QPDF that callers meet:
//  - Object handles die with their Document; using one then throws.
//  - getAllPages() and the page helpers repair the page tree, that is, change the document. To
//    look at pages use page_tree.h.
//  - A reference to a missing object reads as null and from then on counts in getObjectCount().
//  - hasKey() and getKey() hide null values; getDictAsMap() shows them.
//  - Dictionaries are sorted by key, not in the file's order.
//  - Decoding a damaged stream of an encrypted file can crash: use stream_data.h.
//  - getNumericValue() reads reals through the locale: use number_of().
class Document {
  public:
    struct Options {
        std::optional<Password> password = std::nullopt;
        // Rebuild a broken cross-reference table; bytes() may then hold a new one at its end. Off
        // where "does it parse as it is" is the question, as for the earlier revisions of a signed
        // file.
        bool recover = true;
        // Also open a file without its password where that protects nothing but attachments. These
        // stay as they are: write_document() carries them on under the same password.
        bool leave_attachments_locked = false;
        // Read only this many bytes, as if the file ended there.
        std::optional<std::size_t> length = std::nullopt;
        // For changes to a few objects of a large file: new objects get the numbers above this one
        // without all others being parsed first, and read_so_far() is answered.
        std::optional<std::uint32_t> highest_old_number = std::nullopt;
        // Nobody changes its objects, so that a Glance can take them out of the file.
        bool is_only_read = false;
    };

    // Throws PdfError. A wrong password is PasswordNeeded.
    static Document open(SharedBytes bytes, const Options& options);
    static Document open(SharedBytes bytes) { return open(std::move(bytes), Options()); }
    static Document create_empty();

    Document(Document&&) noexcept;
    Document& operator=(Document&&) noexcept;
    ~Document();

    QPDF& qpdf() const { return *qpdf_; }
    ByteView bytes() const;
    const SharedBytes& shared_bytes() const { return bytes_; }

    QPDFObjectHandle trailer() const { return qpdf_->getTrailer(); }
    QPDFObjectHandle catalog() const { return qpdf_->getRoot(); }
    QPDFObjectHandle object(ObjectId id) const;

    bool encrypted() const { return qpdf_->isEncrypted(); }

    // The given password in the form in which it opened the file (see password_forms).
    const std::optional<std::string>& password() const { return password_; }

    // Whether the owner has forbidden something to whoever opens the file as this was opened.
    bool is_restricted() const;

    // Opened without the password of its attachments, and whether a stream is one of these: its
    // data cannot be read.
    bool has_locked_attachments() const { return has_locked_attachments_; }
    bool is_locked(QPDFObjectHandle stream) const;
    ByteView locked_data(QPDFObjectHandle stream) const;  // as it stands in the file

    // Whoever knows the pages from before may say so: read_pages() then looks for none. They have
    // to stay as they are.
    void know_pages(PageList pages) { pages_ = std::move(pages); }
    const PageList& known_pages() const { return pages_; }  // null: not known

    // Null unless the document is only read.
    const StoredObjects* stored() const { return stored_.get(); }

    // Whether the file lists the object as in use: false for a dangling reference and for objects
    // made since it was opened.
    bool lists(ObjectId id) const;

    // What the file lists as in use, ascending.
    const std::vector<ObjectId>& listed() const;

    // For an update's new objects: above what the file uses, reserves by /Size or refers to.
    const FreeNumbers& free_numbers() const;
    std::uint32_t highest_number() const { return free_numbers().above; }

    // The objects that were parsed up to now, and maybe others that stand beside them in the file:
    // no other one can have been changed through its handle. Only when opened with
    // highest_old_number.
    std::vector<ObjectId> read_so_far() const;

    // Throws PdfError when so much of the file is damaged that reading it had to end: from then on
    // objects look missing that are there. For whoever has made something out of them.
    void require_readable() const;

    // The file doesn't tell where its objects are: they had to be looked for.
    bool has_lost_table() const { return has_lost_table_; }
    bool has_given_up() const;

    // Whether what was read so far is damaged, and may lack things that other readers still find.
    bool has_damage() const;

  private:
    Document();
    void recover(const Options& options);
    // With `search` QPDF looks for the objects if the table of their places is of no use.
    void read(const char* password, bool search, bool is_key = false);
    void parse(const Options& options, bool search);
    void parse_with_password(const Password& given, bool search);
    void parse_around_attachments(bool search);

    SharedBytes bytes_;
    std::size_t length_ = 0;
    bool may_search_ = false;
    bool has_lost_table_ = false;
    std::unique_ptr<QPDF> qpdf_;
    std::shared_ptr<const FileInput> input_;
    std::unique_ptr<const StoredObjects> stored_;
    PageList pages_;
    std::optional<std::string> password_;
    bool has_locked_attachments_ = false;
    // Filled when first asked for, as QPDF hands out its table only as a whole copy.
    mutable std::optional<std::vector<ObjectId>> listed_;
    mutable std::optional<FreeNumbers> free_numbers_;  // likewise
    mutable bool has_damage_ = false;                  // of what QPDF has told, which it does once
};

// Handles are passed by value throughout: they are pointers, and QPDF's readers are not const.

ObjectId id_of(QPDFObjectHandle object);  // {0, 0} for a direct object

// One that the file lacks is a null with this number: QPDF 12 would leave the number out.
QPDFObjectHandle object_of(QPDF& qpdf, ObjectId id);

// An integer or real as the file writes it; none for another object.
std::optional<double> number_of(QPDFObjectHandle object);

// Whether the file holds an /Encrypt entry: also true for one whose password is not known.
// False for what is no PDF.
bool is_encrypted(const SharedBytes& bytes);

}  // namespace orvan::pdfobj
