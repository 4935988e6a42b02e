/*
 * Works out what the codes of a font say, how wide they are and whether they draw something, and
 * finds a code with which a text can be written. The constructors call read(), which loads the
 * font program, then the encoding and widths, and last the texts that the document states; each
 * step uses what the former ones stored. Two maps result: texts_ from codes to texts, for reading,
 * and codes_ from texts to codes, for writing, which leaves out doubtful letters. code_of() then
 * tests each candidate against the widths and the outlines. What is drawn is looked up on demand
 * and remembered, even in const methods.
 */
#include "font_codes.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_set>
#include <utility>

#include "../stream_data.h"
#include "../usage.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "code_map.h"
#include "encodings.h"
#include "font_face.h"
#include "font_widths.h"
#include "joined_glyphs.h"
#include "to_unicode.h"

namespace orvan::pdfobj {

namespace {

std::u32string text_of_utf16(const std::string& bytes) {
    std::u16string units;
    // Two bytes make a unit, the high one first: 01 0D is U+010D. An odd byte at the end is
    // dropped, but a single byte on its own counts as a character.
    for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) {
        units += static_cast<char16_t>(static_cast<std::uint8_t>(bytes[i]) << 8 |
                                       static_cast<std::uint8_t>(bytes[i + 1]));
    }
    if (bytes.size() == 1) units += static_cast<std::uint8_t>(bytes[0]);
    return code_points(repaired_utf8_from_utf16(units));
}

using Texts = std::unordered_map<std::uint32_t, std::u32string>;

bool share_script(char32_t a, char32_t b) {
    UErrorCode error = U_ZERO_ERROR;
    return uscript_getScript(static_cast<UChar32>(a), &error) ==
           uscript_getScript(static_cast<UChar32>(b), &error);
}

// "f_f_i" is what fonts call a ligature.
bool is_ligature_name(std::string_view name) {
    // Something has to stand on both sides of the joint: "f_i" passes, "_f" and "f_" do not.
    const std::size_t joint = name.find('_', 1);
    return joint != name.npos && joint + 1 < name.size();
}

std::u32string text_of_glyph_name(std::string_view name) {
    // The whole name is tried before its parts, so that a name with a character of its own is not
    // taken to pieces.
    if (const char32_t character = character_of_glyph_name(name)) return {character};
    name = name.substr(0, name.find('.', 1));
    if (!is_ligature_name(name)) return {};
    std::u32string text;
    while (!name.empty()) {
        const std::size_t joint = std::min(name.find('_'), name.size());
        const char32_t part = character_of_glyph_name(name.substr(0, joint));
        // One part without a character spoils the whole: half a ligature would be a wrong text.
        if (part == 0) return {};
        text += part;
        name.remove_prefix(std::min(joint + 1, name.size()));
    }
    return text;
}

// Some documents say "i" of the ligature "ffi", or "l" of a small capital "L". Searches find such
// letters, but nobody may write an "i" with them. What the font calls its letters tells them from
// others, unless its names are made up: then few of them agree with the texts.
std::unordered_set<std::uint32_t> misnamed_letters(
    const Texts& texts, const Texts& named,
    const std::unordered_map<std::uint32_t, std::string>& glyph_names) {
    std::unordered_set<std::uint32_t> misnamed;
    std::size_t agreeing = 0;
    for (const auto& [code, text] : texts) {
        // Only single letters and digits are judged; signs and longer texts count neither for nor
        // against the names.
        const bool is_letter = text.size() == 1 && u_isalnum(static_cast<UChar32>(text[0]));
        if (!is_letter) continue;
        const auto name = named.find(code);
        const auto glyph = glyph_names.find(code);
        if (name != named.end()) {
            // A text "i" with the name of the ligature "fi" is compared as "i" and "fi". They
            // differ, and "f" is a letter of the same script, so the code is misnamed.
            const std::u32string other = spelled_out(name->second);
            // One letter often serves several scripts.
            const bool is_other = other != spelled_out(text) &&
                                  u_isalnum(static_cast<UChar32>(other[0])) &&
                                  share_script(other[0], text[0]);
            // Also counted as agreeing are names that differ but belong to another script or begin
            // with no letter.
            is_other ? void(misnamed.insert(code)) : void(++agreeing);
        } else if (glyph != glyph_names.end() && is_ligature_name(glyph->second)) {
            misnamed.insert(code);
        }
    }
    // With 40 that agree and 2 that don't, the 2 are kept. With 3 of each, the names are not
    // believed and no letter is held back.
    if (agreeing <= misnamed.size()) misnamed.clear();
    return misnamed;
}

// TrueType programs without an encoding may number their letters as they first come.
bool names_letters(QPDFObjectHandle font) {
    // Other kinds of fonts pass at once. For TrueType, a dictionary or one of the two named
    // encodings is needed.
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    return !font.getKey("/Subtype").isNameAndEquals("/TrueType") || encoding.isDictionary() ||
           encoding.isNameAndEquals("/WinAnsiEncoding") ||
           encoding.isNameAndEquals("/MacRomanEncoding");
}

}  // namespace

