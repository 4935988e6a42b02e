#include "ordered_program.h"

#include <algorithm>
#include <numeric>

#include "../stream_data.h"
#include "drawn_program.h"

#include FT_FONT_FORMATS_H

namespace orvan::pdfobj {

namespace {

// What accented letters are made of, and what several letters share, would tell of others.
OrderedProgram drawn_anew(const FontFace& face, const GlyphOrder& order, const LetterBox& box) {
    DrawnProgram program{.box = box, .units_per_em = face.get()->units_per_EM};
    for (const std::uint32_t glyph : order.glyphs) {
        const FT_Outline* outline = face.outline(glyph);
        LetterDrawing drawing(static_cast<double>(face.get()->glyph->metrics.horiAdvance));
        if (outline != nullptr) drawing.add(*outline);
        program.drawings.push_back(drawing.finish());
    }
    if (!face.has_cids()) {
        program.names.assign(order.names.begin() + 1, order.names.end());
    } else if (!order.cids.empty()) {
        program.cids.assign(order.cids.begin() + 1, order.cids.end());
    } else {
        program.cids.resize(order.glyphs.size() - 1);
        std::iota(program.cids.begin(), program.cids.end(), 1U);
    }
    return {write_program(program), order.is_composite ? "/CIDFontType0C" : "/Type1C", {}};
}

bool looks_the_same(const FontFace& before, const FontFace& after, const GlyphOrder& order,
                    bool goes_by_names) {
    if (!after.good()) return false;
    for (std::size_t i = 0; i < order.glyphs.size(); ++i) {
        auto now = static_cast<FT_UInt>(i);
        if (goes_by_names && i > 0) {
            now = FT_Get_Name_Index(after.get(), const_cast<char*>(order.names[i].c_str()));
            if (now == 0) return false;
        }
        if (!same_outline(before, order.glyphs[i], after, now)) return false;
    }
    return true;
}

}  // namespace

std::optional<OrderedProgram> ordered_program(ByteView program, const FontFace& face,
                                              const GlyphOrder& order) {
    const char* name = FT_Get_Font_Format(face.get());
    const std::string_view format = name != nullptr ? name : "";
    const LetterBox box = family_box(face).value_or(box_around(face, order.glyphs));
    std::optional<OrderedProgram> ordered;
    if (format == "TrueType") {
        CodePlaces characters;
        for (const auto& [character, glyph] : face.characters()) {
            const auto place = std::ranges::find(order.glyphs, glyph);
            if (place == order.glyphs.end() || character >= 0xFFFF) continue;
            characters[character] = static_cast<std::uint32_t>(place - order.glyphs.begin());
        }
        if (auto data = ordered_true_type(program, order.glyphs, order.codes, characters, box)) {
            const std::size_t size = data->size();
            ordered = OrderedProgram{std::move(*data), "", {size}};
        }
    } else if (format == "CFF" || format == "Type 1") {
        ordered = drawn_anew(face, order, box);
    }
    if (!ordered) return std::nullopt;
    const bool goes_by_names = format != "TrueType" && !face.has_cids();
    if (!looks_the_same(face, FontFace(ordered->data), order, goes_by_names)) return std::nullopt;
    return ordered;
}

void store_program(QPDFObjectHandle stream, const OrderedProgram& program) {
    replace_data(stream, program.data);
    QPDFObjectHandle entries = stream.getDict();
    for (const char* key : {"/Length1", "/Length2", "/Length3", "/Metadata"})
        entries.removeKey(key);
    for (std::size_t i = 0; i < program.lengths.size(); ++i) {
        entries.replaceKey(
            "/Length" + std::to_string(i + 1),
            QPDFObjectHandle::newInteger(static_cast<long long>(program.lengths[i])));
    }
    if (!program.subtype.empty()) {
        entries.replaceKey("/Subtype", QPDFObjectHandle::newName(program.subtype));
    }
}

}  // namespace orvan::pdfobj
