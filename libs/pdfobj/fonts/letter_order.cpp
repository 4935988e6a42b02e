/*
 * Renumbers the glyphs and codes of a document's fonts so that they follow what the letters stand
 * for, or else their shapes. put_letters_in_order gathers the fonts that share a program and gives
 * each group to a Letters object of its own, whose run reads the fonts, sorts the glyphs, hands
 * out codes, and then writes the program before the dictionaries that depend on it. Changed codes
 * are collected over the groups and passed to shown.replace in one call at the end. Groups that
 * can't be ordered are returned to the caller, and tells_order_of_use looks at a font without
 * changing it.
 */
#include "letter_order.h"

#include <algorithm>
#include <map>

#include "../reachable_objects.h"
#include "../stream_data.h"
#include "../structure/dictionary_parts.h"
#include "code_glyphs.h"
#include "code_map.h"
#include "font_codes.h"
#include "font_widths.h"
#include "letter_extremes.h"
#include "ordered_program.h"
#include "to_unicode.h"

namespace orvan::pdfobj {

namespace {

// A code that a document shows in one font.
struct Letter {
    std::uint32_t code = 0;
    std::uint32_t cid = 0;    // the number that a composite font has for it, or the code
    std::uint32_t glyph = 0;  // of the program
    std::string text;         // in UTF-16BE; empty when nobody can tell
    std::string width;        // of a simple font, as written
};

// What letters are put in order by: what they stand for, and their shape where that is not known.
struct Rank {
    // The defaulted comparison goes by the members in this order. So letters with a text come
    // before those without, texts compare as bytes of UTF-16BE, and the shape decides between
    // equal texts. Moving a member changes the order of the glyphs in the program.
    bool is_unknown = false;
    std::string text;
    std::uint64_t shape = 0;
    auto operator<=>(const Rank&) const = default;
};

constexpr std::uint64_t first_hash = 0xCBF29CE484222325;  // FNV-1a

// Takes a whole 64-bit value in one step, so a coordinate needs no splitting into bytes. The
// product wraps around, as unsigned numbers may.
std::uint64_t hash(std::uint64_t so_far, std::uint64_t value) {
    return (so_far ^ value) * 0x100000001B3;
}

std::uint64_t hash_of(ByteView bytes) {
    std::uint64_t result = first_hash;
    for (const std::uint8_t byte : bytes)
        result = hash(result, byte);
    return result;
}

// Goes by the points of the outline in their stored sequence. A glyph without an outline or
// without points gives first_hash, so blank glyphs count as having the same shape.
std::uint64_t shape_of(const FontFace& face, std::uint32_t glyph) {
    const FT_Outline* outline = face.outline(glyph);
    std::uint64_t result = first_hash;
    // The null test is part of the condition, so a missing outline ends the loop before n_points
    // is read. Negative coordinates wrap to large values, which does no harm in a hash.
    for (int i = 0; outline != nullptr && i < outline->n_points; ++i) {
        result = hash(result, static_cast<std::uint64_t>(outline->points[i].x));
        result = hash(result, static_cast<std::uint64_t>(outline->points[i].y));
    }
    return result;
}

// One font dictionary that uses a program, or draws its letters in another way.
struct Part {
    QPDFObjectHandle font;
    std::uint32_t number = 0;
    bool is_composite = false;
    std::vector<Letter> letters;
    GlyphNames names;                              // that its encoding gives to codes
    std::map<std::uint32_t, std::uint32_t> codes;  // new by old
    // Its codes say what they show, whether or not the font does: as in the encodings that
    // everybody knows, and in the collections of Chinese, Japanese and Korean letters.
    bool has_known_codes = false;
    std::optional<CodeMap> map;  // where a composite font has one of its own

