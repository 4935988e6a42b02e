#pragma once

#include <optional>
#include <string>
#include <vector>

#include "nearby_words.h"

namespace orvan::edit {

// A text that an edit begins in an empty cell.
struct NewCell {
    std::uint64_t id = 0;
    std::uint64_t like = 0;  // whose looks it has
    Point place{};           // on the page: there its first letter begins,
    double part = 0;         // or this part of it is before that
};

// The text objects of a page, as PDFium finds them.
struct DrawnTexts {
    struct Text {
        std::uint64_t id = 0;  // by which edits name it
        int form = -1;         // the innermost one around it, or -1
    };
    std::vector<Text> texts{};  // in the order in which they are painted
    std::vector<int> forms{};   // for each the one around it, or -1
    std::uint64_t next_id = 0;  // above those of all objects
};

// The same, with how people read them.
struct PageReading {
    pdf::PageTextLayout blocks{};
    DrawnTexts drawn{};
    NearbyWords words;
    std::optional<NewCell> new_cell{};
};
PageReading read_page(pdf::EngineDocument& document, std::size_t page);

// The same for many pages, which takes less time. Engine thread only.
std::vector<PageReading> read_pages(pdf::EngineDocument& document,
                                    const std::vector<std::size_t>& pages);

// What joining the texts of a paragraph put in front of this one, and what the document shows.
std::pair<std::u32string, std::u32string> split_joint(const pdf::TextRun& run);

}  // namespace orvan::edit
