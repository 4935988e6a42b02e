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

// What a field's text is measured and written with: a font of the document, or the one that goes
// into it where that lacks a letter. Texts are lines as they are read.
class FieldFont {
  public:
    virtual ~FieldFont() = default;

    // Its name in resources, with the slash.
    const std::string& name() const { return name_; }
    // What it calls itself, such as "Times-Bold".
    const std::string& design() const { return design_; }
    // The resources that its texts need.
    virtual void add_to(QPDFObjectHandle fonts) = 0;

    virtual bool covers(std::u32string_view text) const = 0;

    // In ems, as the others.
    virtual double width(std::u32string_view text) const = 0;
    // What lines are spaced by. Capitals with accents are higher.
    const LetterReach& line() const { return line_; }
    // Of these letters.
    virtual LetterReach reach(std::u32string_view text) const = 0;

    // The operations that write a text once the font is set in this size, which it then still is.
    virtual std::string show(std::u32string_view text, double size) = 0;

  protected:
    FieldFont(std::string name, std::string design, LetterReach line)
        : name_(std::move(name)), design_(std::move(design)), line_(line) {}

  private:
    const std::string name_;
    const std::string design_;
    const LetterReach line_;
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
        std::shared_ptr<const pdfobj::FontCodes> codes;
        std::shared_ptr<FieldFont> completed;  // with letters from `stand_in`
        std::unique_ptr<pdfobj::CarriedFont> stand_in;
    };
    QPDFObjectHandle font_object(const std::string& name);
    Known& known_font(const std::string& name);
    std::shared_ptr<FieldFont> completed_font(Known& known);

    const pdfobj::Document& document_;
    QPDFObjectHandle form_fonts_;
    pdfobj::FontTable table_;
    pdfobj::CarriedFont carried_;
    std::shared_ptr<FieldFont> carried_font_;
    std::map<std::string, Known> fonts_;
};

}  // namespace orvan::forms