    // Without a map of its own the code is the number itself. A code that the map lacks gets 0,
    // the number of the missing letter.
    std::uint32_t cid_of(std::uint32_t code) const {
        if (!map) return code;
        const auto found = map->cids.find(code);
        return found == map->cids.end() ? 0 : found->second;
    }
    QPDFObjectHandle descendant() const { return describing_part(font); }
};

bool is_of_known_collection(QPDFObjectHandle descendant) {
    static const std::set<std::string> known{"Japan1", "Japan2", "GB1", "CNS1", "Korea1", "KR"};
    // Goes by the ordering alone. "Identity" is not among the known ones, so a font with that
    // ordering has to show by other signs that its codes are known.
    QPDFObjectHandle ordering = entry_of(descendant.getKey("/CIDSystemInfo"), "/Ordering");
    return ordering.isString() && known.contains(ordering.getStringValue());
}

// Programs that count letters begin with the first code, or the first visible one, and leave no
// gaps; a marked text takes few letters away. Real text uses a few codes here and there.
bool are_counted(const std::vector<Letter>& letters) {
    // minmax needs at least one element.
    if (letters.empty()) return false;
    const auto [first, last] = std::ranges::minmax(letters, {}, &Letter::code);
    // Codes 1, 2, 3 start from 0: 3 * 2 = 6 is more than 3 - 0 + 1 = 4, so they are counted. Codes
    // 65, 97, 122 start from 33: 6 is not more than 122 - 33 + 1 = 90, so they are not. More than
    // half of the range must be in use.
    const std::uint32_t start = first.code < '!' ? 0 : '!';
    return letters.size() * 2 > last.code - start + 1;
}

// Whether a viewer can only guess that a code stands for the letter that it usually does.
bool is_silent(QPDFObjectHandle font) {
    // Bit 4 of the flags marks a font as symbolic. A font without flags is taken to have it, so a
    // TrueType font with neither flags nor encoding is silent, and read_letters takes no text from
    // its codes.
    const double flags = number_of(entry_of(font.getKey("/FontDescriptor"), "/Flags")).value_or(4);
    return font.getKey("/Subtype").isNameAndEquals("/TrueType") && !font.hasKey("/Encoding") &&
           (static_cast<unsigned>(flags) & 4) != 0;
}

// Codes that have their letters from one of the encodings that everybody knows tell nothing.
bool is_standard(const Letter& letter) {
    if (letter.code < ' ') return false;
    const auto is_in = [&](BaseEncoding encoding) {
        const char32_t character =
            character_of_code(encoding, static_cast<std::uint8_t>(letter.code));
        // Zero means that the encoding has no letter there. Both forms of the text are accepted
        // because a /ToUnicode may give the character itself, while read_letters passes what it
        // takes from the font through spelled_out.
        return character != 0 && (letter.text == utf16_of({character}) ||
                                  letter.text == utf16_of(spelled_out({character})));
    };
    return is_in(BaseEncoding::Windows) || is_in(BaseEncoding::Mac) ||
           is_in(BaseEncoding::Standard);
}

// The letters of one font program with all fonts that use it, or of one font without a program.
class Letters {
  public:
    // Keeps references, so the three must outlive the object. An object serves one call of run,
    // since data, parts and names pile up in its fields.
    Letters(const Document& document, const Usage& usage, const ShownCodes& shown)
        : document_(document), usage_(usage), shown_(shown) {}

    // False, with nothing changed, when they can't be put in order.
    bool run(const std::vector<std::uint32_t>& fonts, QPDFObjectHandle program,
             std::map<std::uint32_t, ShownCodes::NewCodes>& new_codes) {
        if (program.isStream()) {
            // A program that is needed whole somewhere can't lose or move glyphs, so the whole
            // group gives up.
            if (usage_.whole_font_files.contains(id_of(program).number)) return false;
            if (!append_decoded_data(data_, program)) return false;
            face_ = std::make_unique<FontFace>(data_);
            // Places of glyphs are written in two bytes, in /CIDToGIDMap for instance, so larger
            // programs are turned down.
            if (!face_->good() || face_->get()->num_glyphs > 0xFFFF) return false;
        }
        // One font that can't be read stops the whole group: it would go on using the old glyph
        // numbers of a program that has been rewritten.
        for (const std::uint32_t number : fonts)
            if (!read(number)) return false;
        // Must come before number_letters, which needs the places of the glyphs and takes the
        // letters of each part in the sorted order.
        sort_glyphs();
        if (!number_letters()) return false;
        // Viewers choose and stretch a font that the document lacks by all that is said of it.
        if (!face_ && !is_drawn_ && !changes_codes()) return false;
        // By now sort_glyphs has filled the glyphs and names of order_, and number_letters its
        // codes and cids. After this step nothing returns false any more, since the program has
        // been replaced.
        if (face_) {
            const auto ordered = ordered_program(data_, *face_, order_);
            if (!ordered) return false;
            store_program(program, *ordered);
            // Needed by store_name, so it has to be set before the parts are stored.
            tag_ = hash_of(ordered->data);
        }
        for (Part& part : parts_) {
            store(part);
            ShownCodes::NewCodes& codes = new_codes[part.number];
            codes.size = part.is_composite ? 2 : 1;
            for (const auto& [old, code] : part.codes)
                if (old != code) codes.codes[old] = code;
            // The entry came into being when it was looked up above. A font whose codes stayed as
            // they were needs no change where its text is shown.
            if (codes.codes.empty()) new_codes.erase(part.number);
        }
        return true;
    }

