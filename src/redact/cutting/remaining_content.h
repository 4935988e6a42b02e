#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "pdfobj/page_painting.h"
#include "pdfobj/shown_text.h"

namespace orvan::redact {

// What is to be taken out of a content.
struct ContentCuts {
    struct Shape {
        std::string painting;  // what is painted instead
        std::string clip;      // what clips instead, where it did
    };
    // What remains of texts, by their index in the painting.
    std::map<std::size_t, std::vector<pdfobj::TextElement>> texts;
    std::map<std::size_t, Shape> shapes;          // by where the operation begins that paints them
    std::map<std::size_t, std::string> settings;  // what takes the place of others, likewise

    bool empty() const { return texts.empty() && shapes.empty() && settings.empty(); }
};

// The content after the cuts. Between two things that stay, all that led from one to the next over
// what has gone becomes a single step: each letter's own step would tell how wide it was, by which
// words can be guessed. Everything else stays as it is written, except that comments go, and notes
// that nobody sees.
// `holder` has the resources by whose names it goes.
std::string remaining_content(QPDFObjectHandle holder, std::string_view content,
                              const pdfobj::PagePainting& painting, const ContentCuts& cuts,
                              pdfobj::FontTable& fonts);

}  // namespace orvan::redact
