/*
 * Wraps the signer's name and the reason to the rectangle's width and looks for the largest font
 * size at which the lines fit. A smaller size lets more words into a line, so the text is broken
 * anew for each size tried. On a page turned on its side the two sides of the rectangle are
 * swapped for this layout only; the placement keeps them as they were given.
 */
#include "signature_box.h"

#include "base/fonts/dejavu.h"
#include "morvel/core/certificate.h"
#include "pdfobj/carried_font.h"
#include "pdfobj/page_tree.h"

namespace morvel_sign {

namespace {

constexpr float largest_font_size = 12;
constexpr float smallest_font_size = 4;  // shrunk further only when nothing else helps

// Whether the page is shown lying on its side. A file that cannot be read is reported by signing.
bool is_sideways(const orvan::SharedBytes& file, std::uint32_t page) {
    try {
        const auto document = orvan::pdfobj::Document::open(file);
        const auto pages = orvan::pdfobj::read_pages(document, page);
        // Quarter turns of 1 or 3 swap width and height, 0 or 2 do not. Pages count from 1, and
        // one past the end is taken as upright.
        return page <= pages.size() && orvan::pdfobj::quarter_turns(pages[page - 1]) % 2 == 1;
    } catch (const orvan::pdfobj::PdfError&) {
        return false;
    }
}

// Breaks the text between words where a line would be wider than `width`.
void add_wrapped(morvel::AppearanceText& text, std::string_view words, float width) {
    const orvan::pdfobj::CarriedFont font(orvan::fonts::dejavu_sans(), "DejaVuSans");
    std::string line;
    while (!words.empty()) {
        const std::size_t end = std::min(words.find(' '), words.size());
        const std::string word(words.substr(0, end));
        const std::string longer = line.empty() ? word : line + ' ' + word;
        // The font gives widths for size 1, hence the factor. A single word wider than the line is
        // not broken but gets a line of its own, and the font size has to make up for it.
        if (!line.empty() && font.width(longer) * text.font_size > width) {
            text.lines.emplace_back().text = line;
            line = word;
        } else {
            line = longer;
        }
        // The last word has no space after it, so one more than its length would go past the end.
        words.remove_prefix(std::min(end + 1, words.size()));
    }
    // Empty text, such as a reason that was not given, adds no line at all.
    if (!line.empty()) text.lines.emplace_back().text = line;
}

std::string signer_name(const morvel::Signer& signer) {
    const auto certificate = morvel::Certificate::parse(signer.certificate_der());
    return certificate.common_name().value_or(certificate.subject_text());
}

}  // namespace

morvel::VisibleAppearance signature_box(const orvan::SharedBytes& file, const Arguments& arguments,
                                        const morvel::Signer& signer) {
    // The rectangle must be set by now, as it is read without a check.
    const auto [x, y, width, height] = *arguments.rect;
    const bool sideways = is_sideways(file, arguments.page);
    const float shown_width = sideways ? height : width;
    const float shown_height = sideways ? width : height;

    const orvan::ByteView font = orvan::fonts::dejavu_sans();
    morvel::AppearanceText text;
    text.font = morvel::EmbeddedFont{orvan::share({font.begin(), font.end()}), "DejaVuSans"};
    const std::string name = signer_name(signer);
    // Tries 12, 11.5 and so on down to 4.5, and stops at the first size whose own line breaks fit.
    for (text.font_size = largest_font_size; text.font_size > smallest_font_size;
         text.font_size -= 0.5f) {
        text.lines.clear();
        add_wrapped(text, name, shown_width - 2 * text.padding);
        add_wrapped(text, arguments.reason.value_or(""), shown_width - 2 * text.padding);
        if (morvel::fitting_font_size(text, shown_width, shown_height) >= text.font_size) break;
    }
    // If no size fitted, the lines are still those broken for 4.5, and they get whatever size fits
    // them.
    text.font_size = morvel::fitting_font_size(text, shown_width, shown_height);
    return {.content = std::move(text),
            .placement = morvel::RectPlacement{x, y, x + width, y + height},
            .border = morvel::Border{1, morvel::Color()}};
}

}  // namespace morvel_sign
