/*
 * Tells the text of a glyph from the box of its ink, by comparing it with what an installed font
 * of the same name draws. JoinedGlyphs shapes letters and short words with HarfBuzz and notes
 * those that come out as a single glyph to which no ordinary character leads. The results are kept
 * by font name in joined_glyphs. text_of_joined_glyph searches them and answers only when all the
 * boxes that fit agree on one text.
 */
#include "joined_glyphs.h"

#include <hb-ot.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

#include "font_owners.h"
#include "system_fonts.h"

namespace orvan::pdfobj {

namespace {

using Buffer = std::unique_ptr<hb_buffer_t, Destroy<hb_buffer_destroy>>;

struct JoinedGlyph {
    std::u32string text;
    Rect ink;  // in ems
};

constexpr std::u32string_view latin = U"abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr std::size_t longest = 4;  // letters of a ligature

// Finds out what a font draws in place of its characters by letting it draw them.
class JoinedGlyphs {
  public:
    // The font holds a reference to the face, and the face one to the blob, so the temporary
    // owners may let go at the end of the statement.
    explicit JoinedGlyphs(const SystemFont& file)
        : font_(hb_font_create(
              HbFace(hb_face_create(Blob(hb_blob_create_from_file(file.path.c_str())).get(),
                                    file.index))
                  .get())) {}

    std::vector<JoinedGlyph> find() {
        // Comes first, because it fills plain_, which drawn_as_one needs to tell joined glyphs
        // from ordinary ones.
        add_letters_of_languages();
        std::vector<std::u32string> words;
        for (const char32_t first : latin)
            for (const char32_t next : latin)
                words.push_back({first, next});
        // Longer ones begin with a shorter one.
        for (std::size_t length = 2; length <= longest && !words.empty(); ++length) {
            std::vector<std::u32string> longer;
            for (const std::u32string& word : drawn_as_one(words, HB_LANGUAGE_INVALID))
                for (const char32_t next : latin)
                    longer.push_back(word + next);
            words = std::move(longer);
        }
        std::vector<JoinedGlyph> found;
        // A new HarfBuzz font is scaled to its units per em, so dividing by them gives ems.
        const double em = hb_face_get_upem(hb_font_get_face(font_.get()));
        for (const auto& [glyph, text] : texts_) {
            hb_glyph_extents_t ink;
            if (!hb_font_get_glyph_extents(font_.get(), glyph, &ink)) continue;
            const double left = ink.x_bearing / em, top = ink.y_bearing / em;
            // HarfBuzz measures the height downwards from the top, as a negative number: with 1000
            // units, a bearing of 700 and a height of -710 put the top at 0.7 and the bottom at
            // -0.01.
            found.push_back({text, {left, top + ink.height / em, left + ink.width / em, top}});
        }
        return found;
    }

  private:
    // Which of the words are one glyph, of which is remembered what it stands for.
    std::vector<std::u32string> drawn_as_one(const std::vector<std::u32string>& words,
                                             hb_language_t language) {
        std::vector<std::u32string> found;
        for (const std::u32string& word : words) {
            const Buffer buffer(hb_buffer_create());
            hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const std::uint32_t*>(word.data()),
                                static_cast<int>(word.size()), 0, static_cast<int>(word.size()));
            // Shaping needs a direction and a script, which are guessed from the letters. A given
            // language must be set afterwards to replace the guessed one.
            hb_buffer_guess_segment_properties(buffer.get());
            if (language != HB_LANGUAGE_INVALID) hb_buffer_set_language(buffer.get(), language);
            hb_shape(font_.get(), buffer.get(), nullptr, 0);
            unsigned count = 0;
            const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
            if (count != 1 || glyphs[0].codepoint == 0) continue;
            // A glyph with a character of its own, as "fi" may have in U+FB01, is not remembered,
            // yet its word is still returned so that longer ones get tried. The first text of a
            // glyph stays, and those of the languages come before the words.
            if (!plain_.contains(glyphs[0].codepoint)) texts_.emplace(glyphs[0].codepoint, word);
            found.push_back(word);
        }
        return found;
    }

