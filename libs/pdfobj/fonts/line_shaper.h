#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/text_order.h"
#include "shaping_face.h"
#include "system_fonts.h"

namespace orvan::pdfobj {

// Lays out lines in one face, with the letters that it lacks from the program's other faces and the
// computer's fonts.
class LineShaper {
  public:
    // The file outlives this object.
    LineShaper(ByteView file, EmSize em, FontLook look, bool uses_system_fonts);

    struct Letter {
        std::size_t face = 0;
        ShapedLetter shape;
        auto operator<=>(const Letter&) const = default;
    };
    // As they stand from left to right. What no font has is drawn as the face's ".notdef".
    std::vector<Letter> shape(std::u32string line);

    bool covers(char32_t character);
    const ShapingFace& face(std::size_t index) const { return faces_[index]; }

  private:
    // Of one direction, script and font.
    struct Piece {
        std::size_t begin = 0, end = 0, face = 0;
        int script = 0;  // 0: as what is around it
    };
    std::vector<Piece> pieces_of(std::u32string_view line, const DirectedPart& part);
    std::optional<std::size_t> face_of(char32_t character);
    std::optional<std::size_t> find_face(char32_t character);
    void add_own_faces();

    const EmSize em_;
    const FontLook look_;
    const bool uses_system_fonts_;
    bool has_own_faces_ = false;
    std::string language_;
    std::vector<ShapingFace> faces_;
    std::unordered_map<char32_t, std::optional<std::size_t>> face_of_;
};

}  // namespace orvan::pdfobj
