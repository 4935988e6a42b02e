#include "field_fonts.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "morvel/appearance/standard_fonts.h"
#include "pdf/similar_faces.h"
#include "pdf/text/letters/text_style.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/fonts/encodings.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

namespace {

using morvel::StandardFont;

constexpr const char* carried_name = "OrvanSans";
constexpr const char* stand_in_name = "OrvanStandIn";

// The one of the fonts that every viewer has whose letters are as wide as those that a name such as
// "Arial,Bold" ends up with.
StandardFont standard_font(std::string_view name) {
    const auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
    const bool is_bold = has("Bold");
    if (has("Courier")) return StandardFont::Courier;
    if (!has("Times")) return is_bold ? StandardFont::HelveticaBold : StandardFont::Helvetica;
    if (has("Italic")) return is_bold ? StandardFont::TimesBoldItalic : StandardFont::TimesItalic;
    return is_bold ? StandardFont::TimesBold : StandardFont::TimesRoman;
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

// Many fonts state nothing, or nonsense.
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

LetterReach stated_line(QPDFObjectHandle font) {
    return {stated_reach(font, "/Descent", -0.22), stated_reach(font, "/Ascent", 0.75)};
}

LetterReach reach_in(const pdfobj::CarriedFont& font, std::u32string_view text) {
    const Rect box = font.box(utf8_of(text));
    return {box.bottom, box.top};
}

QPDFObjectHandle new_helvetica() {
    return QPDFObjectHandle::parse(
        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
}

class DocumentFont final : public FieldFont {
  public:
    DocumentFont(std::string name, QPDFObjectHandle object,
                 std::shared_ptr<const pdfobj::FontCodes> codes, const pdfobj::CarriedFont& like)
        : FieldFont(std::move(name), codes->name(), stated_line(object)),
          object_(object),
          codes_(std::move(codes)),
          like_(like),
          lowness_(lowness_of(object, codes_->name())) {}

    void add_to(QPDFObjectHandle fonts) override { fonts.replaceKey(name(), object_); }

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

    LetterReach reach(std::u32string_view text) const override {
        if (!codes_->has_program()) return usual_reach(text);
        LetterReach reach;
        for (const char32_t character : text) {
            const auto code = codes_->code_of({&character, 1});
            const std::optional<Rect> ink = code ? codes_->ink(*code) : std::nullopt;
            if (ink) reach = reach.united({ink->bottom, ink->top});
        }
        return reach;
    }

    std::string show(std::u32string_view text, double /*size*/) override {
        std::string bytes;
        for (const char32_t character : visual_order(text)) {
            const std::uint32_t code = codes_->code_of({&character, 1}).value_or(0);
            for (std::size_t i = codes_->code_size(); i-- > 0;)
                bytes += static_cast<char>(code >> 8 * i);
        }
        Bytes operand;
        pdfobj::append_hexadecimal_string(operand, bytes);
        return std::string(as_text(operand)) + " Tj ";
    }

  private:
    // Viewers bring fonts along whose letters are formed much like our own, but some lower.
    LetterReach usual_reach(std::u32string_view text) const {
        constexpr double highest_plain = 0.8;  // without an accent
        constexpr double differences = 1.015;
        LetterReach own = reach_in(like_, text);
        own = {own.bottom * lowness_, own.top * lowness_};
        const bool goes_below = own.bottom < line().bottom / 2;
        return {goes_below ? std::min(own.bottom, line().bottom) : own.bottom,
                own.top > highest_plain ? own.top * differences : std::min(own.top, line().top)};
    }

    static double lowness_of(QPDFObjectHandle font, std::string_view name) {
        constexpr double own_capitals = 0.729, capitals_of_courier = 0.634;  // with their accents
        const double usual = name.starts_with("Courier") ? capitals_of_courier : own_capitals;
        return std::min(stated_reach(font, "/CapHeight", usual) / own_capitals, 1.0);
    }

    QPDFObjectHandle object_;
    std::shared_ptr<const pdfobj::FontCodes> codes_;
    const pdfobj::CarriedFont& like_;
    const double lowness_;
};

class CarriedFieldFont final : public FieldFont {
  public:
    CarriedFieldFont(const pdfobj::Document& document, const std::string& name,
                     pdfobj::CarriedFont& font)
        : FieldFont("/" + name, name, {font.descent(), font.ascent()}),
          document_(document),
          font_(font) {}

    void add_to(QPDFObjectHandle fonts) override {
        fonts.replaceKey(name(), font_.object(document_));
    }
    bool covers(std::u32string_view text) const override { return font_.covers(text); }
    double width(std::u32string_view text) const override { return font_.width(text); }
    LetterReach reach(std::u32string_view text) const override { return reach_in(font_, text); }
    std::string show(std::u32string_view text, double /*size*/) override {
        return font_.show(text) + " Tj ";
    }

  private:
    const pdfobj::Document& document_;
    pdfobj::CarriedFont& font_;
};

// A font of the document with the letters of another one that it lacks.
class CompletedFont final : public FieldFont {
  public:
    CompletedFont(std::shared_ptr<FieldFont> own, std::shared_ptr<FieldFont> other)
        : FieldFont(own->name(), own->design(), own->line()),
          own_(std::move(own)),
          other_(std::move(other)) {}

    void add_to(QPDFObjectHandle fonts) override {
        own_->add_to(fonts);
        other_->add_to(fonts);
    }
    bool covers(std::u32string_view text) const override {
        return std::ranges::all_of(text, [this](char32_t character) {
            return own_->covers({&character, 1}) || other_->covers({&character, 1});
        });
    }
    double width(std::u32string_view text) const override {
        double width = 0;
        for_each_part(
            text, [&](FieldFont& font, std::u32string_view part) { width += font.width(part); });
        return width;
    }
    LetterReach reach(std::u32string_view text) const override {
        LetterReach reach;
        for_each_part(text, [&](FieldFont& font, std::u32string_view part) {
            reach = reach.united(font.reach(part));
        });
        return reach;
    }
    std::string show(std::u32string_view text, double size) override {
        const auto in_font = [&](const FieldFont& font) {
            return QPDFObjectHandle::newName(font.name()).unparse() + " " +
                   pdfobj::drawn_number(size) + "Tf ";
        };
        std::string operations;
        for_each_part(text, [&](FieldFont& font, std::u32string_view part) {
            const std::string shown = font.show(part, size);
            operations += &font == own_.get() ? shown : in_font(font) + shown + in_font(*own_);
        });
        return operations;
    }

  private:
    template <typename Use>
    void for_each_part(std::u32string_view text, Use use) const {
        while (!text.empty()) {
            const bool is_own = own_->covers(text.substr(0, 1));
            const auto end = std::ranges::find_if(text, [&](char32_t character) {
                return own_->covers({&character, 1}) != is_own;
            });
            const auto length = static_cast<std::size_t>(end - text.begin());
            use(is_own ? *own_ : *other_, text.substr(0, length));
            text.remove_prefix(length);
        }
    }

    std::shared_ptr<FieldFont> own_;
    std::shared_ptr<FieldFont> other_;
};

// With letters that don't stand out among those of the other.
pdfobj::CarriedFont font_like(const pdfobj::FontCodes& font) {
    const pdf::FontFlags flags{.bold = pdf::is_bold_font_name(font.name()),
                               .italic = pdf::is_italic_font_name(font.name())};
    if (const auto face = pdf::same_design(font, flags, flags, U""))
        return {face->program, stand_in_name};
    const pdf::FallbackClass alike = pdf::similar_fallback(font, flags);
    const pdf::Percent size = pdf::similar_size(font, alike).value_or(pdf::Percent());
    return {pdf::carried_face(alike).program, stand_in_name,
            pdfobj::CarriedFont::Missing::FromSystem,
            pdfobj::CarriedFont::Proportions{size.width / 100.0, size.height / 100.0}};
}

// Whether only a few of its letters are missing, and each can be taken from elsewhere: those of
// Arabic join, and Hebrew turns round.
bool lacks_single_letters(const FieldFont& font, std::u32string_view text) {
    const auto missing = std::ranges::count_if(text, [&](char32_t character) {
        return !font.covers({&character, 1});
    });
    return 2 * static_cast<std::size_t>(missing) <= text.size() && visual_order(text) == text;
}

}  // namespace

FieldFonts::FieldFonts(const pdfobj::Document& document)
    : document_(document),
      form_fonts_(pdfobj::entry_of(
          pdfobj::entry_of(pdfobj::entry_of(document.catalog(), "/AcroForm"), "/DR"), "/Font")),
      table_(standard_width),
      carried_(fonts::dejavu_sans(), carried_name),
      carried_font_(std::make_shared<CarriedFieldFont>(document, carried_name, carried_)) {}

QPDFObjectHandle FieldFonts::font_object(const std::string& name) {
    QPDFObjectHandle font = pdfobj::entry_of(form_fonts_, name);
    return font.isDictionary() ? font : document_.qpdf().makeIndirectObject(new_helvetica());
}

FieldFonts::Known& FieldFonts::known_font(const std::string& name) {
    Known& known = fonts_[name];
    if (!known.font) {
        QPDFObjectHandle object = font_object("/" + name);
        known.codes = table_.read(object);
        known.font = std::make_shared<DocumentFont>("/" + name, object, known.codes, carried_);
    }
    return known;
}

std::shared_ptr<FieldFont> FieldFonts::completed_font(Known& known) {
    if (known.completed) return known.completed;
    known.stand_in = std::make_unique<pdfobj::CarriedFont>(font_like(*known.codes));
    return known.completed = std::make_shared<CompletedFont>(
               known.font,
               std::make_shared<CarriedFieldFont>(document_, stand_in_name, *known.stand_in));
}

std::shared_ptr<FieldFont> FieldFonts::find(const std::string& name, std::u32string_view text) {
    Known& known = known_font(name);
    if (known.font->covers(text)) return known.font;
    return lacks_single_letters(*known.font, text) ? completed_font(known) : carried_font_;
}

void FieldFonts::finish() {
    carried_.embed(document_);
    for (const auto& [name, known] : fonts_) {
        if (known.stand_in) known.stand_in->embed(document_);
    }
}

}  // namespace orvan::forms
