#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>

#include <qpdf/QPDF.hh>

#include "base/bytes.h"

namespace orvan::pdfobj {

class PdfError : public std::runtime_error {
  public:
    enum class Kind {
        Damaged,         // no PDF, or broken beyond repair
        PasswordNeeded,  // encrypted, and the given password (or none) does not open it
        Unsupported,
    };
    PdfError(Kind kind, const std::string& text) : std::runtime_error(text), kind_(kind) {}
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

struct ObjectId {
    std::uint32_t number = 0;
    std::uint16_t generation = 0;
    auto operator<=>(const ObjectId&) const = default;
};

// One parsed file. It holds the file's bytes, since QPDF reads objects out of them whenever they
// are first asked for. One thread at a time.
//
// Traps of QPDF that callers of qpdf() meet:
//  - getAllPages() and the page helpers repair the page tree, that is, change the document. To
//    look at pages use page_tree.h.
//  - A reference to a missing object reads as null and from then on counts in getObjectCount().
//  - hasKey() and getKey() hide null values; getDictAsMap() shows them.
//  - Dictionaries are sorted by key, not in the file's order.
class Document {
  public:
    struct Options {
        std::optional<std::string> password;
        // Rebuild a broken cross-reference table. Off where "does it parse as it is" is the
        // question, as for the earlier revisions of a signed file.
        bool recover = true;
        // Read only this many bytes, as if the file ended there.
        std::optional<std::size_t> length;
    };

    // Throws PdfError. A wrong password is PasswordNeeded.
    static Document open(SharedBytes bytes, const Options& options = {});
    static Document create_empty();

    Document(Document&&) noexcept = default;
    Document& operator=(Document&&) noexcept = default;

    QPDF& qpdf() const { return *qpdf_; }
    ByteView bytes() const;
    const SharedBytes& shared_bytes() const { return bytes_; }

    QPDFObjectHandle trailer() const { return qpdf_->getTrailer(); }
    QPDFObjectHandle catalog() const { return qpdf_->getRoot(); }
    QPDFObjectHandle object(ObjectId id) const;

    bool encrypted() const { return qpdf_->isEncrypted(); }

    // Whether the file's cross-reference data lists the object; a dangling reference does not.
    bool lists(ObjectId id) const;

    // The largest object number in use or reserved by /Size; new objects start above it.
    std::uint32_t highest_number() const;

  private:
    Document() = default;

    SharedBytes bytes_;
    std::size_t length_ = 0;
    std::unique_ptr<QPDF> qpdf_;
};

ObjectId id_of(const QPDFObjectHandle& object);  // {0, 0} for a direct object

// Whether the file holds an /Encrypt entry: also true for one whose password is not known.
// False for what is no PDF.
bool is_encrypted(const SharedBytes& bytes);

}  // namespace orvan::pdfobj
