/*
 * Turns the laid-out card of a visible signature into PDF drawing operators, together with the two
 * fonts they use. The constructor tests the texts against the fonts, so that missing letters are
 * reported before anything is signed. Rendering turns the drawing upright for the page, lays out
 * the card, and writes the background before the texts, because later operators paint over earlier
 * ones.
 */
#include "signature_appearance.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/unicode.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::sign {

namespace {

// Two decimals and a blank for each.
std::string numbers(std::initializer_list<float> values) {
    // For 1 and 2.5 the text is "1.00 2.50 ", so an operator can follow directly.
    std::string text;
    for (const float value : values) {
        append_fixed(text, value, 2);
        text += ' ';
    }
    return text;
}

std::string write_logo(const SignatureCard& card) {
    std::string content = "% OrvanPDF logo watermark\nq\n0.930 g\n";
    for (const SignatureCard::Polygon& polygon : card.logo) {
        // The first corner starts the path with m, each later one draws a line to it with l. Then
        // h closes the outline and f fills it.
        const char* step = "m\n";
        for (const auto& [x, y] : polygon) {
            content += numbers({x, y}) + step;
            step = "l\n";
        }
        content += "h f\n";
    }
    return content + "Q\n";
}

std::string write_background(const SignatureCard& card) {
    // The frame is inset by 0.3, half its line width of 0.6, so the stroke stays inside the box.
    // At a width of 100 it runs from 0.3 to 99.7. The lower limit of 0 keeps a tiny box from
    // getting a negative size.
    std::string content =
        "0.985 g 0 0 " + numbers({card.width, card.height}) + "re f\n" + "0.74 G 0.6 w 0.3 0.3 " +
        numbers({std::max(card.width - 0.6F, 0.0F), std::max(card.height - 0.6F, 0.0F)}) +
        "re S\n" + write_logo(card);
    if (card.split) {
        content += "0.72 G 0.6 w " + numbers({*card.split, card.margin}) + "m " +
                   numbers({*card.split, card.height - card.margin}) + "l S\n";
    }
    return content;
}

// F1 and F2 have to be the names under which render() embeds the regular and the bold font.
std::string write_text(CardFonts& fonts, const SignatureCard::PlacedText& text) {
    std::string operation = text.item.bold ? "BT /F2 " : "BT /F1 ";
    operation += numbers({text.size}) + "Tf ";
    append_fixed(operation, text.item.gray, 3);
    return operation + " g " + numbers({text.x, text.y}) + "Td " +
           fonts.face(text.item.bold).show(text.item.text) + " Tj ET\n";
}

}  // namespace

// A box whose name nobody can read would stay in the document for good.
SignatureAppearance::SignatureAppearance(CardTexts texts, int page_turns)
    : texts_(std::move(texts)), page_turns_(page_turns) {
    const CardFonts fonts;
    for (const auto& text : {texts_.signer_name, texts_.reason, texts_.location}) {
        if (!text || fonts.regular.covers(code_points(*text))) continue;
        throw AppError("No font on this computer has all letters of “" + *text +
                       "”. Install one that has them, or sign without a visible box.");
    }
}

morvel::RenderedAppearance SignatureAppearance::render(const morvel::AppearanceDetails&,
                                                       float width, float height) const {
    const pdfobj::PageFrame upright{{0, 0, width, height}, page_turns_};
    std::string content = pdfobj::upright_operation(upright);
    if (!content.empty()) content += '\n';
    CardFonts fonts;
    // Laid out in the upright size of the frame, not in the width and height passed in, because
    // the operation written first turns the drawing.
    const SignatureCard card = lay_out_card(texts_, fonts, static_cast<float>(upright.width()),
                                            static_cast<float>(upright.height()));
    content += write_background(card);
    for (const SignatureCard::PlacedText& text : card.texts)
        content += write_text(fonts, text);
    morvel::RenderedAppearance drawing;
    // The fonts are cut after the last text was written with them, so this has to stay below the
    // loop.
    drawing.embedded_fonts.emplace_back("F1", fonts.regular.cut());
    drawing.embedded_fonts.emplace_back("F2", fonts.bold.cut());
    drawing.content = to_bytes(content);
    return drawing;
}

}  // namespace orvan::sign