  private:
    bool read(std::uint32_t number) {
        Part part;
        part.font = document_.object({number, 0});
        part.number = number;
        const std::string kind = part.font.getKey("/Subtype").unparseResolved();
        part.is_composite = kind == "/Type0";
        // One flag for the whole object is enough, because put_letters_in_order hands over a font
        // without a program alone, under its own number.
        is_drawn_ = kind == "/Type3";
        const auto shown = usage_.codes.find(number);
        if (shown == usage_.codes.end() || usage_.whole_fonts.contains(number) ||
            shown_.is_unclear(number)) {
            return false;
        }
        if (part.is_composite) {
            const std::string encoding = part.font.getKey("/Encoding").unparseResolved();
            if (encoding != "/Identity-H" && encoding != "/Identity-V") {
                // The new codes of a composite font take two bytes, so an old encoding with codes
                // of another size can't be replaced one for one.
                part.map = read_code_map(part.font.getKey("/Encoding"));
                if (!part.map || part.map->code_size != 2) return false;
            }
            // The metrics for vertical writing in /W2 go by the old numbers, and store_composite
            // writes only the widths anew. Without a program a composite font has no glyphs to
            // sort.
            if (!face_ || part.descendant().hasKey("/W2")) return false;
            // Another font may share this descendant. With a copy of its own, the font can get new
            // widths and a new glyph map without changing those of the other one. What the copy
            // refers to, such as the descriptor, is still shared.
            part.font.replaceKey("/DescendantFonts",
                                 QPDFObjectHandle::newArray({document_.qpdf().makeIndirectObject(
                                     part.descendant().shallowCopy())}));
        } else {
            part.names = read_glyph_names(part.font.getKey("/Encoding"));
        }
        // Needs part.map and part.names, so it comes after them.
        read_letters(part, shown->second);
        if (face_ && !part.is_composite &&
            std::ranges::any_of(part.letters, [this](const Letter& l) {
                return l.glyph == 0 && has_other_way(l.code);
            })) {
            return false;
        }
        parts_.push_back(std::move(part));
        return true;
    }

    void read_letters(Part& part, const std::vector<bool>& shown) {
        const FontCodes font(part.font, [](const std::string&, char32_t) { return 0.5; });
        std::map<std::size_t, std::string> texts;
        Bytes program;
        QPDFObjectHandle to_unicode = part.font.getKey("/ToUnicode");
        // The text of a letter is looked for in three places: first this stream, then a /ToUnicode
        // that is just a name, where the code itself is the character, and last the font's
        // encoding, if that tells anything.
        if (to_unicode.isStream() && append_decoded_data(program, to_unicode)) {
            texts = read_to_unicode(as_text(program));
        }
        // Not as the standard has it, but readers understand it.
        const bool has_unicode_codes =
            to_unicode.isName() && to_unicode.getName().starts_with("/Identity");
        std::optional<CodeGlyphs> glyphs;
        if (face_ && !part.is_composite) glyphs.emplace(part.font, *face_);
        const bool tells = part.is_composite || !is_silent(part.font);
        const auto widths = read_widths(part.font);
        Bytes map;
        bool has_map = false;
        if (part.is_composite) {
            QPDFObjectHandle stream = part.descendant().getKey("/CIDToGIDMap");
            has_map = stream.isStream() && append_decoded_data(map, stream);
        }
        for (std::uint32_t code = 0; code < shown.size(); ++code) {
            if (!shown[code]) continue;
            // The index operator gives an empty text for a code that /ToUnicode lacks, which lets
            // the later sources step in.
            Letter letter{code, part.cid_of(code), 0, texts[code], ""};
            if (has_unicode_codes) letter.text = utf16_of({code});
            if (letter.text.empty() && tells) letter.text = utf16_of(spelled_out(font.text(code)));
            // Widths go by the cid in a composite font and by the code in a simple one. As simple
            // fonts have no map, their cid is the code and one lookup serves both.
            const auto width = widths.find(letter.cid);
            if (width != widths.end())
                letter.width = QPDFObjectHandle(width->second).unparseResolved();
            if (glyphs) {
                letter.glyph = glyphs->glyph(static_cast<std::uint8_t>(code));
            } else if (has_map) {
                // Two bytes for each number, the high one first: cid 5 is at bytes 10 and 11, and
                // 0x01 0x2C there mean glyph 300. A number beyond the end of the map keeps glyph
                // 0.
                const std::size_t at = std::size_t{letter.cid} * 2;
                if (at + 1 < map.size()) {
                    letter.glyph = static_cast<std::uint32_t>(map[at] << 8 | map[at + 1]);
                }
            } else if (part.is_composite) {
                // Composite fonts are read only with a program, so face_ is there. Without numbers
                // in the program, the cid is the place of the glyph.
                letter.glyph = has_cids(part) ? face_->glyph_of_cid(letter.cid) : letter.cid;
            }
            // A glyph that the program doesn't have is shown as the missing one. The number is
            // brought into range here because later steps use it to look up outlines, names and
            // places.
            if (face_ && letter.glyph >= static_cast<std::uint32_t>(face_->get()->num_glyphs)) {
                letter.glyph = 0;
            }
            part.letters.push_back(std::move(letter));
        }
        // Judges the codes together, so it has to wait until the list is complete.
        part.has_known_codes = has_known_codes(part);
    }

