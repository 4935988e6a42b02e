#pragma once

#include <variant>

#include "comment_threads.h"
#include "pdf/engine_document.h"

namespace orvan::annotate {

// What can be done to a document's comments. Places are fractions of the media box as displayed;
// an annotation is named by its page and its position in the page's /Annots.

struct AddNote {
    std::uint16_t page = 0;
    float x = 0, y = 0;
    std::string text, author;
};
struct AddHighlight {
    std::uint16_t page = 0;
    std::vector<NormRect> quads;
    std::string text, author;
};
struct CommentPlace {
    std::uint16_t page = 0;
    std::uint64_t annot_index = 0;
};
struct Reply : CommentPlace {
    std::string text, author;
};
struct EditComment : CommentPlace {
    std::string text;
};
struct SetStatus : CommentPlace {
    bool resolved = false;
    std::string author;
};
struct DeleteComment : CommentPlace {};  // with all answers
struct MoveComment : CommentPlace {
    float x = 0, y = 0;
};

using CommentMutation =
    std::variant<AddNote, AddHighlight, Reply, EditComment, SetStatus, DeleteComment, MoveComment>;

// Engine thread only.
std::vector<CommentThread> list_comments(pdf::EngineDocument& document);
std::vector<CommentThread> list_markup(pdf::EngineDocument& document);
// As its file has it when it ends after `length` bytes, which somebody has signed.
std::vector<CommentThread> list_signed_markup(const pdf::EngineDocument& document,
                                              std::uint64_t length);
// Throws AppError.
std::vector<CommentThread> mutate_comments(pdf::EngineDocument& document,
                                           const CommentMutation& mutation);

}  // namespace orvan::annotate
