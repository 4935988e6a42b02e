#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/page_values.h"
#include "pdfobj/document.h"

namespace orvan::annotate {

enum class CommentKind { Note, Highlight, Markup };

struct CommentItem {
    std::string id;
    std::size_t page = 0;
    std::size_t annot_index = 0;  // in the page's /Annots, counting every entry
    CommentKind kind = CommentKind::Note;
    NormRect rect;  // of the media box as displayed, like the quads
    std::vector<NormRect> quads;
    std::vector<std::vector<float>> strokes;  // of a line or a pen, each as x y x y ...
    std::string contents;
    std::optional<std::string> author;
    std::optional<std::string> created;  // "2024-03-01T14:05:09+01:00"
    std::optional<std::string> modified;
    bool has_appearance = false;
    bool is_solid = false;  // fills its place, as pictures and text boxes do
    std::optional<std::array<std::uint8_t, 3>> color;
};

struct CommentThread {
    CommentItem root;
    std::vector<CommentItem> replies;  // the oldest first
    bool resolved = false;             // somebody has marked it as done
};

// Where they can stand: the pages with annotations other than links and form fields.
std::set<std::size_t> find_commented_pages(const pdfobj::Document& document);

// All markup: also drawings and highlights without words or answers, which are no comments, but can
// be moved and deleted like them.
enum class Wanted { Comments, AllMarkup };

// Those on the given pages. By page, then from the top of the displayed page to its bottom.
std::vector<CommentThread> list_threads(const pdfobj::Document& document, Wanted wanted,
                                        const std::set<std::size_t>& pages);

// What other kinds of annotations are called in the answers to the window; none for what is no
// comment, such as links and form fields.
std::optional<CommentKind> comment_kind(QPDFObjectHandle annotation);

// A state that somebody has given to a comment, kept as an annotation of its own. The other kind of
// state ("Marked") is a reader's private tick.
bool is_review_state(QPDFObjectHandle annotation);

}  // namespace orvan::annotate
