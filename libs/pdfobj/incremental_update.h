#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "value.h"

namespace orvan::pdfobj {

// A change that is appended to a file: the bytes that are there already are never rewritten, so
// that signatures over them stay good. Fill it, then hand it to exactly one writer.
struct IncrementalUpdate {
    SharedBytes base_bytes;
    std::vector<std::pair<ObjectId, Value>> pending;  // written in this order
    Dictionary trailer_extra;                         // carried over from the previous trailer
    std::uint64_t contents_hex_len = 0;               // digits reserved for a signature
    std::uint64_t prev_startxref = 0;
    // Bytes before "%PDF-", where the file counts its offsets from there. Mail gateways and web
    // servers leave such files.
    std::uint64_t header_offset = 0;
    ObjectId root;
    std::optional<ObjectId> signature_id;  // which pending object is the signature dictionary
    std::uint32_t prev_size = 0;
    std::string last_line;  // of the new file, where it needs one of its own: a comment

    void push_pending_object(ObjectId id, Value object) {
        pending.emplace_back(id, std::move(object));
    }
};

// An update of this document with /Info and /ID taken over from its trailer. Throws PdfError when
// the file's own tables are of no use, as nobody could read what continues them, and for encrypted
// documents: what is added would stand there in the clear, and readers would decrypt it into
// garbage.
IncrementalUpdate new_incremental_update(const Document& document,
                                         std::uint64_t contents_hex_len = 0);

// The whole new file: the old bytes, the objects and a cross-reference section of the same kind
// (table or stream) as the file's last one.
Bytes write_incremental_update(const IncrementalUpdate& update);

// An update whose signature value is still all zeros; see patch_byte_range_and_contents. Offsets
// count from the start of the whole file.
struct SignedUpdate {
    Bytes appended;  // what follows the old bytes
    std::uint64_t byte_range_offset = 0;
    std::uint64_t byte_range_len = 0;
    std::uint64_t contents_offset = 0;  // of the first reserved digit
    std::uint64_t contents_len = 0;
};

// Writes the update with a signature dictionary whose /ByteRange covers all but /Contents, and
// room for contents_hex_len digits there. Throws PdfError with the texts of the signature
// library's invalid-structure errors.
SignedUpdate patch_byte_range_and_contents(const IncrementalUpdate& update);

// The number after the file's last "startxref"; none when there is no such line.
std::optional<std::uint64_t> last_startxref(ByteView file);

}  // namespace orvan::pdfobj
