/*
 * Turns the codes that a document shows into the set of glyphs its embedded program needs, and
 * gives up where the way from code to glyph is uncertain. used_glyphs opens the program once and
 * hands each font dictionary that uses it to a single GlyphCollector, whose result grows from one
 * to the next. The subtype picks the path: composite fonts go by CIDs or glyph numbers, simple
 * ones by names and character maps. One false from a path discards the whole result.
 */
#include "font_glyphs.h"

#include "../stream_data.h"
#include "encodings.h"
#include "font_face.h"

namespace orvan::pdfobj {

namespace {

class GlyphCollector {
  public:
    explicit GlyphCollector(const FontFace& face) : face_(face) {}

    bool add(const FontUse& use) {
        QPDFObjectHandle font = use.font;
        const std::string kind = font.getKey("/Subtype").unparseResolved();
        if (kind == "/Type0") return add_composite(font, use.codes);
        if (kind == "/TrueType") {
            // Has to be set before add_single_bytes runs, as add_named and add_coded branch on it.
            // It stays set for the dictionaries that follow.
            used.by_number = used.by_character_maps = true;
        } else if (kind != "/Type1" && kind != "/MMType1") {
            return false;
        }
        return add_single_bytes(font, use.codes);
    }

    UsedGlyphs used;

  private:
    bool add_composite(QPDFObjectHandle font, const std::vector<bool>& codes) {
        const std::string encoding = font.getKey("/Encoding").unparseResolved();
        if (encoding != "/Identity-H" && encoding != "/Identity-V") return false;
        QPDFObjectHandle descendant = font.getKey("/DescendantFonts").getArrayItem(0);
        if (descendant.getKey("/Subtype").isNameAndEquals("/CIDFontType2")) {
            return add_mapped(descendant.getKey("/CIDToGIDMap"), codes);
        }
        if (!face_.has_cids()) {
            // Without numbers of their own the glyphs' places count.
            used.by_number = true;
            for (std::size_t code = 0; code < codes.size(); ++code)
                add_if(codes[code], code);
            return true;
        }
        // Asks each glyph for its CID, so that several glyphs with one CID are all kept. Glyph 0
        // is left out, as used_glyphs puts it in itself.
        for (FT_Long glyph = 1; glyph < face_.get()->num_glyphs; ++glyph) {
            const FT_UInt cid = face_.cid(static_cast<FT_UInt>(glyph));
            add_if(cid < codes.size() && codes[cid], static_cast<std::size_t>(glyph));
        }
        return true;
    }

    // Without a stream the code is the glyph's number. In a stream each code has two bytes, the
    // high one first: code 5 reads bytes 10 and 11, and 0x01 0x2C there mean glyph 300. Codes
    // beyond its end add nothing.
    bool add_mapped(QPDFObjectHandle map, const std::vector<bool>& codes) {
        used.by_number = true;
        Bytes glyphs;
        if (map.isStream() && !append_decoded_data(glyphs, map)) return false;
        for (std::size_t code = 0; code < codes.size(); ++code) {
            if (!map.isStream()) {
                add_if(codes[code], code);
            } else if (code * 2 + 1 < glyphs.size()) {
                add_if(codes[code],
                       static_cast<std::size_t>(glyphs[code * 2] << 8 | glyphs[code * 2 + 1]));
            }
        }
        return true;
    }

    // Programs disagree on how single bytes lead to glyphs, so a glyph is kept when any way does.
    bool add_single_bytes(QPDFObjectHandle font, const std::vector<bool>& codes) {
        if (face_.has_cids()) return false;
        QPDFObjectHandle encoding = font.getKey("/Encoding");
        const bool dictionary = encoding.isDictionary();
        const GlyphNames differences = read_glyph_names(encoding);
        QPDFObjectHandle base = dictionary ? encoding.getKey("/BaseEncoding") : encoding;
        // add_coded reads codes by the Windows encoding. With another base, such as
        // /MacRomanEncoding, code 65 still goes on, but code 200 gives up unless the differences
        // name it.
        const bool known_base = !base.isName() || base.getName() == "/WinAnsiEncoding" ||
                                base.getName() == "/StandardEncoding";
        for (std::size_t code = 0; code < codes.size(); ++code) {
            if (!codes[code]) continue;
            const auto named = differences.find(static_cast<std::uint32_t>(code));
            if (named != differences.end() && !add_named(named->second)) return false;
            if (named == differences.end() && !known_base && code >= 128) return false;
            // Runs for named codes, too. A glyph too many only costs room, while one too few would
            // leave a hole in the text.
            add_coded(code);
        }
        return true;
    }

    bool add_named(const std::string& name) {
        if (name == ".notdef") return true;
        FT_UInt glyph = 0;
        if (FT_HAS_GLYPH_NAMES(face_.get())) {
            glyph = FT_Get_Name_Index(face_.get(), const_cast<char*>(name.c_str()));
        }
        // FreeType answers 0 for a name it does not find; adding that changes nothing, as the set
        // holds 0 from the start.
        add_if(true, glyph);
        // The maps are asked for the character of the name, which is known for letters only.
        if (!used.by_character_maps) return glyph != 0;
        // "A" can be looked up as a character, but "eacute" gives up here, even if the program has
        // a glyph of that name.
        if (name.size() != 1) return false;
        add_if(true, face_.glyph_by_character(static_cast<std::uint8_t>(name[0])));
        return true;
    }

    void add_coded(std::size_t code) {
        add_if(true, face_.glyph_by_character(character_of_code(BaseEncoding::Windows,
                                                                static_cast<std::uint8_t>(code))));
        // In the standard encoding these two codes are the curly quotes, so both readings are
        // kept.
        if (code == '\'') add_if(true, face_.glyph_by_character(0x2019));
        if (code == '`') add_if(true, face_.glyph_by_character(0x2018));
        if (!used.by_character_maps) {
            add_if(true, face_.glyph_by_code(code));
            return;
        }
        // Symbol fonts have their codes in one of these rows.
        for (const std::size_t row : {0x0000, 0xF000, 0xF100, 0xF200}) {
            for (const FT_UInt glyph : face_.glyphs_in_all_maps(row + code))
                add_if(true, glyph);
        }
    }

    // Drops numbers that the program has no glyph for, whichever way they were found.
    void add_if(bool shown, std::size_t glyph) {
        const auto count = static_cast<std::size_t>(face_.get()->num_glyphs);
        if (shown && glyph < count) used.glyphs.insert(static_cast<std::uint32_t>(glyph));
    }

    const FontFace& face_;
};

}  // namespace

std::optional<UsedGlyphs> used_glyphs(ByteView program, const std::vector<FontUse>& uses) {
    const FontFace face(program);
    if (!face.good()) return std::nullopt;
    GlyphCollector collector(face);
    collector.used.glyphs.insert(0);
    for (const FontUse& use : uses) {
        if (!collector.add(use)) return std::nullopt;
    }
    return collector.used;
}

}  // namespace orvan::pdfobj
