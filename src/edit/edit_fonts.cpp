#include "edit_fonts.h"

#include "base/app_error.h"
#include "base/text_order.h"
#include "letters.h"
#include "pdf/text/text_style.h"
#include "pdfobj/carried_font.h"

namespace orvan::edit {

namespace {

// Tells later edits that the font is nobody's choice.
constexpr std::string_view stand_in_mark = "StandIn";

// Plain, bold, slanted, and both.
constexpr const char* helvetica[] = {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique",
                                     "Helvetica-BoldOblique"};
constexpr const char* times[] = {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"};
constexpr const char* courier[] = {"Courier", "Courier-Bold", "Courier-Oblique",
                                   "Courier-BoldOblique"};
constexpr std::pair<std::string_view, const char* const*> standard_families[] = {
    {"Helvetica", helvetica}, {"Arial", helvetica}, {"Times", times}, {"Courier", courier}};

}  // namespace

bool is_stand_in(const pdfobj::FontCodes& font) {
    return font.name().ends_with(stand_in_mark);
}

std::optional<EditFonts::Font> EditFonts::load(FallbackClass font, pdf::Percent size,
                                               std::u32string_view text) {
    auto loaded = loaded_.find({font, size});
    if (loaded == loaded_.end()) {
        const pdf::CarriedFace face = pdf::carried_face(font);
        const bool is_whole_size = size == pdf::Percent();
        pdfobj::CarriedFont carried(
            face.program, is_whole_size ? face.name : face.name + std::string(stand_in_mark),
            pdfobj::CarriedFont::Missing::FromSystem, {size.width / 100.0, size.height / 100.0});
        // Whatever is written goes letter by letter; Arabic ones have their joined forms already.
        for (const char32_t letter : U' ' + visual_order(letters_)) {
            if (carried.covers({&letter, 1})) carried.codes({&letter, 1});
        }
        const QPDFObjectHandle object = pdfobj::add_font(document_, carried.cut());
        loaded = loaded_.emplace(std::pair(font, size), Font{fonts_.read(object), object}).first;
    }
    if (!covers(*loaded->second.codes, text)) return std::nullopt;
    return loaded->second;
}

pdf::Percent EditFonts::proportions(const pdfobj::FontCodes& other, FallbackClass font) {
    const auto [known, is_new] = proportions_.try_emplace({&other, font});
    if (!is_new) return known->second;
    const std::optional<pdf::Percent> size = pdf::similar_size(other, font);
    if (!size) throw AppError(fixed_font);
    return known->second = *size;
}

std::optional<EditFonts::Font> EditFonts::standard_face(const pdfobj::FontCodes& font,
                                                        const pdf::FontFlags& flags,
                                                        std::u32string_view text) {
    if (font.has_program()) return std::nullopt;
    for (const auto& [family, names] : standard_families) {
        if (!font.name().starts_with(family)) continue;
        const std::string name = names[(flags.bold ? 1 : 0) + (flags.italic ? 2 : 0)];
        auto known = standard_.find(name);
        if (known == standard_.end()) {
            QPDFObjectHandle object = QPDFObjectHandle::parse(
                "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/" + name + ">>");
            object = document_.qpdf().makeIndirectObject(object);
            known = standard_.emplace(name, Font{fonts_.read(object), object}).first;
        }
        if (covers(*known->second.codes, text)) return known->second;
    }
    return std::nullopt;
}

EditFonts::Font EditFonts::named_bold(QPDFObjectHandle font) {
    const auto [known, is_new] = named_.try_emplace(pdfobj::id_of(font));
    if (!is_new) return known->second;
    const auto renamed = [](QPDFObjectHandle original) {
        QPDFObjectHandle copy = original.shallowCopy();
        QPDFObjectHandle name = original.getKey("/BaseFont");
        copy.replaceKey("/BaseFont", QPDFObjectHandle::newName(
                                         (name.isName() ? name.getName() : "/Font") + "-Bold"));
        return copy;
    };
    QPDFObjectHandle copy = renamed(font);
    QPDFObjectHandle parts = font.getKey("/DescendantFonts");
    if (parts.isArray() && parts.getArrayNItems() == 1 && parts.getArrayItem(0).isDictionary()) {
        copy.replaceKey("/DescendantFonts",
                        QPDFObjectHandle::newArray(
                            {document_.qpdf().makeIndirectObject(renamed(parts.getArrayItem(0)))}));
    }
    copy = document_.qpdf().makeIndirectObject(copy);
    return known->second = {fonts_.read(copy), copy};
}

}  // namespace orvan::edit
