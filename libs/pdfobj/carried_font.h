#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "embedded_font.h"

namespace orvan::pdfobj {

// Text that the program writes in a font which goes into the document with it. All letters that
// fields, stamps, drawn texts, recognised words, edited paragraphs and signatures need beyond the
// document's own fonts come from here.
//
//     CarriedFont font(fonts::dejavu_sans(), "DejaVuSans");
//     resources.replaceKey("/F1", font.object(document));
//     content += font.show(line) + " Tj ";
//     font.embed(document);  // when all is written
//
// Letters join and turn as their language wants it: Hebrew and Arabic run to the left, accents and
// vowel points sit where they belong. What the face lacks comes from the program's other faces and
// then from the computer's fonts; all of it ends up in the same font of the document, which holds
// no more than the letters that were shown.
class CarriedFont {
  public:
    enum class Missing {
        FromSystem,  // letters that the program's own faces lack come from the computer's fonts
        AsBoxes,     // for text that nobody sees: it can be found and copied all the same
    };

    // How the letters are drawn: 1 is as the face has them.
    struct Proportions {
        double width = 1;
        double height = 1;
        double slant = 0;  // upright
    };

    // The face is a whole font file that outlives this object. Throws fonts::FontError.
    CarriedFont(ByteView face, std::string name, Missing missing = Missing::FromSystem)
        : CarriedFont(face, std::move(name), missing, {}) {}
    CarriedFont(ByteView face, std::string name, Missing missing, Proportions proportions);
    ~CarriedFont();
    CarriedFont(CarriedFont&&) noexcept;
    CarriedFont& operator=(CarriedFont&&) noexcept;

    // Lengths are in ems. A text is one line, in the order in which it is read.
    double width(std::string_view text) const;
    double width(std::u32string_view text) const;
    // From the first letter's origin to the last one's end, and as high as their ink.
    Rect box(std::string_view text) const;
    double ascent() const;
    double descent() const;  // below the line: negative

    // Whether every letter can be drawn. Those that no font has are shown as boxes.
    bool covers(std::u32string_view text) const;

    // The operand of Tj: "<00010002>".
    std::string show(std::string_view text);
    std::string show(std::u32string_view text);
    // The same as codes, of two bytes each.
    std::vector<std::uint16_t> codes(std::u32string_view text);

    // The font in the document, for resources to name. It draws nothing before embed() has put the
    // letters that were shown until then into it; where nobody asked for it, nothing is added.
    QPDFObjectHandle object(const Document& document);
    void embed(const Document& document);

    // The same letters for whoever makes the objects.
    SubsetFont cut() const;

  private:
    class Shaper;
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace orvan::pdfobj
