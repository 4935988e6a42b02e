#include "text_objects.h"

#include <algorithm>
#include <cmath>

#include "drawn_texts.h"
#include "word_gaps.h"
#include "pdf/text/grid/row_cells.h"

namespace orvan::pdf {

namespace {

// Where every word is drawn alone, blanks are gaps, and the usual one of these is what the font
// has. Where most gaps are wider than that, they are those between columns.
void find_blanks(std::vector<TextObject>& objects) {
    std::vector<double> blanks, gaps;  // in ems
    std::size_t wide_gaps = 0;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        const TextObject& object = objects[i];
        const double size = std::abs(object.size);
        if (size <= 0) continue;
        if (object.blank > 0) blanks.push_back(object.blank / size);
        if (i + 1 == objects.size()) continue;
        const double gap = objects[i + 1].room.left - object.room.right;
        if (gap < widest_kern * size) continue;
        if (gap < size) gaps.push_back(gap / size);
        wide_gaps += gap >= size;
    }
    if (gaps.size() < wide_gaps) gaps.clear();
    std::vector<double>& widths = blanks.empty() ? gaps : blanks;
    double usual = 0.28;
    if (!widths.empty()) {
        const auto middle = widths.begin() + static_cast<std::ptrdiff_t>(widths.size() / 2);
        std::ranges::nth_element(widths, middle);
        usual = *middle;
    }
    for (TextObject& object : objects) {
        if (object.blank <= 0) object.blank = usual * std::abs(object.size);
    }
}

}  // namespace

std::vector<TextObject> read_text_objects(const Page& page, TextReading reading,
                                          const DrawnShapes& shapes) {
    std::vector<TextObject> found = read_cells(DrawnTexts(page).read(reading), shapes);
    find_blanks(found);
    return found;
}

bool has_said_texts(const Page& page) {
    return DrawnTexts(page).has_said();
}

}  // namespace orvan::pdf
