#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "pdfobj/page_painting.h"

namespace orvan::forms {

// What a field's text is measured and written with: a font of the document, or the one that this
// program puts in where that lacks a letter.
class FieldFont {
  public:
    // A font of the document, under its name among the form's.
    FieldFont(std::string name, QPDFObjectHandle object,
              std::shared_ptr<const pdfobj::FontCodes> codes);
    static std::shared_ptr<const FieldFont> carried_along();

    bool is_carried_along() const { return !codes_; }
    const std::string& name() const { return name_; }  // with its slash
    QPDFObjectHandle object() const { return object_; }

    bool covers(std::u32string_view text) const;

    // In ems, as the others.
    double width(std::u32string_view text) const;
    double ascent() const { return ascent_; }
    double descent() const { return descent_; }  // below the line: negative
    double height() const { return ascent_ - descent_; }

    // The operand of Tj. Only for a font of the document.
    std::string encode(std::u32string_view text) const;

  private:
    FieldFont();

    std::string name_;
    QPDFObjectHandle object_;
    std::shared_ptr<const pdfobj::FontCodes> codes_;
    double ascent_ = 0;
    double descent_ = 0;
};

// The fonts that the fields of a form ask for.
class FieldFonts {
  public:
    explicit FieldFonts(const pdfobj::Document& document);

    // By its name in a field's /DA. Helvetica where the form lacks it.
    std::shared_ptr<const FieldFont> find(const std::string& name);

  private:
    QPDFObjectHandle font_object(const std::string& name);

    const pdfobj::Document& document_;
    QPDFObjectHandle form_fonts_;
    pdfobj::FontTable table_;
    std::map<std::string, std::shared_ptr<const FieldFont>> fonts_;
};

}  // namespace orvan::forms
