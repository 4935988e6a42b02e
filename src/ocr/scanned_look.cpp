/*
 * Carries the look of a scanned word through the content stream, and removes the ink of words that
 * are written anew. doubt_mark stores a look as an array in a marked content operator, and look_in
 * reads it back; both depend on the same order of twelve elements. take_ink_out first tries to
 * change the pixels of the page's picture, and otherwise paints rectangles in the colour of the
 * paper over it.
 */
#include "scanned_look.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "pdf/image_blanking.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"

namespace orvan::ocr {

namespace {

// In the order that the operator "re" takes, so width and height stand in place of right and top;
// look_in adds them up again.
std::string area_numbers(const Rect& area) {
    std::string text;
    for (const double part : {area.left, area.bottom, area.width(), area.height()})
        text += number(part);
    return text;
}

// A thousand steps are finer than the 255 of a byte, so look_in gets the same byte back: 100 is
// written as 0.392, and 255 * 0.392 = 99.96 rounds to 100.
std::string colour_numbers(const Colour& colour) {
    std::string text;
    for (const std::uint8_t part : colour)
        text += number(part / 255.0, 1000);
    return text;
}

// The page's only picture gets other pixels. False when there are more, or it cannot be changed.
bool blank_picture(const pdfobj::Document& document, QPDFObjectHandle page,
                   const pdfobj::PagePainting& painting, const Boxes& areas,
                   const Matrix& to_areas) {
    const auto is_drawn = [](const pdfobj::PaintedShape& shape) { return shape.name == "Do"; };
    const auto drawn = std::ranges::find_if(painting.shapes, is_drawn);
    // Also keeps `drawn` from being used below when nothing was found.
    if (std::ranges::count_if(painting.shapes, is_drawn) != 1) return false;
    QPDFObjectHandle picture =
        pdfobj::resource(pdfobj::inherited(page, "/Resources"), "/XObject", drawn->object);
    // False lets image masks count as pictures too.
    if (!picture.isImage(false)) return false;
    // The areas are not told in the page's own coordinates, so the picture's matrix is led on into
    // theirs.
    const pdf::ImageVerdict verdict = pdf::ImageBlanking(document, areas, pdf::Filling::Paper)
                                          .treat({picture, drawn->matrix.then(to_areas)});
    // No new picture was made: true still spares the caller from painting over the old one, false
    // asks for it.
    if (!verdict.blanked) return verdict.is_plain;
    // The only one that the page names from then on, or the file would keep the former one.
    pdfobj::own_resources(page);
    page.getKey("/Resources")
        .replaceKey("/XObject", QPDFObjectHandle::newDictionary(
                                    {{pdfobj::name_operand(drawn->object), *verdict.blanked}}));
    return true;
}

}  // namespace

// With 100 steps 0.4567 becomes 0.46, with 10000 it stays 0.4567. The space at the end lets
// callers string operands together.
std::string number(double value, double steps) {
    return pdf_real(std::round(value * steps) / steps) + ' ';
}

std::string colour_operation(const Colour& colour) {
    return colour_numbers(colour) + "rg\n";
}

// Without a look the array is empty: the word is still marked as doubtful, but look_in finds
// nothing to return. The caller has to close the mark with EMC.
std::string doubt_mark(const std::optional<ScannedLook>& look) {
    std::string parts;
    if (look) {
        parts = area_numbers(look->area) + colour_numbers(look->paper) + colour_numbers(look->ink) +
                number(look->size) + '/' + look->typeface;
    }
    return std::string("/Span <<") + pdfobj::scanned_word_key + '[' + parts + "]>> BDC\n";
}

std::optional<ScannedLook> look_in(const pdfobj::PagePainting& painting,
                                   const pdfobj::PaintedText& text) {
    if (text.mark < 0) return std::nullopt;
    const std::string_view properties =
        painting.marks[static_cast<std::size_t>(text.mark)].properties;
    const std::size_t at = properties.find(pdfobj::scanned_word_key);
    if (at == properties.npos) return std::nullopt;
    const auto parts = pdfobj::array_elements(properties.substr(properties.find('[', at)));
    // Four numbers of the area, three each of paper and ink, the size, and the typeface as a name
    // at the end.
    constexpr std::size_t count = 12;
    if (parts.size() != count || !parts.back().starts_with('/')) return std::nullopt;
    const std::vector<double> numbers = pdfobj::number_operands({parts.begin(), parts.end() - 1});
    const auto colour = [&](std::size_t first) {
        Colour read{};
        for (std::size_t i = 0; i < read.size(); ++i)
            read[i] = static_cast<std::uint8_t>(
                std::lround(255 * std::clamp(numbers[first + i], 0.0, 1.0)));
        return read;
    };
    return ScannedLook{{numbers[0], numbers[1], numbers[0] + numbers[2], numbers[1] + numbers[3]},
                       colour(4),
                       colour(7),
                       pdfobj::name_operand(parts.back()).substr(1),
                       numbers[10]};
}

void take_ink_out(const pdfobj::Document& document, QPDFObjectHandle page,
                  const std::vector<ScannedLook>& looks, const Matrix& placing) {
    // The looks are told in the coordinates that `placing` starts from, while the painting is read
    // in those of the page.
    const std::optional<Matrix> to_areas = pdfobj::inverse_of(placing);
    if (looks.empty() || !to_areas) return;
    pdfobj::PageContent content = pdfobj::page_content(page);
    // Only shapes and their matrices matter here, so widths of 0 do for the text.
    pdfobj::FontTable no_fonts([](const std::string&, char32_t) { return 0.0; });
    const pdfobj::PagePainting painting = pdfobj::read_painting(page, content.text, no_fonts);
    Boxes areas;
    std::string covers;
    for (const ScannedLook& look : looks) {
        areas.push_back(look.area);
        covers += colour_operation(look.paper) + area_numbers(look.area) + "re f\n";
    }
    // When this fails, the page itself is still unchanged, so the positions in `painting` still
    // fit the text that the covers go into.
    if (content.whole && blank_picture(document, page, painting, areas, *to_areas)) return;
    // Above all pictures, and below all words that were written anew.
    const auto is_picture = [](const pdfobj::PaintedShape& shape) {
        return shape.name == "Do" || shape.name == "BI";
    };
    const auto last = std::find_if(painting.shapes.rbegin(), painting.shapes.rend(), is_picture);
    if (last == painting.shapes.rend()) return;
    // The matrix of the last picture is still in force where the covers are inserted. Its inverse
    // cancels it, so that "cm" leaves just `placing` in force.
    const Matrix place = placing.then(pdfobj::inverse_of(last->matrix).value_or(Matrix()));
    content.text.insert(last->end,
                        "\nq " + pdfobj::matrix_operands(place) + "cm\n" + covers + "Q\n");
    pdfobj::set_page_content(document, page, {content.text});
}

}  // namespace orvan::ocr
