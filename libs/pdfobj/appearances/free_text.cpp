/*
 * Lays out the text of free text annotations and draws it as a form with a font of its own.
 * free_text_lines splits at the breaks in the text, wrapped_free_text also at the width of a box,
 * and free_text_box_metrics measures the resulting lines for new_free_text_form, which writes
 * them. Wrapping and measuring share font and padding, so a box made for some lines holds the same
 * lines when wrapped again. read_free_text_style and is_free_text_form go the other way, from
 * existing content to style and origin.
 */
#include "free_text.h"

#include <algorithm>

#include "../carried_font.h"
#include "../content_stream.h"
#include "../operand.h"
#include "../structure/page_frame.h"
#include "base/fonts/dejavu.h"
#include "base/unicode.h"

namespace orvan::pdfobj {

namespace {

// is_free_text_form looks for this name, so forms written under another one are not recognised.
constexpr const char* font_name = "OrvanSans";

CarriedFont new_font() {
    return CarriedFont(fonts::dejavu_sans(), font_name);
}

float padding_of(float size) {
    // Size 10 gives 2, as 1.8 is too little; size 20 gives 3.6 and size 50 gives 8.
    return std::clamp(size * 0.18f, 2.0f, 8.0f);
}

}  // namespace

std::optional<DrawnColor> color_of(const std::vector<double>& parts) {
    const auto color = [](double red, double green, double blue) {
        return DrawnColor{static_cast<float>(red), static_cast<float>(green),
                          static_cast<float>(blue)};
    };
    if (parts.size() == 1) return color(parts[0], parts[0], parts[0]);
    if (parts.size() == 3) return color(parts[0], parts[1], parts[2]);
    if (parts.size() != 4) return std::nullopt;
    // Black is added to each ink and the sum stops at full: cyan 0.5 with black 0.7 leaves no red.
    const auto mixed = [&](double ink) { return 1 - std::min(ink + parts[3], 1.0); };
    return color(mixed(parts[0]), mixed(parts[1]), mixed(parts[2]));
}

FreeTextStyle read_free_text_style(std::string_view operations) {
    FreeTextStyle style;
    for_each_operation(operations, [&](const Operation& operation) {
        constexpr std::string_view colors[] = {"rg", "g", "k", "sc", "scn"};
        const std::vector<double> numbers = number_operands(operation.operands);
        // Later operations override earlier ones. A size of zero or less is passed over and keeps
        // the size found so far.
        if (operation.name == "Tf" && numbers.size() == 2 && numbers[1] > 0) {
            style.size = std::clamp(static_cast<float>(numbers[1]), 1.0f, 1000.0f);
        } else if (std::ranges::find(colors, operation.name) != std::end(colors)) {
            // A number of components that color_of does not know leaves the colour as it was.
            style.color = color_of(numbers).value_or(style.color);
        }
        return true;
    });
    return style;
}

std::vector<std::string> free_text_lines(std::string_view text) {
    std::vector<std::string> lines(1);
    // "\r\n" has to stand before "\r", or it would count as two breaks.
    constexpr std::string_view breaks[] = {"\r\n", "\r", "\n", "\u2028", "\u2029"};
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto* const found = std::ranges::find_if(
            breaks, [&](std::string_view one) { return text.substr(i).starts_with(one); });
        if (found != std::end(breaks)) {
            // The loop itself steps over the last byte of the break. A break at the end of the
            // text adds an empty line, and empty text gives one empty line.
            i += found->size() - 1;
            lines.emplace_back();
        } else {
            lines.back() += text[i] == '\t' ? ' ' : text[i];
        }
    }
    return lines;
}

// Fills each line as far as it goes. With letters 1 wide and a width of 4, "aa bb" gets too long
// at the last letter, so it is cut at the blank into "aa" and "bb"; the blank itself is dropped.
// `width` and width_of must use the same unit.
std::vector<std::u32string> broken_lines(
    const std::vector<std::u32string>& lines, double width,
    const std::function<double(std::u32string_view letters)>& width_of, std::size_t most_lines) {
    std::vector<std::u32string> broken;
    for (const std::u32string& line : lines) {
        std::size_t begin = 0;
        std::size_t blank = line.npos;  // the last one since then
        double length = 0;
        for (std::size_t i = 0; i < line.size(); ++i) {
            // Tested at letters only, so the result can be longer than most_lines. When it is, the
            // text did not fit and its rest may be absent.
            if (broken.size() > most_lines) return broken;
            if (line[i] == U' ') blank = i;
            length += width_of({&line[i], 1});
            // Blanks may hang over the end. The first letter of a line stays even if it is too
            // wide, so every line takes at least one letter.
            if (line[i] == U' ' || i == begin || length <= width) continue;
            // A word without a blank before it is cut ahead of the letter that no longer fits.
            const std::size_t end = blank != line.npos ? blank : i;
            broken.push_back(line.substr(begin, end - begin));
            begin = blank != line.npos ? blank + 1 : i;
            blank = line.npos;
            // The letters from the new beginning up to this one have been passed already, so their
            // width is counted afresh.
            length = width_of(std::u32string_view(line).substr(begin, i + 1 - begin));
        }
        // Also keeps empty lines, for which the inner loop never runs.
        broken.push_back(line.substr(begin));
    }
    return broken;
}

