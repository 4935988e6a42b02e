#include "text_looks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/unicode.h"
#include "letters.h"
#include "pdf/text/text_style.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"

namespace orvan::edit {

namespace {

constexpr double slant_of_italics = 0.2126;  // 12 degrees

std::string colour_operation(const RgbaColor& color, const char* name) {
    std::string out;
    for (const std::uint8_t part : {color.r, color.g, color.b})
        out += pdf_real(std::round(part / 255.0 * 10000) / 10000) + ' ';
    return out + name;
}

// "0 g" as "0 G": what fills as what strokes.
std::string as_stroke(std::string_view operation) {
    std::string out(operation);
    for (std::size_t i = out.size(); i-- > 0 && out[i] >= 'a' && out[i] <= 'z';)
        out[i] = static_cast<char>(out[i] - 'a' + 'A');
    return out;
}

bool is_same_size(double a, double b) {
    return std::abs(a - b) < 0.01;
}

bool is_same_color(const RgbaColor& a, const RgbaColor& b) {
    return a.r == b.r && a.g == b.g && a.b == b.b;
}

// "Calibri" for "ABCDEF+Calibri-Bold".
std::string family_name(const std::string& font_name) {
    const std::string name = pdf::normalize_font_name(font_name);
    return name.substr(0, name.find_first_of("-,"));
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
    const pdfobj::PaintedText& text = page_.painting().texts[piece.text];
    const Matrix m = text.matrix.then(piece.state->matrix).then(block_.from_page);
    return m.d != 0 ? m.c / m.d : 0;
}

TextLooks::Font TextLooks::font_of(const BlockPiece& piece) const {
    const pdfobj::GraphicsState& state = *piece.state;
    const std::string& name = state.font->name();
    // What the flags say beyond the name comes from the font's description, or from its matrix.
    const pdf::FontFlags flags = piece.run ? piece.run->font_flags : pdf::FontFlags();
    const bool is_outlined = state.render_mode == 2;
    const bool is_slanted = std::abs(slant_of(piece)) > 0.05;
    return {.codes = state.font,
            .name = std::string(state.font_name),
            .is_bold = pdf::is_bold_font_name(name) || (flags.bold && !is_outlined),
            .is_italic = pdf::is_italic_font_name(name) || (flags.italic && !is_slanted)};
}

TextLooks::Font TextLooks::brought_along(const EditFonts::Font& font, FallbackClass kind) const {
    return {.codes = font.codes,
            .name = pdfobj::add_resource(page_.page(), "/Font", font.object),
            .is_bold = is_bold(kind),
            .fidelity = Fidelity::Reembedded};
}

std::optional<TextLooks::Font> TextLooks::fallback(FallbackClass font, std::u32string_view text) {
    const std::optional<EditFonts::Font> found = fonts_.fallback_font_for(font, text);
    if (!found) return std::nullopt;
    return brought_along(*found, font);
}

std::optional<TextLooks::Font> TextLooks::stand_in(const Font& own, FallbackClass font,
                                                   std::u32string_view text) {
    const std::optional<EditFonts::Font> found = fonts_.stand_in_for(*own.codes, font, text);
    if (!found) return std::nullopt;
    return brought_along(*found, font);
}

// Another face of the font, if the page has it already or every viewer does.
std::optional<TextLooks::Font> TextLooks::face_of_family(const Font& own,
                                                         const pdf::FontFlags& flags,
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
        const bool is_thinner = known_weight && *known_weight < 1 / 1.25;
        if (is_thinner && own.is_bold == flags.bold) continue;
        const double weight = known_weight.value_or(0);
        const bool has_bold_name = pdf::is_bold_font_name(name);
        const bool is_bold = has_bold_name || weight > (own.is_bold ? 0.99 : 1.25);
        if (is_bold && !has_bold_name) {
            heavier = &state;
        } else if (is_bold == flags.bold) {
            return Font{.codes = state.font,
                        .name = std::string(state.font_name),
                        .is_bold = flags.bold,
                        .is_italic = flags.italic};
        }
    }
    if (heavier && flags.bold) {
        const EditFonts::Font bold = fonts_.named_bold(pdfobj::resource(
            pdfobj::inherited(page_.page(), "/Resources"), "/Font", heavier->font_name));
        return Font{.codes = bold.codes,
                    .name = pdfobj::add_resource(page_.page(), "/Font", bold.object),
                    .is_bold = true,
                    .is_italic = flags.italic};
    }
    if (const auto found = fonts_.standard_face(*own.codes, flags, text)) {
        return Font{.codes = found->codes,
                    .name = pdfobj::add_resource(page_.page(), "/Font", found->object),
                    .is_bold = flags.bold,
                    .is_italic = flags.italic};
    }
    return std::nullopt;
}

TextLooks::Font TextLooks::choose_font(const BlockPiece& old, const NewPiece& piece,
                                       const pdf::FontFlags& flags) {
    const std::u32string_view text = piece.text;
    // Vertical text, and codes of several lengths: nobody can tell where its letters stand.
    if (!font_of(old).codes->is_known() && text != old.shown.text) throw AppError(fixed_font);
    if (const auto& family = piece.run->font_family) {
        const FallbackClass wanted = *family == "mono"    ? FallbackClass::SansMono
                                     : *family == "serif" ? FallbackClass::Serif
                                                          : FallbackClass::Sans;
        if (const auto font = fallback(with_weight(wanted, flags.bold), text)) return *font;
    }
    const Font own = font_of(old);
    const pdf::FontFlags had = old.run ? old.run->font_flags : flags;
    const auto looks_right = [&](const Font& font) {
        return font.is_bold == flags.bold && font.is_italic == flags.italic;
    };
    const bool asks_for_another = flags.bold != had.bold || flags.italic != had.italic;
    if (piece.fits_font && (!asks_for_another || looks_right(own))) return own;
    for (const BlockPiece& other : block_.pieces) {
        if (!other.run || other.run->font_flags.serif != had.serif) continue;
        const Font font = font_of(other);
        const bool suits =
            !font.name.empty() && !is_stand_in(*font.codes) && covers(*font.codes, text);
        if (suits && looks_right(font)) return font;
    }
    if (const auto face = face_of_family(own, flags, text)) return *face;
    if (piece.fits_font) return own;
    if (const auto font = stand_in(
            own,
            pdf::similar_fallback(*own.codes,
                                  {.bold = flags.bold, .italic = had.italic, .serif = had.serif}),
            text))
        return *font;
    // Only this one has Hebrew and Arabic.
    const FallbackClass sans = flags.bold ? FallbackClass::SansBold : FallbackClass::Sans;
    if (const auto font = stand_in(own, sans, text)) return *font;
    const std::optional<Font> other = fallback(sans, U"");
    throw AppError(letter_without_font(*own.codes, other ? other->codes.get() : nullptr, text));
}

TextLook TextLooks::choose(const BlockPiece& old, const NewPiece& piece) {
    const EditRun& run = *piece.run;
    const pdfobj::GraphicsState& state = *old.state;
    const pdf::FontFlags had = old.run ? old.run->font_flags : pdf::FontFlags();
    const pdf::FontFlags wanted = run.font_flags.value_or(had);
    const Font own = font_of(old);
    const Font font = choose_font(old, piece, wanted);

    TextLook look;
    look.fidelity = font.fidelity;
    pdfobj::TextChange& change = look.change;
    if (font.codes != own.codes) {
        change.font = font.codes;
        change.font_name = font.name;
    }
    // Footnote marks and exponents stay as small as they are beside their line: "10" and a raised
    // "2" must not become "102".
    const double line_size = old.line_size;
    double size = old.size;
    if (run.font_size && line_size > 0 && !is_same_size(*run.font_size, line_size)) {
        const double factor = *run.font_size / line_size;
        change.font_size = state.font_size * factor;
        size *= factor;
    }
    const bool strokes_only = state.render_mode == 1 || state.render_mode == 5;
    const bool strokes = strokes_only || state.render_mode == 2 || state.render_mode == 6;
    if (run.color && !(old.run && is_same_color(*run.color, old.run->color))) {
        if (!strokes_only) change.fill = colour_operation(*run.color, "rg");
        if (strokes) change.stroke = colour_operation(*run.color, "RG");
    }
    const std::uint8_t alpha = old.run ? old.run->color.a : 255;
    if (run.color && run.color->a != alpha) {
        change.transparency = opacity(run.color->a, !strokes_only, strokes);
        change.former_transparency = opacity(alpha, !strokes_only, strokes);
    }
    const bool restyles = wanted.bold != had.bold || wanted.italic != had.italic || change.font;
    if (restyles && wanted.bold && !font.is_bold && state.render_mode == 0) {
        change.render_mode = 2;
        const double scale =
            std::sqrt(std::abs(state.matrix.a * state.matrix.d - state.matrix.b * state.matrix.c));
        change.line_width = std::clamp(size * 0.025, 0.35, 1.2) / (scale > 0 ? scale : 1);
        change.stroke = as_stroke(!change.fill.empty()       ? change.fill
                                  : state.fill_space.empty() ? std::string_view("0 g")
                                                             : state.fill_space) +
                        '\n' + (change.fill.empty() ? as_stroke(state.fill) : "");
    } else if (restyles && (!wanted.bold || font.is_bold) && state.render_mode == 2) {
        change.render_mode = 0;
    }
    const double slant = slant_of(old);
    const bool leans = wanted.italic && !font.is_italic;
    if (restyles && leans != (std::abs(slant) > 0.05)) {
        look.slant = (leans ? slant_of_italics : 0) - slant;
    }
    look.is_new = change.font || change.font_size || !change.fill.empty() ||
                  !change.transparency.empty() || !change.stroke.empty() || change.render_mode ||
                  look.slant != 0;
    return look;
}

TextLook TextLooks::choose_blank(const BlockPiece& piece) {
    TextLook look;
    const pdfobj::FontCodes& own = *piece.state->font;
    if (own.is_known() && own.code_of(U" ")) return look;
    if (const auto font = fallback(FallbackClass::Sans, U" ")) {
        look.change.font = font->codes;
        look.change.font_name = font->name;
    }
    return look;
}

}  // namespace orvan::edit