std::u32string spelled_out(const std::u32string& text) {
    static constexpr std::u32string_view ligatures[] = {U"ff", U"fi", U"fl", U"ffi", U"ffl"};
    if (text.size() != 1) return text;
    if (text[0] == 0xA0) return U" ";
    const bool is_ligature = text[0] >= 0xFB00 && text[0] <= 0xFB04;
    // The list follows the order of Unicode: U+FB03 has the index 3, "ffi". The keys of codes_ go
    // through here, so ligatures are found by their plain letters.
    return is_ligature ? std::u32string(ligatures[text[0] - 0xFB00]) : text;
}

// Otherwise the codes are those of other letters.
bool FontCodes::has_even_capitals() const {
    // Flat capitals reach about the same height. Tops from 0.66 to 0.73 pass, as 0.73 is below
    // 0.825; with one at 0.5 the limit is 0.625 and they fail. If none of them is drawn, 0 is
    // below 1.25 and the answer is yes.
    double lowest = 1, highest = 0;  // ems
    for (const char letter : std::string_view("BDEFHIKLMNPRTUVWXZ")) {
        const std::optional<Rect> drawn = ink(static_cast<std::uint32_t>(letter));
        if (!drawn) continue;
        lowest = std::min(lowest, drawn->top);
        highest = std::max(highest, drawn->top);
    }
    return highest < 1.25 * lowest;
}

FontCodes::~FontCodes() = default;

FontCodes::FontCodes(QPDFObjectHandle font, const StandardWidth& standard_width) {
    read(font, standard_width);
}

FontCodes::FontCodes(QPDFObjectHandle font, DrawnLetters drawn) : drawn_(std::move(drawn)) {
    // Missing widths are 0 here, because width() asks the drawn letters anyway.
    read(font, [](const std::string&, char32_t) { return 0.0; });
    if (!drawn_ || !font.getKey("/Subtype").isNameAndEquals("/Type0")) return;
    // Set again because read_composite() gives up on encodings that it can't read, while the drawn
    // letters still go by code.
    is_composite_ = true;
    space_.emplace(font.getKey("/Encoding"));
    // A letter that moves the place downwards or upwards tells that the font is written
    // vertically. The member needs `this`, as the parameter of the same name has been moved from.
    is_vertical_ = this->drawn(0).advance.y != 0;
}

void FontCodes::read(QPDFObjectHandle font, const StandardWidth& standard_width) {
    if (!font.isDictionary()) return;
    QPDFObjectHandle name = font.getKey("/BaseFont");
    if (name.isName()) name_ = name.getName().substr(1);
    QPDFObjectHandle program = font_file(font);
    has_program_ = program.isStream();
    if (has_program_) {
        append_decoded_data(program_, program);  // viewers take damaged ones as far as they go
        face_ = std::make_unique<FontFace>(program_);
        // has_program_ stays true for a program that can't be used. draws() tells this case, where
        // nothing is drawn, from a font without a program, where the viewer's own font steps in.
        if (!face_->good()) face_.reset();
    }
    if (font.getKey("/Subtype").isNameAndEquals("/Type0")) {
        read_composite(font);
    } else {
        read_simple(font, standard_width);
    }
    // So far texts_ holds what the encoding or the program says. It is set aside, so that the
    // texts stated by the document come first and can be compared with it.
    Texts named = std::exchange(texts_, {});
    read_texts(font.getKey("/ToUnicode"));
    // This reads texts_ while it holds nothing but the stated texts, so it has to come before the
    // merge below.
    if (is_composite_ && face_) named.merge(texts_of_glyphs());
    std::unordered_set<std::uint32_t> others;
    if (names_letters(font)) others = misnamed_letters(texts_, named, glyph_names_);
    // Merging fills gaps only: a code with a stated text keeps it.
    texts_.merge(named);
    // The texts stay for reading, but codes_ stays empty, so nothing is written with letters that
    // may be others.
    if (!names_letters(font) && !font.getKey("/ToUnicode").isStream() && !has_even_capitals())
        return;
    for (const auto& [code, text] : texts_) {
        // Several codes may have the same text; code_of() chooses among them.
        if (text.size() <= longest_text && !others.contains(code))
            codes_.emplace(spelled_out(text), code);
    }
}

