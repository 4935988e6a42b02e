/*
 * Finds the glyph for a one-byte code of a simple font. The constructor reads the font's
 * dictionary once: its kind, flags, base encoding and the names given to single codes. After that,
 * glyph() sends TrueType fonts through the character maps of the program, and others by glyph name
 * first. A lookup in a map makes it the current one of the shared face and leaves it so, although
 * the methods are const.
 */
#include "code_glyphs.h"

#include "../structure/dictionary_parts.h"

namespace orvan::pdfobj {

CodeGlyphs::CodeGlyphs(QPDFObjectHandle font, const FontFace& face) : face_(face) {
    is_true_type_ = font.getKey("/Subtype").isNameAndEquals("/TrueType");
    // Without flags the font counts as symbolic, which is what 4 says; 32 says the opposite.
    const auto flags = static_cast<unsigned>(
        number_of(entry_of(font.getKey("/FontDescriptor"), "/Flags")).value_or(4));
    is_symbolic_ = (flags & 4) != 0;
    is_plain_ = (flags & 32) != 0;
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    QPDFObjectHandle base = encoding.isDictionary() ? encoding.getKey("/BaseEncoding") : encoding;
    has_encoding_ = true;
    if (base.isNameAndEquals("/WinAnsiEncoding")) {
        encoding_ = BaseEncoding::Windows;
    } else if (base.isNameAndEquals("/MacRomanEncoding")) {
        encoding_ = BaseEncoding::Mac;
    } else {
        // Programs of the other kind have an encoding of their own.
        has_encoding_ = base.isNameAndEquals("/StandardEncoding") ||
                        (is_true_type_ && (encoding.isDictionary() || !is_symbolic_));
    }
    names_ = read_glyph_names(encoding);
}

char32_t CodeGlyphs::character(std::uint8_t code) const {
    // A name given to this very code goes before the base encoding, even if it leads to no
    // character.
    const auto named = names_.find(code);
    if (named != names_.end()) return character_of_glyph_name(named->second);
    if (!has_encoding_) return 0;
    const char32_t character = character_of_code(encoding_, code);
    // Fonts need not have the same blank and the same hyphen twice.
    if (character == 0xA0) return ' ';
    if (character == 0xAD) return '-';
    // Control characters count as no character.
    return character >= ' ' ? character : 0;
}

// Goes by platform and encoding: 3 and 1 for Unicode, 1 and 0 for Mac, 3 and 0 for Symbol. Only
// for Unicode another map will do, the last one that FreeType takes for Unicode.
FT_CharMap CodeGlyphs::find(Map map) const {
    const int platform = map == Map::Mac ? 1 : 3;
    const int encoding = map == Map::Unicode ? 1 : 0;
    FT_CharMap other = nullptr;
    for (int i = 0; i < face_.get()->num_charmaps; ++i) {
        FT_CharMap found = face_.get()->charmaps[i];
        if (found->platform_id == platform && found->encoding_id == encoding) return found;
        if (found->encoding == FT_ENCODING_UNICODE) other = found;
    }
    return map == Map::Unicode ? other : nullptr;
}

std::uint32_t CodeGlyphs::in(Map map, FT_ULong code) const {
    FT_CharMap found = find(map);
    if (found == nullptr || FT_Set_Charmap(face_.get(), found) != 0) return 0;
    return FT_Get_Char_Index(face_.get(), code);
}

// Symbol fonts often put their codes into a private row. Code 0x41 is tried as 0x0041, 0xF041,
// 0xF141 and 0xF241, and the first that has a glyph wins.
std::uint32_t CodeGlyphs::symbol(std::uint8_t code) const {
    for (const std::uint32_t row : {0x0000, 0xF000, 0xF100, 0xF200})
        if (const std::uint32_t glyph = in(Map::Symbol, row + code)) return glyph;
    return 0;
}

std::uint32_t CodeGlyphs::glyph(std::uint8_t code) const {
    return is_true_type_ ? glyph_of_true_type(code) : glyph_by_name(code);
}

std::uint32_t CodeGlyphs::glyph_by_name(std::uint8_t code) const {
    const auto named = names_.find(code);
    if (named != names_.end()) {
        const FT_UInt glyph =
            FT_Get_Name_Index(face_.get(), const_cast<char*>(named->second.c_str()));
        // Glyph 0 is the right answer when .notdef was asked for. For other names it means that
        // the program lacks the name, and the character is tried next.
        if (glyph != 0 || named->second == ".notdef") return glyph;
    }
    const char32_t meant = character(code);
    if (meant != 0) return face_.glyph_by_character(meant);
    // The program's own encoding counts only where the document gives neither a name nor a base.
    return named == names_.end() && !has_encoding_ ? face_.glyph_by_code(code) : 0;
}

std::uint32_t CodeGlyphs::glyph_of_true_type(std::uint8_t code) const {
    // By what a code means, if the font says it is nonsymbolic, or has Windows or Mac encoding
    // with no names of its own. Otherwise the bare code is looked up.
    const bool goes_by_characters =
        is_plain_ || (has_encoding_ && encoding_ != BaseEncoding::Standard && names_.empty());
    if (goes_by_characters) {
        const char32_t meant = character(code);
        std::uint32_t glyph = 0;
        if (has(Map::Unicode)) {
            // A code without a known character is taken for a character itself.
            glyph = in(Map::Unicode, meant != 0 ? meant : code);
        } else if (has(Map::Symbol) && (!is_plain_ || !has(Map::Mac))) {
            glyph = symbol(code);
        } else if (has(Map::Mac)) {
            // The Mac map wants Mac codes, so the table is searched backwards for one with the
            // same character: é is 0xE9 in Windows encoding and is found at 0x8E.
            for (unsigned mac = 0; mac < 256 && meant != 0 && glyph == 0; ++mac) {
                const auto byte = static_cast<std::uint8_t>(mac);
                if (character_of_code(BaseEncoding::Mac, byte) == meant) glyph = in(Map::Mac, mac);
            }
            if (meant == 0) glyph = in(Map::Mac, code);
        }
        const auto named = names_.find(code);
        // The last resort, for programs that carry names of their glyphs.
        if (glyph == 0 && named != names_.end() && FT_HAS_GLYPH_NAMES(face_.get())) {
            glyph = FT_Get_Name_Index(face_.get(), const_cast<char*>(named->second.c_str()));
        }
        return glyph;
    }
    if (const std::uint32_t glyph = symbol(code)) return glyph;
    if (const std::uint32_t glyph = in(Map::Mac, code)) return glyph;
    // A font with one of these maps has given its answer: the code has no glyph. Only without them
    // are other ways tried.
    if (has(Map::Symbol) || has(Map::Mac)) return 0;
    if (const std::uint32_t glyph = face_.glyph_by_character(code)) return glyph;
    // With no map at all the code is the glyph number.
    return face_.get()->num_charmaps == 0 ? code : 0;
}

}  // namespace orvan::pdfobj
