/*
 * Cuts a font program down to the glyphs in use and gives it back only after comparing it with the
 * original. FreeType opens the program for measuring and comparing, HarfBuzz makes the cut from an
 * input built of the used glyphs, and character maps are added where they are asked for before the
 * result is written. With secret letters, the writing also replaces figures about the font's
 * extent. FreeType then opens the result again, and a used glyph with another outline turns the
 * whole answer into none.
 */
#include "font_cutting.h"

#include <hb-subset.h>

#include "base/fonts/truetype.h"
#include "character_maps.h"
#include "font_face.h"
#include "font_owners.h"
#include "letter_extremes.h"

namespace orvan::pdfobj {

namespace {

using Input = std::unique_ptr<hb_subset_input_t, Destroy<hb_subset_input_destroy>>;
using Plan = std::unique_ptr<hb_subset_plan_t, Destroy<hb_subset_plan_destroy>>;

constexpr hb_tag_t cff_tag = HB_TAG('C', 'F', 'F', ' ');
constexpr hb_tag_t cmap_tag = HB_TAG('c', 'm', 'a', 'p');

bool is_bare_cff(ByteView program) {
    // Bare CFF data begins with version 1.0, a header of at least four bytes and an offset width
    // from 1 to 4. TrueType and OpenType files begin with 0 or a letter instead.
    return program.size() > 4 && program[0] == 1 && program[1] == 0 && program[2] >= 4 &&
           program[3] >= 1 && program[3] <= 4;
}

// HarfBuzz reads CFF data only inside an OpenType font; this is the least around it.
HbFace wrapped(ByteView cff, FT_Long glyph_count) {
    HbFace face(hb_face_builder_create());
    hb_face_builder_add_table(face.get(), cff_tag, blob_of(cff).get());
    // Version 0.5 of this table holds just the glyph count, high byte first: 300 glyphs give 1 and
    // 44. Two bytes are enough, as cut_font refuses larger counts.
    const Bytes limits{0,
                       0,
                       0x50,
                       0,
                       static_cast<std::uint8_t>(glyph_count >> 8),
                       static_cast<std::uint8_t>(glyph_count)};
    Blob copy(hb_blob_create(reinterpret_cast<const char*>(limits.data()),
                             static_cast<unsigned>(limits.size()), HB_MEMORY_MODE_DUPLICATE,
                             nullptr, nullptr));
    hb_face_builder_add_table(face.get(), HB_TAG('m', 'a', 'x', 'p'), copy.get());
    const Blob file(hb_face_reference_blob(face.get()));
    return HbFace(hb_face_create(file.get(), 0));
}

Bytes bytes_of(const Blob& blob) {
    unsigned size = 0;
    const char* data = hb_blob_get_data(blob.get(), &size);
    return Bytes(data, data + size);
}

Input make_input(const UsedGlyphs& used, std::uint32_t last_glyph, LostLetters lost) {
    Input input(hb_subset_input_create_or_fail());
    if (!input) return input;
    unsigned flags = HB_SUBSET_FLAGS_NOTDEF_OUTLINE;
    hb_set_t* glyphs = hb_subset_input_glyph_set(input.get());
    for (const std::uint32_t glyph : used.glyphs)
        hb_set_add(glyphs, glyph);
    if (used.by_character_maps) flags |= HB_SUBSET_FLAGS_GLYPH_NAMES;
    if (used.by_number) {
        // Glyphs keep their numbers, and the gaps stay as empty glyphs. With 500 glyphs of which 3
        // and 7 are used, adding 499 keeps the count at 500 instead of 8.
        flags |= HB_SUBSET_FLAGS_RETAIN_GIDS;
        // Keeps the number of glyphs, which other tables may count on.
        hb_set_add(glyphs, last_glyph);
    }
    hb_subset_input_set_flags(input.get(), flags);
    // Documents place their glyphs themselves.
    hb_set_t* dropped = hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG);
    for (const char* tag : {"GSUB", "GPOS", "GDEF", "BASE", "JSTF", "MATH", "kern", "name"}) {
        hb_set_add(dropped, hb_tag_from_string(tag, 4));
    }
    if (lost == LostLetters::Secret) hb_set_add(dropped, HB_TAG('O', 'S', '/', '2'));
    // HarfBuzz would keep no more than the Unicode maps; ours come in their place.
    if (used.by_character_maps) hb_set_add(dropped, cmap_tag);
    return input;
}

Bytes written(hb_face_t* cut, bool bare_cff) {
    return bytes_of(
        Blob(bare_cff ? hb_face_reference_table(cut, cff_tag) : hb_face_reference_blob(cut)));
}

// Takes the box around its letters out of CFF data. Without one, viewers assume nothing.
void drop_cff_box(Bytes& data) {
    const fonts::Table table(data);
    // Where a list's values begin and, for the one with no values behind it, end.
    const auto place = [&](std::size_t list, std::size_t value) {
        // A list is a count of two bytes, an offset width, count + 1 offsets and the values;
        // offsets count from the byte before the values. For a list at 4 with one value, width 1
        // and first offset 1, the value begins at 4 + 2 + 2 + 1 = 9. An empty list is the count
        // alone.
        const std::size_t count = table.u16(list), width = table.u8(list + 2);
        if (count == 0) return list + 2;
        std::size_t offset = 0;
        for (std::size_t byte = 0; byte < width; ++byte)
            offset = offset << 8 | table.u8(list + 3 + value * width + byte);
        return list + 2 + (count + 1) * width + offset;
    };
    const std::size_t names = table.u8(2);
    const std::size_t dictionaries = place(names, table.u16(names));
    const std::size_t end = std::min(place(dictionaries, 1), data.size());
    std::size_t begin = place(dictionaries, 0);  // of the operands
    for (std::size_t at = begin; at < end;) {
        constexpr std::uint8_t box = 5, long_key = 12, last_key = 21, decimal = 30, zero = 139;
        const std::uint8_t byte = table.u8(at);
        if (byte == decimal) {
            do
                ++at;
            while (at < end && (table.u8(at) & 0xF) != 0xF);
            ++at;
        } else if (byte > last_key) {
            at += byte == 28 ? 3 : byte == 29 ? 5 : byte >= 247 ? 2 : 1;
        } else {
            if (byte == box && at - begin >= 4) {
                // Three short zeros, and one that fills the rest.
                std::fill_n(&data[begin], at - begin, std::uint8_t{0});
                // The operands keep their length, so that offsets elsewhere in the data still
                // hold. Byte 139 is the number 0; seven bytes become 139 139 139 30 0 0 15, whose
                // last four read as one decimal zero.
                std::fill_n(&data[begin], 4, zero);
                if (at - begin > 4) data[begin + 3] = decimal;
                if (at - begin > 4) data[at - 1] = 0x0F;
            }
            // Key 12 has a second byte, which would otherwise be taken for a key of its own: 12 5
            // is not the box.
            at += byte == long_key ? 2 : 1;
            begin = at;
        }
    }
}

// Nothing in it tells how far the letters reached that it has lost.
Bytes written_silently(hb_face_t* cut, bool bare_cff, const FontFace& before,
                       const UsedGlyphs& used) {
    // When family_box finds a box, the tables get that one and the CFF data keeps its own;
    // otherwise the box is measured around the used glyphs in the old font.
    const std::optional<LetterBox> family = family_box(before);
    Bytes cff = bytes_of(Blob(hb_face_reference_table(cut, cff_tag)));
    if (!cff.empty() && !family) drop_cff_box(cff);
    if (bare_cff) return cff;
    if (!cff.empty()) hb_face_builder_add_table(cut, cff_tag, blob_of(cff).get());
    const LetterBox box =
        family.value_or(box_around(before, {used.glyphs.begin(), used.glyphs.end()}));
    // The new tables are worked out from a finished file, so the face is written once for them and
    // once more with them in.
    const auto extremes = tables_of_extremes(bytes_of(Blob(hb_face_reference_blob(cut))), box);
    for (const auto& [tag, table] : extremes) {
        hb_face_builder_add_table(cut, hb_tag_from_string(tag.data(), 4), blob_of(table).get());
    }
    return bytes_of(Blob(hb_face_reference_blob(cut)));
}

// Whether readers find every used glyph where they look for it, with its old shape.
bool is_faithful(const FontFace& before, const FontFace& after, const UsedGlyphs& used,
                 const hb_map_t* new_numbers) {
    if (!after.good() || before.has_cids() != after.has_cids()) return false;
    if (used.by_character_maps && used_characters(before, used) != after.maps()) return false;
    for (const std::uint32_t glyph : used.glyphs) {
        const FT_UInt now = used.by_number ? glyph : hb_map_get(new_numbers, glyph);
        if (!same_outline(before, glyph, after, now)) return false;
        // With kept numbers, the outline is enough. Otherwise the glyph must also keep its CID or,
        // in fonts without CIDs, its name.
        if (used.by_number) continue;
        if (before.has_cids() ? before.cid(glyph) != after.cid(now)
                              : before.glyph_name(glyph) != after.glyph_name(now)) {
            return false;
        }
    }
    if (used.by_number || before.has_cids()) return true;
    // The built-in encoding must follow the renumbering: if code 65 led to glyph 34 and that is
    // now glyph 2, code 65 must lead to 2. A font without such an encoding gives 0 for every code
    // and passes.
    for (FT_ULong code = 0; code < 256; ++code) {
        const FT_UInt glyph = before.glyph_by_code(code);
        if (!used.glyphs.contains(glyph) || glyph == 0) continue;
        if (after.glyph_by_code(code) != hb_map_get(new_numbers, glyph)) return false;
    }
    return true;
}

}  // namespace

