/*
 * Finds what a damaged PDF has lost and mends what can still be shown. find_damage compares the
 * cross-reference table with the file and passes the places that hold to find_broken, which tests
 * the stored bytes in parallel; then it weighs the findings by what the document can reach. The
 * set of broken objects feeds the two repairs: mend_streams repacks what still inflates, and
 * replace_lost_programs prepares fonts to be drawn without their own programs. A check that can
 * prove nothing answers Unproven, and such an object does not count as broken.
 */
#include "damage.h"

#include <algorithm>

#include "base/deflate.h"
#include "base/images/jpeg.h"
#include "base/parallel.h"
#include "fonts/encodings.h"
#include "fonts/font_codes.h"
#include "fonts/font_face.h"
#include "fonts/font_widths.h"
#include "fonts/to_unicode.h"
#include "number_room.h"
#include "object_streams.h"
#include "raw_object.h"
#include "reachable_objects.h"
#include "stream_data.h"
#include "stream_filters.h"
#include "structure/dictionary_parts.h"
#include "usage.h"

namespace orvan::pdfobj {

namespace {

// Unpacks without keeping anything, just for the verdict. For 1000 packed bytes it stops once
// 100,100 have come out.
Packed check_deflated(std::string_view data) {
    constexpr std::size_t most_growth = 100;  // what grows more is blank, or made to find no end
    std::size_t size = 0;
    return inflate_pieces(as_bytes(data), [&](ByteView piece) {
        size += piece.size();
        return size / most_growth <= data.size();
    });
}

// Where the next part of a JPEG begins. Of the samples before it, each byte that could begin one is
// followed by a zero, or tells where to restart.
std::size_t end_of_samples(std::string_view jpeg, std::size_t at) {
    // A find without result gives npos, which ends the loop like an 0xff in the last byte does.
    // The pairs ff 00 and ff d0 to ff d7 are stepped over; ff d9 is returned.
    while ((at = jpeg.find('\xff', at)) < jpeg.size() - 1) {
        const auto next = static_cast<std::uint8_t>(jpeg[at + 1]);
        if (next != 0 && (next < 0xd0 || next > 0xd7)) return at;
        at += 2;
    }
    return jpeg.size();
}

// Zeros stand for overwritten samples or for a plain ground: only decoding tells, which takes long.
bool has_lost_samples(std::string_view jpeg) {
    constexpr char zeros[64] = {};
    if (jpeg.find(std::string_view(zeros, sizeof zeros)) == jpeg.npos) return false;
    try {
        return !images::decode_jpeg_samples(as_bytes(jpeg), 1).is_whole;
    } catch (const ImageError&) {
        return false;  // of a kind that is not decoded here
    }
}

// Walks from marker to marker by the lengths they state. A place without a marker means that bytes
// went missing or were overwritten. Intact markers do not prove the samples, so the best answer is
// Unproven.
Packed check_jpeg(std::string_view jpeg) {
    const auto byte = [&](std::size_t at) { return static_cast<std::uint8_t>(jpeg[at]); };
    // Behind the two bytes that start every JPEG.
    std::size_t at = 2;
    while (at + 4 <= jpeg.size()) {
        const std::uint8_t kind = byte(at + 1);
        if (kind == 0xd9) break;  // the end
        if (byte(at) != 0xff || kind < 0xc0) return Packed::Broken;
        // The stated length includes its own two bytes but not the marker: ff e0 00 10 leads 2 +
        // 16 = 18 bytes on. An 0xff in place of a kind is filling, passed one byte at a time.
        at += kind == 0xff ? 1 : 2 + (byte(at + 2) << 8 | byte(at + 3));
        // Samples follow the header of a scan without a length of their own, so their end has to
        // be searched for.
        if (kind == 0xda) at = end_of_samples(jpeg, at);
    }
    return has_lost_samples(jpeg) ? Packed::Broken : Packed::Unproven;
}

constexpr std::size_t block = 512;  // of disks and transfers

// Many lost blocks read as zeros. Zeros that belong to the file hardly ever begin and end where
// blocks do.
bool has_lost_block(std::string_view file, std::size_t begin, std::size_t end) {
    for (std::size_t at = (begin + block - 1) / block * block; at < end; at += block) {
        // Goes on unless a run of zeros begins exactly here. This also keeps a long run from being
        // measured again at each of its blocks.
        if (file[at] != '\0' || (at > 0 && file[at - 1] == '\0')) continue;
        // The run may reach beyond this object, so it is measured to its real end or to the end of
        // the file.
        const std::size_t next = std::min(file.find_first_not_of('\0', at), file.size());
        if (next - at >= block && (next % block == 0 || next == file.size())) return true;
    }
    return false;
}

using Offsets = std::map<ObjectId, std::size_t>;

// An object, and what may follow it up to the next one. Some makers write no right length of data:
// a wrong one counts where the table is wrong as well.
Packed check_object(std::string_view text, const StreamLength& length_of, bool heeds_length) {
    const bool has_data = text.find("stream") != text.npos;
    const auto object = has_data ? read_raw_object(text, 0, length_of) : std::nullopt;
    if (!object || !object->stream) return Packed::Unproven;
    std::string_view filter = object->value.find("/Filter").value_or("");
    // Of an array of filters the first one counts, since it is the one that reads the stored
    // bytes.
    filter.remove_prefix(std::min(filter.find('/'), filter.size()));
    Packed state = Packed::Unproven;
    if (filter.starts_with("/FlateDecode")) state = check_deflated(*object->stream);
    if (filter.starts_with("/DCTDecode")) state = check_jpeg(*object->stream);
    // Line ends that came or went do no harm to plain text, and up to two belong to "endstream".
    const std::uint64_t lost = object->value.number("/Length").value_or(0) - object->stream->size();
    const bool is_text = filter.empty() && (lost + 2) % block > 2;
    const bool is_cut = heeds_length && !object->is_length_right && !is_text;
    // The data has the last word: a stream that unpacks whole is not broken by a wrong length.
    return state == Packed::Unproven && is_cut ? Packed::Broken : state;
}

// Those of which a part is lost.
ObjectSet find_broken(const Document& document, const Offsets& offsets, bool heeds_length) {
    const std::string_view file = as_text(document.bytes());
    const bool is_encrypted = document.encrypted();
    // Finds a length that is an object of its own. The result of read_object_start is used
    // unchecked because find_damage enters an offset only after reading the start of the object
    // there. The threads share this function, which only reads.
    const auto length_of = [&](std::uint32_t number) -> std::optional<std::uint64_t> {
        const auto place = offsets.find({number, 0});
        if (place == offsets.end()) return std::nullopt;
        return read_number(file, read_object_start(file, place->second)->value);
    };
    std::vector<std::pair<std::size_t, ObjectId>> objects;
    for (const auto& [id, offset] : offsets)
        objects.emplace_back(offset, id);
    // In the order of the file, each object reaches up to the beginning of the next, and the last
    // one to the end of the file.
    std::ranges::sort(objects);
    std::vector<Packed> states(objects.size(), Packed::Unproven);
    constexpr std::size_t at_once = 50;
    // Works in portions of 50: 120 objects make three, the last with numbers 100 to 119. Each
    // portion writes to its own states only, so no lock is needed.
    run_parallel((objects.size() + at_once - 1) / at_once, [&](std::size_t part, std::size_t) {
        const std::size_t last = std::min((part + 1) * at_once, objects.size());
        for (std::size_t i = part * at_once; i < last; ++i) {
            const std::size_t begin = objects[i].first;
            const std::size_t end = i + 1 < objects.size() ? objects[i + 1].first : file.size();
            // Encrypted data cannot be unpacked as it stands. For such a file only the search for
            // blocks of zeros is left.
            if (!is_encrypted)
                states[i] = check_object(file.substr(begin, end - begin), length_of, heeds_length);
            if (states[i] == Packed::Unproven && has_lost_block(file, begin, end))
                states[i] = Packed::Broken;
        }
    });
    // A wrong checksum alone may be a habit of the program that wrote the file. It counts when
    // something else is wrong, or when another stream has a right one.
    const bool heeds_sums = heeds_length || std::ranges::count(states, Packed::Whole) > 0 ||
                            std::ranges::count(states, Packed::Broken) > 0;
    ObjectSet broken;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        if (states[i] == Packed::Broken || (states[i] == Packed::WrongSum && heeds_sums))
            broken.insert(objects[i].second);
    }
    return broken;
}

constexpr const char* programs[] = {"/FontFile", "/FontFile2", "/FontFile3"};

// Of which a part is lost, or all: then the reference leads to nothing.
bool has_lost_program(QPDFObjectHandle font, const ObjectSet& broken) {
    const bool is_part = font.isDictionary() && font.hasKey("/CIDSystemInfo");
    if (!font.isDictionaryOfType("/Font") || is_part || font.hasKey("/CharProcs")) return false;
    QPDFObjectHandle part = describing_part(font);
    if (!part.isDictionary()) return false;
    // Taken as a map because hasKey denies an entry whose reference leads to nothing, and just
    // that entry is the sign of a loss. A font without the entry never had a program to lose.
    std::map<std::string, QPDFObjectHandle> entries = part.getDictAsMap();
    const auto descriptor = entries.find("/FontDescriptor");
    if (descriptor == entries.end()) return false;
    if (!descriptor->second.isDictionary()) return true;
    entries = descriptor->second.getDictAsMap();
    return std::ranges::any_of(programs, [&](const char* key) {
        const auto program = entries.find(key);
        return program != entries.end() &&
               (!program->second.isStream() || broken.contains(id_of(program->second)));
    });
}

// Replaces the whole encoding and names no base, so the names should cover all 256 codes; both
// callers fill the gaps with ".notdef".
void set_encoding(QPDFObjectHandle font, const GlyphNames& names) {
    QPDFObjectHandle encoding = QPDFObjectHandle::parse("<</Type/Encoding>>");
    encoding.replaceKey("/Differences", list_glyph_names(names));
    font.replaceKey("/Encoding", encoding);
}

// A Type 1 program begins with plain text that says "dup 65 /A put" of each code.
void take_encoding_of_program(QPDFObjectHandle font) {
    QPDFObjectHandle encoding = font.getKey("/Encoding"), program = font_file(font);
    const bool has_base = encoding.isName() || !entry_of(encoding, "/BaseEncoding").isNull();
    if (has_base || !program.isStream()) return;
    Bytes data;
    append_decoded_data(data, program);
    // Behind "eexec" the program is encrypted, and chance matches there would mean nothing.
    const std::string_view text = as_text(data).substr(0, as_text(data).find("eexec"));
    GlyphNames names;
    constexpr std::string_view word = "dup ";
    for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        std::size_t name = 0;
        const auto code = read_number(text, at + word.size(), &name);
        name = text.find_first_not_of(' ', name);
        // Other uses of "dup" lack a code below 256 or the slash of a name, and are passed over.
        if (code && *code < 256 && name < text.size() && text[name] == '/')
            names[static_cast<std::uint32_t>(*code)] =
                text.substr(name + 1, end_of_word(text, name + 1) - name - 1);
    }
    // A program that just refers to a standard encoding lists no codes; the font then stays as it
    // is.
    if (names.empty()) return;
    for (std::uint32_t code = 0; code < 256; ++code)
        names.try_emplace(code, ".notdef");
    // Written last, since the differences of the font take precedence over its program.
    for (const auto& [code, name] : read_glyph_names(encoding))
        names[code] = name;
    set_encoding(font, names);
}