    bool has_known_codes(const Part& part) const {
        // Dense codes from a simple font look handed out by a program and say nothing by
        // themselves. Scattered ones are taken for those of an encoding.
        if (!part.is_composite) return !are_counted(part.letters);
        // Programs without numbers of their own go by the glyphs' places, which change.
        if (!has_cids(part) && !is_true_type(part)) return false;
        const auto has_text = [](const Letter& letter) { return !letter.text.empty(); };
        // Besides the known collections, this accepts a font with identity codes when no letter
        // has a text and the codes lie scattered. Renumbering would then take away the last hint
        // of what the letters are, so number_composite keeps the cids.
        return is_of_known_collection(part.descendant()) ||
               (!part.map && std::ranges::none_of(part.letters, has_text) &&
                !are_counted(part.letters));
    }

    // Viewers may find a glyph where we find none.
    bool has_other_way(std::uint32_t code) const {
        const std::vector<FT_UInt> glyphs = face_->glyphs_in_all_maps(code);
        // Glyph 0 is no answer. A different glyph in one of the maps means that the letter might
        // be visible after all, and read then refuses the font.
        return std::ranges::any_of(glyphs, [](FT_UInt glyph) { return glyph != 0; });
    }

    static bool is_true_type(const Part& part) {
        return part.descendant().getKey("/Subtype").isNameAndEquals("/CIDFontType2");
    }

    bool has_cids(const Part& part) const {
        return part.descendant().getKey("/Subtype").isNameAndEquals("/CIDFontType0") &&
               face_->has_cids();
    }

    // Their shapes tell the order where nothing says what they stand for.
    Rank rank_of(const Part& part, const Letter& letter) const {
        // The shape stays 0 where there is neither a program nor a drawing to look at. Such
        // letters are ordered by text alone.
        Rank rank{letter.text.empty(), letter.text, 0};
        if (face_) {
            rank.shape = shape_of(*face_, letter.glyph);
        } else if (is_drawn_) {
            const auto name = part.names.find(letter.code);
            QPDFObjectHandle drawings = QPDFObjectHandle(part.font).getKey("/CharProcs");
            Bytes drawing;
            if (name != part.names.end() && drawings.isDictionary() &&
                drawings.getKey("/" + name->second).isStream()) {
                append_decoded_data(drawing, drawings.getKey("/" + name->second));
            }
            // A letter without a name or drawing leaves the bytes empty and gets first_hash, as a
            // glyph without an outline does.
            rank.shape = hash_of(drawing);
        }
        return rank;
    }

    void sort_glyphs() {
        std::map<std::uint32_t, Rank> ranks;  // by glyph: its first letter's
        std::set<std::uint32_t> known;        // glyphs of known codes
        for (Part& part : parts_) {
            for (const Letter& letter : part.letters) {
                const Rank rank = rank_of(part, letter);
                if (part.has_known_codes) known.insert(letter.glyph);
                const auto [entry, is_new] = ranks.try_emplace(letter.glyph, rank);
                // Several codes or fonts may show the same glyph. It takes the lowest of their
                // ranks, so its place doesn't depend on which of them was read first.
                if (!is_new) entry->second = std::min(entry->second, rank);
            }
            // read_letters adds letters by rising code, and letters of equal rank keep that
            // sequence. number_letters hands out new codes along this list.
            std::ranges::stable_sort(part.letters, {},
                                     [&](const Letter& letter) { return rank_of(part, letter); });
        }
        // The missing glyph must stand first whatever its rank, so it is taken out here and put in
        // front by hand.
        ranks.erase(0);
        std::vector<std::pair<Rank, std::uint32_t>> sorted;
        for (const auto& [glyph, rank] : ranks)
            sorted.emplace_back(rank, glyph);
        std::ranges::sort(sorted);
        order_.glyphs = {0};
        order_.names = {".notdef"};
        for (const auto& [rank, glyph] : sorted) {
            // The size before the glyph is added is its new place. If glyph 12 shows "B", 7 shows
            // "A" and 30 has no text, the glyphs become 0, 7, 12, 30 and the places 1 for 7, 2 for
            // 12 and 3 for 30.
            place_[glyph] = static_cast<std::uint32_t>(order_.glyphs.size());
            order_.glyphs.push_back(glyph);
            if (!face_) continue;
            order_.names.push_back(
                name_for(face_->glyph_name(glyph), rank.text, known.contains(glyph)));
        }
        // Letters without a glyph look up their place too, with at(), which throws for a number
        // that isn't there.
        place_[0] = 0;
    }