void FontCodes::read_composite(QPDFObjectHandle font) {
    QPDFObjectHandle descendants = font.getKey("/DescendantFonts");
    if (!descendants.isArray() || descendants.getArrayNItems() < 1 ||
        !descendants.getArrayItem(0).isDictionary()) {
        // Without is_composite_, the codes are not looked up as numbers of letters.
        return;
    }
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    if (encoding.isNameAndEquals("/Identity-H")) {
        // Codes are the numbers of letters themselves here. cids_ stays empty, which cid_of()
        // takes as that.
        code_size_ = 2;
    } else if (std::optional<CodeMap> map = read_code_map(encoding)) {
        code_size_ = map->code_size;
        cids_ = std::move(map->cids);
    } else {
        // Widths are listed by number, so they can't be assigned to codes; width() then goes by
        // the drawn letter.
        knows_cids_ = false;
        return;
    }
    is_composite_ = true;
    QPDFObjectHandle descendant = descendants.getArrayItem(0);
    // Widths are stated in thousandths and kept in ems, so the usual 1000 becomes 1.
    default_width_ = number_of(descendant.getKey("/DW")).value_or(1000) / 1000;
    for (const auto& [cid, width] : read_widths(font))
        widths_[cid] = number_of(width).value_or(0) / 1000;
    if (descendant.getKey("/Subtype").isNameAndEquals("/CIDFontType2")) {
        has_cids_ = false;
        QPDFObjectHandle map = descendant.getKey("/CIDToGIDMap");
        if (map.isStream()) append_decoded_data(glyph_by_cid_, map);
        const bool says_letters = font.getKey("/ToUnicode").isStream();
        // Only where codes equal numbers: the texts found there are stored by number and would go
        // to the wrong codes otherwise.
        if (face_ && cids_.empty() && !says_letters) read_texts_of_program();
    }
}

// Viewers look there when the document does not say which letters it shows.
void FontCodes::read_texts_of_program() {
    std::unordered_map<std::uint32_t, char32_t> characters;  // by glyph
    for (const auto& [character, glyph] : face_->characters()) {
        // The first character of a glyph stays, and control characters are passed over.
        if (character >= ' ') characters.try_emplace(glyph, character);
    }
    if (glyph_by_cid_.empty()) {
        // Without a map, the code is the glyph itself.
        for (const auto& [glyph, character] : characters)
            texts_[glyph] = character;
        return;
    }
    for (std::size_t i = 0; i + 1 < glyph_by_cid_.size(); i += 2) {
        // Two bytes for each number, the high one first: the bytes 6 and 7 hold the glyph of
        // number 3.
        const auto glyph = static_cast<std::uint32_t>(glyph_by_cid_[i] << 8 | glyph_by_cid_[i + 1]);
        const auto known = characters.find(glyph);
        if (known != characters.end()) texts_[static_cast<std::uint32_t>(i / 2)] = known->second;
    }
}

// What the program calls the letters that the document has texts for.
std::unordered_map<std::uint32_t, std::u32string> FontCodes::texts_of_glyphs() {
    std::unordered_multimap<std::uint32_t, char32_t> characters;
    for (const auto& [character, glyph] : face_->characters())
        characters.emplace(glyph, character);
    Texts named;
    for (const auto& [code, text] : texts_) {
        for (const std::uint32_t glyph : glyphs_of(code)) {
            glyph_names_[code] = face_->glyph_name(glyph);
            // The name gives a first answer, which the character map of the program may replace
            // below.
            if (const char32_t character = character_of_glyph_name(glyph_names_[code]))
                named[code] = character;
            const auto [begin, end] = characters.equal_range(glyph);
            for (auto entry = begin; entry != end; ++entry) {
                const std::u32string letters = without_joining(entry->second);
                // A glyph can serve several characters. The first one is taken unless a later one
                // is just what the document says, so a letter isn't called misnamed while any of
                // its characters fits.
                if (begin == entry || letters == text) named[code] = letters;
            }
        }
    }
    return named;
}

