#pragma once

#include <compare>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace orvan::pdfobj {

struct SystemFont {
    std::string path;
    unsigned index = 0;  // among the fonts of the file
    bool operator==(const SystemFont&) const = default;
};

struct FontLook {
    bool is_bold = false;
    bool has_serifs = false;
    auto operator<=>(const FontLook&) const = default;
};

// The font of this computer that suits best for a character and may be put into documents. Where
// languages share their characters, "ja" or the like tells whose shapes are meant; without it, the
// person's own settings.
std::optional<SystemFont> system_font_for(char32_t character, FontLook look,
                                          const std::string& language);

// Where the computer's settings say that fonts are.
std::vector<std::string> font_folders();

// A face of a family.
struct SystemFace {
    SystemFont file;
    std::string name;  // as documents call it: "NimbusRoman-BoldItalic"
    std::string family;
    bool is_bold = false;
    bool is_italic = false;
};

// "TimesNewRomanPS-BoldMT", "Arial,Bold" and "NimbusSansBoldItalic" are faces of "TimesNewRoman",
// "Arial" and "NimbusSans".
std::string family_in(const std::string& font_name);

// Documents may add to it how the letters are used, "NotoSerifCJKjp-Regular-VKana", and not every
// release of a font says that it is the regular one.
bool is_name_of(const SystemFace& face, std::string_view font_name);

// Its file; alone where that is a collection.
Bytes font_program(const SystemFont& font);

// The faces of this computer that may stand for a font of a document, the likeliest first: those of
// the same name, then of its family and of the ones that the computer's settings put in its place,
// then of the usual ones. All may be put into documents.
const std::vector<SystemFace>& system_faces_like(const std::string& font_name);

// The face that was made to take the place of a family, with letters as wide: Carlito for Calibri.
// None where this computer has no such one.
std::optional<SystemFace> replacement_for(const std::string& family, bool is_bold, bool is_italic);

}  // namespace orvan::pdfobj