    // Many names only count: "g12". Those that everybody uses can stay.
    std::string name_for(const std::string& old, const std::string& text, bool has_known_code) {
        const char32_t known = character_of_glyph_name(old);
        const bool counts = old.find_first_of("0123456789") != std::string::npos;
        // Some readers take a zero for no answer, and go by the name.
        const bool is_told = !text.empty() && text != utf16_of({U'\0'});
        // A name with a known meaning stays if it agrees with the text or there is no text to
        // compare: "A" stays for "A" but not for "B". Another name stays if its glyph has a known
        // code, or if it has no digits and more than three letters.
        const bool is_common = known != 0 ? !is_told || text == utf16_of({known}) ||
                                                text == utf16_of(spelled_out({known}))
                                          : has_known_code || (!counts && old.size() > 3);
        // A name can be given once only. A second glyph that claims it gets a new one.
        if (is_common && names_.insert(old).second) return old;
        std::string name;
        do {
            // Some readers take what looks like a number for a code.
            constexpr int letters = 20;  // from "g" on
            // Counts with the twenty letters from "g" to "z" as digits: 0 gives "gggg", 1 gives
            // "gggh" and 20 gives "gghg". The loop goes on when a name that was kept already has
            // these letters.
            const int number = last_name_++;
            name = "g";
            for (const int digit : {number / letters / letters, number / letters, number})
                name += static_cast<char>('g' + digit % letters);
        } while (!names_.insert(name).second);
        return name;
    }

    bool number_letters() {
        // Composite fonts are numbered apart from the simple ones below, which share one table of
        // codes because the program has a single list from codes to glyphs.
        for (Part& part : parts_) {
            if (part.is_composite && !number_composite(part)) return false;
        }
        using Shown = std::tuple<std::uint32_t, std::string, std::string>;
        // The two maps are kept in step by take: this one leads from what is shown to its code,
        // the other from a code to what it shows.
        std::map<Shown, std::uint32_t> codes;
        std::map<std::uint32_t, Shown> taken;
        const auto take = [&](Part& part, const Letter& letter, std::uint32_t code) {
            // Two codes that show the same glyph with the same text and width become one. If the
            // width differs, they stay apart, since a font has one width for a code.
            const Shown shown{face_ ? letter.glyph : letter.code, letter.text, letter.width};
            const auto known = codes.find(shown);
            // Only one code gets the space between words, whatever looks like it.
            const bool can_join =
                known != codes.end() && (known->second == ' ') == (letter.code == ' ');
            if (can_join) code = known->second;
            const auto [entry, is_new] = taken.try_emplace(code, shown);
            // The code already shows something else in this font or in another one of the group.
            // The caller then looks for a free code or gives up.
            if (!is_new && entry->second != shown) return false;
            codes.emplace(shown, code);
            part.codes[letter.code] = code;
            return true;
        };
        const auto stays = [&](const Part& part, const Letter& letter) {
            if (letter.code == ' ' && shown_.is_spaced(part.number)) return true;
            // Viewers that bring the font along know no letter of it by another code.
            if (!face_ && !is_drawn_ && !part.names.contains(letter.code)) return true;
            return letter.text.empty() ? part.has_known_codes : is_standard(letter);
        };
        // Points into parts_ and their letters, so neither may grow or be sorted until the loop
        // over it is done.
        std::vector<std::pair<Part*, const Letter*>> rest;
        for (Part& part : parts_) {
            if (part.is_composite) continue;
            for (const Letter& letter : part.letters) {
                // Letters that keep their codes go first, and the others are fitted around them. A
                // letter that should stay but finds its code taken joins the others.
                if (stays(part, letter) && take(part, letter, letter.code)) continue;
                // The space between words belongs to code 32 alone. A blank that relies on it
                // can't move, so the group fails.
                if (letter.code == ' ' && shown_.is_spaced(part.number)) return false;
                rest.emplace_back(&part, &letter);
            }
        }
        std::uint32_t next = '!', next_silent = 1;
        const auto free_code = [&](const Letter& letter) {
            // Readers take the code of what stands for no letter as one, if it is any. So pictures,
            // and parts of large brackets that had none, must not get one.
            const auto is_blank = [](std::uint32_t code) { return code >= '\t' && code <= '\r'; };
            while (next_silent < ' ' && (taken.contains(next_silent) || is_blank(next_silent)))
                ++next_silent;
            const bool is_silent = letter.text.empty() && (is_drawn_ || letter.code < ' ');
            // Codes 1 to 8 and 14 to 31 are there for silent letters, 26 in all. When they are
            // used up, the rest go among the visible ones.
            if (is_silent && next_silent < ' ') return next_silent;
            // Some readers take these for a blank and a hyphen, whatever the font says.
            while (next <= 255 &&
                   (taken.contains(next) || next == 0x7F || next == 0xA0 || next == 0xAD))
                ++next;
            // Neither counter moves past the code it gives. The next call does that once take has
            // marked it, so a code stays free if the letter joined another one. The result is 256
            // when nothing is left.
            return next;
        };
        // Goes along the sorted letters, part by part. If code 1 showed "i" and code 2 "H", then
        // "H" gets 33 and "i" gets 34, provided these are free.
        for (const auto& [part, letter] : rest) {
            const std::uint32_t code = free_code(*letter);
            if (code > 255 || !take(*part, *letter, code)) return false;
        }
        for (const Part& part : parts_) {
            if (part.is_composite) {
                order_.is_composite = true;
                continue;
            }
            for (const Letter& letter : part.letters) {
                // Leads from the new code to the new place. Both lookups succeed, since each
                // letter of a simple font has its code by now and sort_glyphs gave its glyph a
                // place.
                order_.codes[part.codes.at(letter.code)] = place_.at(letter.glyph);
            }
        }
        return true;
    }

