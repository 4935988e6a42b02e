#include "ordered_program.h"

#include <algorithm>

#include "../stream_data.h"
#include "base/fonts/truetype.h"
#include "ordered_cff.h"
#include "ordered_type1.h"

#include FT_FONT_FORMATS_H

namespace orvan::pdfobj {

namespace {

std::optional<OrderedProgram> order_cff(ByteView program, const FontFace& face,
                                        const GlyphOrder& order, const LetterBox& box) {
    Bytes data = to_bytes(program);
    std::string subtype;
    if (FT_IS_SFNT(face.get())) {
        data = to_bytes(fonts::Font(program).table("CFF ").bytes());
        subtype = order.is_composite ? "/CIDFontType0C" : "/Type1C";
    }
    // Accented letters find their parts by the names that these had.
    std::vector<std::string> names = order.names;
    for (std::size_t i = 0; i < names.size(); ++i)
        if (names[i] == face.glyph_name(order.glyphs[i])) names[i].clear();
    std::optional<Bytes> ordered = ordered_cff(data, order.glyphs, names, order.cids, box);
    if (!ordered) return std::nullopt;
    return OrderedProgram{std::move(*ordered), subtype, {}};
}

std::optional<OrderedProgram> order_type1(ByteView program, const FontFace& face,
                                          const GlyphOrder& order, const LetterBox& box) {
    std::map<std::string, std::string> names;
    for (std::size_t i = 0; i < order.glyphs.size(); ++i) {
        const std::string old = face.glyph_name(order.glyphs[i]);
        if (old != ".notdef") names[old] = order.names[i];
    }
    std::optional<Type1Program> ordered = ordered_type1(program, names, box);
    if (!ordered) return std::nullopt;
    return OrderedProgram{
        std::move(ordered->data), "", {std::begin(ordered->lengths), std::end(ordered->lengths)}};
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
    } else if (format == "CFF") {
        ordered = order_cff(program, face, order, box);
    } else if (format == "Type 1") {
        ordered = order_type1(program, face, order, box);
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
