#pragma once

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "pdfobj/carried_font.h"
#include "pdfobj/page_painting.h"

namespace orvan::forms {

// How far letters leave ink from their line, in ems: `bottom` is below it when it is negative.
struct LetterReach {
    double bottom = 0;
    double top = 0;

    double height() const { return top - bottom; }
    LetterReach united(const LetterReach& other) const {
        return {std::min(bottom, other.bottom), std::max(top, other.top)};
    }
};

// Of a letter in a font that states none, in ems.
double standard_width(const std::string& font, char32_t character);

// What a field's text is measured and written with: a font of the document, or one that goes into
// it. Single letters that the first lacks come from the other one. Texts are lines as they are
// read.
class FieldFont {
  public:
    struct Own {
        std::string name;  // in resources, with the slash
        QPDFObjectHandle object;
        std::shared_ptr<const pdfobj::FontCodes> codes;
    };
    struct Carried {
        std::string name;  // likewise
        pdfobj::CarriedFont* font;
    };

    // One of them, or both. `usual` has letters as most fonts have them.
    FieldFont(std::optional<Own> own, std::optional<Carried> carried,
              const pdfobj::CarriedFont& usual);

    // Its name in resources, and these for texts in it.
    const std::string& name() const { return own_ ? own_->name : carried_->name; }
    void add_to(QPDFObjectHandle fonts, const pdfobj::Document& document) const;

    const Own& own() const { return *own_; }  // if it has one

    // What it calls itself, such as "Times-Bold".
    const std::string& design() const { return own_ ? own_->codes->name() : carried_->name; }

    bool covers(std::u32string_view text) const;

    // In ems, as the others.
    double width(std::u32string_view text) const;
    // What lines are spaced by. Capitals with accents are higher.
    const LetterReach& line() const { return line_; }
    // Of these letters.
    LetterReach reach(std::u32string_view text) const;

    // The operations that write a text once the font is set in this size, which it then still is.
    std::string show(std::u32string_view text, double size) const;

  private:
    bool has(char32_t letter) const;  // by itself
    template <typename Use>
    void for_each_part(std::u32string_view text, Use use) const;
    LetterReach own_reach(std::u32string_view text) const;

    std::optional<Own> own_;
    std::optional<Carried> carried_;
    const pdfobj::CarriedFont& usual_;
    LetterReach line_;
};

// The fonts that the fields of a form ask for.
class FieldFonts {
  public:
    explicit FieldFonts(const pdfobj::Document& document);

    // For such a text, by its name in a field's /DA. Helvetica where the form lacks it. Single
    // letters that it has not come from a font that looks alike, a text in another script from the
    // program's own. These can be seen once finish() was called.
    std::shared_ptr<FieldFont> find(const std::string& name, std::u32string_view text);
    void finish();

  private:
    struct Known {
        std::shared_ptr<FieldFont> font;
        std::shared_ptr<FieldFont> completed;  // with letters from `stand_in`
        std::unique_ptr<pdfobj::CarriedFont> stand_in;
    };

    const pdfobj::Document& document_;
    QPDFObjectHandle form_fonts_;
    pdfobj::FontTable table_;
    pdfobj::CarriedFont carried_;
    std::shared_ptr<FieldFont> carried_font_;
    std::map<std::string, Known> fonts_;
};

}  // namespace orvan::forms