    bool changes_codes() const {
        return std::ranges::any_of(parts_, [](const Part& part) {
            return std::ranges::any_of(
                part.codes, [](const auto& entry) { return entry.first != entry.second; });
        });
    }

    bool number_composite(Part& part) {
        // Number 0 is left to the missing letter.
        std::uint32_t next = 1;
        for (const Letter& letter : part.letters) {
            if (part.has_known_codes) {
                // The font goes over to identity codes in store_composite, where code and cid are
                // the same. With an old code of 0x2341 that its map leads to 700, the new code is
                // 700.
                part.codes[letter.code] = letter.cid;
                continue;
            }
            // Only TrueType fonts have a list that leads from codes to glyphs.
            part.codes[letter.code] = is_true_type(part) ? next++ : place_.at(letter.glyph);
        }
        if (part.has_known_codes && has_cids(part)) {
            // Places that get no cid below, such as that of the missing glyph when no letter uses
            // it, stay 0.
            order_.cids.resize(order_.glyphs.size());
            for (const Letter& letter : part.letters)
                order_.cids[place_.at(letter.glyph)] = letter.cid;
        }
        return next <= 0xFFFF;
    }

    void store(Part& part) {
        // Has to see whether the font had a /ToUnicode, and writes the texts under the codes from
        // number_letters.
        store_texts(part);
        if (part.is_composite) {
            store_composite(part);
        } else {
            store_simple(part);
        }
        QPDFObjectHandle font = part.descendant();
        QPDFObjectHandle descriptor = font.getKey("/FontDescriptor");
        if (descriptor.isDictionary()) {
            // Both list the glyphs of the old program and are optional, so they go instead of
            // being made anew.
            for (const char* key : {"/CharSet", "/CIDSet"})
                descriptor.removeKey(key);
            // What was a Type 1 program stands elsewhere in its new form.
            if (QPDFObjectHandle program = descriptor.getKey("/FontFile"); program.isStream()) {
                // Fonts of a group may share a descriptor. The next one finds no /FontFile there
                // and leaves the entry as it is.
                descriptor.replaceKey("/FontFile3", program);
                descriptor.removeKey("/FontFile");
            }
        }
        if (face_) {
            fit_descriptor(part.font, in_thousandths(box_around_all(*face_), *face_),
                           in_thousandths(box_around(*face_, order_.glyphs), *face_));
        }
        store_name(part.font, "/BaseFont");
        store_name(font, "/BaseFont");
        store_name(descriptor, "/FontName");
    }

    // Some programs make the letters before the name out of the letters of the font.
    void store_name(QPDFObjectHandle holder, const char* key) const {
        QPDFObjectHandle name = entry_of(holder, key);
        constexpr std::size_t tag_end = 7;
        // The name includes its slash, so in "/ABCDEF+Name" the plus stands at 7. Names without
        // such a tag stay as they are.
        if (!face_ || !name.isName() || name.getName().find('+') != tag_end) return;
        std::string tag = "/";
        // Takes five bits for each letter, and values from 26 on start again at A. A hash of 33
        // gives "BBAAAA". The fonts of one program get the same tag, and their descriptors with
        // them.
        for (int i = 0; i < 6; ++i)
            tag += static_cast<char>('A' + (tag_ >> 5 * i & 31) % 26);
        holder.replaceKey(key, QPDFObjectHandle::newName(tag + name.getName().substr(tag_end)));
    }

    void store_texts(Part& part) {
        std::map<std::size_t, std::string> texts;
        for (const Letter& letter : part.letters) {
            const std::uint32_t code = part.codes.at(letter.code);
            // Without a text, readers take this code for a blank.
            const bool is_blank = letter.text.empty() && part.is_composite && code == U' ';
            const std::string text = is_blank ? utf16_of({0xFFFD}) : letter.text;
            if (!text.empty()) texts[code] = text;
        }
        const bool needs_them = face_ || part.font.hasKey("/ToUnicode");
        // Goes by the old codes, so it must go even when no new one is written.
        part.font.removeKey("/ToUnicode");
        if (texts.empty() || !needs_them) return;
        part.font.replaceKey(
            "/ToUnicode",
            new_stream(document_, as_bytes(make_to_unicode(texts, part.is_composite ? 2 : 1))));
    }

