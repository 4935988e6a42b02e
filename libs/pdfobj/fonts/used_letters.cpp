/*
 * Cuts fonts down to the codes that the usage lists for them, in two rounds. LetterCut::cut()
 * first goes through the given fonts, thins out the lists in their dictionaries and notes their
 * embedded programs in programs_. Then cut_programs() cuts these programs, with the codes of all
 * listed fonts that share them. The lists of a font are cut even where its program has to stay
 * whole.
 */
#include "used_letters.h"

#include <set>
#include <string>

#include "../stream_data.h"
#include "../structure/dictionary_parts.h"
#include "encodings.h"
#include "font_cutting.h"
#include "font_widths.h"
#include "letter_extremes.h"
#include "to_unicode.h"

namespace orvan::pdfobj {

namespace {

using Codes = std::vector<bool>;

// The font keeps its old map when this can't be decoded or cut_to_unicode() gives no result.
void cut_text_map(QPDFObjectHandle font, const Codes& codes) {
    QPDFObjectHandle map = font.getKey("/ToUnicode");
    Bytes text;
    if (!map.isStream() || !append_decoded_data(text, map)) return;
    const auto cut = cut_to_unicode(as_text(text), codes);
    if (!cut) return;
    // Another font may use the old one.
    QPDFObjectHandle own = map.copyStream();
    replace_data(own, as_bytes(*cut));
    font.replaceKey("/ToUnicode", own);
}

// The letters of some fonts are drawn like forms.
void cut_drawings(QPDFObjectHandle font, const std::set<std::string>& names, LostLetters lost) {
    QPDFObjectHandle drawings = font.getKey("/CharProcs");
    if (!drawings.isDictionary()) return;
    QPDFObjectHandle remaining = QPDFObjectHandle::newDictionary();
    for (const auto& [name, drawing] : drawings.getDictAsMap()) {
        if (names.contains(name)) remaining.replaceKey(name, drawing);
    }
    font.replaceKey("/CharProcs", remaining);
    // By now the font holds the remaining drawings, so the old ones have to be handed over
    // separately.
    if (lost == LostLetters::Secret) fit_drawn_box(font, drawings);
}

// Keeps the names of shown codes and then the drawings with these names. Of [65 /A /B] with only
// code 65 shown, /A remains in both lists. A drawing stays as long as one shown code has its name.
// Without /Differences nothing here ties names to codes, so the drawings stay too.
void cut_glyph_names(QPDFObjectHandle font, const Codes& codes, LostLetters lost) {
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    if (!entry_of(encoding, "/Differences").isArray()) return;
    GlyphNames glyphs = read_glyph_names(encoding);
    std::erase_if(glyphs, [&](const auto& glyph) {
        return glyph.first >= codes.size() || !codes[glyph.first];
    });
    std::set<std::string> names;
    for (const auto& [code, name] : glyphs)
        names.insert("/" + name);
    // A copy, as another font may use the same encoding.
    encoding = encoding.shallowCopy();
    encoding.replaceKey("/Differences", list_glyph_names(glyphs));
    font.replaceKey("/Encoding", encoding);
    cut_drawings(font, names, lost);
}

// Both only repeat which letters the program has.
void drop_letter_lists(QPDFObjectHandle font) {
    QPDFObjectHandle descriptor = entry_of(describing_part(font), "/FontDescriptor");
    if (!descriptor.isDictionary()) return;
    for (const char* key : {"/CharSet", "/CIDSet"})
        descriptor.removeKey(key);
}

// Of these nothing can be cut out.
bool is_type1(QPDFObjectHandle program) {
    // Two bytes tell enough: the plain form starts with "%!", the one in binary segments with 80
    // 01.
    Bytes start;
    append_decoded_data(start, program, 2);
    return as_text(start) == "%!" || as_text(start) == "\x80\x01";
}

class LetterCut {
  public:
    LetterCut(const Document& document, const Usage& usage, LostLetters lost)
        : document_(document), usage_(usage), lost_(lost) {}

    void cut(const ObjectSet& fonts) {
        for (const ObjectId& id : fonts) {
            QPDFObjectHandle font = document_.object(id);
            const auto codes = usage_.codes.find(id.number);
            // No entry in the usage means that nothing is known of the font's codes, not that it
            // shows none, so it stays whole.
            if (!font.isDictionary() || codes == usage_.codes.end()) continue;
            cut_text_map(font, codes->second);
            cut_glyph_names(font, codes->second, lost_);
            drop_letter_lists(font);
            QPDFObjectHandle program = font_file(font);
            if (program.isStream() && !is_type1(program)) programs_.insert(id_of(program));
            // Viewers choose and stretch a font that the document lacks by the widths of all
            // letters.
            const bool is_own = program.isStream() || font.getKey("/CharProcs").isDictionary();
            if (is_own) cut_widths(document_, font, codes->second);
        }
        if (!programs_.empty()) cut_programs();
    }

  private:
    // Looks through all fonts of the usage, not just the given ones, because a program may serve
    // several. If fonts 5 and 8 share one and only 5 was given, the letters that 8 shows must
    // remain as well, or its text would lose them.
    void cut_programs() {
        std::map<ObjectId, std::vector<FontUse>> uses;
        for (const auto& [number, codes] : usage_.codes) {
            QPDFObjectHandle font = document_.object({number, 0});
            if (!font.isDictionary()) continue;
            const ObjectId program = id_of(font_file(font));
            if (programs_.contains(program)) uses[program].push_back({font, codes});
        }
        for (const auto& [program, fonts] : uses) {
            Bytes data;
            QPDFObjectHandle stream = document_.object(program);
            if (usage_.whole_font_files.contains(program.number) ||
                !append_decoded_data(data, stream)) {
                continue;
            }
            const auto glyphs = used_glyphs(data, fonts);
            const auto cut = glyphs ? cut_font(data, *glyphs, lost_) : std::nullopt;
            // Where the glyphs can't be told or the program can't be cut, it stays as it is.
            if (!cut) continue;
            if (lost_ == LostLetters::Secret) {
                const FontFace before(data), after(*cut);
                for (const FontUse& use : fonts)
                    fit_descriptor(use.font, in_thousandths(box_around_all(before), before),
                                   in_thousandths(box_around_all(after), after));
            }
            // Replaced in place, unlike the maps and encodings: the fonts that share the program
            // were counted together above, so one cut serves them all.
            replace_data(stream, *cut);
            // /Length1 gives the length of the decoded program and would be wrong after the cut.
            if (stream.getDict().hasKey("/Length1")) {
                stream.getDict().replaceKey(
                    "/Length1", QPDFObjectHandle::newInteger(static_cast<long long>(cut->size())));
            }
        }
    }

    const Document& document_;
    const Usage& usage_;
    const LostLetters lost_;
    // Programs of the given fonts that can be cut; a set, so a shared one is listed once.
    ObjectSet programs_;
};

}  // namespace

void keep_used_letters(const Document& document, const Usage& usage, const ObjectSet& fonts,
                       LostLetters lost) {
    LetterCut(document, usage, lost).cut(fonts);
}

}  // namespace orvan::pdfobj
