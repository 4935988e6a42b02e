#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string_view>

#include "../bytes.h"

namespace orvan::fonts {

class FontError : public std::runtime_error {
  public:
    enum class Kind { NotAFont, NoUnitsPerEm };
    FontError(Kind kind, const char* text) : std::runtime_error(text), kind_(kind) {}
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

// Lengths in font units, units_per_em to the em.
struct Metrics {
    std::uint16_t units_per_em = 0;      // never 0
    std::array<std::int16_t, 4> bbox{};  // xMin yMin xMax yMax around all glyphs
    std::int16_t ascender = 0;
    std::int16_t descender = 0;
    std::int16_t cap_height = 0;
    float italic_angle = 0;  // degrees, negative for letters that lean right
    bool fixed_pitch = false;
    bool bold = false;
    bool serif = false;
};

// Bytes of a font file. Reading beyond their end gives zeros, which every table understands as
// "nothing there"; so a damaged font gives wrong letters at worst.
class Table {
  public:
    Table() = default;
    explicit Table(ByteView bytes) : bytes_(bytes) {}

    std::size_t size() const { return bytes_.size(); }
    ByteView bytes() const { return bytes_; }
    std::uint8_t u8(std::size_t at) const { return at < size() ? bytes_[at] : 0; }
    std::uint16_t u16(std::size_t at) const {
        return static_cast<std::uint16_t>(u8(at) << 8 | u8(at + 1));
    }
    std::int16_t i16(std::size_t at) const { return static_cast<std::int16_t>(u16(at)); }
    std::uint32_t u32(std::size_t at) const { return std::uint32_t{u16(at)} << 16 | u16(at + 2); }
    // What of the wanted part is there.
    Table part(std::size_t begin, std::size_t length = std::string_view::npos) const;

  private:
    ByteView bytes_;
};

// A font file, TrueType or OpenType, for reading; of a collection the first face. It looks into the
// given bytes, which must outlive it.
class Font {
  public:
    // Throws FontError for what is no font.
    explicit Font(ByteView file);

    const Metrics& metrics() const { return metrics_; }
    std::uint16_t glyph_count() const { return glyph_count_; }

    // The horizontal advance in font units; none for a glyph that the font does not have.
    std::optional<std::uint16_t> advance(std::uint16_t glyph) const;

    // Empty when the font has no such table.
    Table table(std::string_view tag) const;

  private:
    void read_metrics();

    Table file_;
    std::size_t directory_ = 0;
    std::uint16_t glyph_count_ = 0;
    std::uint16_t long_metrics_ = 0;
    Table advances_;
    Metrics metrics_;
};

struct CharacterGlyph {
    char32_t character = 0;
    std::uint16_t glyph = 0;  // 0: the font lacks the character
    bool operator==(const CharacterGlyph&) const = default;
};

}  // namespace orvan::fonts
