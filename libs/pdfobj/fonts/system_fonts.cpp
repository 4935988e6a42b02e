/*
 * Finds installed fonts through Fontconfig and reads their files with HarfBuzz. One search starts
 * from a character and a look, another from the name that a document gives a font; both walk
 * Fontconfig's sorted list, skip what may not be embedded, and remember their answers until the
 * program ends, each under its own mutex. replacement_for() asks Fontconfig anew each time and
 * takes its best match or nothing. font_program() turns a chosen file and index into the bytes of
 * a single font.
 */
#include "system_fonts.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <string_view>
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
    // The permission is a big-endian number in bytes 8 and 9 of the table, so its low four bits
    // are in byte 9. Only exactly 2 refuses: 0x0002 does, while 0x0008 passes. A font whose table
    // is absent or shorter than 10 bytes passes too.
    return size < 10 || (static_cast<unsigned char>(bytes[9]) & 0xF) != restricted;
}

const FcChar8* as_fc(const char* value) {
    return reinterpret_cast<const FcChar8*>(value);
}

std::vector<std::string> words_of(const FcPattern* font, const char* property) {
    std::vector<std::string> texts;
    FcChar8* value = nullptr;
    // The strings belong to the pattern, so they are copied. Their order is kept, and word_of()
    // relies on it to take the first.
    for (int i = 0; FcPatternGetString(font, property, i, &value) == FcResultMatch; ++i)
        texts.emplace_back(reinterpret_cast<const char*>(value));
    return texts;
}

std::string word_of(const FcPattern* font, const char* property) {
    const std::vector<std::string> texts = words_of(font, property);
    return texts.empty() ? "" : texts[0];
}

int integer_of(const FcPattern* font, const char* property) {
    int value = 0;
    // The value stays 0 when the pattern has no such number, so face_of() takes a font without
    // weight or slant for neither bold nor italic.
    FcPatternGetInteger(font, property, 0, &value);
    return value;
}

Pattern wanted_pattern(FontLook look, const std::string& language) {
    Pattern pattern(FcPatternCreate());
    FcPatternAddString(pattern.get(), FC_FAMILY, as_fc(look.has_serifs ? "serif" : "sans-serif"));
    FcPatternAddInteger(pattern.get(), FC_WEIGHT,
                        look.is_bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddBool(pattern.get(), FC_OUTLINE, FcTrue);
    // Without a language, the substitution below brings in those of the person's settings.
    if (!language.empty()) FcPatternAddString(pattern.get(), FC_LANG, as_fc(language.c_str()));
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    return pattern;
}

std::optional<SystemFont> find_font(char32_t character, FontLook look,
                                    const std::string& language) {
    const Pattern pattern = wanted_pattern(look, language);
    FcResult result = FcResultNoMatch;
    // FcFalse keeps fonts that add no characters to the earlier ones. They are needed, since an
    // earlier font with the character can still be turned down for its colours or its licence.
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
        // This opens the font file, so it comes after the checks that need only the pattern.
        if (may_be_embedded(found)) return found;
    }
    return std::nullopt;
}

// Documents leave the blanks out, and write "JP" as "jp".
std::string plain_family(std::string name) {
    // "Noto Sans CJK JP" becomes "notosanscjkjp". Both sides of a comparison have to go through
    // here. Letters beyond A to Z stay as they are.
    std::erase(name, ' ');
    for (char& c : name) {
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 'a' - 'A');
    }
    return name;
}

// The index is kept whole, with the variant in its upper half; find_faces() sorts such faces out
// by it. Weights above medium, such as semibold, count as bold, and any slant but roman as italic.
SystemFace face_of(const FcPattern* font) {
    return {.file = {word_of(font, FC_FILE), static_cast<unsigned>(integer_of(font, FC_INDEX))},
            .name = word_of(font, FC_POSTSCRIPT_NAME),
            .family = word_of(font, FC_FAMILY),
            .is_bold = integer_of(font, FC_WEIGHT) > FC_WEIGHT_MEDIUM,
            .is_italic = integer_of(font, FC_SLANT) != FC_SLANT_ROMAN};
}

std::vector<SystemFace> find_faces(const std::string& font_name) {
    const Pattern pattern(FcPatternCreate());
    FcPatternAddString(pattern.get(), FC_FAMILY, as_fc(family_in(font_name).c_str()));
    // Many fonts have the letters of one of these under a name that nobody knows.
    for (const char* family : {"Times", "Helvetica", "Courier"})
        FcPatternAddString(pattern.get(), FC_FAMILY, as_fc(family));
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    std::set<std::string> families;
    // By now the pattern also holds the families that the settings add for the ones asked for.
    for (std::string& family : words_of(pattern.get(), FC_FAMILY))
        families.insert(plain_family(std::move(family)));

    const auto has_name = [&](const SystemFace& face) { return is_name_of(face, font_name); };
    std::vector<SystemFace> faces;
    FcResult result = FcResultNoMatch;
    const FontSet fonts(FcFontSort(nullptr, pattern.get(), FcFalse, nullptr, &result));
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        const FcPattern* font = fonts->fonts[i];
        const std::string format = word_of(font, FC_FONTFORMAT);
        SystemFace face = face_of(font);
        // Fonts of many weights have higher numbers.
        const bool is_plain =
            (format == "TrueType" || format == "CFF") && face.file.index <= 0xFFFF;
        // The sorted list goes on to fonts that have nothing to do with the request, so one has to
        // match by its own name or by any of its family names.
        const bool is_wanted =
            has_name(face) ||
            std::ranges::any_of(words_of(font, FC_FAMILY), [&](const std::string& family) {
                return families.contains(plain_family(family));
            });
        if (is_plain && is_wanted && may_be_embedded(face.file)) faces.push_back(std::move(face));
    }
    // Faces of the same name move to the front, and within both groups Fontconfig's order stays.
    std::ranges::stable_partition(faces, has_name);
    return faces;
}

}  // namespace

