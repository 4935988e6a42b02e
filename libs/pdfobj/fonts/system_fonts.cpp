#include "system_fonts.h"

#include <fontconfig/fontconfig.h>

#include <map>
#include <mutex>
#include <tuple>

#include "font_owners.h"

namespace orvan::pdfobj {

namespace {

using Pattern = std::unique_ptr<FcPattern, Destroy<FcPatternDestroy>>;
using FontSet = std::unique_ptr<FcFontSet, Destroy<FcFontSetDestroy>>;

// Makers of fonts may forbid to put them into documents.
bool may_be_embedded(const SystemFont& font) {
    const Blob file(hb_blob_create_from_file(font.path.c_str()));
    const HbFace face(hb_face_create(file.get(), font.index));
    const Blob description(hb_face_reference_table(face.get(), HB_TAG('O', 'S', '/', '2')));
    unsigned size = 0;
    const char* bytes = hb_blob_get_data(description.get(), &size);
    constexpr unsigned char restricted = 2;
    return size < 10 || (static_cast<unsigned char>(bytes[9]) & 0xF) != restricted;
}

Pattern wanted_pattern(bool is_bold, const std::string& language) {
    Pattern pattern(FcPatternCreate());
    const auto text = [](const char* value) { return reinterpret_cast<const FcChar8*>(value); };
    FcPatternAddString(pattern.get(), FC_FAMILY, text("sans-serif"));
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, is_bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddBool(pattern.get(), FC_OUTLINE, FcTrue);
    if (!language.empty()) FcPatternAddString(pattern.get(), FC_LANG, text(language.c_str()));
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    return pattern;
}

std::optional<SystemFont> find_font(char32_t character, bool is_bold, const std::string& language) {
    const Pattern pattern = wanted_pattern(is_bold, language);
    FcResult result = FcResultNoMatch;
    const FontSet fonts(FcFontSort(nullptr, pattern.get(), FcFalse, nullptr, &result));
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        const FcPattern* font = fonts->fonts[i];
        FcCharSet* characters = nullptr;
        FcChar8* path = nullptr;
        int index = 0;
        FcBool has_outlines = FcFalse;
        FcBool has_colours = FcFalse;
        FcPatternGetBool(font, FC_COLOR, 0, &has_colours);
        const bool suits = FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) == FcResultMatch &&
                           FcCharSetHasChar(characters, character) && !has_colours &&
                           FcPatternGetBool(font, FC_OUTLINE, 0, &has_outlines) == FcResultMatch &&
                           has_outlines &&
                           FcPatternGetString(font, FC_FILE, 0, &path) == FcResultMatch &&
                           FcPatternGetInteger(font, FC_INDEX, 0, &index) == FcResultMatch;
        if (!suits) continue;
        // The upper half numbers the variants of one font.
        SystemFont found{reinterpret_cast<const char*>(path),
                         static_cast<unsigned>(index) & 0xFFFF};
        if (may_be_embedded(found)) return found;
    }
    return std::nullopt;
}

}  // namespace

std::optional<SystemFont> system_font_for(char32_t character, bool is_bold,
                                          const std::string& language) {
    static std::mutex mutex;
    static std::map<std::tuple<char32_t, bool, std::string>, std::optional<SystemFont>> known;
    const std::lock_guard lock(mutex);
    const auto [entry, is_new] = known.try_emplace({character, is_bold, language});
    if (is_new) entry->second = find_font(character, is_bold, language);
    return entry->second;
}

}  // namespace orvan::pdfobj