// Names of signs mean something only to their program: it stays where it still draws any.
bool is_for_signs(QPDFObjectHandle font) {
    std::ptrdiff_t known = 0, unknown = 0;
    for (const auto& [code, name] : read_glyph_names(font.getKey("/Encoding")))
        if (name != ".notdef") ++(character_of_glyph_name(name) != 0 ? known : unknown);
    QPDFObjectHandle program = font_file(font);
    if (unknown <= known || !program.isStream()) return unknown > known;
    Bytes data;
    append_decoded_data(data, program);
    return FontFace(data).good();
}

// Viewers heed no other texts of composite fonts.
bool tells_letters(QPDFObjectHandle font, const FontCodes& codes) {
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    const bool has_texts = font.getKey("/ToUnicode").isStream();
    if (!font.hasKey("/DescendantFonts"))
        return has_texts || (!encoding.isNull() && !is_for_signs(font));
    return has_texts && (codes.code_size() == 1 || encoding.isNameAndEquals("/Identity-H"));
}

// Names that say something else, or nothing, give way to one that all viewers understand.
void name_letters(QPDFObjectHandle font, const FontCodes& codes) {
    GlyphNames names = read_glyph_names(font.getKey("/Encoding"));
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::u32string& text = codes.text(code);
        std::string& name = names.try_emplace(code, ".notdef").first->second;
        if (text.empty()) name = ".notdef";  // viewers would draw what the code is elsewhere
        // A name that already spells the same text is kept as it is.
        if (text.empty() || spelled_out({character_of_glyph_name(name)}) == spelled_out(text))
            continue;
        // A name can stand for one character only. The text "fi" becomes the ligature FB01 and the
        // name "uniFB01"; other texts of several characters are cut to their first.
        std::u32string letter = text.substr(0, 1);
        constexpr char32_t first_ligature = 0xFB00, last_ligature = 0xFB04;
        for (char32_t form = first_ligature; form <= last_ligature; ++form)
            if (spelled_out({form}) == text) letter = form;
        name = "uni" + hex_upper(as_bytes(utf16_of(letter)));
    }
    set_encoding(font, names);
}

