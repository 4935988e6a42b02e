#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace orvan::pdfobj {

// A font program opened with FreeType; looks into the given bytes. Each one brings a library of its
// own, as these serve one thread at a time.
class FontFace {
  public:
    explicit FontFace(ByteView program);
    ~FontFace();
    FontFace(const FontFace&) = delete;
    FontFace& operator=(const FontFace&) = delete;

    bool good() const { return face_ != nullptr; }
    FT_Face get() const { return face_; }

    // The outline of a glyph, unscaled and without hints; null when it has none.
    const FT_Outline* outline(FT_UInt glyph) const;

    bool has_cids() const;
    FT_UInt glyph_of_cid(FT_UInt cid) const;      // 0 when there is none
    std::string glyph_name(FT_UInt glyph) const;  // empty when it has none
    FT_UInt cid(FT_UInt glyph) const;

    // The program's own encoding of single bytes; 0 for a code that it lacks.
    FT_UInt glyph_by_code(FT_ULong code) const;
    FT_UInt glyph_by_character(FT_ULong character) const;
    // Codes, ascending, with their glyphs.
    using Map = std::vector<std::pair<char32_t, FT_UInt>>;
    Map characters() const;         // all that it has
    std::vector<Map> maps() const;  // what each of its maps says of the codes of two bytes
    std::vector<FT_UInt> glyphs_in_all_maps(FT_ULong code) const;

  private:
    FT_UInt glyph_in(FT_Encoding encoding, FT_ULong code) const;
    Map read_chosen_map(FT_ULong last_code) const;

    bool is_loaded_by_cid() const;

    FT_Library library_ = nullptr;
    FT_Face face_ = nullptr;
    mutable std::unordered_map<FT_UInt, FT_UInt> glyph_by_cid_;  // read when first asked for
};

// Whether two glyphs are drawn alike, also when neither draws anything.
bool same_outline(const FontFace& a, FT_UInt glyph_a, const FontFace& b, FT_UInt glyph_b);

}  // namespace orvan::pdfobj
