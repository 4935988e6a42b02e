/*
 * Answers questions about one font program through a FreeType face of its own: outlines, names,
 * CIDs and character maps. The face carries state between calls: loading a glyph overwrites the
 * last outline, and choosing a character map changes which one FreeType asks, so lookups by code
 * choose their map first. Glyph 0 stands for a failed lookup as well as for the missing glyph.
 */
#include "font_face.h"

#include <algorithm>
#include <string_view>

#include FT_CID_H
#include FT_FONT_FORMATS_H

namespace orvan::pdfobj {

FontFace::FontFace(ByteView program) {
    if (FT_Init_FreeType(&library_) != 0) {
        library_ = nullptr;
        return;
    }
    // FreeType does not copy the program: its bytes must live as long as this object.
    if (FT_New_Memory_Face(library_, program.data(), static_cast<FT_Long>(program.size()), 0,
                           &face_) != 0) {
        face_ = nullptr;
    }
}

FontFace::~FontFace() {
    // This frees the face too, which must not be done a second time.
    if (library_) FT_Done_FreeType(library_);
}

bool FontFace::has_cids() const {
    FT_Bool keyed = 0;
    return FT_Get_CID_Is_Internally_CID_Keyed(face_, &keyed) == 0 && keyed;
}

// FreeType takes the glyphs of bare CFF data by their CIDs, those in an OpenType font by their
// numbers.
bool FontFace::is_loaded_by_cid() const {
    const char* format = FT_Get_Font_Format(face_);
    return !FT_IS_SFNT(face_) && format && std::string_view(format) == "CFF" && has_cids();
}

// Coordinates are in font units and without hinting, so that they can be compared exactly. The
// outline lies in the face's glyph slot and lasts until the next glyph is loaded; null stands for
// a failed load and for a glyph without points.
const FT_Outline* FontFace::outline(FT_UInt glyph) const {
    constexpr int plain = FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP;
    if (glyph != 0 && is_loaded_by_cid()) {
        glyph = cid(glyph);
        // Loading CID 0 would bring the missing glyph in place of this one.
        if (glyph == 0) return nullptr;
    }
    if (FT_Load_Glyph(face_, glyph, plain) != 0) return nullptr;
    const FT_Outline& outline = face_->glyph->outline;
    return outline.n_points > 0 ? &outline : nullptr;
}

FT_UInt FontFace::glyph_of_cid(FT_UInt wanted) const {
    // Filled by the first call and kept for later ones.
    if (glyph_by_cid_.empty()) {
        for (FT_Long i = 0; i < face_->num_glyphs; ++i) {
            const auto glyph = static_cast<FT_UInt>(i);
            glyph_by_cid_.emplace(cid(glyph), glyph);
        }
    }
    const auto found = glyph_by_cid_.find(wanted);
    return found == glyph_by_cid_.end() ? 0 : found->second;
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

FontFace::Map FontFace::characters() const {
    if (FT_Select_Charmap(face_, FT_ENCODING_UNICODE) != 0) return {};
    return read_chosen_map(0x10FFFF);
}

std::vector<FontFace::Map> FontFace::maps() const {
    std::vector<Map> maps;
    for (int i = 0; i < face_->num_charmaps; ++i) {
        if (FT_Set_Charmap(face_, face_->charmaps[i]) == 0) maps.push_back(read_chosen_map(0xFFFE));
    }
    return maps;
}

FontFace::Map FontFace::read_chosen_map(FT_ULong last_code) const {
    Map map;
    FT_UInt glyph = 0;
    // FreeType gives the codes in rising order and sets the glyph to 0 after the last.
    for (FT_ULong code = FT_Get_First_Char(face_, &glyph); glyph != 0 && code <= last_code;
         code = FT_Get_Next_Char(face_, code, &glyph))
        map.emplace_back(static_cast<char32_t>(code), glyph);
    return map;
}

std::vector<FT_UInt> FontFace::glyphs_in_all_maps(FT_ULong code) const {
    std::vector<FT_UInt> glyphs;
    for (int i = 0; i < face_->num_charmaps; ++i) {
        if (FT_Set_Charmap(face_, face_->charmaps[i]) != 0) continue;
        // A map without this code adds a 0, so the result can hold zeros and repeats.
        glyphs.push_back(FT_Get_Char_Index(face_, code));
    }
    return glyphs;
}

bool same_outline(const FontFace& a, FT_UInt glyph_a, const FontFace& b, FT_UInt glyph_b) {
    const FT_Outline* drawn_a = a.outline(glyph_a);
    const FT_Outline* drawn_b = b.outline(glyph_b);
    // Two glyphs that draw nothing count as the same. The faces must be two objects: in one, the
    // second load would overwrite the first outline.
    if (drawn_a == nullptr || drawn_b == nullptr) return drawn_a == drawn_b;
    const FT_Outline& x = *drawn_a;
    const FT_Outline& y = *drawn_b;
    // The counts come first, as the comparisons behind them take the second array to be as long as
    // the first.
    return x.n_points == y.n_points && x.n_contours == y.n_contours &&
           std::equal(
               x.points, x.points + x.n_points, y.points,
               [](const FT_Vector& p, const FT_Vector& q) { return p.x == q.x && p.y == q.y; }) &&
           std::equal(x.tags, x.tags + x.n_points, y.tags) &&
           std::equal(x.contours, x.contours + x.n_contours, y.contours);
}

}  // namespace orvan::pdfobj