// Of a composite font with codes of one byte, for which viewers heed no texts.
void make_simple(QPDFObjectHandle font, const FontCodes& codes) {
    QPDFObjectHandle part = describing_part(font);
    for (const char* key : {"/BaseFont", "/FontDescriptor"})
        font.replaceKey(key, part.getKey(key));
    font.replaceKey("/Subtype", QPDFObjectHandle::newName("/TrueType"));
    font.removeKey("/DescendantFonts");
    Widths widths;
    for (std::uint32_t code = 0; code < 256; ++code)
        widths[code] = QPDFObjectHandle::newReal(1000 * codes.width(code), 3);
    write_widths(font, widths);
}

}  // namespace

Damage find_damage(const Document& document, const std::map<QPDFObjGen, QPDFXRefEntry>& table) {
    const std::string_view file = as_text(document.bytes());
    const std::size_t start = header_offset(document.bytes());
    const bool has_lost_table = document.has_lost_table();
    ObjectSet misplaced;
    Offsets offsets;
    for (const auto& [id, entry] : table) {
        // Type 1 entries name an offset in the file. Free entries and objects packed in object
        // streams have none to check.
        if (entry.getType() != 1 || id.getObj() <= 0) continue;
        const ObjectId number{static_cast<std::uint32_t>(id.getObj()),
                              static_cast<std::uint16_t>(id.getGen())};
        // Offsets count from the header, which may stand behind other bytes: with the header at
        // 20, an entry of 1000 means 1020.
        const std::size_t offset = start + static_cast<std::size_t>(entry.getOffset());
        const auto there = offset < file.size() ? read_object_start(file, offset) : std::nullopt;
        // Number and generation must both match; another object at that place is as wrong as none.
        if (there && there->id == number) {
            offsets[number] = offset;
        } else {
            misplaced.insert(number);
        }
    }
    const bool has_wrong_places = has_lost_table || !misplaced.empty();
    // Here a misplaced object makes find_broken heed lengths, but it is not reported as a wrong
    // place yet: nothing may refer to it.
    Damage damage{.has_wrong_places = has_lost_table,
                  .broken = find_broken(document, offsets, has_wrong_places)};
    // Spares an intact file the walk through all its objects.
    if (!has_wrong_places && damage.broken.empty()) return damage;
    // Nothing refers to these, but to what is packed in them.
    const std::set<int> packs = object_streams(document);
    damage.has_lost_parts = std::ranges::any_of(
        damage.broken, [&](ObjectId id) { return packs.contains(static_cast<int>(id.number)); });
    for (QPDFObjectHandle object : reachable_objects(document)) {
        const bool is_misplaced = misplaced.contains(id_of(object));
        // An object that is null despite its entry could not be found anywhere. One that is
        // misplaced but not null was found after all, so just its place is wrong.
        const bool is_lost = (is_misplaced || has_lost_table) && object.isNull();
        damage.has_wrong_places |= is_misplaced && !is_lost;
        damage.has_lost_parts |= is_lost || damage.broken.contains(id_of(object));
    }
    return damage;
}

