/*
 * Lays out a stretch of a line with HarfBuzz, and draws or measures the glyphs that come out. Both
 * public constructors end in the private one, which fixes the units for all later calls. shape()
 * gathers the glyphs of one cluster into one letter; draw() and height_of() take the parts of such
 * letters and add each part's offset to what the font reports.
 */
#include "shaping_face.h"

#include <algorithm>

#include "base/text_order.h"

namespace orvan::pdfobj {

namespace {

// HarfBuzz draws with callbacks that are set up once.
struct Pen {
    fonts::GlyphOutline& outline;
    float x, y;

    // The pointer is the one that draw() hands to HarfBuzz, so its Pen must live until that call
    // returns.
    static Pen& of(void* data) { return *static_cast<Pen*>(data); }
};

hb_draw_funcs_t* pen_functions() {
    // Made on the first call and kept until the program ends. Being immutable, the one set can
    // serve every face.
    static hb_draw_funcs_t* const functions = [] {
        hb_draw_funcs_t* made = hb_draw_funcs_create();
        hb_draw_funcs_set_move_to_func(
            made,
            [](hb_draw_funcs_t*, void* data, hb_draw_state_t*, float x, float y, void*) {
                Pen& pen = Pen::of(data);
                pen.outline.move_to(pen.x + x, pen.y + y);
            },
            nullptr, nullptr);
        hb_draw_funcs_set_line_to_func(
            made,
            [](hb_draw_funcs_t*, void* data, hb_draw_state_t*, float x, float y, void*) {
                Pen& pen = Pen::of(data);
                pen.outline.line_to(pen.x + x, pen.y + y);
            },
            nullptr, nullptr);
        hb_draw_funcs_set_quadratic_to_func(
            made,
            [](hb_draw_funcs_t*, void* data, hb_draw_state_t*, float x1, float y1, float x, float y,
               void*) {
                Pen& pen = Pen::of(data);
                pen.outline.quadratic_to(pen.x + x1, pen.y + y1, pen.x + x, pen.y + y);
            },
            nullptr, nullptr);
        hb_draw_funcs_set_cubic_to_func(
            made,
            [](hb_draw_funcs_t*, void* data, hb_draw_state_t*, float x1, float y1, float x2,
               float y2, float x, float y, void*) {
                Pen& pen = Pen::of(data);
                pen.outline.cubic_to(pen.x + x1, pen.y + y1, pen.x + x2, pen.y + y2, pen.x + x,
                                     pen.y + y);
            },
            nullptr, nullptr);
        hb_draw_funcs_make_immutable(made);
        return made;
    }();
    return functions;
}

// These told how to order the line, and have no place in the text of a letter.
bool is_direction_mark(char32_t c) {
    // The byte order mark U+FEFF goes along with the marks, embeddings and isolates. The joiners
    // U+200C and U+200D are not listed and stay in the text.
    return c == 0x200E || c == 0x200F || (c >= 0x202A && c <= 0x202E) ||
           (c >= 0x2066 && c <= 0x2069) || c == 0xFEFF;
}

// A value of 0 switches the feature off, here from the start of the buffer to its end.
hb_feature_t without(const char (&feature)[5]) {
    return {hb_tag_from_string(feature, 4), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END};
}

// Readers of documents turn text that runs to the left round letter by letter, some of them also
// within one that stands for several characters. So each character gets a place of its own, the
// first of which draws them all.
void append_turned(std::vector<ShapedLetter>& letters, ShapedLetter letter) {
    const auto count = static_cast<std::int32_t>(letter.text.size());
    std::int32_t left = 0;
    for (std::int32_t i = 1; i <= count; ++i) {
        // Edges are rounded, not widths, so that the pieces add up to the whole: an advance of 100
        // over 3 characters has edges at 33, 66 and 100, and so widths of 33, 33 and 34.
        const std::int32_t right = letter.advance * i / count;
        // They expect the bracket that they see.
        letters.push_back(
            {.text = {mirrored(letter.text[static_cast<std::size_t>(count - i)])},
             .parts = i == 1 ? std::move(letter.parts) : std::vector<ShapedLetter::Part>(),
             .advance = right - left});
        left = right;
    }
}

}  // namespace

ShapingFace::ShapingFace(ByteView file, EmSize em) : ShapingFace(blob_of(file), 0, em) {}

ShapingFace::ShapingFace(const std::string& path, unsigned index, EmSize em)
    : ShapingFace(Blob(hb_blob_create_from_file(path.c_str())), index, em) {}

// The font keeps its own reference to the face, and the face to the blob, so both owners may go
// once the font is made.
ShapingFace::ShapingFace(const Blob& file, unsigned index, EmSize em)
    : font_(hb_font_create(HbFace(hb_face_create(file.get(), index)).get())) {
    hb_font_set_scale(font_.get(), em.width, em.height);
    hb_font_set_synthetic_slant(font_.get(), static_cast<float>(em.slant));
}

std::uint32_t ShapingFace::glyph(char32_t character) const {
    hb_codepoint_t glyph = 0;
    // This asks the character map alone, so shape() can pick another glyph where letters change
    // with their neighbours.
    return hb_font_get_nominal_glyph(font_.get(), character, &glyph) ? glyph : 0;
}

std::vector<ShapedLetter> ShapingFace::shape(std::u32string_view line, std::size_t begin,
                                             std::size_t end, bool runs_left) const {
    const std::unique_ptr<hb_buffer_t, Destroy<hb_buffer_destroy>> buffer(hb_buffer_create());
    // The rest of the line tells which letters join at the ends.
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const std::uint32_t*>(line.data()),
                        static_cast<int>(line.size()), static_cast<unsigned>(begin),
                        static_cast<int>(end - begin));
    // The guess below fills in only what is still unset, here script and language, so the caller's
    // direction holds.
    hb_buffer_set_direction(buffer.get(), runs_left ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer.get());
    hb_buffer_set_flags(buffer.get(),
                        static_cast<hb_buffer_flags_t>(HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES |
                                                       HB_BUFFER_FLAG_DO_NOT_INSERT_DOTTED_CIRCLE));
    // Widths of letters add up to that of their text, so that whoever breaks lines or changes a
    // word later can go letter by letter.
    static const hb_feature_t features[] = {without("kern"), without("liga"), without("clig")};
    hb_shape(font_.get(), buffer.get(), features, std::size(features));

    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer.get(), &count);
    std::vector<ShapedLetter> letters;
    std::size_t last_cluster = end;  // where the next letter of a text that runs left ends
    // A cluster is an index into line. Glyphs come from left to right, so clusters fall in text
    // that runs left: 2, 0, 0 for three characters makes a letter of [2, 3) and then one of two
    // parts for [0, 2).
    for (unsigned i = 0; i < count;) {
        ShapedLetter letter;
        const std::size_t cluster = glyphs[i].cluster;
        std::int32_t y = 0;
        for (; i < count && glyphs[i].cluster == cluster; ++i) {
            // The advance so far is where this glyph starts, so it is read before the glyph's own
            // is added.
            letter.parts.push_back({glyphs[i].codepoint, letter.advance + positions[i].x_offset,
                                    y + positions[i].y_offset});
            letter.advance += positions[i].x_advance;
            y += positions[i].y_advance;
        }
        const std::size_t next = runs_left ? last_cluster : i < count ? glyphs[i].cluster : end;
        last_cluster = cluster;
        letter.text = line.substr(cluster, next - cluster);
        std::erase_if(letter.text, is_direction_mark);
        // append_turned() adds one entry for each character, so a letter left without text goes in
        // whole, or its glyphs and width would be lost.
        if (runs_left && !letter.text.empty()) {
            append_turned(letters, std::move(letter));
        } else {
            letters.push_back(std::move(letter));
        }
    }
    return letters;
}

void ShapingFace::draw(fonts::GlyphOutline& outline, const ShapedLetter::Part& part) const {
    Pen pen{outline, static_cast<float>(part.x), static_cast<float>(part.y)};
#if HB_VERSION_ATLEAST(7, 0, 0)
    hb_font_draw_glyph(font_.get(), part.glyph, pen_functions(), &pen);
#else
    hb_font_get_glyph_shape(font_.get(), part.glyph, pen_functions(), &pen);
#endif
}

std::optional<std::pair<int, int>> ShapingFace::height_of(const ShapedLetter::Part& part) const {
    hb_glyph_extents_t ink;
    if (!hb_font_get_glyph_extents(font_.get(), part.glyph, &ink) || ink.height == 0) {
        return std::nullopt;
    }
    // HarfBuzz counts the height downwards from the top, as a negative number: a bearing of 700
    // and a height of -710 at y = 0 give -10 and 700.
    const int top = part.y + ink.y_bearing;
    return std::pair{top + ink.height, top};
}

}  // namespace orvan::pdfobj
