#pragma once

#include "pdfobj/raw_object.h"

namespace morvel {

// The table of an update.
struct CrossReferences {
    struct Row {
        std::uint32_t number = 0;
        enum class Kind : std::uint8_t { Free, Offset, Packed } kind = Kind::Free;
        std::uint64_t place = 0;   // the object's offset, or the number of the object stream
        std::uint32_t detail = 0;  // the generation, or the index in the stream
        auto operator<=>(const Row&) const = default;
    };

    std::size_t begin = 0, end = 0;  // with its trailer
    orvan::pdfobj::RawValue trailer;
    std::vector<Row> rows;
    std::optional<orvan::pdfobj::ObjectId> own_id;  // of a cross-reference stream
};

// The table or stream at `at`. None unless it is written as every reader expects it, in rows of 20
// bytes or as a stream of its full length: where some put up with a blank too many, others look for
// all objects themselves.
std::optional<CrossReferences> read_cross_references(std::string_view file, std::size_t at);

// The same for this one and all that it continues.
bool are_tables_plain(std::string_view file, std::uint64_t last);

// "startxref", a number and the marker, as every writer ends a file.
struct FileEnd {
    std::size_t begin = 0;
    std::uint64_t startxref = 0;
};

// None for a file that ends in another way. Readers differ in how far they look for "startxref",
// and those that find none piece the document together from whatever objects they see.
std::optional<FileEnd> read_file_end(std::string_view file);

}  // namespace morvel
