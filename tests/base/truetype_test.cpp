/*
 * Holds the program's font code against FreeType. One test compares the lengths that Font reads
 * from a complete font, another lets FreeType open a small font built by make_font and looks at
 * its letters. Face owns the FreeType objects for this; good() must be checked before the face is
 * used, since a failed load leaves it null.
 */
#include "base/fonts/truetype.h"

#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "base/fonts/dejavu.h"
#include "base/fonts/outline_font.h"

namespace orvan::fonts {
namespace {

// FreeType is the judge: it must see the same letters.
class Face {
  public:
    // FreeType does not copy the bytes, so the file must stay alive as long as this object.
    explicit Face(ByteView file) {
        FT_Init_FreeType(&library_);
        error_ =
            FT_New_Memory_Face(library_, file.data(), static_cast<FT_Long>(file.size()), 0, &face_);
    }
    // Closing the library also frees the faces opened with it.
    ~Face() { FT_Done_FreeType(library_); }
    bool good() const { return error_ == 0; }
    FT_Face operator->() const { return face_; }

    // Advance and all outline points of a character's glyph.
    std::vector<FT_Pos> shape(char32_t character) const {
        return glyph_shape(FT_Get_Char_Index(face_, character));
    }
    std::vector<FT_Pos> glyph_shape(FT_UInt glyph) const {
        // Without scaling the numbers are in font units and no size has to be set first. A glyph
        // that does not load gives an empty list, on which at(0) throws.
        if (FT_Load_Glyph(face_, glyph, FT_LOAD_NO_SCALE) != 0) return {};
        std::vector<FT_Pos> numbers{face_->glyph->metrics.horiAdvance};
        const FT_Outline& outline = face_->glyph->outline;
        for (int i = 0; i < outline.n_points; ++i) {
            numbers.push_back(outline.points[i].x);
            numbers.push_back(outline.points[i].y);
        }
        return numbers;
    }

  private:
    FT_Library library_ = nullptr;
    FT_Face face_ = nullptr;
    FT_Error error_ = 0;
};

TEST(TrueType, ReadsLengthsAsFreeTypeDoes) {
    const Font font(dejavu_sans());
    const Face judge(dejavu_sans());
    ASSERT_TRUE(judge.good());
    EXPECT_EQ(font.metrics().units_per_em, 2048);
    EXPECT_EQ(font.metrics().ascender, judge->ascender);
    EXPECT_EQ(font.metrics().descender, judge->descender);
    for (std::uint16_t glyph = 0; glyph < font.glyph_count(); glyph += 7) {
        ASSERT_EQ(font.advance(glyph), judge.glyph_shape(glyph).at(0)) << glyph;
    }
    // Glyphs count from 0, so the count itself is the first number without a glyph.
    EXPECT_EQ(font.advance(font.glyph_count()), std::nullopt);
}

TEST(TrueType, RefusesWhatIsNoFont) {
    EXPECT_THROW(Font({}), FontError);
    EXPECT_THROW(Font(as_bytes("%PDF-1.7")), FontError);
}

TEST(OutlineFont, DrawsItsLettersWhereverItIsLoaded) {
    const LetterOutline triangle{U'đ', {600, GlyphOutline({{{0, 0}, {500, 0}, {250, 750}}})}};
    const LetterOutline blank{U' ', {250, {}}};
    const Bytes file = make_font({blank, triangle});
    const Face face(file);
    ASSERT_TRUE(face.good());
    // A blank has no points, so its shape is the advance alone.
    EXPECT_EQ(face.shape(U' '), std::vector<FT_Pos>{250});
    // Loads the glyph into the slot of the face, which the following lines read.
    FT_Load_Char(face.operator->(), U'đ', FT_LOAD_NO_SCALE);
    FT_BBox box;
    // The box spans all points of the outline: here the corners of the triangle, 500 wide and 750
    // high.
    FT_Outline_Get_CBox(&face->glyph->outline, &box);
    EXPECT_EQ(face->glyph->metrics.horiAdvance, 600);
    EXPECT_EQ((std::vector{box.xMin, box.yMin, box.xMax, box.yMax}),
              (std::vector<FT_Pos>{0, 0, 500, 750}));
    // FreeType answers 0 for a character that the font lacks.
    EXPECT_EQ(FT_Get_Char_Index(face.operator->(), U'x'), 0u);
}

}  // namespace
}  // namespace orvan::fonts