std::optional<Bytes> cut_font(ByteView program, const UsedGlyphs& used, LostLetters lost) try {
    const FontFace before(program);
    if (!before.good() || before.get()->num_glyphs > 0xFFFF) return std::nullopt;
    const bool bare_cff = is_bare_cff(program);
    const HbFace face = bare_cff ? wrapped(program, before.get()->num_glyphs)
                                 : HbFace(hb_face_create(blob_of(program).get(), 0));
    const Input input =
        make_input(used, static_cast<std::uint32_t>(before.get()->num_glyphs - 1), lost);
    if (!input) return std::nullopt;
    const Plan plan(hb_subset_plan_create_or_fail(face.get(), input.get()));
    if (!plan) return std::nullopt;
    const HbFace cut(hb_subset_plan_execute_or_fail(plan.get()));
    if (!cut) return std::nullopt;
    Bytes character_maps;
    if (used.by_character_maps) {
        character_maps = cut_character_maps(before, used);
        hb_face_builder_add_table(cut.get(), cmap_tag, blob_of(character_maps).get());
    }

    // FreeType reads from these bytes without copying them, so they must outlive the face opened
    // on them.
    const Bytes bytes = lost == LostLetters::Secret
                            ? written_silently(cut.get(), bare_cff, before, used)
                            : written(cut.get(), bare_cff);
    const FontFace after(bytes);
    // Belongs to the plan, which therefore has to live until the check is done.
    const hb_map_t* new_numbers = hb_subset_plan_old_to_new_glyph_mapping(plan.get());
    if (!is_faithful(before, after, used, new_numbers)) return std::nullopt;
    return bytes;
} catch (const fonts::FontError&) {
    return std::nullopt;
}

}  // namespace orvan::pdfobj
