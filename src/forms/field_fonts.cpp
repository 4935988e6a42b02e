#include "field_fonts.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "morvel/appearance/standard_fonts.h"
#include "pdfobj/fonts/encodings.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

namespace {

using morvel::StandardFont;

constexpr const char* carried_name = "OrvanSans";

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

class DocumentFont final : public FieldFont {
  public:
    DocumentFont(std::string name, QPDFObjectHandle object,
                 std::shared_ptr<const pdfobj::FontCodes> codes)
        : FieldFont(std::move(name), stated_reach(object, "/Ascent", 0.75),
                    stated_reach(object, "/Descent", -0.22)),
          object_(object),
          codes_(std::move(codes)) {}

    QPDFObjectHandle object() override { return object_; }

    bool covers(std::u32string_view text) const override {
        return std::ranges::all_of(visual_order(text), [this](char32_t character) {
            return codes_->code_of({&character, 1}).has_value();
        });
    }

    double width(std::u32string_view text) const override {
        double width = 0;
        for (const char32_t character : visual_order(text)) {
            const auto code = codes_->code_of({&character, 1});
            if (code) width += codes_->width(*code);
        }
        return width;
    }

    std::string show(std::u32string_view text) override {
        std::string bytes;
        for (const char32_t character : visual_order(text)) {
            const std::uint32_t code = codes_->code_of({&character, 1}).value_or(0);
            for (std::size_t i = codes_->code_size(); i-- > 0;)
                bytes += static_cast<char>(code >> 8 * i);
        }
        Bytes operand;
        pdfobj::append_hexadecimal_string(operand, bytes);
        return std::string(as_text(operand));
    }

  private:
    QPDFObjectHandle object_;
    std::shared_ptr<const pdfobj::FontCodes> codes_;
};

class CarriedFieldFont final : public FieldFont {
  public:
    CarriedFieldFont(const pdfobj::Document& document, pdfobj::CarriedFont& font)
        : FieldFont(std::string("/") + carried_name, font.ascent(), font.descent()),
          document_(document),
          font_(font) {}

    QPDFObjectHandle object() override { return font_.object(document_); }
    bool covers(std::u32string_view text) const override { return font_.covers(text); }
    double width(std::u32string_view text) const override { return font_.width(text); }
    std::string show(std::u32string_view text) override { return font_.show(text); }

  private:
    const pdfobj::Document& document_;
    pdfobj::CarriedFont& font_;
};

}  // namespace

FieldFonts::FieldFonts(const pdfobj::Document& document)
    : document_(document),
      form_fonts_(pdfobj::entry_of(
          pdfobj::entry_of(pdfobj::entry_of(document.catalog(), "/AcroForm"), "/DR"), "/Font")),
      table_(standard_width),
      carried_(fonts::dejavu_sans(), carried_name),
      carried_font_(std::make_shared<CarriedFieldFont>(document, carried_)) {}

QPDFObjectHandle FieldFonts::font_object(const std::string& name) {
    QPDFObjectHandle font = pdfobj::entry_of(form_fonts_, name);
    return font.isDictionary() ? font : document_.qpdf().makeIndirectObject(new_helvetica());
}

std::shared_ptr<FieldFont> FieldFonts::find(const std::string& name) {
    std::shared_ptr<FieldFont>& font = fonts_[name];
    if (!font) {
        QPDFObjectHandle object = font_object("/" + name);
        font = std::make_shared<DocumentFont>("/" + name, object, table_.read(object));
    }
    return font;
}

}  // namespace orvan::forms
