#include "similar_faces.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>

#include "base/fonts/dejavu.h"
#include "pdfobj/carried_font.h"
#include "pdfobj/fonts/shaping_face.h"
#include "pdfobj/fonts/system_fonts.h"
#include "text/letters/text_style.h"

namespace orvan::pdf {

namespace {

struct OwnFace {
    ByteView (*program)();
    const char* name;
};
constexpr OwnFace own_faces[] = {{fonts::dejavu_sans, "DejaVuSans"},
                                 {fonts::dejavu_sans_bold, "DejaVuSans-Bold"},
                                 {fonts::dejavu_serif, "DejaVuSerif"},
                                 {fonts::dejavu_serif_bold, "DejaVuSerif-Bold"},
                                 {fonts::dejavu_sans_mono, "DejaVuSansMono"},
                                 {fonts::dejavu_sans_mono_bold, "DejaVuSansMono-Bold"},
                                 {fonts::dejavu_sans_light, "DejaVuSans-ExtraLight"}};

// All letters of a typewriter are as wide as each other.
bool is_typewritten(const pdfobj::FontCodes& font) {
    const auto narrow = font.code_of(U"i");
    const auto wide = font.code_of(U"m");
    if (narrow && wide) return std::abs(font.width(*narrow) - font.width(*wide)) < 0.01;
    return is_typewriter_font_name(font.name());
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
    const double usual = is_typewritten(font)              ? 0.43
                         : is_serif_font_name(font.name()) ? 0.45
                                                           : 0.52;
    return usual / own.box("x").top;
}

// Descriptions of fonts are often wrong about this: without serifs, one of these upright letters is
// a mere stroke, though another may have a tail.
bool has_serifs(const pdfobj::FontCodes& font, const FontFlags& flags) {
    const double widest_stroke = flags.bold ? 0.33 : 0.24;  // of its height
    bool is_drawn = false;
    for (const char32_t letter : std::u32string_view(flags.italic ? U"" : U"ilI")) {
        const std::optional<Rect> ink = ink_of(font, letter);
        if (!ink || ink->top <= 0) continue;
        if (ink->width() <= widest_stroke * ink->top) return false;
        is_drawn = is_drawn || letter != U'I';  // some have them there alone
    }
    return is_drawn || flags.serif || is_serif_font_name(font.name());
}

// The strokes of the program's own faces are 0.12 and 0.06 of their letters' height: whether the
// light one is nearer.
bool is_light(const pdfobj::FontCodes& font) {
    for (const char32_t letter : std::u32string_view(U"lIi")) {
        const std::optional<Rect> ink = ink_of(font, letter);
        if (ink && ink->top > 0) return ink->width() < 0.09 * ink->top;
    }
    return false;
}

using Letters = std::initializer_list<std::pair<char32_t, char32_t>>;  // from the first to the last
constexpr Letters small_letters{{U'a', U'z'}, {U'\u0430', U'\u044F'}};
constexpr Letters digits{{U'0', U'9'}};

// How much wider its letters are than those of the program's own font. None when it has too few.
std::optional<double> relative_width(const pdfobj::FontCodes& font, const pdfobj::CarriedFont& own,
                                     Letters letters, std::size_t fewest) {
    double width = 0;
    double own_width = 0;
    std::size_t count = 0;
    for (const auto& [first, last] : letters) {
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

constexpr int em = 1000;

std::string plain_name(const pdfobj::FontCodes& font) {
    std::string name = normalize_font_name(font.name());
    if (name.ends_with(stand_in_mark)) name.resize(name.size() - stand_in_mark.size());
    return name;
}

// Whether two fonts have the same design, or one was made to take the other's place: then all of
// their letters are as wide and as high. Names tell less, as every maker has his own.
bool has_same_letters(const pdfobj::FontCodes& font, const pdfobj::ShapingFace& face,
                      bool has_name) {
    constexpr double most_width = 0.01;  // in ems, by which they differ
    constexpr double most_height = 0.025;
    constexpr int all_letters = 210;
    double widths = 0;
    double heights = 0;
    int count = 0;
    int drawn = 0;
    for (const auto& [first, last] :
         {std::pair(U'0', U'9'), std::pair(U'A', U'Z'), std::pair(U'a', U'z'),
          std::pair(U'\u0391', U'\u03C9'), std::pair(U'\u0410', U'\u044F'),
          std::pair(U'\u05D0', U'\u05EA')}) {
        for (char32_t letter = first; letter <= last; ++letter) {
            const std::u32string_view text(&letter, 1);
            const auto code = font.code_of(text);
            if (!code || face.glyph(letter) == 0) continue;
            const std::vector<pdfobj::ShapedLetter> shaped = face.shape(text, 0, 1, false);
            if (shaped.size() != 1 || shaped[0].parts.size() != 1) continue;
            widths += std::abs(font.width(*code) - shaped[0].advance / double{em});
            ++count;
            if (widths > most_width * all_letters) return false;
            const std::optional<Rect> ink = ink_of(font, letter);
            const auto height = face.height_of(shaped[0].parts[0]);
            if (!ink || !height) continue;
            heights += std::abs(ink->top - height->second / double{em});
            ++drawn;
        }
    }
    if (count == 0) return has_name;
    return widths <= most_width * count && heights <= most_height * drawn;
}

bool can_write(const pdfobj::ShapingFace& face, std::u32string_view text) {
    return std::ranges::all_of(text, [&](char32_t c) { return c <= ' ' || face.glyph(c) != 0; });
}

ByteView program_of(const pdfobj::SystemFont& font) {
    static std::mutex mutex;
    static std::map<std::pair<std::string, unsigned>, Bytes> loaded;
    const std::lock_guard lock(mutex);
    const auto [entry, is_new] = loaded.try_emplace({font.path, font.index});
    if (is_new) entry->second = pdfobj::font_program(font);
    return entry->second;
}

}  // namespace

CarriedFace carried_face(FallbackClass font, bool is_italic) {
    const OwnFace& own = own_faces[static_cast<std::size_t>(font)];
    CarriedFace face{.program = own.program(), .name = own.name, .is_bold = is_bold(font)};
    if (is_italic) {
        face.name += face.is_bold ? "Italic" : "-Italic";
        face.is_italic = true;
        face.slant = slant_of_italics;
    }
    return face;
}

std::optional<CarriedFace> same_design(const pdfobj::FontCodes& font, const FontFlags& has,
                                       const FontFlags& wanted, std::u32string_view text) {
    constexpr pdfobj::EmSize size{em, em};
    for (const FallbackClass plain :
         {FallbackClass::Sans, FallbackClass::Serif, FallbackClass::SansMono}) {
        const CarriedFace own = carried_face(with_weight(plain, has.bold));
        const bool has_name = plain_name(font) == own.name;
        // All typewriters have letters of one width.
        if (!has_name && !font.has_program() && is_typewritten(font)) continue;
        const pdfobj::ShapingFace letters(own.program, size);
        if (!has.italic && can_write(letters, text) && has_same_letters(font, letters, has_name))
            return carried_face(with_weight(plain, wanted.bold));
    }
    const std::vector<pdfobj::SystemFace>& faces = pdfobj::system_faces_like(plain_name(font));
    for (const pdfobj::SystemFace& face : faces) {
        if (face.is_bold != has.bold || face.is_italic != has.italic) continue;
        const pdfobj::ShapingFace letters(face.file.path, face.file.index, size);
        if (!can_write(letters, text) ||
            !has_same_letters(font, letters, pdfobj::is_name_of(face, plain_name(font))))
            continue;
        const auto styled = std::ranges::find_if(faces, [&](const pdfobj::SystemFace& other) {
            return other.family == face.family && other.is_bold == wanted.bold &&
                   other.is_italic == wanted.italic;
        });
        const pdfobj::SystemFace& best = styled == faces.end() ? face : *styled;
        return CarriedFace{program_of(best.file), best.name, best.is_bold, best.is_italic};
    }
    return std::nullopt;
}

std::optional<double> relative_weight(const pdfobj::FontCodes& font,
                                      const pdfobj::FontCodes& other) {
    // Letters that are hardly more than one stroke. With serifs, they are as wide in every weight.
    for (const char32_t letter : std::u32string_view(U"lIi.")) {
        const std::optional<Rect> ink = ink_of(font, letter);
        const std::optional<Rect> other_ink = ink_of(other, letter);
        if (!ink || !other_ink || other_ink->width() <= 0) continue;
        const bool is_stroke = letter == '.' || ink->width() < 0.33 * ink->top;
        if (is_stroke) return ink->width() / other_ink->width();
    }
    return std::nullopt;
}

// The bold face follows the plain one.
FallbackClass with_weight(FallbackClass font, bool bold) {
    return static_cast<FallbackClass>((static_cast<int>(font) & ~1) | int{bold});
}

bool is_bold(FallbackClass font) {
    return (static_cast<int>(font) & 1) != 0;
}

FallbackClass similar_fallback(const pdfobj::FontCodes& font, const FontFlags& flags) {
    const FallbackClass plain = is_typewritten(font)      ? FallbackClass::SansMono
                                : has_serifs(font, flags) ? FallbackClass::Serif
                                                          : FallbackClass::Sans;
    const bool is_thin = plain == FallbackClass::Sans && !flags.bold && is_light(font);
    return is_thin ? FallbackClass::SansLight : with_weight(plain, flags.bold);
}

std::optional<Percent> similar_size(const pdfobj::FontCodes& other, FallbackClass font,
                                    bool is_number) {
    const CarriedFace face = carried_face(font);
    const pdfobj::CarriedFont own(face.program, face.name);
    const double height = relative_height(other, own);
    // Fonts that the content itself draws may count in any unit: nobody knows how large a letter
    // of another one would have to be.
    const double rough_width = relative_width(other, own, small_letters, 1).value_or(1);
    if (rough_width < 0.2 || rough_width > 5) return std::nullopt;
    constexpr std::size_t fewest = 5;  // that say something about the others
    const double full_width = relative_width(other, own, small_letters, fewest).value_or(height);
    // All the way to their width, letters would look pressed together. Columns need it.
    const double near_width = is_typewritten(other) ? full_width : std::sqrt(height * full_width);
    const double width =
        is_number ? relative_width(other, own, digits, 1).value_or(near_width) : near_width;
    const auto percent = [](double part) {
        return static_cast<int>(std::lround(100 * std::clamp(part, 0.7, 1.15)));
    };
    return Percent{percent(width), percent(height)};
}

}  // namespace orvan::pdf
