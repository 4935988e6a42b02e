#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "page_inspection.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/document.h"

namespace orvan::pdf {

// What an annotation shows on its page: typed words, a stamp, a header, a field that is filled in.
// Nobody who reads the page can tell that from the page's own text.
struct AnnotationText {
    std::size_t page = 0;
    PageTextLayout drawn;  // in its place on the page
    // By the file, where that is easier to read than what is drawn, or all there is.
    std::string told;
    // Of what can only go as a whole, such as a field: where it stands.
    std::optional<NormRect> whole;
    // What drawings and colours show: whether a box or radio button is on, and which options of a
    // list are chosen.
    std::optional<bool> is_on;
    struct Option {
        std::string label;
        bool is_chosen = false;
    };
    std::vector<Option> options;
};

// Typed words, stamps and watermarks show what the page could show itself: they can become a part
// of it. Notes, links and fields do something, and go or stay as a whole.
bool can_join_page(QPDFObjectHandle annotation);

// A new page like the annotation's own that draws nothing but what the annotation shows: that is a
// program like any page's content, and is read and cut like one.
QPDFObjectHandle stage_of(const pdfobj::Document& document, QPDFObjectHandle page,
                          const pdfobj::ShownAppearance& shown);

// A quick look: whether there may be any.
bool has_annotation_texts(const Page& page);

// Of the pages from `first` up to `end`, in the order in which they are painted. The document is of
// no use afterwards. For copies of the process. Throws AppError and PdfError.
std::vector<AnnotationText> read_annotation_texts(const pdfobj::Document& document,
                                                  std::size_t first, std::size_t end,
                                                  CharBoxes boxes);

// Far above those of a page's own texts.
inline constexpr std::uint64_t first_annotation_id = std::uint64_t{1} << 52;
inline bool is_of_annotation(const TextBlock& block) {
    return block.id >= first_annotation_id;
}

// Stands before whatever is chosen, and the other one for a box that is empty.
inline constexpr std::string_view tick = "\u2714", empty_box = "\u2610";

// answers_in_order.cpp: the page's text with that of its annotations, each where people read it.
PageTextLayout with_annotation_texts(PageTextLayout page, std::vector<AnnotationText> annotations);

}  // namespace orvan::pdf
