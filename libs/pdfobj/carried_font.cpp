/*
 * Shapes text into letters, numbers each different letter with a two-byte code and makes a
 * TrueType font of them for the document. Shaper chooses a face for each character and lays out
 * the pieces; State keeps the letters by code, and the public methods work through both. Only
 * codes() and show() add letters, while width(), box() and covers() leave them alone. object() may
 * be called early, as it gives an empty dictionary to refer to, but embed() has to follow the last
 * show(), since cut() takes the letters known by then.
 */
#include "carried_font.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>

#include "base/fonts/dejavu.h"
#include "base/fonts/font_file.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "fonts/shaping_face.h"
#include "fonts/system_fonts.h"

namespace orvan::pdfobj {

namespace {

// Joined Arabic letters are characters of their own as well, by which other programs find the
// forms.
std::map<std::uint32_t, char32_t> joined_forms(const ShapingFace& face) {
    std::map<std::uint32_t, char32_t> forms;
    for (const auto& [first, last] : {std::pair{0xFB50, 0xFDFB}, std::pair{0xFE70, 0xFEFC}}) {
        for (int form = first; form <= last; ++form) {
            const auto character = static_cast<char32_t>(form);
            // Glyph 0 means that the face lacks the character. Where characters share a glyph, the
            // lowest one is kept.
            if (const std::uint32_t glyph = face.glyph(character)) forms.emplace(glyph, character);
        }
    }
    return forms;
}

EmSize em_size(const fonts::Metrics& metrics, CarriedFont::Proportions proportions) {
    // Rounded to whole units: 2048 units at a width of 0.9 make 1843.
    const auto scaled = [&](double part) {
        return static_cast<int>(std::lround(metrics.units_per_em * part));
    };
    return {scaled(proportions.width), scaled(proportions.height), proportions.slant};
}

bool is_arabic(char32_t c) {
    return c >= 0x600 && c < 0x700;
}

bool is_control(char32_t c) {
    return c < ' ' || (c >= 0x7F && c < 0xA0);
}

bool is_joiner(char32_t c) {
    return c == 0x200C || c == 0x200D;
}

bool is_kana(char32_t c) {
    return c >= 0x3040 && c <= 0x30FF;
}

// Gives 0 for what scripts share, such as blanks, digits and many accents, so that these do not
// split a piece.
int script_of(char32_t character) {
    const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), character);
    const bool is_shared = script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED;
    return is_shared ? 0 : static_cast<int>(script);
}

}  // namespace

// Lays out lines in one face, with the letters that it lacks from the program's other faces and the
// computer's fonts.
class CarriedFont::Shaper {
  public:
    // The file outlives this object.
    Shaper(ByteView file, EmSize em, FontLook look, bool uses_system_fonts)
        : em_(em), look_(look), uses_system_fonts_(uses_system_fonts) {
        // The carried face is always number 0. Faces are only appended, so the numbers in letters
        // and in face_of_ stay valid.
        faces_.emplace_back(file, em_);
    }

    // The comparison makes it a key for State::codes. The same shape from another face is another
    // letter.
    struct Letter {
        std::size_t face = 0;
        ShapedLetter shape;
        auto operator<=>(const Letter&) const = default;
    };
    // As they stand from left to right. What no font has is drawn as the face's ".notdef".
    std::vector<Letter> shape(std::u32string line) {
        std::ranges::replace_if(line, is_control, U' ');
        // Chinese and Japanese share characters, but not all of their shapes.
        if (language_.empty() && std::ranges::any_of(line, is_kana)) language_ = "ja";
        std::vector<Letter> letters;
        for (const DirectedPart& part : directed_parts(line)) {
            for (const Piece& piece : pieces_of(line, part)) {
                for (ShapedLetter& letter :
                     faces_[piece.face].shape(line, piece.begin, piece.end, part.runs_left)) {
                    letters.push_back({piece.face, std::move(letter)});
                }
            }
        }
        return letters;
    }

