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
    // Bold makes no difference to Courier, whose letters all have one width, and slanted Helvetica
    // is as wide as upright, so neither needs a case of its own.
    if (has("Courier")) return StandardFont::Courier;
    if (!has("Times")) return is_bold ? StandardFont::HelveticaBold : StandardFont::Helvetica;
    if (has("Italic")) return is_bold ? StandardFont::TimesBoldItalic : StandardFont::TimesItalic;
    return is_bold ? StandardFont::TimesBold : StandardFont::TimesRoman;
}

// Many fonts state nothing, or nonsense.
double stated_reach(QPDFObjectHandle font, const char* key, double usual) {
    QPDFObjectHandle holder = font;
    QPDFObjectHandle descendants = pdfobj::entry_of(font, "/DescendantFonts");
    // A composite font keeps its descriptor in its descendant, not in itself.
    if (descendants.isArray()) holder = descendants.getArrayItem(0);
    const auto stated =
        pdfobj::number_of(pdfobj::entry_of(pdfobj::entry_of(holder, "/FontDescriptor"), key));
    const double reach = stated.value_or(0) / 1000;
    // The ratio also catches a wrong sign and a missing entry: a /Descent of -250 gives 1.14 and
    // is taken, while 250 gives -1.14 and a missing one gives 0, so both end up as the usual
    // value.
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

// The operand of Tj.
std::string shown_codes(const pdfobj::FontCodes& font, std::u32string_view text) {
    std::string bytes;
    // Tj paints from left to right, so the letters go out in visual order, each code with its high
    // byte first: 0x0141 in two bytes is 01 41. A letter without a code becomes code 0.
    for (const char32_t character : visual_order(text)) {
        const std::uint32_t code = font.code_of({&character, 1}).value_or(0);
        for (std::size_t i = font.code_size(); i-- > 0;)
            bytes += static_cast<char>(code >> 8 * i);
    }
    Bytes operand;
    pdfobj::append_hexadecimal_string(operand, bytes);
    return std::string(as_text(operand));
}

QPDFObjectHandle new_helvetica() {
    return QPDFObjectHandle::parse(
        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
}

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
    // At most half may be missing: 2 of 5 letters pass (4 <= 5), 3 don't (6 > 5). A text that
    // visual order changes is refused whole.
    return 2 * static_cast<std::size_t>(missing) <= text.size() && visual_order(text) == text;
}

// Viewers bring fonts along whose letters are formed much like the usual ones, but some lower.
LetterReach reach_without_program(const FieldFont::Own& own, const LetterReach& line,
                                  LetterReach usual) {
    constexpr double highest_plain = 0.8;  // without an accent
    constexpr double differences = 1.015;
    constexpr double usual_capitals = 0.729, capitals_of_courier = 0.634;  // with their accents
    const bool is_courier = own.codes->name().starts_with("Courier");
    const double capitals =
        stated_reach(own.object, "/CapHeight", is_courier ? capitals_of_courier : usual_capitals);
    // Courier without a /CapHeight gives 0.634 / 0.729 = 0.87, which lowers both ends; higher
    // capitals never stretch the usual reach, as the factor stops at 1.
    const double lowness = std::min(capitals / usual_capitals, 1.0);
    usual = {usual.bottom * lowness, usual.top * lowness};
    // Letters that go deep, such as g, reach at least to the stated descent, while a slight dip
    // keeps its own depth: with a descent of -0.22 the limit is -0.11.
    const bool goes_below = usual.bottom < line.bottom / 2;
    return {goes_below ? std::min(usual.bottom, line.bottom) : usual.bottom,
            usual.top > highest_plain ? usual.top * differences : std::min(usual.top, line.top)};
}

}  // namespace

double standard_width(const std::string& font, char32_t character) {
    // The widths are listed by Windows' codes, which from 80 to 9F are no characters of their own.
    for (int code = 0x80; code < 0xA0; ++code) {
        const auto byte = static_cast<std::uint8_t>(code);
        if (pdfobj::character_of_code(pdfobj::BaseEncoding::Windows, byte) == character) {
            // So the euro sign, U+20AC, becomes 0x80, the code under which its width is listed.
            character = byte;
            break;
        }
    }
    std::string text;
    append_utf8(text, character);
    return morvel::text_width(standard_font(font), text) / 1000.0;
}

// line_ is set from the members, not from the emptied parameters, which works because it is
// declared after them. Without an own font there has to be a carried one.
FieldFont::FieldFont(std::optional<Own> own, std::optional<Carried> carried,
                     const pdfobj::CarriedFont& usual)
    : own_(std::move(own)),
      carried_(std::move(carried)),
      usual_(usual),
      line_(own_ ? stated_line(own_->object)
                 : LetterReach{carried_->font->descent(), carried_->font->ascent()}) {}

// Both go in, since show() switches between the two names within one text.
void FieldFont::add_to(QPDFObjectHandle fonts, const pdfobj::Document& document) const {
    if (own_) fonts.replaceKey(own_->name, own_->object);
    if (carried_) fonts.replaceKey(carried_->name, carried_->font->object(document));
}

bool FieldFont::has(char32_t letter) const {
    const pdfobj::FontCodes& font = *own_->codes;
    const auto code = font.code_of({&letter, 1});
    if (!code || letter < 0xC0 || font.has_program()) return code.has_value();
    // Viewers squeeze the letters that they bring along into the width that is stated. Some files
    // state a wrong one for letters with accents.
    const auto plain = font.code_of(decomposed({&letter, 1}).substr(0, 1));
    // An é stated as 0.3 wide beside an e of 0.556 is refused, so that it can come from the other
    // font.
    return !plain || std::abs(font.width(*plain) - font.width(*code)) < 0.1;
}

