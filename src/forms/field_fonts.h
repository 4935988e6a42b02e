#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "pdfobj/carried_font.h"
#include "pdfobj/page_painting.h"

namespace orvan::forms {

// What a field's text is measured and written with: a font of the document, or the one that goes
// into it where that lacks a letter. Texts are lines as they are read.
class FieldFont {
  public:
    virtual ~FieldFont() = default;

    // Its name in resources, with the slash.
    const std::string& name() const { return name_; }
    virtual QPDFObjectHandle object() = 0;

    virtual bool covers(std::u32string_view text) const = 0;

    // In ems, as the others.
    virtual double width(std::u32string_view text) const = 0;
    double ascent() const { return ascent_; }
    double descent() const { return descent_; }  // below the line: negative
    double height() const { return ascent_ - descent_; }

    // The operand of Tj.
    virtual std::string show(std::u32string_view text) = 0;

  protected:
    FieldFont(std::string name, double ascent, double descent)
        : name_(std::move(name)), ascent_(ascent), descent_(descent) {}

  private:
    const std::string name_;
    const double ascent_;
    const double descent_;
};

// The fonts that the fields of a form ask for.
class FieldFonts {
  public:
    explicit FieldFonts(const pdfobj::Document& document);

    // By its name in a field's /DA. Helvetica where the form lacks it.
    std::shared_ptr<FieldFont> find(const std::string& name);

    // For letters that these lack. They can be seen once finish() was called.
    std::shared_ptr<FieldFont> carried() const { return carried_font_; }
    void finish() { carried_.embed(document_); }

  private:
    QPDFObjectHandle font_object(const std::string& name);

    const pdfobj::Document& document_;
    QPDFObjectHandle form_fonts_;
    pdfobj::FontTable table_;
    pdfobj::CarriedFont carried_;
    std::shared_ptr<FieldFont> carried_font_;
    std::map<std::string, std::shared_ptr<FieldFont>> fonts_;
};

}  // namespace orvan::forms