std::uint32_t FontCodes::cid_of(std::uint32_t code) const {
    if (cids_.empty()) return code;
    const auto found = cids_.find(code);
    // A code that the map leaves out shows letter 0, the one for what is missing.
    return found == cids_.end() ? 0 : found->second;
}

void FontCodes::read_simple(QPDFObjectHandle font, const StandardWidth& standard_width) {
    code_size_ = 1;
    // Has to come first, because the standard widths below are looked up by the texts that it
    // finds.
    read_encoding(font);
    double unit = 0.001;
    if (font.getKey("/Subtype").isNameAndEquals("/Type3")) {
        drawings_ = font.getKey("/CharProcs");
        QPDFObjectHandle matrix = font.getKey("/FontMatrix");
        if (matrix.isArray() && matrix.getArrayNItems() == 6) {
            // Type 3 fonts choose their own scale: with 0.01 in the matrix, a width of 50 is half
            // an em.
            unit = number_of(matrix.getArrayItem(0)).value_or(unit);
        }
    }
    QPDFObjectHandle descriptor = font.getKey("/FontDescriptor");
    if (descriptor.isDictionary()) {
        default_width_ = number_of(descriptor.getKey("/MissingWidth")).value_or(0) * unit;
    }
    for (const auto& [code, width] : read_widths(font))
        widths_[code] = number_of(width).value_or(0) * unit;
    // Standard widths are only for fonts that state none. The texts are not empty at this point,
    // so each has a first character.
    if (font.getKey("/Widths").isArray()) return;
    for (const auto& [code, text] : texts_)
        widths_[code] = standard_width(name_, text[0]);
}

void FontCodes::read_encoding(QPDFObjectHandle font) {
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    QPDFObjectHandle base = encoding.isDictionary() ? encoding.getKey("/BaseEncoding") : encoding;
    is_true_type_ = font.getKey("/Subtype").isNameAndEquals("/TrueType");
    BaseEncoding table = is_true_type_ ? BaseEncoding::Windows : BaseEncoding::Standard;
    if (base.isNameAndEquals("/WinAnsiEncoding")) table = BaseEncoding::Windows;
    if (base.isNameAndEquals("/MacRomanEncoding")) table = BaseEncoding::Mac;
    // The program's own names count only if the document names no base encoding. They need face_,
    // which read() has loaded by now.
    const bool has_own_encoding = !base.isName() && !is_true_type_ && face_ != nullptr;
    for (std::uint32_t code = 0; code < 256; ++code) {
        char32_t character = character_of_code(table, static_cast<std::uint8_t>(code));
        if (has_own_encoding) {
            glyph_names_[code] = face_->glyph_name(face_->glyph_by_code(code));
            character = character_of_glyph_name(glyph_names_[code]);
        }
        // Drops control characters and the 0 of unknown ones.
        if (character >= ' ') texts_[code] = character;
    }
    for (const auto& [code, name] : read_glyph_names(encoding)) {
        glyph_names_[code] = name;
        const std::u32string text = text_of_glyph_name(name);
        // The name overrules the table even if nobody can read it: when code 65 is called "g23",
        // it must not keep the text "A".
        texts_.erase(code);
        if (!text.empty()) texts_[code] = text;
    }
}

void FontCodes::read_texts(QPDFObjectHandle program) {
    Bytes map;
    if (!program.isStream() || !append_decoded_data(map, program)) return;
    const std::map<std::size_t, std::string> texts = read_to_unicode(as_text(map));
    // Decides over the whole map whether a tab can be the blank, so it is settled before the first
    // text is stored.
    const bool has_blank = std::ranges::any_of(
        texts, [](const auto& entry) { return text_of_utf16(entry.second) == U" "; });
    for (const auto& [code, bytes] : texts) {
        std::u32string text = with_bytes_in_order(text_of_utf16(bytes));
        if (text == U"\t" && !has_blank) text = U" ";  // a common maker's name for its blanks
        const bool is_text = !text.empty() && text[0] >= ' ' && text[0] != 0xFFFD;
        const auto letter = static_cast<std::uint32_t>(code);
        // Texts that say nothing, and single characters for private use, are compared by their
        // shape with known joined glyphs.
        if (!is_text || (text.size() == 1 && is_private(text[0]))) {
            const std::optional<Rect> drawn = ink(letter);
            const std::u32string joined = drawn ? text_of_joined_glyph(name_, *drawn) : U"";
            if (!joined.empty()) texts_[letter] = joined;
            // An unknown shape leaves a private character as it is, while a text without meaning
            // is not stored at all.
            if (!joined.empty() || !is_text) continue;
        }
        texts_[letter] = text;
    }
}