    // Control characters are drawn as blanks and joiners only steer their neighbours, so neither
    // needs a glyph.
    bool covers(char32_t character) {
        return is_control(character) || is_joiner(character) || face_of(character).has_value();
    }

    const ShapingFace& face(std::size_t index) const { return faces_[index]; }

  private:
    // Of one direction, script and font.
    struct Piece {
        std::size_t begin = 0, end = 0, face = 0;
        int script = 0;  // 0: as what is around it
    };

    // Walks in reading order and extends the last piece while the face stays the same and the
    // scripts do not clash. Latin "a", a blank and a Cyrillic letter in one face make two pieces,
    // 0 to 2 and 2 to 3, as the blank goes with what is before it.
    std::vector<Piece> pieces_of(std::u32string_view line, const DirectedPart& part) {
        std::vector<Piece> pieces;
        for (std::size_t i = part.begin; i < part.end; ++i) {
            const char32_t c = line[i];
            const int script = script_of(c);
            // Accents and joiners are drawn with the letter before them.
            const bool belongs_to_last =
                !pieces.empty() &&
                (is_joiner(c) || (is_mark(c) && faces_[pieces.back().face].glyph(c) != 0));
            // A mark that the last piece's face lacks is looked up like other characters and may
            // begin a piece. What no face has falls to face 0, which draws its ".notdef".
            const std::size_t face = belongs_to_last ? pieces.back().face : face_of(c).value_or(0);
            const bool continues =
                !pieces.empty() && face == pieces.back().face &&
                (script == 0 || pieces.back().script == 0 || script == pieces.back().script);
            if (!continues) pieces.push_back({.begin = i, .face = face});
            pieces.back().end = i + 1;
            // A piece that began with shared characters, such as a bracket, takes the script of
            // the first letter that has one.
            if (script != 0) pieces.back().script = script;
        }
        // Pieces were gathered as read, but callers want them from left to right.
        if (part.runs_left) std::ranges::reverse(pieces);
        return pieces;
    }

    std::optional<std::size_t> face_of(char32_t character) {
        // Failures are remembered as well, so the computer's fonts are searched once at most for
        // each character.
        const auto [entry, is_new] = face_of_.try_emplace(character);
        if (is_new) entry->second = find_face(character);
        return entry->second;
    }

    // Goes from near to far: the faces already loaded, the program's own, and last the computer's.
    // The first face in faces_ that has the character wins.
    std::optional<std::size_t> find_face(char32_t character) {
        const auto among_known = [&]() -> std::optional<std::size_t> {
            const auto found = std::ranges::find_if(
                faces_, [&](const ShapingFace& face) { return face.glyph(character) != 0; });
            if (found == faces_.end()) return std::nullopt;
            return static_cast<std::size_t>(found - faces_.begin());
        };
        if (const auto known = among_known()) return known;
        if (!has_own_faces_) {
            add_own_faces();
            if (const auto known = among_known()) return known;
        }
        if (!uses_system_fonts_) return std::nullopt;
        const std::optional<SystemFont> font = system_font_for(character, look_, language_);
        if (!font) return std::nullopt;
        faces_.emplace_back(font->path, font->index, em_);
        // Asks the faces again instead of trusting the search: if the new font lacks the character
        // after all, the answer is none.
        return among_known();
    }

    // Of the program's faces these know the most letters.
    void add_own_faces() {
        // Comes before the regular face, so that bold text finds bold letters first.
        if (look_.is_bold) faces_.emplace_back(fonts::dejavu_sans_bold(), em_);
        faces_.emplace_back(fonts::dejavu_sans(), em_);
        has_own_faces_ = true;
    }

    const EmSize em_;
    const FontLook look_;
    const bool uses_system_fonts_;
    bool has_own_faces_ = false;
    std::string language_;
    std::vector<ShapingFace> faces_;
    std::unordered_map<char32_t, std::optional<std::size_t>> face_of_;
};

struct CarriedFont::State {
    using Letter = Shaper::Letter;

