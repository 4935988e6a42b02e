#include "font_face.h"

#include FT_CID_H

namespace orvan::pdfobj {

FontFace::FontFace(ByteView program) {
    if (FT_Init_FreeType(&library_) != 0) {
        library_ = nullptr;
        return;
    }
    if (FT_New_Memory_Face(library_, program.data(), static_cast<FT_Long>(program.size()), 0,
                           &face_) != 0) {
        face_ = nullptr;
    }
}

FontFace::~FontFace() {
    if (library_) FT_Done_FreeType(library_);
}

bool FontFace::has_cids() const {
    FT_Bool keyed = 0;
    return FT_Get_CID_Is_Internally_CID_Keyed(face_, &keyed) == 0 && keyed;
}

std::string FontFace::glyph_name(FT_UInt glyph) const {
    char name[128] = {};
    if (!FT_HAS_GLYPH_NAMES(face_) || FT_Get_Glyph_Name(face_, glyph, name, sizeof name) != 0) {
        return {};
    }
    return name;
}

FT_UInt FontFace::cid(FT_UInt glyph) const {
    FT_UInt cid = 0;
    return FT_Get_CID_From_Glyph_Index(face_, glyph, &cid) == 0 ? cid : 0;
}

FT_UInt FontFace::glyph_in(FT_Encoding encoding, FT_ULong code) const {
    if (FT_Select_Charmap(face_, encoding) != 0) return 0;
    return FT_Get_Char_Index(face_, code);
}

FT_UInt FontFace::glyph_by_code(FT_ULong code) const {
    const FT_UInt glyph = glyph_in(FT_ENCODING_ADOBE_CUSTOM, code);
    return glyph != 0 ? glyph : glyph_in(FT_ENCODING_ADOBE_STANDARD, code);
}

FT_UInt FontFace::glyph_by_character(FT_ULong character) const {
    return glyph_in(FT_ENCODING_UNICODE, character);
}

std::vector<std::pair<char32_t, FT_UInt>> FontFace::characters() const {
    std::vector<std::pair<char32_t, FT_UInt>> characters;
    if (FT_Select_Charmap(face_, FT_ENCODING_UNICODE) != 0) return characters;
    FT_UInt glyph = 0;
    for (FT_ULong c = FT_Get_First_Char(face_, &glyph); glyph != 0;
         c = FT_Get_Next_Char(face_, c, &glyph))
        characters.emplace_back(static_cast<char32_t>(c), glyph);
    return characters;
}

std::vector<FT_UInt> FontFace::glyphs_in_all_maps(FT_ULong code) const {
    std::vector<FT_UInt> glyphs;
    for (int i = 0; i < face_->num_charmaps; ++i) {
        if (FT_Set_Charmap(face_, face_->charmaps[i]) != 0) continue;
        glyphs.push_back(FT_Get_Char_Index(face_, code));
    }
    return glyphs;
}

}  // namespace orvan::pdfobj
