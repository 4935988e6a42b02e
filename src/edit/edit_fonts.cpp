#include "edit_fonts.h"

#include <cmath>

#include "base/app_error.h"
#include "base/fonts/dejavu.h"
#include "base/text_order.h"
#include "letters.h"
#include "pdf/text/text_style.h"
#include "pdfobj/carried_font.h"

namespace orvan::edit {

namespace {

struct Face {
    ByteView (*program)();
    const char* name;
};
constexpr Face faces[] = {{fonts::dejavu_sans, "DejaVuSans"},
                          {fonts::dejavu_sans_bold, "DejaVuSans-Bold"},
                          {fonts::dejavu_serif, "DejaVuSerif"},
                          {fonts::dejavu_serif_bold, "DejaVuSerif-Bold"},
                          {fonts::dejavu_sans_mono, "DejaVuSansMono"},
                          {fonts::dejavu_sans_mono_bold, "DejaVuSansMono-Bold"}};

// Tells later edits that the font is nobody's choice.
constexpr std::string_view stand_in_mark = "StandIn";

// Plain, bold, slanted, and both.
constexpr const char* helvetica[] = {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique",
                                     "Helvetica-BoldOblique"};
constexpr const char* times[] = {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"};
constexpr const char* courier[] = {"Courier", "Courier-Bold", "Courier-Oblique",
                                   "Courier-BoldOblique"};
constexpr std::pair<std::string_view, const char* const*> standard_families[] = {
    {"Helvetica", helvetica}, {"Arial", helvetica}, {"Times", times}, {"Courier", courier}};

// All letters of a typewriter are as wide as each other.
bool is_typewritten(const pdfobj::FontCodes& font) {
    const auto narrow = font.code_of(U"i");
    const auto wide = font.code_of(U"m");
    if (narrow && wide) return std::abs(font.width(*narrow) - font.width(*wide)) < 0.01;
    return pdf::is_typewriter_font_name(font.name());
}

std::optional<Rect> ink_of(const pdfobj::FontCodes& font, char32_t letter) {
    const auto code = font.has_program() ? font.code_of({&letter, 1}) : std::nullopt;
    return code ? font.ink(*code) : std::nullopt;
}

// How much higher its letters are than those of the program's own font.
double relative_height(const pdfobj::FontCodes& font, const pdfobj::CarriedFont& own) {
    for (const char letter : std::string_view("xzvwurnmsXZHETNILFKPD174")) {
        const std::optional<Rect> ink = ink_of(font, static_cast<char32_t>(letter));
        if (ink && ink->top > 0) return ink->top / own.box({&letter, 1}).top;
    }
    const double usual = is_typewritten(font)                   ? 0.43
                         : pdf::is_serif_font_name(font.name()) ? 0.45
                                                                : 0.52;
    return usual / own.box("x").top;
}

// Descriptions of fonts are often wrong about this: an upright "l" or "i" without serifs is a mere
// stroke.
bool has_serifs(const pdfobj::FontCodes& font, const pdf::FontFlags& flags) {
    const double widest_stroke = flags.bold ? 0.33 : 0.24;  // of its height
    for (const char32_t letter : std::u32string_view(flags.italic ? U"" : U"li")) {
        const std::optional<Rect> ink = ink_of(font, letter);
        if (ink && ink->top > 0) return ink->width() > widest_stroke * ink->top;
    }
    return flags.serif || pdf::is_serif_font_name(font.name());
}

// How much wider its letters are than those of the program's own font. None when it has too few.
std::optional<double> relative_width(const pdfobj::FontCodes& font, const pdfobj::CarriedFont& own,
                                     std::size_t fewest) {
    double width = 0;
    double own_width = 0;
    std::size_t count = 0;
    for (const auto& [first, last] : {std::pair(U'a', U'z'), std::pair(U'\u0430', U'\u044F')}) {
        for (char32_t letter = first; letter <= last; ++letter) {
            const auto code = font.code_of({&letter, 1});
            if (!code) continue;
            ++count;
            width += font.width(*code);
            own_width += own.width(std::u32string_view(&letter, 1));
        }
    }
    if (count < fewest || width <= 0) return std::nullopt;
    return width / own_width;
}

}  // namespace

bool is_stand_in(const pdfobj::FontCodes& font) {
    return font.name().ends_with(stand_in_mark);
}

// The bold face follows the plain one.
FallbackClass with_weight(FallbackClass font, bool bold) {
    return static_cast<FallbackClass>((static_cast<int>(font) & ~1) | int{bold});
}

bool is_bold(FallbackClass font) {
    return (static_cast<int>(font) & 1) != 0;
}

FallbackClass similar_fallback(const pdfobj::FontCodes& font, const pdf::FontFlags& flags) {
    return with_weight(is_typewritten(font)      ? FallbackClass::SansMono
                       : has_serifs(font, flags) ? FallbackClass::Serif
                                                 : FallbackClass::Sans,
                       flags.bold);
}

std::optional<EditFonts::Font> EditFonts::load(FallbackClass font, Percent size,
                                               std::u32string_view text) {
    auto loaded = loaded_.find({font, size});
    if (loaded == loaded_.end()) {
        const Face& face = faces[static_cast<std::size_t>(font)];
        const bool is_whole_size = size == Percent();
        pdfobj::CarriedFont carried(
            face.program(), is_whole_size ? face.name : face.name + std::string(stand_in_mark),
            pdfobj::CarriedFont::Missing::FromSystem, {size.width / 100.0, size.height / 100.0});
        // Whatever is written goes letter by letter; Arabic ones have their joined forms already.
        for (const char32_t letter : U' ' + visual_order(letters_)) {
            if (carried.covers({&letter, 1})) carried.codes({&letter, 1});
        }
        const QPDFObjectHandle object = pdfobj::add_font(document_, carried.cut());
        loaded = loaded_.emplace(std::pair(font, size), Font{fonts_.read(object), object}).first;
    }
    if (!covers(*loaded->second.codes, text)) return std::nullopt;
    return loaded->second;
}

EditFonts::Percent EditFonts::proportions(const pdfobj::FontCodes& other, FallbackClass font) {
    const auto [known, is_new] = proportions_.try_emplace({&other, font});
    if (!is_new) return known->second;
    const Face& face = faces[static_cast<std::size_t>(font)];
    const pdfobj::CarriedFont own(face.program(), face.name);
    const double height = relative_height(other, own);
    // Fonts that the content itself draws may count in any unit: nobody knows how large a letter
    // of another one would have to be.
    const double rough_width = relative_width(other, own, 1).value_or(1);
    if (rough_width < 0.2 || rough_width > 5) throw AppError(fixed_font);
    constexpr std::size_t fewest = 5;  // that say something about the others
    const double full_width = relative_width(other, own, fewest).value_or(height);
    // All the way to their width, letters would look pressed together. Columns need it.
    const double width = is_typewritten(other) ? full_width : std::sqrt(height * full_width);
    const auto percent = [](double part) {
        return static_cast<int>(std::lround(100 * std::clamp(part, 0.7, 1.15)));
    };
    known->second = {percent(width), percent(height)};
    return known->second;
}

std::optional<EditFonts::Font> EditFonts::standard_face(const pdfobj::FontCodes& font,
                                                        const pdf::FontFlags& flags,
                                                        std::u32string_view text) {
    if (font.has_program()) return std::nullopt;
    for (const auto& [family, names] : standard_families) {
        if (!font.name().starts_with(family)) continue;
        const std::string name = names[(flags.bold ? 1 : 0) + (flags.italic ? 2 : 0)];
        auto known = standard_.find(name);
        if (known == standard_.end()) {
            QPDFObjectHandle object = QPDFObjectHandle::parse(
                "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/" + name + ">>");
            object = document_.qpdf().makeIndirectObject(object);
            known = standard_.emplace(name, Font{fonts_.read(object), object}).first;
        }
        if (covers(*known->second.codes, text)) return known->second;
    }
    return std::nullopt;
}

}  // namespace orvan::edit