std::vector<std::string> font_folders() {
    std::vector<std::string> folders;
    // These are the folders as configured, without their subfolders. A null configuration stands
    // for the current one.
    const std::unique_ptr<FcStrList, Destroy<FcStrListDone>> list(FcConfigGetConfigDirs(nullptr));
    while (const FcChar8* folder = list ? FcStrListNext(list.get()) : nullptr)
        folders.emplace_back(reinterpret_cast<const char*>(folder));
    return folders;
}

std::string family_in(const std::string& font_name) {
    std::string family = font_name.substr(0, font_name.find_first_of("-,"));
    std::erase(family, ' ');
    // Each ending is tried once, in this order, so "Italic" must come before "Bold":
    // "NimbusSansBoldItalic" loses first the one, then the other. A name that is nothing but an
    // ending stays whole.
    for (const std::string_view end : {"MT", "PS", "LTStd", "Regular", "Italic", "Oblique", "Bold"}) {
        if (family.size() > end.size() && family.ends_with(end))
            family.resize(family.size() - end.size());
    }
    return family;
}

bool is_name_of(const SystemFace& face, std::string_view font_name) {
    if (face.name == std::string(font_name) + "-Regular") return true;
    const std::size_t length = face.name.size();
    // What follows the face's name has to start with a hyphen: "NotoSerifCJKjp-Regular" fits
    // "NotoSerifCJKjp-Regular-VKana", but "Arial" doesn't fit "ArialBlack".
    return font_name.starts_with(face.name) &&
           (font_name.size() == length || font_name[length] == '-');
}

const std::vector<SystemFace>& system_faces_like(const std::string& font_name) {
    static std::mutex mutex;
    static std::map<std::string, std::vector<SystemFace>> known;
    const std::lock_guard lock(mutex);
    // Entries of a map stay where they are, and none is changed or erased once filled, so the
    // returned reference can be used after the lock is gone.
    const auto [entry, is_new] = known.try_emplace(font_name);
    if (is_new) entry->second = find_faces(font_name);
    return entry->second;
}

std::optional<SystemFace> replacement_for(const std::string& family, bool is_bold, bool is_italic) {
    const Pattern pattern(FcPatternCreate());
    FcPatternAddString(pattern.get(), FC_FAMILY, as_fc(family.c_str()));
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, is_bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern.get(), FC_SLANT, is_italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    // Fonts that are only of the same kind are bound weakly.
    std::set<std::string> families;
    FcValue value;
    FcValueBinding binding = FcValueBindingWeak;
    for (int i = 0;
         FcPatternGetWithBinding(pattern.get(), FC_FAMILY, i, &value, &binding) == FcResultMatch;
         ++i) {
        // The family asked for is bound strongly itself, so it also counts as its own replacement
        // where it is installed.
        if (binding != FcValueBindingWeak && value.type == FcTypeString)
            families.insert(plain_family(reinterpret_cast<const char*>(value.u.s)));
    }
    FcResult result = FcResultNoMatch;
    const Pattern font(FcFontMatch(nullptr, pattern.get(), &result));
    // Fontconfig answers with the nearest font, however unlike, so the match counts only if its
    // family is one of those collected.
    if (!font || !families.contains(plain_family(word_of(font.get(), FC_FAMILY))))
        return std::nullopt;
    return face_of(font.get());
}

Bytes font_program(const SystemFont& font) {
    const Blob file(hb_blob_create_from_file(font.path.c_str()));
    const auto bytes_of = [](const Blob& blob) {
        unsigned size = 0;
        const char* bytes = hb_blob_get_data(blob.get(), &size);
        return Bytes(bytes, bytes + size);
    };
    // A file with one font is copied as it is; one that can't be read gives no bytes.
    if (hb_face_count(file.get()) < 2) return bytes_of(file);
    const HbFace face(hb_face_create(file.get(), font.index));
    const HbFace alone(hb_face_builder_create());
    // The first call only tells how many tables there are, and the second fills in their tags.
    std::vector<hb_tag_t> tables(hb_face_get_table_tags(face.get(), 0, nullptr, nullptr));
    auto count = static_cast<unsigned>(tables.size());
    hb_face_get_table_tags(face.get(), 0, &count, tables.data());
    for (const hb_tag_t table : tables) {
        const Blob contents(hb_face_reference_table(face.get(), table));
        hb_face_builder_add_table(alone.get(), table, contents.get());
    }
    // Only here does the builder write the tables of the one face out as a file of their own.
    return bytes_of(Blob(hb_face_reference_blob(alone.get())));
}

std::optional<SystemFont> system_font_for(char32_t character, FontLook look,
                                          const std::string& language) {
    static std::mutex mutex;
    static std::map<std::tuple<char32_t, FontLook, std::string>, std::optional<SystemFont>> known;
    const std::lock_guard lock(mutex);
    // A search that finds nothing is remembered too, so a character that no font has costs only
    // one walk through them.
    const auto [entry, is_new] = known.try_emplace({character, look, language});
    if (is_new) entry->second = find_font(character, look, language);
    return entry->second;
}

}  // namespace orvan::pdfobj