const std::u32string& FontCodes::text(std::uint32_t code) const {
    static const std::u32string none;
    const auto found = texts_.find(code);
    return found == texts_.end() ? none : found->second;
}

void FontCodes::learn_text(std::uint32_t code, char32_t character) {
    // A text that is already known is left alone, and codes_ only changes together with texts_.
    // The replacement character is kept for reading but can't be asked for when writing.
    const bool is_new = texts_.try_emplace(code, 1, character).second;
    if (is_new && character != 0xFFFD) codes_.emplace(std::u32string(1, character), code);
}

double FontCodes::width(std::uint32_t code) const {
    // Widths are stored by number in composite fonts; elsewhere cid_of() returns the code.
    const auto found = widths_.find(cid_of(code));
    const double stated = found == widths_.end() ? default_width_ : found->second;
    if (!drawn_) return stated;
    // The program draws in whole thousandths, others also heed what the document states beyond
    // these.
    const Point advance = drawn(code).advance;
    const double width = is_vertical_ ? advance.y : advance.x;
    // A stated 0.5004 is used when 0.5 is drawn, as it is only more exact. A stated 0.6 is not,
    // since the next letter is really placed after 0.5.
    return knows_cids_ && std::abs(stated - width) < 0.001 ? stated : width;
}

const DrawnLetter& FontCodes::drawn(std::uint32_t code) const {
    const auto [letter, is_new] = drawn_letters_.try_emplace(code);
    // Asked once for each code. Callers make sure first that there is a drawn_ to ask.
    if (is_new) letter->second = drawn_(code);
    return letter->second;
}

std::size_t FontCodes::first_code_size(std::string_view bytes) const {
    if (space_) return space_->first_length(bytes);
    // At least one byte, so that reading moves on even if the size is unknown, and no more than
    // there are: a lone last byte of a font with two counts as one.
    return std::min(bytes.size(), std::max<std::size_t>(code_size_, 1));
}

// Arabic letters have several forms that all read as the same: the font's program tells them apart.
std::optional<std::uint32_t> FontCodes::code_of_joined(char32_t form) const {
    const std::u32string letters = without_joining(form);
    const bool counts_glyphs =
        is_composite_ && cids_.empty() && glyph_by_cid_.empty() && !has_cids_;
    // Looking up a glyph gives a code only if the two are the same number, with no map between
    // them. A form that stands for itself is left to the ordinary search.
    if (letters[0] == form || !counts_glyphs || !face_) return std::nullopt;
    const std::uint32_t code = face_->glyph_by_character(form);
    // The code has to read as the plain letter in the document too, or the written form would be
    // found as another text.
    if (code == 0 || text(code) != letters) return std::nullopt;
    return code;
}

std::optional<std::uint32_t> FontCodes::code_of(std::u32string_view text) const {
    if (text.size() == 1) {
        if (const auto code = code_of_joined(text[0])) return code;
    }
    std::optional<std::uint32_t> best;
    const auto [begin, end] = codes_.equal_range(std::u32string(text));
    for (auto entry = begin; entry != end; ++entry) {
        const std::uint32_t code = entry->second;
        const bool is_accent = text.size() == 1 && is_mark(text[0]);
        // Accents may have no width, as they stand over the letter before. A blank has to be
        // empty, and everything else has to show something.
        const bool shows =
            (is_accent || has_room(code)) && (text == U" " ? is_empty(code) : draws(code));
        // The lowest code wins, so the choice does not depend on the order within the map.
        if (shows && (!best || code < *best)) best = code;
    }
    return best;
}

// Widths of letters that the document does not use are often left out as well, or are all the same:
// the next letter would be drawn on top, or far away.
bool FontCodes::has_room(std::uint32_t code) const {
    constexpr double unseen = 0.03;
    const double stated = width(code);
    // Without a program there is nothing to compare, and any width above zero will do.
    if (stated <= 0 || !face_) return stated > 0;
    const bool is_stated = widths_.empty() || widths_.contains(cid_of(code));
    // Widths of composite fonts are believed when given for the letter itself; the default one has
    // to match the program.
    if (is_composite_ && is_stated) return true;
    FT_Face face = face_->get();
    const bool is_true = std::ranges::all_of(glyphs_of(code), [&](std::uint32_t glyph) {
        // Not every map of the program has every code.
        if (glyph == 0 || face_->outline(glyph) == nullptr) return true;
        // The advance is that of the glyph whose outline was asked for just before, so this has to
        // follow that call. A stated 0.50 fits 0.52 in the program, but not 0.60.
        const double width = static_cast<double>(face->glyph->advance.x) / face->units_per_EM;
        return std::abs(width - stated) < unseen;
    });
    // A simple font may state another width than its program, as long as the same one is not also
    // given to codes that draw nothing.
    return is_true || (!is_composite_ && !is_filler(stated));
}

