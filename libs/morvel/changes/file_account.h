#pragma once

#include <map>
#include <set>
#include <span>
#include <string>
#include <unordered_map>

#include "cross_reference.h"

namespace morvel {

// Accounts for the bytes of a signed file. A reader that stumbles over a cross-reference table
// looks for objects all over the file and shows what it finds. So nobody needs a table that lists
// a change: an odd one is enough. What is appended has to be an update that no reader takes in
// another way, and nothing may lie in wait among the signed bytes.
class FileAccount {
  public:
    // The state of the document whose "%%EOF" ends at `end`. Throws CoreError, as take_update()
    // does, for a file that lists more objects than any honest one.
    FileAccount(std::string_view file, std::size_t end);

    // What lies in wait in that state until an update makes readers look for objects; empty when
    // there is nothing.
    std::string find_trap() const;

    struct Findings {
        std::string problem;  // what is wrong with the update; empty for a sound one
        // What is written as no program writes it: nobody can tell what all readers make of it.
        std::string doubt;
    };

    // Takes the next update, up to behind its "%%EOF". `before` and `after` are these states of the
    // file, null when they cannot be read.
    // `revived` are objects from before that only the update brings to the pages.
    Findings take_update(std::size_t end, const orvan::pdfobj::Document* before,
                         const orvan::pdfobj::Document* after,
                         std::span<const std::uint32_t> revived);

  private:
    using Rows = std::unordered_map<std::uint32_t, CrossReference>;
    struct Place {
        std::size_t offset = 0;
        std::uint32_t number = 0;  // 0 for a table
        auto operator<=>(const Place&) const = default;
    };
    // A file that was made for quick start names its length in its first object. As long as that is
    // true, readers begin with the table behind it: updates make it wrong, and must not make it
    // right again.
    struct QuickStart {
        std::uint64_t length = 0;
        std::size_t table = 0;
    };
    struct Update;

    QuickStart read_quick_start() const;
    std::size_t place_at(std::uint64_t offset) const;  // the end of the file for one beyond it
    std::size_t start_at(std::uint64_t offset) const;  // behind white space
    std::optional<CrossReferenceSection> section_at(std::uint64_t offset, std::size_t end) const;
    void read_chain(std::uint64_t newest);
    void add(const CrossReferenceSection& section);
    std::optional<std::size_t> place_of(std::uint32_t number) const;  // or of its object stream
    orvan::pdfobj::StreamLength lengths(const Rows* newer = nullptr) const;

    std::optional<std::size_t> find_unlisted_object() const;
    std::string find_problem(Update& update) const;
    std::string check_table(Update& update) const;
    std::string check_free_rows(const Rows& rows) const;
    std::string check_second_table(const Update& update) const;
    std::string check_objects(Update& update) const;
    bool exists(const Update& update, orvan::pdfobj::ObjectId id) const;
    std::set<std::string> unclear_words(const Update& update, std::string_view text,
                                        std::size_t at) const;
    using ValueVisitor = std::function<void(std::string_view text, std::size_t at)>;
    void visit_former_value(const Update& update, std::uint32_t number,
                            const ValueVisitor& visit) const;
    void check_revived_object(Update& update, std::uint32_t number) const;
    std::string check_value(Update& update, std::uint32_t number,
                            const orvan::pdfobj::RawValue& value, std::string_view text) const;
    std::string check_packed_objects(Update& update) const;
    std::string check_hiding_places(const Update& update) const;
    std::string check_rows(const Update& update) const;

    std::string_view file_;
    std::size_t header_offset_ = 0;  // offsets count from there
    std::size_t end_;                // of the current state
    std::optional<std::uint64_t> startxref_;
    QuickStart quick_start_;
    Rows rows_;
    std::uint32_t highest_number_ = 0;
    std::size_t row_count_ = 0;  // of all sections
    std::vector<Place> places_;  // of all objects and tables that the sections name
};

}  // namespace morvel