    void store_composite(Part& part) const {
        if (part.map) {
            part.font.replaceKey("/Encoding", QPDFObjectHandle::newName("/Identity-H"));
        }
        QPDFObjectHandle font = part.descendant();
        // Has to be read before write_widths puts the new ones in their place. The old widths go
        // by cid, the new by code.
        const auto old_widths = read_widths(part.font);
        Widths widths;
        // Begins with the entry for number 0, which leads to glyph 0.
        Bytes map(2);
        bool is_identity = true;
        for (const Letter& letter : part.letters) {
            const std::uint32_t code = part.codes.at(letter.code);
            const auto width = old_widths.find(letter.cid);
            if (width != old_widths.end()) widths[code] = width->second;
            const std::uint32_t place = place_.at(letter.glyph);
            is_identity &= place == code;
            // Grows with zeros, so numbers that no letter uses lead to the missing glyph. For code
            // 3 at place 258 the map grows to 8 bytes, with 1 and 2 in the last two.
            map.resize(std::max<std::size_t>(map.size(), std::size_t{code} * 2 + 2));
            map[std::size_t{code} * 2] = static_cast<std::uint8_t>(place >> 8);
            map[std::size_t{code} * 2 + 1] = static_cast<std::uint8_t>(place);
        }
        write_widths(part.font, widths);
        // Other composite fonts have no /CIDToGIDMap. Their program itself leads from the number
        // to the glyph.
        if (!font.getKey("/Subtype").isNameAndEquals("/CIDFontType2")) return;
        font.replaceKey("/CIDToGIDMap", is_identity ? QPDFObjectHandle::newName("/Identity")
                                                    : new_stream(document_, map));
    }

    void store_simple(Part& part) {
        QPDFObjectHandle font = part.font;
        const auto old_widths = read_widths(part.font);
        Widths widths;
        GlyphNames names;
        for (const Letter& letter : part.letters) {
            const std::uint32_t code = part.codes.at(letter.code);
            const auto width = old_widths.find(letter.code);
            if (width != old_widths.end()) widths[code] = width->second;
            const auto name = part.names.find(letter.code);
            if (face_) {
                // These must be the names in the new program, because the encoding finds the
                // glyphs by them.
                names[code] = order_.names[place_.at(letter.glyph)];
            } else if (name != part.names.end()) {
                // Drawings are found by name as well, and store_drawings renames them to match. In
                // a font that the viewer brings along, the name has to stay and just moves to the
                // new code.
                names[code] = is_drawn_ ? name_for(name->second, letter.text, part.has_known_codes)
                                        : name->second;
            }
        }
        write_widths(font, widths);
        if (is_drawn_) store_drawings(part, names);
        if (font.getKey("/Subtype").isNameAndEquals("/TrueType") && face_) {
            // As a font for symbols: then its codes lead to its glyphs, and to nothing else.
            font.removeKey("/Encoding");
            QPDFObjectHandle descriptor = font.getKey("/FontDescriptor");
            const auto flags =
                static_cast<long long>(number_of(descriptor.getKey("/Flags")).value_or(0));
            // Sets the flag for symbolic fonts and clears the one for the others, as a font may
            // not have both: 34 becomes 6.
            descriptor.replaceKey("/Flags", QPDFObjectHandle::newInteger((flags | 4) & ~32LL));
            return;
        }
        if (names.empty()) return;
        QPDFObjectHandle encoding = QPDFObjectHandle::parse("<</Type/Encoding>>");
        QPDFObjectHandle old = font.getKey("/Encoding");
        // An encoding is either a name or a dictionary that may hold one. The base stays, and the
        // names of the shown codes are laid over it as differences.
        QPDFObjectHandle base = old.isDictionary() ? old.getKey("/BaseEncoding") : old;
        if (base.isName()) encoding.replaceKey("/BaseEncoding", base);
        encoding.replaceKey("/Differences", list_glyph_names(names));
        font.replaceKey("/Encoding", encoding);
    }

