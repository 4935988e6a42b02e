/*
 * Finds or makes fonts for texts whose own font does not serve a change. A face that the program
 * carries is chosen by likeness in size or design and then embedded by load(), cut down to the
 * letters of the change. Standard faces are written as plain font dictionaries without a program,
 * and a font can also be copied under a bold name. Results are kept in maps, so asking again with
 * the same key adds no second font to the document.
 */
#include "edit_fonts.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "base/text_order.h"
#include "letters.h"
#include "pdfobj/carried_font.h"

namespace orvan::edit {

namespace {

// Plain, bold, slanted, and both.
constexpr const char* helvetica[] = {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique",
                                     "Helvetica-BoldOblique"};
constexpr const char* times[] = {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"};
constexpr const char* courier[] = {"Courier", "Courier-Bold", "Courier-Oblique",
                                   "Courier-BoldOblique"};
// A family is recognised by how the font name starts, so “ArialMT” takes the Helvetica faces.
constexpr std::pair<std::string_view, const char* const*> standard_families[] = {
    {"Helvetica", helvetica}, {"Arial", helvetica}, {"Times", times}, {"Courier", courier}};

// Words may be drawn in parts, and then Arabic letters are joined otherwise than in the whole.
std::u32string all_forms(std::u32string_view text) {
    // This stroke joins to Arabic letters on both sides. Set before, behind or around a letter, it
    // brings out the joined forms, and the bare letter gives the separate one.
    constexpr char32_t stroke = 0x640;
    std::u32string forms;
    for (const char32_t c : std::set<char32_t>(text.begin(), text.end())) {
        if (c < 0x620 || c >= 0x780) continue;
        for (const std::u32string& word :
             {std::u32string{c}, {c, stroke}, {stroke, c}, {stroke, c, stroke}})
            forms += visual_order(word);
    }
    return forms;
}

}  // namespace

bool is_stand_in(const pdfobj::FontCodes& font) {
    return font.name().ends_with(pdf::stand_in_mark);
}

std::optional<EditFont> EditFonts::load(const pdf::CarriedFace& face, pdf::Percent size,
                                        std::u32string_view text) {
    // The key has just the name and size, not the program or slant. Faces that differ must
    // therefore come with different names, which is one reason why callers mark the name before
    // they load.
    auto loaded = loaded_.find({face.name, size});
    if (loaded == loaded_.end()) {
        pdfobj::CarriedFont carried(face.program, face.name,
                                    pdfobj::CarriedFont::Missing::FromSystem,
                                    {size.width / 100.0, size.height / 100.0, face.slant});
        // Whatever is written goes letter by letter; Arabic ones have their joined forms already.
        for (const char32_t letter : U' ' + visual_order(letters_) + all_forms(letters_)) {
            // Letters that the face lacks are passed over here. Whether `text` can do without them
            // is told by covers() below, after the font has been kept.
            if (carried.covers({&letter, 1})) carried.codes({&letter, 1});
        }
        EditFont added = read(pdfobj::add_font(document_, carried.cut()));
        added.is_bold = face.is_bold;
        added.is_italic = face.is_italic;
        added.fidelity = Fidelity::Reembedded;
        loaded = loaded_.emplace(std::pair(face.name, size), std::move(added)).first;
    }
    if (!covers(*loaded->second.codes, text)) return std::nullopt;
    return loaded->second;
}

std::optional<EditFont> EditFonts::stand_in(const pdfobj::FontCodes& other, FallbackClass font,
                                            bool is_italic, std::u32string_view text) {
    // Text without a letter of an alphabet is sized as a number: “12.50” is one, “12 kg” is not.
    // An empty text counts as a number too.
    const bool is_number = std::ranges::none_of(
        text, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
    // A search that found no size is kept as well, so it is not repeated, but each call for it
    // throws. The key holds the address of the font, which has to stay alive as long as the map is
    // used.
    const auto [size, is_new] = sizes_.try_emplace({&other, font, is_number});
    if (is_new) size->second = pdf::similar_size(other, font, is_number);
    if (!size->second) throw AppError(fixed_font);
    pdf::CarriedFace face = pdf::carried_face(font, is_italic);
    face.name += pdf::stand_in_mark;
    return load(face, *size->second, text);
}

std::optional<EditFont> EditFonts::same_design(const EditFont& font, const pdf::FontFlags& wanted,
                                               std::u32string_view text) {
    // The text is part of the key because the choice of face depends on it. An empty answer is
    // remembered too.
    const auto [known, is_new] = same_designs_.try_emplace(
        {font.codes.get(), wanted.bold, wanted.italic, std::u32string(text)});
    std::optional<pdf::CarriedFace>& face = known->second;
    if (is_new) {
        face = pdf::same_design(*font.codes, {.bold = font.is_bold, .italic = font.is_italic},
                                wanted, text);
        if (face) face->name += pdf::stand_in_mark;
    }
    return face ? load(*face, {}, text) : std::nullopt;
}

std::optional<EditFont> EditFonts::standard_face(const pdfobj::FontCodes& font,
                                                 const pdf::FontFlags& flags,
                                                 std::u32string_view text) {
    if (font.has_program()) return std::nullopt;
    for (const auto& [family, names] : standard_families) {
        if (!font.name().starts_with(family)) continue;
        // Bold counts 1 and italic 2, so both together pick name 3. The arrays of names have to
        // keep that order.
        const auto [face, is_new] =
            standard_.try_emplace(names[(flags.bold ? 1 : 0) + (flags.italic ? 2 : 0)]);
        if (is_new) {
            face->second = read(document_.qpdf().makeIndirectObject(QPDFObjectHandle::parse(
                "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/" + face->first +
                ">>")));
            face->second.is_bold = flags.bold;
            face->second.is_italic = flags.italic;
        }
        if (covers(*face->second.codes, text)) return face->second;
    }
    return std::nullopt;
}

EditFont EditFonts::named_bold(QPDFObjectHandle font, bool is_italic) {
    // The first call for a font settles its italic flag; later ones get the same result back.
    const auto [known, is_new] = named_.try_emplace(pdfobj::id_of(font));
    if (!is_new) return known->second;
    // The copy is a dictionary of its own, so texts that still use the old font keep its name.
    // “/Garamond” becomes “/Garamond-Bold”, and a font without a name becomes “/Font-Bold”.
    QPDFObjectHandle copy = font.shallowCopy();
    QPDFObjectHandle name = font.getKey("/BaseFont");
    copy.replaceKey("/BaseFont", QPDFObjectHandle::newName(
                                     (name.isName() ? name.getName() : "/Font") + "-Bold"));
    known->second = read(document_.qpdf().makeIndirectObject(copy));
    known->second.is_bold = true;
    known->second.is_italic = is_italic;
    return known->second;
}

}  // namespace orvan::edit