    State(ByteView file, std::string font_name, Missing missing, Proportions proportions)
        : face(file),
          name(std::move(font_name)),
          shaper(file, em_size(face.metrics(), proportions),
                 {face.metrics().bold, face.metrics().serif}, missing == Missing::FromSystem) {
        // Code 0 is the missing glyph, with the face's own advance and no text; shown letters
        // start at 1. It is not in `codes`, so no lookup leads to it.
        const ShapedLetter missing_letter{
            .text = {}, .parts = {{}}, .advance = face.advance(0).value_or(0)};
        letters.push_back({.shape = missing_letter});
    }

    std::uint16_t code_of(Letter letter) {
        const auto known = codes.find(letter);
        if (known != codes.end()) return known->second;
        // Codes have two bytes and 0xFFFE is the last one given out. Further new letters are shown
        // as code 0, while known ones keep theirs.
        if (letters.size() == 0xFFFF) return 0;
        const auto code = static_cast<std::uint16_t>(letters.size());
        // Copies the letter, and so has to come before the next line moves it away.
        letters.push_back(letter);
        codes.emplace(std::move(letter), code);
        return code;
    }

    // In ems, by thousandths as the document states it.
    double told(int length) const { return length * 1000 / face.metrics().units_per_em / 1000.0; }

    std::vector<fonts::CharacterGlyph> character_map() const;

    // Declared before the shaper, because members are built in this order and the shaper needs the
    // metrics.
    const fonts::Font face;
    const std::string name;
    Shaper shaper;
    std::vector<Letter> letters;  // by code
    std::map<Letter, std::uint16_t> codes;
    // Widths of single characters in ems; -1 while one is not measured yet.
    std::unordered_map<char32_t, double> widths;
    QPDFObjectHandle object = QPDFObjectHandle::newNull();
};

// Codes serve as glyph numbers in the new font. A beh drawn in its initial form under code 5 is
// entered as U+FE91 and, if no earlier letter took that, as U+0628. Letters for several characters
// get no plain entry, since a character map knows only single ones.
std::vector<fonts::CharacterGlyph> CarriedFont::State::character_map() const {
    std::map<char32_t, std::uint16_t> characters;
    std::map<std::size_t, std::map<std::uint32_t, char32_t>> forms;  // by face
    for (std::size_t code = 1; code < letters.size(); ++code) {
        const auto& [from, shape] = letters[code];
        const auto glyph = static_cast<std::uint16_t>(code);
        if (shape.text.size() == 1) characters.emplace(shape.text[0], glyph);
        if (shape.text.empty() || !is_arabic(shape.text[0]) || shape.parts.size() != 1) continue;
        const auto [known, is_new] = forms.try_emplace(from);
        // Tries more than eight hundred characters, so it is done once for each face.
        if (is_new) known->second = joined_forms(shaper.face(from));
        const auto form = known->second.find(shape.parts[0].glyph);
        if (form != known->second.end()) characters.emplace(form->second, glyph);
    }
    std::vector<fonts::CharacterGlyph> map;
    for (const auto& [character, glyph] : characters)
        map.push_back({character, glyph});
    return map;
}

CarriedFont::CarriedFont(ByteView face, std::string name, Missing missing, Proportions proportions)
    : state_(std::make_unique<State>(face, std::move(name), missing, proportions)) {}
CarriedFont::~CarriedFont() = default;
CarriedFont::CarriedFont(CarriedFont&&) noexcept = default;
CarriedFont& CarriedFont::operator=(CarriedFont&&) noexcept = default;

double CarriedFont::width(std::u32string_view text) const {
    // Whoever breaks lines asks for the same letters again and again.
    double* known =
        text.size() == 1 ? &state_->widths.try_emplace(text[0], -1).first->second : nullptr;
    if (known && *known >= 0) return *known;
    std::int64_t sum = 0;
    for (const State::Letter& letter : state_->shaper.shape(std::u32string(text)))
        sum += letter.shape.advance;
    const double width = static_cast<double>(sum) / state_->face.metrics().units_per_em;
    if (known) *known = width;
    return width;
}

