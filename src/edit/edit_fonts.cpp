#include "edit_fonts.h"

#include "base/fonts/dejavu.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "letters.h"
#include "pdfobj/embedded_font.h"

namespace orvan::edit {

namespace {

struct Face {
    ByteView (*program)();
    const char* name;
};
constexpr Face faces[] = {{fonts::dejavu_sans, "DejaVuSans"},
                          {fonts::dejavu_sans_bold, "DejaVuSans-Bold"},
                          {fonts::dejavu_serif, "DejaVuSerif"},
                          {fonts::dejavu_sans_mono, "DejaVuSansMono"}};

}  // namespace

std::optional<EditFonts::Font> EditFonts::fallback_font_for(FallbackClass font,
                                                            std::u32string_view text) {
    const auto index = static_cast<std::size_t>(font);
    std::optional<Font>& loaded = loaded_[index];
    if (!loaded) {
        std::string letters = " ";
        for (const char32_t c : visual_order(letters_))
            append_utf8(letters, c);
        const QPDFObjectHandle object = pdfobj::add_font(
            document_,
            pdfobj::subset_font_for_text(faces[index].program(), faces[index].name, letters));
        loaded = Font{fonts_.read(object), object};
    }
    if (!covers(*loaded->codes, text)) return std::nullopt;
    return loaded;
}

}  // namespace orvan::edit