std::vector<std::string> wrapped_free_text(std::string_view text, float size, float box_width) {
    const CarriedFont font = new_font();
    // Letter by letter: lines of Arabic, whose letters get narrower when they join, may end early.
    const auto width_of = [&](std::u32string_view letters) {
        double width = 0;
        for (const char32_t letter : letters)
            width += font.width({&letter, 1});
        return width;
    };
    std::vector<std::u32string> lines;
    for (const std::string& line : free_text_lines(text))
        lines.push_back(code_points(line));
    std::vector<std::string> wrapped;
    // The small extra keeps rounding from breaking a line that exactly fills its box. Font widths
    // are for size 1, hence the division below: size 12 in a box of 100 leaves 95.69, or about
    // 7.97. A box narrower than its padding gets one letter per line.
    const double room = box_width - 2 * padding_of(size) + 0.01;
    for (const std::u32string& line : broken_lines(lines, room / size, width_of))
        wrapped.push_back(utf8_of(line));
    return wrapped;
}

FreeTextBox free_text_box_metrics(const std::vector<std::string>& lines, float size) {
    const CarriedFont font = new_font();
    const auto scaled = [&](double ems) { return size * static_cast<float>(ems); };
    FreeTextBox box;
    box.padding = padding_of(size);
    for (const std::string& line : lines)
        box.width = std::max(box.width, scaled(font.width(line)));
    // Even empty text gets a box as wide as the font size.
    box.width = std::max(box.width + 2 * box.padding, size);
    box.line_height = std::max(scaled(font.ascent() - font.descent()), size);
    box.height = static_cast<float>(lines.size()) * box.line_height + 2 * box.padding;
    // The descent is negative, so subtracting it raises the baseline: with -0.2 at size 10 it lies
    // 2 above the padding of 2, at 4.
    box.baseline = box.padding - scaled(font.descent());
    return box;
}

QPDFObjectHandle new_free_text_form(const Document& document, const std::vector<std::string>& lines,
                                    const FreeTextStyle& style, const FreeTextFrame& frame,
                                    const std::string& background) {
    CarriedFont font = new_font();
    const PageFrame upright{{0, 0, frame.area.width(), frame.area.height()}, frame.quarter_turns};
    const FreeTextBox box = free_text_box_metrics(lines, style.size);
    // The baseline of the lowest line, from the bottom of the upright area. At the top, a height
    // of 100 with a box of 30 and a baseline of 4 gives 74.
    const float last_baseline =
        frame.place == FreeTextPlace::AtBottom
            ? box.baseline
            : static_cast<float>(upright.height()) - box.height + box.baseline;
    // Needs at least one line, as size() - 1 is unsigned; free_text_lines always gives one.
    const float first_baseline =
        last_baseline + static_cast<float>(lines.size() - 1) * box.line_height;

    // The background is drawn first, to lie below the text, and before "cm", so in the form's own
    // coordinates. It shares the opacity and has to end in a blank.
    std::string content = "q /GS0 gs " + background + "1 0 0 1 " + drawn_number(frame.area.left) +
                          drawn_number(frame.area.bottom) + "cm " + upright_operation(upright) +
                          "BT /F1 " + drawn_number(style.size) + "Tf " +
                          drawn_color(style.color, "rg") + drawn_number(box.padding) +
                          drawn_number(first_baseline) + "Td ";
    for (std::size_t i = 0; i < lines.size(); ++i) {
        // Td counts from the start of the line before, so only the step down is given.
        if (i > 0) content += "0 " + drawn_number(-box.line_height) + "Td ";
        content += font.show(lines[i]) + " Tj ";
    }
    QPDFObjectHandle resources = opacity_ext_gstate_resources(style.opacity);
    // cut() has to follow the show() calls above, so that the font put in covers the letters
    // drawn.
    resources.replaceKey(
        "/Font", QPDFObjectHandle::newDictionary({{"/F1", add_font(document, font.cut())}}));
    return new_form_xobject(document, resources, content + "ET Q", frame.width, frame.height);
}

bool is_free_text_form(QPDFObjectHandle form) {
    QPDFObjectHandle value = form.isStream() ? form.getDict() : QPDFObjectHandle::newNull();
    for (const char* key : {"/Resources", "/Font", "/F1", "/BaseFont"}) {
        // A missing key yields null, which ends the walk here at the next step.
        if (!value.isDictionary()) return false;
        value = value.getKey(key);
    }
    // A font that holds only some letters has a tag and a plus sign before its name, so only the
    // end is compared.
    return value.isName() && value.getName().ends_with(std::string("+") + font_name);
}

}  // namespace orvan::pdfobj
