#pragma once

#include <optional>
#include <string>

namespace orvan::pdfobj {

struct SystemFont {
    std::string path;
    unsigned index = 0;  // among the fonts of the file
    bool operator==(const SystemFont&) const = default;
};

// The font of this computer that suits best for a character and may be put into documents. Where
// languages share their characters, "ja" or the like tells whose shapes are meant; without it, the
// person's own settings.
std::optional<SystemFont> system_font_for(char32_t character, bool is_bold,
                                          const std::string& language);

}  // namespace orvan::pdfobj
