#include "edit_fonts.h"

#include <cmath>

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

}  // namespace

// The bold face follows the plain one.
FallbackClass with_weight(FallbackClass font, bool bold) {
    return static_cast<FallbackClass>((static_cast<int>(font) & ~1) | int{bold});
}

bool is_bold(FallbackClass font) {
    return (static_cast<int>(font) & 1) != 0;
}

FallbackClass similar_fallback(const pdfobj::FontCodes& font, const pdf::FontFlags& flags) {
    const bool is_serif = flags.serif || pdf::is_serif_font_name(font.name());
    return with_weight(is_typewritten(font) ? FallbackClass::SansMono
                       : is_serif           ? FallbackClass::Serif
                                            : FallbackClass::Sans,
                       flags.bold);
}

std::optional<EditFonts::Font> EditFonts::fallback_font_for(FallbackClass font,
                                                            std::u32string_view text) {
    auto loaded = loaded_.find(font);
    if (loaded == loaded_.end()) {
        const Face& face = faces[static_cast<std::size_t>(font)];
        pdfobj::CarriedFont carried(face.program(), face.name);
        // Whatever is written goes letter by letter; Arabic ones have their joined forms already.
        for (const char32_t letter : U' ' + visual_order(letters_)) {
            if (carried.covers({&letter, 1})) carried.codes({&letter, 1});
        }
        const QPDFObjectHandle object = pdfobj::add_font(document_, carried.cut());
        loaded = loaded_.emplace(font, Font{fonts_.read(object), object}).first;
    }
    if (!covers(*loaded->second.codes, text)) return std::nullopt;
    return loaded->second;
}

double EditFonts::relative_width(const pdfobj::FontCodes& font, FallbackClass own) {
    const auto [known, is_new] = relative_widths_.try_emplace({&font, own}, 1);
    if (!is_new) return known->second;
    const Face& face = faces[static_cast<std::size_t>(own)];
    const pdfobj::CarriedFont carried(face.program(), face.name);
    double width = 0;
    double own_width = 0;
    std::size_t count = 0;
    for (const auto& [first, last] : {std::pair(U'a', U'z'), std::pair(U'\u0430', U'\u044F')}) {
        for (char32_t letter = first; letter <= last; ++letter) {
            const auto code = font.code_of({&letter, 1});
            if (!code) continue;
            ++count;
            width += font.width(*code);
            own_width += carried.width(std::u32string_view(&letter, 1));
        }
    }
    constexpr std::size_t fewest = 5;  // that say something about the others
    if (count >= fewest && width > 0) known->second = width / own_width;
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