// Whether the document states this width also for codes that draw nothing.
bool FontCodes::is_filler(double width) const {
    return std::ranges::any_of(widths_, [&](const auto& other) {
        // Reached for simple fonts only, where widths_ goes by code. Real blanks are passed over,
        // as a letter may be just as wide.
        return other.second == width && text(other.first) != U" " && !draws(other.first);
    });
}

bool FontCodes::draws(std::uint32_t code) const {
    // Starts as false, which is also what remains for a program that can't be read.
    const auto [entry, is_new] = has_drawing_.try_emplace(code, false);
    if (!is_new) return entry->second;
    QPDFObjectHandle drawings = drawings_;
    if (drawings.isDictionary()) {
        const auto name = glyph_names_.find(code);
        // A Type 3 font draws what is listed under the name of the letter, so a code without a
        // name draws nothing.
        entry->second = name != glyph_names_.end() && drawings.hasKey("/" + name->second);
    } else if (!has_program_) {
        entry->second = true;
    } else if (face_) {
        entry->second = std::ranges::any_of(glyphs_of(code), [this](std::uint32_t glyph) {
            return glyph != 0 && face_->outline(glyph) != nullptr;
        });
    }
    return entry->second;
}

// Where a font was cut down, a blank may be gone as well: then viewers show a box in its place.
bool FontCodes::is_empty(std::uint32_t code) const {
    if (!face_) return true;
    const std::vector<std::uint32_t> glyphs = glyphs_of(code);
    const auto is_there = [](std::uint32_t glyph) { return glyph != 0; };
    // Some signs are only said to be blanks.
    const bool draws = std::ranges::any_of(glyphs, [&](std::uint32_t glyph) {
        return is_there(glyph) && face_->outline(glyph) != nullptr;
    });
    // Glyph 0 is what viewers show for a missing letter. If it has no outline, even a missing
    // blank looks empty.
    return !draws && (face_->outline(0) == nullptr || std::ranges::any_of(glyphs, is_there));
}

// All that some viewer may take for this code.
std::vector<std::uint32_t> FontCodes::glyphs_of(std::uint32_t code) const {
    // Unless a map answers for a composite font, the rest needs face_, which the callers check.
    if (is_composite_) {
        code = cid_of(code);
        if (!glyph_by_cid_.empty()) {
            // Numbers past the end of the map have no glyph, and reading them would go beyond the
            // data.
            if (code * 2 + 1 >= glyph_by_cid_.size()) return {};
            return {static_cast<std::uint32_t>(glyph_by_cid_[code * 2] << 8 |
                                               glyph_by_cid_[code * 2 + 1])};
        }
        if (has_cids_ && face_->has_cids()) {
            // Such a program numbers its glyphs in its own way, so the number has to be
            // translated.
            return {face_->glyph_of_cid(code)};
        }
        return {code};
    }
    std::vector<std::uint32_t> glyphs;
    const auto name = glyph_names_.find(code);
    if (name != glyph_names_.end() && FT_HAS_GLYPH_NAMES(face_->get())) {
        glyphs.push_back(FT_Get_Name_Index(face_->get(), name->second.c_str()));
        // Other programs go by the name alone. For TrueType, viewers differ in what they consult,
        // so the search goes on.
        if (!is_true_type_) return glyphs;
    }
    if (const std::u32string& characters = text(code); characters.size() == 1) {
        // This may add 0 for a character that the program lacks, so callers test for it.
        glyphs.push_back(face_->glyph_by_character(characters[0]));
    }
    if (!is_true_type_) return glyphs;
    // Symbol fonts keep their codes from F000 on: 0x41 is looked up as 0x0041 and as 0xF041.
    for (const std::uint32_t row : {0x0000, 0xF000}) {
        for (const FT_UInt glyph : face_->glyphs_in_all_maps(row + code))
            glyphs.push_back(glyph);
    }
    return glyphs;
}

}  // namespace orvan::pdfobj
