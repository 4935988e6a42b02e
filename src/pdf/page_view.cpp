/*
 * Turns rows of a page into a picture and into lines of letters with boxes in the pixels of that
 * picture, so that both can be compared. Places go from the page to shares of its displayed frame,
 * then to pixels, and are moved up by the first row of the view. Reading also settles which way
 * each line runs and drops slanting ones. Drawing and reading must use the same view for their
 * pixels to agree.
 */
#include "page_view.h"

#include <algorithm>
#include <cmath>

#include "page_objects.h"
#include "text/page_inspection.h"
#include "text/search/line_rects.h"

namespace orvan::pdf {

using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;

namespace {

// Watermarks mostly run across the page.
bool runs_along_an_edge(std::span<const PrintedLetter> letters) {
    if (letters.empty()) return false;
    const PixelBox &first = letters.front().box, &last = letters.back().box;
    int width = 0, height = 0;
    for (const PrintedLetter& letter : letters) {
        width = std::max(width, letter.box.width());
        height = std::max(height, letter.box.height());
    }
    // The ends of the line may differ by one letter's size at most. With letters 10 pixels high
    // and wide, bottoms at 100 and 108 pass, while a line that moves 200 pixels both across and
    // down does not.
    return std::abs(first.bottom - last.bottom) <= height ||
           std::abs(first.left - last.left) <= width;
}

// To the left, by which a line that runs this way is turned.
int turns_of(const PrintedLine& line) {
    const PixelBox &first = line.front().box, &last = line.back().box;
    // Twice the way from the middle of the first letter to that of the last, which spares halving:
    // boxes from 0 to 10 and from 90 to 100 give 180. A single letter gives 0 both ways and counts
    // as upright.
    const int right = last.left + last.right - first.left - first.right;
    const int down = last.top + last.bottom - first.top - first.bottom;
    if (std::abs(right) >= std::abs(down)) return right >= 0 ? 0 : 2;
    return down < 0 ? 1 : 3;
}

PixelBox pixels_of(const PageView& view, const NormRect& place) {
    const double width = view.frame.width() * view.scale, height = view.frame.height() * view.scale;
    const auto at = [](double share, double length) {
        // Clamped because converting a double that no int can hold is undefined. Places above the
        // first row come out negative.
        return static_cast<int>(std::clamp(share * length, -1e8, 1e8));
    };
    const int top = view.rows.top;
    return {at(place.x, width), at(place.y, height) - top, at(double{place.x} + place.width, width),
            at(double{place.y} + place.height, height) - top};
}

}  // namespace

Image draw(PdfiumDocument& document, std::size_t page, double scale, const PixelArea& part) {
    const PngCanvas canvas = render_page(document, page, static_cast<float>(scale), part);
    const ImageView view = canvas.view();
    Image image{view.width, view.height, 3, {}};
    image.pixels.reserve(std::size_t{3} * view.width * view.height);
    for (std::size_t y = 0; y < view.height; ++y)
        append(image.pixels, ByteView(view.pixels + y * view.stride, std::size_t{3} * view.width));
    return image;
}

Image PageView::draw(PdfiumDocument& document, std::size_t page) const {
    return pdf::draw(document, page, scale, rows);
}

PixelBox PageView::box_of(const Rect& place) const {
    return widened(pixels_of(*this, pdf_rect_to_norm(frame, place)), 1);
}

std::vector<PrintedLine> PageView::read(PdfiumDocument& document, std::size_t page) const {
    constexpr int as_on_screen = 0;
    // This changes `document` itself, in memory: drawing it afterwards shows the flattened page.
    // The loaded page is released before the text is inspected.
    if (const Page loaded = document.load_page(page)) FPDFPage_Flatten(loaded.get(), as_on_screen);
    // Letters that are drawings do not always say how large they are.
    constexpr float tallest = 4;  // for its type
    const float page_height = document.page_size(page).value_or(PageSize()).height;
    std::vector<PrintedLine> lines;
    for (const TextBlock& block :
         inspect_page_text(document, page, TextReading::AsDrawn, CharBoxes::Ink)) {
        lines.emplace_back();
        bool begins_word = true;
        for (const TextCharacter& character : build_character_table(block.runs)) {
            if (character.code == U'\n') lines.emplace_back();
            const NormRect* box = visible_box(character);
            // Type of size 10 may have boxes up to 40 points high. A taller letter is left out,
            // but still counts as part of its word, so the next one does not begin a new word.
            if (box && box->height * page_height <= tallest * block.runs[character.run].size)
                lines.back().push_back({pixels_of(*this, *box), character.code, begins_word});
            begins_word = !box;
        }
    }
    // This also removes empty lines, which turns_of() could not take, as it looks at the first and
    // last letter.
    std::erase_if(lines, [](const PrintedLine& line) { return !runs_along_an_edge(line); });
    for (PrintedLine& line : lines) {
        for (const int turns = turns_of(line); PrintedLetter & letter : line)
            letter.quarter_turns = turns;
    }
    return lines;
}

// Works on a copy. The marks for the beginnings of words stay as they were, so a word whose first
// letter lies outside has none.
std::vector<PrintedLine> lines_within(std::span<const PrintedLine> lines, const PixelBox& place) {
    std::vector<PrintedLine> within(lines.begin(), lines.end());
    for (PrintedLine& line : within)
        std::erase_if(
            line, [&](const PrintedLetter& letter) { return !place.holds_middle_of(letter.box); });
    std::erase_if(within, [](const PrintedLine& line) { return line.empty(); });
    return within;
}

bool is_blank(const Image& page, const PixelBox& box) {
    // Blank means of one colour, whichever it is: every pixel is compared with the one at the top
    // left of the box.
    return std::ranges::all_of(pixels_in(box), [&](const Pixel& pixel) {
        const std::uint8_t* colours = colours_at(page, pixel);
        return std::equal(colours, colours + 3, colours_at(page, {box.left, box.top}));
    });
}

}  // namespace orvan::pdf
