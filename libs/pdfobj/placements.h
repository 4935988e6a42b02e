#pragma once

#include <vector>

#include "document.h"
#include "value.h"

namespace orvan::pdfobj {

// Where the objects of a new file stand, and the cross-reference data that tells readers.
class Placements {
  public:
    void add(ObjectId id, std::uint64_t offset) { rows_.push_back({id, offset, 0, 0}); }

    // An object inside an object stream. The streams are counted from 1 and get their numbers at
    // the end, when it is known which are free.
    void add_packed(std::uint32_t number, std::uint32_t stream, std::uint16_t index) {
        rows_.push_back({{number, 0}, 0, stream, index});
    }
    void number_streams(std::uint32_t first);

    // Whether most numbers up to the highest are unused.
    bool is_sparse() const;

    // To be called when all is added: sorts, and lists the unused numbers as free.
    void complete();
    std::uint32_t size() const { return rows_.back().id.number + 1; }

    void write_table(Bytes& out) const;
    // The data of a cross-reference stream, whose /W and /Index are put into the dictionary.
    Bytes stream_rows(Dictionary& dictionary) const;

  private:
    struct Row {
        ObjectId id;
        std::uint64_t offset = 0;  // 0 outside object streams: a free number
        std::uint32_t stream = 0;  // 0: none
        std::uint16_t index = 0;
    };
    // Calls `visit` with the index of the first row and the number of rows for each run of
    // consecutive object numbers.
    template <typename Visit>
    void for_each_run(Visit visit) const;

    std::vector<Row> rows_;
};

}  // namespace orvan::pdfobj
