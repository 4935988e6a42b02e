#include "field_fonts.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "base/unicode.h"
#include "morvel/appearance/standard_fonts.h"
#include "pdfobj/fonts/encodings.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

namespace {

using morvel::StandardFont;

// The one of the fonts that every viewer has that a name such as "Arial,Bold" ends up with.
StandardFont standard_font(std::string_view name) {
    const auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
    const bool is_bold = has("Bold");
    const bool is_italic = has("Italic") || has("Oblique");
    const auto style = [&](StandardFont plain, StandardFont bold, StandardFont italic,
                           StandardFont bold_italic) {
        return is_bold ? (is_italic ? bold_italic : bold) : is_italic ? italic : plain;
    };
    if (has("Courier")) return StandardFont::Courier;
    if (has("Times")) {
        return style(StandardFont::TimesRoman, StandardFont::TimesBold, StandardFont::TimesItalic,
                     StandardFont::TimesBoldItalic);
    }
    return style(StandardFont::Helvetica, StandardFont::HelveticaBold,
                 StandardFont::HelveticaOblique, StandardFont::HelveticaBoldOblique);
}

double standard_width(const std::string& font, char32_t character) {
    // The widths are listed by Windows' codes, which from 80 to 9F are no characters of their own.
    for (int code = 0x80; code < 0xA0; ++code) {
        const auto byte = static_cast<std::uint8_t>(code);
        if (pdfobj::character_of_code(pdfobj::BaseEncoding::Windows, byte) == character) {
            character = byte;
            break;
        }
    }
    std::string text;
    append_utf8(text, character);
    return morvel::text_width(standard_font(font), text) / 1000.0;
}

const fonts::Font& carried_font() {
    static const fonts::Font font(fonts::dejavu_sans());
    return font;
}

double carried_ems(double length) {
    return length / carried_font().metrics().units_per_em;
}

// How far letters reach from the line. Many fonts state nothing, or nonsense.
double stated_reach(QPDFObjectHandle font, const char* key, double usual) {
    QPDFObjectHandle holder = font;
    QPDFObjectHandle descendants = pdfobj::entry_of(font, "/DescendantFonts");
    if (descendants.isArray()) holder = descendants.getArrayItem(0);
    const auto stated =
        pdfobj::number_of(pdfobj::entry_of(pdfobj::entry_of(holder, "/FontDescriptor"), key));
    const double reach = stated.value_or(0) / 1000;
    const bool is_credible = reach / usual > 0.6 && reach / usual < 1.6;
    return is_credible ? reach : usual;
}

QPDFObjectHandle new_helvetica() {
    return QPDFObjectHandle::parse(
        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
}

}  // namespace

FieldFont::FieldFont()
    : object_(QPDFObjectHandle::newNull()),
      ascent_(carried_ems(carried_font().metrics().ascender)),
      descent_(carried_ems(carried_font().metrics().descender)) {}

FieldFont::FieldFont(std::string name, QPDFObjectHandle object,
                     std::shared_ptr<const pdfobj::FontCodes> codes)
    : name_(std::move(name)),
      object_(object),
      codes_(std::move(codes)),
      ascent_(stated_reach(object, "/Ascent", 0.75)),
      descent_(stated_reach(object, "/Descent", -0.22)) {}

std::shared_ptr<const FieldFont> FieldFont::carried_along() {
    static const std::shared_ptr<const FieldFont> font(new FieldFont);
    return font;
}

bool FieldFont::covers(std::u32string_view text) const {
    return std::ranges::all_of(text, [this](char32_t character) {
        return codes_ ? codes_->code_of({&character, 1}).has_value()
                      : carried_font().glyph(character) != 0;
    });
}

double FieldFont::width(std::u32string_view text) const {
    double width = 0;
    for (const char32_t character : text) {
        if (!codes_) {
            const std::uint16_t glyph = carried_font().glyph(character);
            width += carried_ems(carried_font().advance(glyph).value_or(0));
        } else if (const auto code = codes_->code_of({&character, 1})) {
            width += codes_->width(*code);
        }
    }
    return width;
}

std::string FieldFont::encode(std::u32string_view text) const {
    std::string bytes;
    for (const char32_t character : text) {
        const std::uint32_t code = codes_->code_of({&character, 1}).value_or(0);
        for (std::size_t i = codes_->code_size(); i-- > 0;)
            bytes += static_cast<char>(code >> 8 * i);
    }
    Bytes operand;
    pdfobj::append_hexadecimal_string(operand, bytes);
    return std::string(as_text(operand));
}

FieldFonts::FieldFonts(const pdfobj::Document& document)
    : document_(document),
      form_fonts_(pdfobj::entry_of(
          pdfobj::entry_of(pdfobj::entry_of(document.catalog(), "/AcroForm"), "/DR"), "/Font")),
      table_(standard_width) {}

QPDFObjectHandle FieldFonts::font_object(const std::string& name) {
    QPDFObjectHandle font = pdfobj::entry_of(form_fonts_, name);
    return font.isDictionary() ? font : document_.qpdf().makeIndirectObject(new_helvetica());
}

std::shared_ptr<const FieldFont> FieldFonts::find(const std::string& name) {
    std::shared_ptr<const FieldFont>& font = fonts_[name];
    if (!font) {
        QPDFObjectHandle object = font_object("/" + name);
        font = std::make_shared<FieldFont>("/" + name, object, table_.read(object));
    }
    return font;
}

}  // namespace orvan::forms