    void add_letters_of_languages() {
        hb_face_t* face = hb_font_get_face(font_.get());
        std::vector<std::u32string> letters;
        const std::unique_ptr<hb_set_t, Destroy<hb_set_destroy>> characters(hb_set_create());
        hb_face_collect_unicodes(face, characters.get());
        // With this value hb_set_next starts at the first character.
        for (hb_codepoint_t character = HB_SET_VALUE_INVALID;
             hb_set_next(characters.get(), &character);) {
            hb_codepoint_t glyph = 0;
            // A private character tells nothing of the meaning, so a glyph that only such a one
            // leads to can still be given a text.
            if (!is_private(character) && hb_font_get_nominal_glyph(font_.get(), character, &glyph))
                plain_.insert(glyph);
            // Of Latin, Greek and Cyrillic: others change their shapes with their neighbours.
            if (character > ' ' && character < 0x530) letters.push_back({character});
        }
        // Waits for the loop above to end, since plain_ must be complete before any glyph is
        // compared with it.
        for (const hb_tag_t language : languages_of(face))
            drawn_as_one(letters, hb_ot_tag_to_language(language));
    }

    // For which the font has rules of their own.
    static std::set<hb_tag_t> languages_of(hb_face_t* face) {
        constexpr hb_tag_t table = HB_OT_TAG_GSUB;
        std::set<hb_tag_t> languages;
        const unsigned scripts =
            hb_ot_layout_table_get_script_tags(face, table, 0, nullptr, nullptr);
        for (unsigned script = 0; script < scripts; ++script) {
            // The first call only asks for the number of tags, the second fills the list.
            unsigned count =
                hb_ot_layout_script_get_language_tags(face, table, script, 0, nullptr, nullptr);
            std::vector<hb_tag_t> tags(count);
            hb_ot_layout_script_get_language_tags(face, table, script, 0, &count, tags.data());
            languages.insert(tags.begin(), tags.end());
        }
        return languages;
    }

    const HbFont font_;
    std::set<hb_codepoint_t> plain_;  // to which characters lead
    std::map<hb_codepoint_t, std::u32string> texts_;
};

// Of the faces that have this name.
std::vector<JoinedGlyph> find_glyphs(const std::string& font_name) {
    std::vector<JoinedGlyph> found;
    // Several faces can have the name, so the same text may be found more than once, with
    // different boxes.
    for (const SystemFace& face : system_faces_like(font_name)) {
        if (!is_name_of(face, font_name)) continue;
        std::ranges::move(JoinedGlyphs(face.file).find(), std::back_inserter(found));
    }
    return found;
}

const std::vector<JoinedGlyph>& joined_glyphs(const std::string& font_name) {
    static std::mutex mutex;
    static std::map<std::string, std::vector<JoinedGlyph>> known;
    // Held during the search as well, so that a second thread waits rather than reading an
    // unfinished entry. Names without any result are remembered, too. The reference stays valid
    // after unlocking, as entries of a map don't move and none is removed or changed later.
    const std::lock_guard lock(mutex);
    const auto [entry, is_new] = known.try_emplace(font_name);
    if (is_new) entry->second = find_glyphs(font_name);
    return entry->second;
}

}  // namespace

std::u32string text_of_joined_glyph(const std::string& font_name, const Rect& ink) {
    constexpr double rounded = 0.002;  // documents measure in thousandths
    const auto is_near = [](double a, double b) { return std::abs(a - b) < rounded; };
    // A subset's name starts with six letters and a plus: "ABCDEF+Name" is looked up as "Name". A
    // plus elsewhere belongs to the name.
    const std::size_t tag = font_name.find('+');  // of a subset
    std::u32string found;
    for (const auto& [text, own] :
         joined_glyphs(tag == 6 ? font_name.substr(tag + 1) : font_name)) {
        // PDFium adds a 64th to the top.
        const bool is_same = is_near(own.left, ink.left) && is_near(own.right, ink.right) &&
                             is_near(own.bottom, ink.bottom) &&
                             (is_near(own.top, ink.top) || is_near(own.top * 65 / 64, ink.top));
        // The same text from another face is no conflict, but a second, different text makes the
        // answer empty.
        if (!is_same || text == found) continue;
        if (!found.empty()) return {};  // nobody can tell which
        found = text;
    }
    return found;
}

}  // namespace orvan::pdfobj