// Unpacks as much as still comes out, up to about 268 million bytes, and packs it again, so that
// readers meet a stream with a proper end. Objects that are no streams, or whose first filter is
// another one, are left alone.
void mend_streams(const Document& document, const ObjectSet& broken) {
    constexpr std::size_t most = 1 << 28;
    for (const ObjectId id : broken) {
        QPDFObjectHandle stream = document.object(id);
        if (!stream.isStream()) continue;
        std::vector<StreamFilter> filters = read_filters(stream.getDict().getDictAsMap());
        if (filters.empty() || !filters[0].name.isNameAndEquals("/FlateDecode")) continue;
        Bytes packed, data;
        append_stored_data(packed, stream);
        inflate_pieces(packed, [&](ByteView piece) {
            append(data, piece);
            return data.size() < most;
        });
        // Only the outermost packing is renewed. Predictors and further filters still apply to the
        // data within, so the filters and their parameters must stay.
        stream.replaceStreamData(std::string(as_text(deflate(data))),
                                 stream.getDict().getKey("/Filter"),
                                 stream.getDict().getKey("/DecodeParms"));
    }
}

void replace_lost_programs(const Document& document, const ObjectSet& broken) {
    std::vector<QPDFObjectHandle> descriptors;
    for (QPDFObjectHandle font : reachable_objects(document)) {
        if (!has_lost_program(font, broken)) continue;
        // Kept because the next step may change it; a font that cannot do without its program gets
        // it back.
        const QPDFObjectHandle encoding = font.getKey("/Encoding");
        // Must come before the judgement below, which goes by /Encoding.
        if (font.getKey("/Subtype").isNameAndEquals("/Type1")) take_encoding_of_program(font);
        const FontCodes codes(font, [](const std::string&, char32_t) { return 0.0; });
        if (!tells_letters(font, codes)) {
            font.replaceKey("/Encoding", encoding);
            continue;
        }
        const bool is_composite = font.hasKey("/DescendantFonts");
        // First the conversion, then the names: name_letters gives the font the encoding that a
        // simple one needs.
        if (codes.code_size() == 1 && is_composite) make_simple(font, codes);
        if (codes.code_size() == 1) name_letters(font, codes);
        // Programs are removed after the loop. Fonts may share a descriptor, and without its entry
        // the next font would no longer be seen to have lost its program.
        descriptors.push_back(describing_part(font).getKey("/FontDescriptor"));
    }
    constexpr long long symbolic = 4, nonsymbolic = 32;
    for (QPDFObjectHandle descriptor : descriptors) {
        if (!descriptor.isDictionary()) continue;
        for (const char* key : programs)
            descriptor.removeKey(key);
        const auto flags =
            static_cast<long long>(number_of(descriptor.getKey("/Flags")).value_or(0));
        // A font marked as symbolic may be drawn by viewers without regard to its encoding, so the
        // mark is turned around: flags of 6 become 34. A descriptor listed twice comes out the
        // same.
        descriptor.replaceKey("/Flags",
                              QPDFObjectHandle::newInteger((flags & ~symbolic) | nonsymbolic));
    }
}

}  // namespace orvan::pdfobj