    // Each is a stream, whose number would tell the order.
    void store_drawings(Part& part, const GlyphNames& names) const {
        QPDFObjectHandle old = part.font.getKey("/CharProcs");
        if (!old.isDictionary()) return;
        std::map<std::string, std::string> old_names;  // by new ones
        for (const Letter& letter : part.letters) {
            const auto name = part.names.find(letter.code);
            const auto renamed = names.find(part.codes.at(letter.code));
            if (name != part.names.end() && renamed != names.end()) {
                // By new names, so letters that came to share a code and name leave one drawing.
                old_names["/" + renamed->second] = "/" + name->second;
            }
        }
        QPDFObjectHandle drawings = QPDFObjectHandle::newDictionary();
        // The map is sorted by new name, and the copies are made in that sequence. Drawings that
        // no shown letter uses are not taken over.
        for (const auto& [name, old_name] : old_names) {
            QPDFObjectHandle drawing = old.getKey(old_name);
            if (drawing.isStream()) drawings.replaceKey(name, drawing.copyStream());
        }
        part.font.replaceKey("/CharProcs", drawings);
        // Comes after the new drawings are in place, and gets the old ones to compare with.
        fit_drawn_box(part.font, old);
    }

    const Document& document_;
    const Usage& usage_;
    const ShownCodes& shown_;
    Bytes data_;  // of the program
    std::unique_ptr<FontFace> face_;
    bool is_drawn_ = false;  // like forms
    std::vector<Part> parts_;
    GlyphOrder order_;
    // Filled by sort_glyphs for each glyph that a letter uses and for 0. The steps after it rely
    // on that.
    std::map<std::uint32_t, std::uint32_t> place_;  // in the order, by old glyph
    // Names that are taken, whether kept or made up. name_for goes by it to give none twice.
    std::set<std::string> names_;
    int last_name_ = 0;
    std::uint64_t tag_ = 0;
};

}  // namespace

std::set<std::uint32_t> fonts_with_programs_of(const Document& document, const ObjectSet& fonts) {
    std::set<std::uint32_t> numbers;
    ObjectSet programs;
    for (const ObjectId& id : fonts) {
        numbers.insert(id.number);
        programs.insert(id_of(font_file(document.object(id))));
    }
    // Fonts without a program leave an empty id, which would make all other such fonts seem to
    // share one.
    programs.erase(ObjectId());
    if (programs.empty()) return numbers;
    // A program can be reordered only together with all fonts that use it, so the document is
    // searched for others besides those asked for. The result may therefore hold more fonts than
    // were given.
    for (const QPDFObjectHandle& object : reachable_objects(document)) {
        if (entry_of(object, "/BaseFont").isName() && programs.contains(id_of(font_file(object)))) {
            numbers.insert(id_of(object).number);
        }
    }
    return numbers;
}

ObjectSet put_letters_in_order(const Document& document, const Usage& usage,
                               const ShownCodes& shown, const ObjectSet& fonts) {
    std::map<std::uint32_t, std::vector<std::uint32_t>> by_program;  // or by font
    for (const std::uint32_t number : fonts_with_programs_of(document, fonts)) {
        // Fonts whose use is unknown are dropped. Those needed whole are kept on purpose: read
        // refuses them, and so nobody reorders the program they share with others.
        if (!usage.codes.contains(number) && !usage.whole_fonts.contains(number)) continue;
        const std::uint32_t program = id_of(font_file(document.object({number, 0}))).number;
        // Number 0 means that there is no program, and the font then forms a group by itself.
        by_program[program != 0 ? program : number].push_back(number);
    }
    ObjectSet left;
    std::map<std::uint32_t, ShownCodes::NewCodes> new_codes;
    for (const auto& [number, users] : by_program) {
        QPDFObjectHandle program = font_file(document.object({users.front(), 0}));
        if (Letters(document, usage, shown).run(users, program, new_codes)) continue;
        // The whole group is left, including fonts that the caller didn't name.
        for (const std::uint32_t font : users)
            left.insert({font, 0});
    }
    // The fonts have their new codes by now, so the text that shows them must follow before the
    // document is used.
    shown.replace(document, new_codes);
    return left;
}

bool tells_order_of_use(const Document& document, const Usage& usage, const ObjectId& id) {
    QPDFObjectHandle font = document.object(id);
    const auto shown = usage.codes.find(id.number);
    if (!font_file(font).isStream() || shown == usage.codes.end()) return false;
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    const bool numbers_itself =
        !encoding.isName() || encoding.getName().starts_with("/Identity");  // or as everybody does
    // Here the codes come from a named encoding and not from the program that wrote the document,
    // so their being dense says nothing.
    if (font.getKey("/Subtype").isNameAndEquals("/Type0") && !numbers_itself) return false;
    std::vector<Letter> letters;
    // are_counted looks at the codes alone, so the other fields can stay empty.
    for (std::uint32_t code = 0; code < shown->second.size(); ++code)
        if (shown->second[code]) letters.emplace_back().code = code;
    constexpr std::size_t least = 3;  // fewer are in no order
    // Codes 33, 34, 35 give true, as 6 is more than 3. Codes 72, 101, 108 give false, as 6 is not
    // more than 76.
    return letters.size() >= least && are_counted(letters);
}

}  // namespace orvan::pdfobj
