/*
 * Decides how new letters are drawn, given the piece of text whose place they take and what the
 * edit asks for. `TextLooks::choose` compares the two and puts the differences into a change;
 * `choose_font` goes from the text's own font over others of the page to fonts that are added to
 * the document. `EditFonts` makes these and keeps them under their keys, so that one font serves
 * later pieces too. Bold or slanted letters that no font gives are imitated in `choose` by an
 * outline and a slant, and `font_of` has to tell such imitations from real faces.
 */
#include "text_looks.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "letters.h"
#include "pdf/text/letters/text_style.h"
#include "pdfobj/carried_font.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"

namespace orvan::edit {

namespace {

// Plain, bold, slanted, and both.
constexpr const char* helvetica[] = {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique",
                                     "Helvetica-BoldOblique"};
constexpr const char* times[] = {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"};
constexpr const char* courier[] = {"Courier", "Courier-Bold", "Courier-Oblique",
                                   "Courier-BoldOblique"};
// Matched with the start of a font's name: "ArialMT" comes under Helvetica, and
// "TimesNewRomanPSMT" under Times.
constexpr std::pair<std::string_view, const char* const*> standard_families[] = {
    {"Helvetica", helvetica}, {"Arial", helvetica}, {"Times", times}, {"Courier", courier}};

// Words may be drawn in parts, and then Arabic letters are joined otherwise than in the whole.
std::u32string all_forms(std::u32string_view text) {
    // The stroke joins to letters on both sides, so the four words show a letter alone, at the
    // beginning, at the end and in the middle of a word.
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

// Parts are rounded to four places: 128 becomes 128 / 255, which is 0.502. The colour's opacity is
// not written here and goes through `opacity`.
std::string colour_operation(const RgbaColor& color, const char* name) {
    std::string out;
    for (const std::uint8_t part : {color.r, color.g, color.b})
        out += pdf_real(std::round(part / 255.0 * 10000) / 10000) + ' ';
    return out + name;
}

// "0 g" as "0 G": what fills as what strokes.
std::string as_stroke(std::string_view operation) {
    // Raises the operator at the end alone, as the loop stops at the first character from behind
    // that is no small letter: "/Cs1 cs" becomes "/Cs1 CS".
    std::string out(operation);
    for (std::size_t i = out.size(); i-- > 0 && out[i] >= 'a' && out[i] <= 'z';)
        out[i] = static_cast<char>(out[i] - 'a' + 'A');
    return out;
}

// Makes letters bold that have no bold font. `size` is that of the type, in points.
void outline(pdfobj::TextChange& change, const pdfobj::GraphicsState& state, double size) {
    const Matrix& m = state.matrix;
    const double scale = std::sqrt(std::abs(m.a * m.d - m.b * m.c));
    change.render_mode = 2;
    // A fortieth of the size, within limits: type of 12 points would get 0.3 and is raised to
    // 0.35, 20 gets 0.5, and 60 is held at 1.2. The matrix scales line widths too, so under one
    // that doubles lengths 0.5 is written as 0.25.
    change.line_width = std::clamp(size * 0.025, 0.35, 1.2) / (scale > 0 ? scale : 1);
    // A new colour has to be in the change before this is called, or the outline would keep the
    // old one.
    if (!change.fill.empty()) {
        change.stroke = as_stroke(change.fill) + '\n';
    } else {
        // A colour has its meaning within its space, so the space is set first. Where none was
        // set, `0 g` gives the black that a page begins with.
        const std::string_view space = state.fill_space.empty() ? "0 g" : state.fill_space;
        change.stroke = as_stroke(space) + '\n' + as_stroke(state.fill);
    }
}

bool is_same_size(double a, double b) {
    return std::abs(a - b) < 0.01;
}

bool is_same_color(const RgbaColor& a, const RgbaColor& b) {
    return a.r == b.r && a.g == b.g && a.b == b.b;
}

// "Calibri" for "ABCDEF+Calibri-Bold", and "CMR" for "CMR12": some families have a font for each
// size.
std::string family_name(const std::string& font_name) {
    const std::string name = pdf::normalize_font_name(font_name);
    const std::string family = name.substr(0, name.find_first_of("-,"));
    // Digits are cut off where more than two characters remain: "CMR12" gives "CMR", but "F12"
    // stays whole, or "F12" and "F13" would count as one family.
    const std::size_t letters = family.find_last_not_of("0123456789") + 1;
    return letters > 2 ? family.substr(0, letters) : family;
}

// The first letter that neither font has.
std::string letter_without_font(const pdfobj::FontCodes& font, const pdfobj::FontCodes* other,
                                std::u32string_view text) {
    for (const char32_t c : text) {
        const std::u32string_view letter(&c, 1);
        if (covers(font, letter) || (other && covers(*other, letter))) continue;
        std::string name;
        append_utf8(name, c);
        return "No font on this computer has the letter “" + name + "”, so nothing was changed.";
    }
    return fixed_font;
}

}  // namespace

bool is_stand_in(const pdfobj::FontCodes& font) {
    return font.name().ends_with(pdf::stand_in_mark);
}

std::optional<EditFont> EditFonts::load(const pdf::CarriedFace& face, pdf::Percent size,
                                        std::u32string_view text) {
    // The font is cut to its letters once, when it is first needed, so it has to take in those of
    // later edits then: a font found here gets no more of them.
    auto loaded = loaded_.find({face.name, size});
    if (loaded == loaded_.end()) {
        pdfobj::CarriedFont carried(face.program, face.name,
                                    pdfobj::CarriedFont::Missing::FromSystem,
                                    {size.width / 100.0, size.height / 100.0, face.slant});
        // Whatever is written goes letter by letter; Arabic ones have their joined forms already.
        for (const char32_t letter : U' ' + visual_order(letters_) + all_forms(letters_)) {
            // `codes` is called for what it leaves in the font, not for its answer: `cut` keeps
            // the letters that were asked for.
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
    // Text without a letter, such as "12.50", is measured by itself: figures may need another size
    // than words to match the old font.
    const bool is_number = std::ranges::none_of(
        text, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
    const auto [size, is_new] = sizes_.try_emplace({&other, font, is_number});
    if (is_new) size->second = pdf::similar_size(other, font, is_number);
    if (!size->second) throw AppError(fixed_font);
    pdf::CarriedFace face = pdf::carried_face(font, is_italic);
    face.name += pdf::stand_in_mark;
    return load(face, *size->second, text);
}

std::optional<EditFont> EditFonts::same_design(const EditFont& font, const pdf::FontFlags& wanted,
                                               std::u32string_view text) {
    // The text is part of the key because the search depends on it, and a search that found
    // nothing is kept as well.
    const auto [known, is_new] = same_designs_.try_emplace(
        {font.codes.get(), wanted.bold, wanted.italic, std::u32string(text)});
    std::optional<pdf::CarriedFace>& face = known->second;
    if (is_new) {
        face = pdf::same_design(*font.codes, {.bold = font.is_bold, .italic = font.is_italic},
                                wanted, text);
        // Added on the first call alone, or the name would grow with each.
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
        // Bold counts 1 and slanted 2, so both together give place 3, as in "Times-BoldItalic".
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

// For a font that is heavy without saying so in its name. The copy draws the same letters, and its
// name lets `font_of` know it as bold. The original stays as it is for the text that uses it.
EditFont EditFonts::named_bold(QPDFObjectHandle font, bool is_italic) {
    const auto [known, is_new] = named_.try_emplace(pdfobj::id_of(font));
    if (!is_new) return known->second;
    QPDFObjectHandle copy = font.shallowCopy();
    QPDFObjectHandle name = font.getKey("/BaseFont");
    copy.replaceKey("/BaseFont", QPDFObjectHandle::newName(
                                     (name.isName() ? name.getName() : "/Font") + "-Bold"));
    known->second = read(document_.qpdf().makeIndirectObject(copy));
    known->second.is_bold = true;
    known->second.is_italic = is_italic;
    return known->second;
}

std::string TextLooks::opacity(std::uint8_t alpha, bool fills, bool strokes) const {
    QPDFObjectHandle state = QPDFObjectHandle::newDictionary();
    const QPDFObjectHandle value =
        QPDFObjectHandle::newReal(pdf_real(std::round(alpha / 255.0 * 10000) / 10000));
    if (fills) state.replaceKey("/ca", value);
    if (strokes) state.replaceKey("/CA", value);
    return pdfobj::add_resource(page_.page(), "/ExtGState", state) + " gs";
}

// As the text is set, whatever its font.
double TextLooks::slant_of(const BlockPiece& piece) const {
    // Shift to the side for each unit of height, in the block's own direction, so turned text is
    // not taken for slanted. With c = 2.4 and d = 12 it is 0.2.
    const pdfobj::PaintedText& text = page_.painting().texts[piece.text];
    const Matrix m = text.matrix.then(piece.state->matrix).then(block_.from_page);
    return m.d != 0 ? m.c / m.d : 0;
}

EditFont TextLooks::font_of(const BlockPiece& piece) const {
    const pdfobj::GraphicsState& state = *piece.state;
    const std::string& name = state.font->name();
    // What the flags say beyond the name comes from the font's description, or from its matrix.
    const pdf::FontFlags flags = piece.run ? piece.run->font_flags : pdf::FontFlags();
    // Flags may call text bold for its outline and italic for its matrix, so here they do not
    // count unless the name agrees. Taken for a real bold face, the font would lead `choose` to
    // drop the outline that makes it look bold.
    const bool is_outlined = state.render_mode == 2;
    const bool is_slanted = std::abs(slant_of(piece)) > 0.05;
    return {.codes = state.font,
            .name = std::string(state.font_name),
            .is_bold = pdf::is_bold_font_name(name) || (flags.bold && !is_outlined),
            .is_italic = pdf::is_italic_font_name(name) || (flags.italic && !is_slanted)};
}

void TextLooks::set_font(pdfobj::TextChange& change, const EditFont& font) const {
    change.font = font.codes;
    change.font_name = font.object.isInitialized()
                           ? pdfobj::add_resource(page_.page(), "/Font", font.object)
                           : font.name;
}

// Another face of the font, if the page has it already or every viewer does.
std::optional<EditFont> TextLooks::face_of_family(const EditFont& own, const pdf::FontFlags& flags,
                                                  std::u32string_view text) {
    const std::string family = family_name(own.codes->name());
    const pdfobj::FontCodes* seen = nullptr;
    const pdfobj::GraphicsState* heavier = nullptr;
    for (const pdfobj::PaintedText& other : page_.painting().texts) {
        const pdfobj::GraphicsState& state = *other.state;
        if (!state.font || state.font.get() == std::exchange(seen, state.font.get())) continue;
        const std::string& name = state.font->name();
        const bool suits = !state.font_name.empty() && family_name(name) == family &&
                           pdf::is_italic_font_name(name) == flags.italic &&
                           covers(*state.font, text);
        if (!suits) continue;
        const std::optional<double> known_weight = pdf::relative_weight(*state.font, *own.codes);
        const bool keeps_weight = own.is_bold == flags.bold;
        // Where weight is not to change, a face more than 12 hundredths lighter or heavier is left
        // out: 1.1 may serve, 1.2 may not. Unknown weight counts as equal.
        if (keeps_weight && std::abs(known_weight.value_or(1) - 1) > 0.12) continue;
        const bool has_bold_name = pdf::is_bold_font_name(name);
        // Without a bold name, a font counts as bold from over 1.25 times the weight of a plain
        // own font, or from about the weight of a bold one.
        const bool is_bold =
            has_bold_name || known_weight.value_or(0) > (own.is_bold ? 0.99 : 1.25);
        if (is_bold && !has_bold_name) {
            // Kept for the end, since a font with a bold name may still follow and is preferred.
            heavier = &state;
        } else if (is_bold == flags.bold) {
            return EditFont{.codes = state.font,
                            .name = std::string(state.font_name),
                            .is_bold = flags.bold,
                            .is_italic = flags.italic};
        }
    }
    if (!heavier || !flags.bold) return fonts_.standard_face(*own.codes, flags, text);
    QPDFObjectHandle resources = pdfobj::inherited(page_.page(), "/Resources");
    return fonts_.named_bold(pdfobj::resource(resources, "/Font", heavier->font_name),
                             flags.italic);
}

EditFont TextLooks::choose_font(const BlockPiece& old, const NewPiece& piece,
                                const pdf::FontFlags& flags) {
    const std::u32string_view text = piece.text;
    const EditFont own = font_of(old);
    // Vertical text, and codes of several lengths: nobody can tell where its letters stand.
    if (!own.codes->is_known() && text != old.shown.text) throw AppError(fixed_font);
    // A family that was asked for goes before the text's own font, but letters that it lacks send
    // the search on to the usual steps.
    if (const auto& family = piece.run->font_family) {
        const FallbackClass wanted = *family == "mono"    ? FallbackClass::SansMono
                                     : *family == "serif" ? FallbackClass::Serif
                                                          : FallbackClass::Sans;
        if (const auto font = fonts_.fallback(with_weight(wanted, flags.bold), text)) return *font;
    }
    const pdf::FontFlags had = old.run ? old.run->font_flags : flags;
    const auto looks_right = [&](const EditFont& font) {
        return font.is_bold == flags.bold && font.is_italic == flags.italic;
    };
    const bool asks_for_another = flags.bold != had.bold || flags.italic != had.italic;
    // The own font stays where nothing else is asked for, and also where it has the look already:
    // when bold is taken from outlined letters, the font is plain as it is and `choose` removes
    // the outline.
    if (piece.fits_font && (!asks_for_another || looks_right(own))) return own;
    for (const BlockPiece& other : block_.pieces) {
        if (!other.run || other.run->font_flags.serif != had.serif || other.is_stand_in) continue;
        const EditFont font = font_of(other);
        if (!font.name.empty() && covers(*font.codes, text) && looks_right(font)) return font;
    }
    if (const auto face = face_of_family(own, flags, text)) return *face;
    // With all letters there the own font is kept even in the wrong weight or slant, which
    // `choose` then imitates. Further down, fonts are sought for letters that it lacks.
    if (piece.fits_font) return own;
    if (const auto face = fonts_.same_design(own, flags, text)) return *face;
    const FallbackClass similar = pdf::similar_fallback(
        *own.codes, {.bold = flags.bold, .italic = had.italic, .serif = had.serif});
    // Only this one has Hebrew and Arabic.
    const FallbackClass sans = with_weight(FallbackClass::Sans, flags.bold);
    // Text whose own letters are upright goes on leaning as it does.
    const bool has_italics = flags.italic && own.is_italic;
    for (const FallbackClass kind : {similar, sans}) {
        if (const auto font = fonts_.stand_in(*own.codes, kind, has_italics, text)) return *font;
    }
    const std::optional<EditFont> other = fonts_.fallback(sans, U"");
    throw AppError(letter_without_font(*own.codes, other ? other->codes.get() : nullptr, text));
}

TextLook TextLooks::choose(const BlockPiece& old, const NewPiece& piece) {
    const EditRun& run = *piece.run;
    const pdfobj::GraphicsState& state = *old.state;
    const pdf::FontFlags had = old.run ? old.run->font_flags : pdf::FontFlags();
    const pdf::FontFlags wanted = run.font_flags.value_or(had);
    const EditFont font = choose_font(old, piece, wanted);

    TextLook look;
    look.fidelity = font.fidelity;
    pdfobj::TextChange& change = look.change;
    if (font.codes != state.font) set_font(change, font);
    // Footnote marks and exponents stay as small as they are beside their line: "10" and a raised
    // "2" must not become "102".
    const double line_size = old.line_size;
    double size = old.size;
    if (run.font_size && line_size > 0 && !is_same_size(*run.font_size, line_size)) {
        // An exponent of 7 on a line of 12, asked for in 24, gets the factor 2 and so 14.
        const double factor = *run.font_size / line_size;
        change.font_size = state.font_size * factor;
        size *= factor;
    }
    // Modes 1 and 5 stroke letters, 2 and 6 fill and stroke them; a new colour has to go where the
    // letters are painted with it.
    const bool strokes_only = state.render_mode == 1 || state.render_mode == 5;
    const bool strokes = strokes_only || state.render_mode == 2 || state.render_mode == 6;
    if (run.color && !(old.run && is_same_color(*run.color, old.run->color))) {
        if (!strokes_only) change.fill = colour_operation(*run.color, "rg");
        if (strokes) change.stroke = colour_operation(*run.color, "RG");
    }
    const std::uint8_t alpha = old.run ? old.run->color.a : 255;
    if (run.color && run.color->a != alpha) {
        change.transparency = opacity(run.color->a, !strokes_only, strokes);
        // Opacity would go on to what is drawn next, so the former one comes along to be set
        // again.
        change.former_transparency = opacity(alpha, !strokes_only, strokes);
    }
    // A change of font counts as restyling too: bold text may have passed to a plain font that
    // needs the outline, or to a bold one on which an old outline would double the weight.
    const bool restyles = wanted.bold != had.bold || wanted.italic != had.italic || change.font;
    if (restyles && wanted.bold && !font.is_bold && state.render_mode == 0) {
        outline(change, state, size);
    } else if (restyles && (!wanted.bold || font.is_bold) && state.render_mode == 2) {
        change.render_mode = 0;
    }
    const double slant = slant_of(old);
    const bool leans = wanted.italic && !font.is_italic;
    // The slant is given as a difference: letters leaning by 0.2 get -0.2 when they are to stand
    // upright or have an italic font. Those that lean already and are to go on leaning stay as
    // they are.
    if (restyles && leans != (std::abs(slant) > 0.05)) {
        look.slant = (leans ? pdf::slant_of_italics : 0) - slant;
    }
    look.is_new = change.font || change.font_size || !change.fill.empty() ||
                  !change.transparency.empty() || !change.stroke.empty() || change.render_mode ||
                  look.slant != 0;
    return look;
}

pdfobj::TextChange TextLooks::blank(const BlockPiece& piece) {
    pdfobj::TextChange change;
    pdfobj::GraphicsState state = *piece.state;
    // A font may have no space among its codes. Then another one writes it, and `state` is a copy
    // so that the piece keeps its own font.
    if (!state.font->is_known() || !state.font->code_of(U" ")) {
        if (const auto font = fonts_.fallback(FallbackClass::Sans, U" ")) {
            set_font(change, *font);
            state.font = font->codes;
        }
    }
    change.elements = write_letters(U" ", state, usual_blank, false);
    change.char_spacing = state.char_spacing;
    change.word_spacing = state.word_spacing;
    return change;
}

}  // namespace orvan::edit
