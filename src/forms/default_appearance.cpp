/*
 * Reads the font, size and colour out of a /DA text and writes such texts anew. The readers cut
 * the text into tokens at white space and look backwards from an operator to its operands, without
 * running the content. Finding a field's text is separate: it falls back from the field to the
 * form and then to a constant.
 */
#include "default_appearance.h"

#include <span>
#include <vector>

#include "base/numbers.h"
#include "number_text.h"
#include "pdfobj/appearances/free_text.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

// The tokens are views into `da`, so they must not outlive it.
std::vector<std::string_view> tokens_of(std::string_view da) {
    std::vector<std::string_view> tokens;
    for (std::size_t at = 0; at < da.size();) {
        std::size_t end = at;
        while (end < da.size() && !pdfobj::is_white_space(da[end]))
            ++end;
        if (end > at) tokens.push_back(da.substr(at, end - at));
        // Steps over one white space. A longer run gives empty tokens, which the check above
        // drops.
        at = end + 1;
    }
    return tokens;
}

std::optional<float> number_token(std::string_view token) {
    const std::optional<double> number = parse_decimal(token);
    if (!number) return std::nullopt;
    return static_cast<float>(*number);
}

// The operands of what sets a colour last, of which there are no more than `most`.
std::vector<double> last_colour(std::string_view da, std::size_t most) {
    const std::vector<std::string_view> tokens = tokens_of(da);
    std::vector<double> colour;
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        const std::string_view name = tokens[i];
        const std::size_t parts = name == "g" ? 1 : name == "rg" ? 3 : name == "k" ? 4 : 0;
        // With i < parts the subtraction below would wrap around, as both are unsigned.
        if (parts == 0 || parts > most || i < parts) continue;
        std::vector<double> numbers;
        for (const std::string_view token : std::span(tokens).subspan(i - parts, parts)) {
            if (const auto number = number_token(token)) numbers.push_back(*number);
        }
        // An operand that is no number leaves the count short, and the colour found before stands.
        if (numbers.size() == parts) colour = numbers;
    }
    return colour;
}

}  // namespace

DaFont parse_da_font(std::string_view da) {
    const std::vector<std::string_view> tokens = tokens_of(da);
    // Begins at 2 because a Tf needs a name and a size before it. Either can be missing from the
    // result without the other.
    for (std::size_t i = 2; i < tokens.size(); ++i) {
        if (tokens[i] != "Tf") continue;
        DaFont font{.name = std::nullopt, .size = number_token(tokens[i - 1])};
        if (tokens[i - 2].starts_with('/')) font.name = tokens[i - 2].substr(1);
        return font;
    }
    return {};
}

std::optional<DrawnColor> parse_da_colour(std::string_view da) {
    // At most 3 operands passes over k, so color_of gets one number, three or none.
    return pdfobj::color_of(last_colour(da, 3));
}

std::string colour_operator_of(std::string_view da) {
    const std::vector<double> colour = last_colour(da, 4);
    if (colour.empty()) return "0 g ";
    std::string operation;
    for (const double part : colour)
        operation += pdfobj::drawn_number(part);
    // The count alone tells the operator: "0 0 0 1 k" left four numbers, so k is written again.
    return operation + (colour.size() == 1 ? "g " : colour.size() == 3 ? "rg " : "k ");
}

std::string build_da(const std::string& font, float size, const std::optional<DrawnColor>& colour) {
    std::string da = "/" + font + " ";
    append_pdf_real(da, size);
    da += " Tf ";
    // No colour and black give the same text.
    if (!colour || *colour == DrawnColor{}) return da + "0 g";
    for (const float part : *colour) {
        append_pdf_real(da, part);
        da += ' ';
    }
    return da + "rg";
}

std::string read_field_da(const pdfobj::Document& document, QPDFObjectHandle field) {
    const auto own = pdfobj::pdf_object_text(pdfobj::inherited_field_attribute(field, "/DA"));
    // The form is asked only when neither the field nor its parents have a text.
    return own ? *own : acroform_default_da(document).value_or(usual_da);
}

std::optional<std::string> acroform_default_da(const pdfobj::Document& document) {
    QPDFObjectHandle form = pdfobj::entry_of(document.catalog(), "/AcroForm");
    return pdfobj::pdf_object_text(pdfobj::entry_of(form, "/DA"));
}

}  // namespace orvan::forms