// `use` gets its own letters, true, and those of the other font.
template <typename Use>
void FieldFont::for_each_part(std::u32string_view text, Use use) const {
    if (!own_ || !carried_) return use(text, own_.has_value());
    while (!text.empty()) {
        // With only ł missing, "Małe" gives the runs "Ma", "ł" and "e". A run holds at least its
        // first letter, so the loop ends.
        const bool is_own = has(text.front());
        const auto end = std::ranges::find(text, !is_own, [&](char32_t c) { return has(c); });
        const auto length = static_cast<std::size_t>(end - text.begin());
        use(text.substr(0, length), is_own);
        text.remove_prefix(length);
    }
}

bool FieldFont::covers(std::u32string_view text) const {
    bool does = true;
    for_each_part(text, [&](std::u32string_view part, bool is_own) {
        const auto has_letter = [&](char32_t letter) { return has(letter); };
        does = does && (is_own ? std::ranges::all_of(visual_order(part), has_letter)
                               : carried_->font->covers(part));
    });
    return does;
}

double FieldFont::width(std::u32string_view text) const {
    double width = 0;
    for_each_part(text, [&](std::u32string_view part, bool is_own) {
        if (!is_own) width += carried_->font->width(part);
        for (const char32_t letter : is_own ? visual_order(part) : U"") {
            if (const auto code = own_->codes->code_of({&letter, 1}))
                width += own_->codes->width(*code);
        }
    });
    return width;
}

LetterReach FieldFont::reach(std::u32string_view text) const {
    // Starts on the line itself, so bottom is never above 0 nor top below it, even for a text
    // without ink.
    LetterReach reach;
    for_each_part(text, [&](std::u32string_view part, bool is_own) {
        reach = reach.united(is_own ? own_reach(part) : reach_in(*carried_->font, part));
    });
    return reach;
}

LetterReach FieldFont::own_reach(std::u32string_view text) const {
    if (!own_->codes->has_program())
        return reach_without_program(*own_, line_, reach_in(usual_, text));
    LetterReach reach;
    for (const char32_t letter : text) {
        const auto code = own_->codes->code_of({&letter, 1});
        const std::optional<Rect> ink = code ? own_->codes->ink(*code) : std::nullopt;
        if (ink) reach = reach.united({ink->bottom, ink->top});
    }
    return reach;
}

// Expects the own font to be set already and sets it again after each run of the other, so that
// the next run and the caller find it unchanged. With a carried font alone no Tf is written.
std::string FieldFont::show(std::u32string_view text, double size) const {
    const auto in_font = [&](const std::string& name) {
        return QPDFObjectHandle::newName(name).unparse() + " " + pdfobj::drawn_number(size) + "Tf ";
    };
    std::string operations;
    for_each_part(text, [&](std::u32string_view part, bool is_own) {
        if (is_own) {
            operations += shown_codes(*own_->codes, part) + " Tj ";
        } else {
            const std::string shown = carried_->font->show(part) + " Tj ";
            operations += own_ ? in_font(carried_->name) + shown + in_font(own_->name) : shown;
        }
    });
    return operations;
}

// carried_font_ asks carried_ for its ascent and descent while being built, so carried_ has to be
// declared before it. table_ takes standard_width for letters whose font states no width.
FieldFonts::FieldFonts(const pdfobj::Document& document)
    : document_(document),
      form_fonts_(pdfobj::entry_of(
          pdfobj::entry_of(pdfobj::entry_of(document.catalog(), "/AcroForm"), "/DR"), "/Font")),
      table_(standard_width),
      carried_(fonts::dejavu_sans(), carried_name),
      carried_font_(std::make_shared<FieldFont>(
          std::nullopt, FieldFont::Carried{std::string("/") + carried_name, &carried_}, carried_)) {
}

std::shared_ptr<FieldFont> FieldFonts::find(const std::string& name, std::u32string_view text) {
    Known& known = fonts_[name];
    // Each name is looked up once. A missing font gets a new Helvetica object, which later texts
    // under that name share.
    if (!known.font) {
        QPDFObjectHandle object = pdfobj::entry_of(form_fonts_, "/" + name);
        if (!object.isDictionary()) object = document_.qpdf().makeIndirectObject(new_helvetica());
        known.font = std::make_shared<FieldFont>(
            FieldFont::Own{"/" + name, object, table_.read(object)}, std::nullopt, carried_);
    }
    // For a font without Polish letters, "Małe" lacks 1 of 4 and gets the completed font, while a
    // Cyrillic word lacks all its letters and goes wholly to the carried one. An empty text keeps
    // the own font.
    if (known.font->covers(text)) return known.font;
    if (!lacks_single_letters(*known.font, text)) return carried_font_;
    if (!known.completed) {
        const FieldFont::Own& own = known.font->own();
        known.stand_in = std::make_unique<pdfobj::CarriedFont>(font_like(*own.codes));
        known.completed = std::make_shared<FieldFont>(
            own, FieldFont::Carried{std::string("/") + stand_in_name, known.stand_in.get()},
            carried_);
    }
    return known.completed;
}

void FieldFonts::finish() {
    carried_.embed(document_);
    for (const auto& [name, known] : fonts_) {
        if (known.stand_in) known.stand_in->embed(document_);
    }
}

}  // namespace orvan::forms
