#pragma once

#include "pdfobj/raw_object.h"

namespace morvel {

// One line of a cross-reference section.
struct CrossReference {
    enum class Kind : std::uint8_t { Free, Offset, Packed };
    Kind kind = Kind::Free;
    std::uint64_t place = 0;   // the object's offset, or the number of the object stream
    std::uint32_t detail = 0;  // the generation, or the index in the stream

    bool operator==(const CrossReference&) const = default;
};

struct CrossReferenceSection {
    std::size_t begin = 0, end = 0;  // with its trailer
    orvan::pdfobj::RawValue trailer;
    std::vector<std::pair<std::uint32_t, CrossReference>> rows;
    std::optional<orvan::pdfobj::ObjectId> own_id;  // of a cross-reference stream

    // Written as every reader understands it: rows of 20 bytes, streams of their full length. Some
    // readers look for all objects themselves where others put up with a blank too many.
    bool exact = true;
};

// The table or stream at `at`; none when there is neither.
std::optional<CrossReferenceSection> read_cross_references(std::string_view file, std::size_t at);

// "startxref", a number and the marker, as every writer ends a file.
struct FileEnd {
    std::size_t begin = 0;
    std::uint64_t startxref = 0;
};

// None for a file that ends in another way. Readers differ in how far they look for "startxref",
// and those that find none piece the document together from whatever objects they see.
std::optional<FileEnd> read_file_end(std::string_view file);

}  // namespace morvel
