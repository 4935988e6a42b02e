#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "code_space.h"
#include "drawn_letter.h"

namespace orvan::pdfobj {

class FontFace;

// Widths of the letters in fonts that viewers bring along, which documents need not tell: in ems.
using StandardWidth = std::function<double(const std::string& font_name, char32_t character)>;

// Texts have no ligatures, and one kind of blank.
std::u32string spelled_out(const std::u32string& text);

// What the bytes of a content stream mean in one font, and how to write letters in it.
class FontCodes {
  public:
    FontCodes(QPDFObjectHandle font, const StandardWidth& standard_width);
    // With what the program draws: then it is known of every font where its letters stand.
    FontCodes(QPDFObjectHandle font, DrawnLetters drawn);
    ~FontCodes();

    // False for vertical and rare encodings, unless the program was asked how it draws them: nobody
    // knows where their letters end.
    bool is_known() const { return code_size_ > 0 || drawn_; }
    std::size_t code_size() const { return code_size_; }  // in bytes; 0 when they differ
    // In bytes, of the code that these begin with. They are not empty.
    std::size_t first_code_size(std::string_view bytes) const;

    // Whether the letters stand below each other: widths then lead upwards.
    bool is_vertical() const { return is_vertical_; }

    // Word spacing goes with this code, whatever it draws.
    bool is_word_space(std::uint32_t code) const { return code_size_ == 1 && code == ' '; }

    // Decomposed ligatures and the like count as several characters. Empty when nobody can tell.
    const std::u32string& text(std::uint32_t code) const;

    // What a letter stands for that has no text here.
    void learn_text(std::uint32_t code, char32_t character);

    double width(std::uint32_t code) const;  // in ems

    // Where the letter leaves ink, in ems from its origin; none for what draws nothing, or when the
    // font has no program and nobody asked how it is drawn.
    std::optional<Rect> ink(std::uint32_t code) const;

    // Where a letter belongs that leaves no ink: what lies over a scan to be found and copied, and
    // letters that this computer has no font for.
    Rect room(std::uint32_t code) const;

    // How to write a character, or several that one letter stands for ("fi"), so that they can be
    // seen and are read as what they are. Fonts that were cut down often go on listing letters that
    // they no longer have.
    std::optional<std::uint32_t> code_of(std::u32string_view text) const;
    static constexpr std::size_t longest_text = 3;  // that is worth asking for

    const std::string& name() const { return name_; }  // with the tag of a subset
    bool has_program() const { return has_program_; }  // otherwise viewers bring the font along

  private:
    void read(QPDFObjectHandle font, const StandardWidth& standard_width);
    const DrawnLetter& drawn(std::uint32_t code) const;
    void read_composite(QPDFObjectHandle font);
    // A composite font numbers its letters: widths and outlines go by these numbers.
    std::uint32_t cid_of(std::uint32_t code) const;
    void read_simple(QPDFObjectHandle font, const StandardWidth& standard_width);
    void read_encoding(QPDFObjectHandle font);
    void read_texts(QPDFObjectHandle program);
    void read_texts_of_program();
    bool has_even_capitals() const;
    std::unordered_map<std::uint32_t, std::u32string> texts_of_glyphs();
    std::optional<std::uint32_t> code_of_joined(char32_t form) const;
    bool has_room(std::uint32_t code) const;
    bool is_filler(double width) const;
    bool draws(std::uint32_t code) const;
    bool is_empty(std::uint32_t code) const;
    std::vector<std::uint32_t> glyphs_of(std::uint32_t code) const;

    std::string name_;
    std::size_t code_size_ = 0;
    bool is_composite_ = false;
    std::unordered_map<std::uint32_t, std::u32string> texts_;
    std::unordered_multimap<std::u32string, std::uint32_t> codes_;  // made from the texts
    std::unordered_map<std::uint32_t, std::uint32_t> cids_;         // empty: the codes themselves
    std::unordered_map<std::uint32_t, double> widths_;
    double default_width_ = 0;

    // For the question whether there is anything to draw:
    std::unordered_map<std::uint32_t, std::string> glyph_names_;
    QPDFObjectHandle drawings_ = QPDFObjectHandle::newNull();  // of a Type 3 font
    Bytes glyph_by_cid_;         // two bytes each; empty: the same numbers
    bool has_cids_ = true;       // the program may number its glyphs itself
    bool is_true_type_ = false;  // with single-byte codes
    bool has_program_ = false;
    Bytes program_;
    std::unique_ptr<FontFace> face_;
    mutable std::unordered_map<std::uint32_t, bool> has_drawing_;

    DrawnLetters drawn_;  // null: nobody was asked
    std::optional<CodeSpace> space_;
    bool knows_cids_ = true;
    bool is_vertical_ = false;
    mutable std::unordered_map<std::uint32_t, DrawnLetter> drawn_letters_;
};

}  // namespace orvan::pdfobj
