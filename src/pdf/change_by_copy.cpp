/*
 * Carries a change from one copy of a document to another as bytes. make_change() does the work on
 * one copy and packs the answer, what the engine then knows and the contents from the first byte
 * that differs; take_change() unpacks these in the same order and puts the new contents together
 * on top of its own. Both copies must start from the same contents, because of the shared
 * beginning just the length is sent.
 */
#include "change_by_copy.h"

#include <algorithm>

#include "base/large_bytes.h"
#include "base/packed_values.h"
#include "redaction_marks.h"

namespace orvan::pdf {

namespace {

constexpr const char* writing_failure = "Could not save the document.";

// What else the engine knows of a document, and changes can change.
struct Knowledge {
    NewContents change;  // without its bytes
    std::optional<std::vector<pdfobj::ObjectId>> pages;
    bool has_pending_info = false;
    std::optional<std::vector<pdfobj::RedactionMark>> marks;
    bool are_marks_dirty = false;
};

// Marks that belong to other bytes than the present ones are left out, and pages that are not
// known stay apart from an empty list.
Knowledge knowledge_of(EngineDocument& document) {
    const pdfobj::PageList& pages = document.known_pages();
    NewContents change = document.last_change();
    change.bytes = share({});
    const RedactionMarks& marks = document.redaction_marks();
    return {std::move(change), pages ? std::optional(*pages) : std::nullopt,
            !document.pending_info().empty(),
            marks.are_of(document.present_bytes()) ? std::optional(marks.marks) : std::nullopt,
            marks.is_dirty};
}

// Has to come after replace(), as the marks are tied to the bytes that the document holds at this
// moment.
void know(EngineDocument& document, Knowledge knowledge) {
    if (!knowledge.has_pending_info) document.forget_pending_info();
    if (knowledge.marks) {
        document.redaction_marks() = {std::move(*knowledge.marks), document.present_bytes(),
                                      knowledge.are_marks_dirty};
    }
}

}  // namespace

Bytes make_change(EngineDocument& document, const std::function<Bytes(EngineDocument&)>& work) {
    const SharedBytes before = document.snapshot();
    const std::uint64_t version = document.version();
    Bytes answer;
    run_as_change(document, [&] { answer = work(document); });
    const bool has_changed = document.version() != version;
    Bytes made = packed(answer, has_changed);
    if (!has_changed) return made;
    pack(made, knowledge_of(document));
    // Much of a document often stays as it is. The rest goes last, where it need not be copied.
    const SharedBytes after = document.snapshot(writing_failure);
    // From "abcd" to "abXYd" this gives 2 and the rest "XYd": an equal end is sent again. If bytes
    // were just appended, the rest is what was added.
    const auto [old_end, new_end] = std::ranges::mismatch(*before, *after);
    pack(made, static_cast<std::size_t>(new_end - after->begin()));
    made.insert(made.end(), new_end, after->end());
    return made;
}

Bytes take_change(EngineDocument& document, const Bytes& made) {
    Unpacker values(made);
    auto answer = values.take<Bytes>();
    // Without a change, nothing follows this flag.
    if (!values.take<bool>()) {
        document.leave_unchanged();
        return answer;
    }
    auto knowledge = values.take<Knowledge>();
    const SharedBytes before = document.snapshot();
    const std::size_t kept = std::min(values.take<std::size_t>(), before->size());
    const ByteView rest = values.rest();
    Bytes contents;
    reserve_for_file(contents, kept + rest.size());
    append(contents, ByteView(*before).first(kept));
    append(contents, rest);
    // Copies the list, since it can be needed both before and after replace().
    const auto learn_pages = [&] {
        if (!knowledge.pages) return;
        document.know_pages(
            std::make_shared<const std::vector<pdfobj::ObjectId>>(*knowledge.pages));
    };
    if (knowledge.change.keeps_trees) learn_pages();  // to find those that have changed
    knowledge.change.bytes = share(std::move(contents));
    document.replace(std::move(knowledge.change));
    learn_pages();
    know(document, std::move(knowledge));
    return answer;
}

}  // namespace orvan::pdf