double CarriedFont::width(std::string_view text) const {
    return width(code_points(text));
}

// Blanks leave no ink: a text of them alone has its width but no height. The writing line is at 0,
// so letters that hang below it give a negative bottom.
Rect CarriedFont::box(std::string_view text) const {
    std::int64_t width = 0;
    std::optional<std::pair<int, int>> height;  // bottom and top
    for (const auto& [face, letter] : state_->shaper.shape(code_points(text))) {
        width += letter.advance;
        for (const ShapedLetter::Part& part : letter.parts) {
            const auto ink = state_->shaper.face(face).height_of(part);
            if (!ink) continue;
            height = height ? std::pair{std::min(height->first, ink->first),
                                        std::max(height->second, ink->second)}
                            : *ink;
        }
    }
    const double em = state_->face.metrics().units_per_em;
    const auto [bottom, top] = height.value_or(std::pair{0, 0});
    return {0, bottom / em, static_cast<double>(width) / em, top / em};
}

double CarriedFont::ascent() const {
    return state_->told(state_->face.metrics().ascender);
}

double CarriedFont::descent() const {
    return state_->told(state_->face.metrics().descender);
}

// Loads further faces when it has to, although it is const: the state lies behind a pointer. An
// empty text is covered.
bool CarriedFont::covers(std::u32string_view text) const {
    return std::ranges::all_of(text, [this](char32_t c) { return state_->shaper.covers(c); });
}

// One code for each shaped letter from left to right, so neither their number nor their order need
// match the characters.
std::vector<std::uint16_t> CarriedFont::codes(std::u32string_view text) {
    std::vector<std::uint16_t> codes;
    for (State::Letter& letter : state_->shaper.shape(std::u32string(text)))
        codes.push_back(state_->code_of(std::move(letter)));
    return codes;
}

std::string CarriedFont::show(std::u32string_view text) {
    Bytes bytes;
    for (const std::uint16_t code : codes(text))
        append_big_endian(bytes, code, 2);
    return '<' + hex_upper(bytes) + '>';
}

std::string CarriedFont::show(std::string_view text) {
    return show(code_points(text));
}

QPDFObjectHandle CarriedFont::object(const Document& document) {
    QPDFObjectHandle& object = state_->object;
    // Made once. Later calls return the same object whatever document they name, so one
    // CarriedFont serves one document.
    if (object.isNull()) {
        object = document.qpdf().makeIndirectObject(QPDFObjectHandle::newDictionary());
    }
    return object;
}

void CarriedFont::embed(const Document& document) {
    if (state_->object.isNull()) return;
    QPDFObjectHandle made = add_font(document, cut());
    // Resources already refer to the promised object, so it has to stay and takes over the entries
    // of the font just made.
    for (const std::string& key : made.getKeys())
        state_->object.replaceKey(key, made.getKey(key));
}

// The advances, texts and glyphs are lists in the order of the codes. An entry left out of one
// would shift all that follow.
SubsetFont CarriedFont::cut() const {
    const fonts::Metrics& metrics = state_->face.metrics();
    SubsetFont font{.font_name = state_->name, .metrics = metrics};
    std::vector<fonts::DrawnGlyph> glyphs;
    for (const State::Letter& letter : state_->letters) {
        // The list is unsigned, so a negative advance becomes 0 instead of a huge number.
        font.advances.push_back(static_cast<std::uint32_t>(std::max(letter.shape.advance, 0)));
        font.texts.push_back(letter.shape.text);
        fonts::DrawnGlyph& glyph = glyphs.emplace_back();
        glyph.advance = font.advances.back();
        for (const ShapedLetter::Part& part : letter.shape.parts)
            state_->shaper.face(letter.face).draw(glyph.outline, part);
    }
    font.font_program =
        fonts::join_tables(fonts::make_true_type(metrics, glyphs, state_->character_map()));
    return font;
}

}  // namespace orvan::pdfobj
