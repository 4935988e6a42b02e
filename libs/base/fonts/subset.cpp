/*
 * Reduces a font to the glyphs that the wanted characters need and writes them as a new font file.
 * One Renumbering is shared by all steps: the characters take their numbers first, then
 * copy_outlines adds the parts of composite glyphs while it copies. Only after that is the number
 * of glyphs final, so the advances and the counts in hhea and maxp have to follow it.
 */
#include <algorithm>
#include <map>
#include <unordered_map>

#include "font_file.h"

namespace orvan::fonts {

namespace {

// Hands out the new glyph numbers.
class Renumbering {
  public:
    // A glyph's new number is its index in old_, so the two containers must grow together. Asking
    // for 0, 36, 40 and 36 again gives 0, 1, 2 and 1.
    std::uint16_t number_of(std::uint16_t old_glyph) {
        const auto next = static_cast<std::uint16_t>(old_.size());
        const auto [entry, is_new] = new_.try_emplace(old_glyph, next);
        if (is_new) {
            if (old_.size() == 0xFFFF)
                throw FontError(FontError::Kind::Subsetting, "too many glyphs");
            old_.push_back(old_glyph);
        }
        return entry->second;
    }
    const std::vector<std::uint16_t>& old_glyphs() const { return old_; }

  private:
    std::unordered_map<std::uint16_t, std::uint16_t> new_;
    std::vector<std::uint16_t> old_;
};

// A composite glyph is a list of other glyphs, each with flags that tell the entry's length.
void renumber_parts(Bytes& outlines, std::size_t glyph_begin, Renumbering& numbers) {
    enum Flag : std::uint16_t {
        WordArguments = 1,
        Scale = 8,
        More = 32,
        TwoScales = 64,
        Matrix = 128
    };
    // The parts follow the glyph's header of five 16-bit values: the contour count and the
    // bounding box.
    std::size_t at = glyph_begin + 10;
    std::uint16_t flags = More;
    while (flags & More) {
        if (at + 4 > outlines.size())
            throw FontError(FontError::Kind::Subsetting, "a composite glyph is damaged");
        // The entry looks into the same bytes that are changed next, so the old number must be
        // read before set_u16 puts the new one in its place.
        const Table entry(ByteView(outlines).subspan(at, 4));
        flags = entry.u16(0);
        set_u16(outlines, at + 2, numbers.number_of(entry.u16(2)));
        // Flags and glyph number take 4 bytes, the arguments 4 or 2 more, then comes the optional
        // scaling. Flags of 41 (32 + 8 + 1) mean 8 + 2 = 10 bytes, with another entry after them.
        at += flags & WordArguments ? 8 : 6;
        at += flags & Scale ? 2 : flags & TwoScales ? 4 : flags & Matrix ? 8 : 0;
    }
}

struct Outlines {
    Bytes glyf;
    Bytes loca;  // 32-bit offsets
};

// Copies the outlines of all numbered glyphs. The list grows meanwhile by the parts of composites.
Outlines copy_outlines(const Font& font, Renumbering& numbers) {
    const Table glyf = font.table("glyf");
    const Table loca = font.table("loca");
    const bool long_offsets = font.table("head").u16(50) != 0;
    const auto offset = [&](std::size_t glyph) -> std::size_t {
        // Short offsets are stored halved: 150 stands for byte 300.
        return long_offsets ? loca.u32(glyph * 4) : std::size_t{loca.u16(glyph * 2)} * 2;
    };

    Outlines out;
    // The size is read anew in each round because renumber_parts may append glyphs, which are then
    // copied too, including parts of parts. As i is also the new glyph number, loca gets its
    // entries in the right order.
    for (std::size_t i = 0; i < numbers.old_glyphs().size(); ++i) {
        append_u32(out.loca, out.glyf.size());
        const std::uint16_t glyph = numbers.old_glyphs()[i];
        if (glyph >= font.glyph_count())
            throw FontError(FontError::Kind::Subsetting, "a composite glyph names a missing one");
        const std::size_t begin = offset(glyph);
        const std::size_t end = offset(glyph + std::size_t{1});
        // The offset is already written, so the next glyph gets the same one, which is how loca
        // marks a blank.
        if (begin == end) continue;  // a blank
        if (begin > end || end > glyf.size())
            throw FontError(FontError::Kind::Subsetting, "the outline of a glyph is missing");
        // Outlines that overlap would let a small file grow without end.
        if (out.glyf.size() + (end - begin) > glyf.size() + 4 * numbers.old_glyphs().size()) {
            // Padding adds at most 3 bytes to a glyph, so 4 for each number so far leave room for
            // it. Outlines that share no bytes stay within the limit.
            throw FontError(FontError::Kind::Subsetting, "glyph outlines overlap");
        }
        const std::size_t copy = out.glyf.size();
        append(out.glyf, glyf.bytes().subspan(begin, end - begin));
        // A negative contour count marks a composite glyph.
        const bool composite = glyf.i16(begin) < 0;
        if (composite) renumber_parts(out.glyf, copy, numbers);
        pad(out.glyf, 4);
    }
    append_u32(out.loca, out.glyf.size());
    return out;
}

Bytes copy_advances(const Font& font, const std::vector<std::uint16_t>& old_glyphs) {
    const Table metrics = font.table("hmtx");
    const std::size_t long_count = font.table("hhea").u16(34);
    Bytes out;
    for (const std::uint16_t glyph : old_glyphs) {
        // The first long_count entries hold advance and bearing in 4 bytes, the rest only a
        // bearing in 2. With a long_count of 3, the bearing of glyph 2 is at 10 and that of glyph
        // 5 at 12 + 4 = 16.
        const std::size_t bearing =
            glyph < long_count ? glyph * 4 + 2 : long_count * 4 + (glyph - long_count) * 2;
        append_u16(out, font.advance(glyph).value_or(0));
        append_u16(out, metrics.u16(bearing));
    }
    return out;
}

Bytes copy_table(const Font& font, std::string_view tag) {
    const ByteView bytes = font.table(tag).bytes();
    return Bytes(bytes.begin(), bytes.end());
}

}  // namespace

Subset subset(const Font& font, std::u32string_view characters) {
    if (font.table("glyf").size() == 0 || font.table("loca").size() == 0) {
        throw FontError(FontError::Kind::Subsetting, "the font has no TrueType outlines");
    }
    // Sorting and dropping duplicates makes char_map ascend with one entry for each character.
    std::u32string wanted(characters);
    std::sort(wanted.begin(), wanted.end());
    wanted.erase(std::unique(wanted.begin(), wanted.end()), wanted.end());

    Subset result;
    Renumbering numbers;
    // Glyph 0 stands for missing characters and must keep its number, so it is asked for before
    // all others.
    numbers.number_of(0);
    for (const char32_t character : wanted) {
        result.char_map.push_back({character, numbers.number_of(font.glyph(character))});
    }
    // Copied before the outlines are, so the result lists glyph 0 and the glyphs of characters,
    // but not the parts that composites add.
    result.old_glyphs = numbers.old_glyphs();
    Outlines outlines = copy_outlines(font, numbers);
    const std::size_t count = numbers.old_glyphs().size();

    std::map<std::string_view, Bytes> tables;
    // Glyph instructions are copied unchanged and may rely on these tables, so they go along
    // whole.
    for (const char* hinting : {"cvt ", "fpgm", "prep"}) {
        if (font.table(hinting).size() > 0) tables[hinting] = copy_table(font, hinting);
    }
    tables["cmap"] = make_character_map(result.char_map);
    tables["glyf"] = std::move(outlines.glyf);
    tables["loca"] = std::move(outlines.loca);
    tables["hmtx"] = copy_advances(font, numbers.old_glyphs());
    // The reference stays valid while more tables are added, since std::map does not move its
    // elements.
    Bytes& head = tables["head"] = copy_table(font, "head");
    set_u32(head, 8, 0);   // the sum over the file, which join_tables puts in
    set_u16(head, 50, 1);  // 32-bit offsets
    // copy_advances writes a full entry for every glyph, so the number of long entries equals the
    // glyph count.
    set_u16(tables["hhea"] = copy_table(font, "hhea"), 34, count);
    set_u16(tables["maxp"] = copy_table(font, "maxp"), 4, count);
    result.program = join_tables(tables);
    return result;
}

}  // namespace orvan::fonts
