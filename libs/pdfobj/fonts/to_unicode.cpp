/*
 * Reads the mappings of /ToUnicode programs into a map from code to UTF-16BE text, and writes such
 * a map out as a new program. Mappings goes through the blocks one after another and stops at the
 * first that it can't follow. cut_to_unicode() then gives up, while read_to_unicode() keeps what
 * was gathered so far. The two functions for letters work on decoded text and need no program.
 */
#include "to_unicode.h"

#include <algorithm>
#include <map>

#include "../operand.h"
#include "base/bytes.h"
#include "base/unicode.h"

namespace orvan::pdfobj {

namespace {

constexpr std::string_view char_begin = "beginbfchar", char_end = "endbfchar";
constexpr std::string_view range_begin = "beginbfrange", range_end = "endbfrange";

// The hexadecimal strings and brackets of one mapping block.
std::vector<std::string_view> tokens_of(std::string_view block) {
    std::vector<std::string_view> tokens;
    // Anything between the tokens is skipped: "<01> <02> [<0041> <0042>]" gives six, the brackets
    // being tokens of their own. A string that isn't closed ends the list.
    for (std::size_t at = 0; (at = block.find_first_of("<[]", at)) != std::string_view::npos;) {
        const std::size_t end = block[at] == '<' ? block.find('>', at) : at;
        if (end == std::string_view::npos) break;
        tokens.push_back(block.substr(at, end + 1 - at));
        at = end + 1;
    }
    return tokens;
}

// The text for a code in the middle of a range: the last character counts on.
std::string counted_on(std::string text, std::size_t steps) {
    // Works from the last byte to the first, with steps carrying what doesn't fit: 00 FF and 1
    // step make 0x100, so the last byte becomes 00, and the 1 that is left turns the first into
    // 01.
    for (std::size_t i = text.size(); i-- > 0 && steps > 0; steps >>= 8) {
        steps += static_cast<std::uint8_t>(text[i]);
        text[i] = static_cast<char>(steps);
    }
    return text;
}

class Mappings {
  public:
    // In how many bytes codes have to stand at least.
    explicit Mappings(std::size_t least_bytes) : least_bytes_(least_bytes) {}

    // Adds what all blocks hold. False for one in an unusual form.
    bool read(std::string_view program) {
        for (std::size_t at = 0;;) {
            // npos is the largest value, so a kind of block that doesn't occur again loses to the
            // other.
            const std::size_t begin =
                std::min(program.find(char_begin, at), program.find(range_begin, at));
            if (begin == std::string_view::npos) return true;
            const bool is_range = program.substr(begin).starts_with(range_begin);
            const std::size_t end = program.find(is_range ? range_end : char_end, begin);
            if (end == std::string_view::npos) return false;
            const auto tokens = tokens_of(program.substr(begin, end - begin));
            if (!(is_range ? add_ranges(tokens) : add_characters(tokens))) return false;
            at = end + (is_range ? range_end : char_end).size();
        }
    }

    std::map<std::size_t, std::string> texts;

  private:
    bool add_characters(const std::vector<std::string_view>& tokens) {
        // Tokens go in pairs of code and text. A later mapping of the same code replaces the
        // earlier one.
        for (std::size_t i = 0; i + 1 < tokens.size(); i += 2) {
            const std::optional<std::size_t> code = code_of(tokens[i]);
            if (!code) return false;
            texts[*code] = string_operand(tokens[i + 1]);
        }
        return true;
    }

    bool add_ranges(const std::vector<std::string_view>& tokens) {
        for (std::size_t i = 0; i + 2 < tokens.size();) {
            const std::optional<std::size_t> first = code_of(tokens[i]);
            const std::optional<std::size_t> last = code_of(tokens[i + 1]);
            if (!first || !last) return false;
            i += 2;
            if (tokens[i] != "[") {
                const std::string text = string_operand(tokens[i++]);
                // <01> <03> <0041> maps 1 to 0041, 2 to 0042 and 3 to 0043.
                for (std::size_t code = *first; code <= *last; ++code) {
                    // Tested first, because the subtraction would wrap below zero. The extra 1
                    // makes empty texts cost something too. A range of all 65536 codes with 2-byte
                    // texts takes 196608 of the 4194304, so 21 of them fit.
                    if (room_left_ <= text.size()) return false;
                    room_left_ -= text.size() + 1;
                    texts[code] = counted_on(text, code - *first);
                }
                continue;
            }
            // In a list each string is the text of the next code, counted from the first until the
            // bracket closes.
            std::size_t code = *first;
            for (++i; i < tokens.size() && tokens[i] != "]"; ++i) {
                texts[code++] = string_operand(tokens[i]);
            }
            ++i;
        }
        return true;
    }

    std::optional<std::size_t> code_of(std::string_view token) const {
        const std::string bytes = string_operand(token);
        // Codes of one and two bytes share a map, where <41> and <0041> are both 65. When two
        // bytes are asked for, <41> is refused.
        if (!token.starts_with('<') || bytes.size() > 2 || bytes.size() < least_bytes_) {
            return std::nullopt;
        }
        std::size_t code = 0;
        for (const char byte : bytes)
            code = code << 8 | static_cast<std::uint8_t>(byte);
        return code;
    }

    const std::size_t least_bytes_;
    std::size_t room_left_ = 1 << 22;  // for hostile files that map everything again and again
};

}  // namespace

std::optional<std::string> cut_to_unicode(std::string_view program,
                                          const std::vector<bool>& codes) {
    const auto has = [&](std::string_view word) { return program.find(word) != program.npos; };
    // With usecmap, some mappings are in another program, which can't be cut from here.
    if (has("usecmap") || !has("beginbf")) return std::nullopt;
    const std::size_t code_size = codes.size() > 256 ? 2 : 1;
    Mappings mappings(code_size);
    if (!mappings.read(program)) return std::nullopt;
    // The size is checked first, since a program may map codes beyond the end of the list.
    std::erase_if(mappings.texts, [&](const auto& entry) {
        return entry.first >= codes.size() || !codes[entry.first];
    });
    return make_to_unicode(mappings.texts, code_size);
}

std::map<std::size_t, std::string> read_to_unicode(std::string_view program) {
    Mappings mappings(1);
    // The result doesn't matter here: blocks before an unusual one have already left their texts.
    mappings.read(program);
    return std::move(mappings.texts);
}

std::string utf16_of(const std::u32string& text) {
    Bytes out;
    for (const char16_t unit : utf16_from_utf8(utf8_of(text)))
        append_big_endian(out, unit, 2);
    return std::string(as_text(out));
}

std::u32string with_bytes_in_order(std::u32string letters) {
    const auto is_swapped = [](char32_t c) { return c > 0xFF && c < 0x10000 && (c & 0xFF) == 0; };
    // A lone letter is left alone, as U+4E00 is a character in its own right.
    if (letters.size() < 2 || !std::ranges::all_of(letters, is_swapped)) return letters;
    for (char32_t& letter : letters)
        letter >>= 8;
    // For <6600CF00> the letters are now 0x66 and 0xCF, and the difference 0x69 is "i", which
    // gives "ffi". In "tt" the second is not above "z", so it stays. A negative difference wraps
    // to a huge number and fails the test.
    const char32_t first = letters[0], rest = letters[1] - first;
    if (letters.size() == 2 && letters[1] > 'z' && rest >= 'a' && rest <= 'z')
        letters = {first, first, rest};
    return letters;
}

// Written whole: how other programs part and space theirs doesn't matter then.
std::string make_to_unicode(const std::map<std::size_t, std::string>& texts, std::size_t code_size,
                            const std::string& name) {
    constexpr std::size_t most_in_a_block = 100;
    std::string blocks;
    std::size_t left = texts.size(), in_block = 0;
    for (const auto& [code, text] : texts) {
        // A block states its size before its entries, and the format allows 100 at most: 250 texts
        // make blocks of 100, 100 and 50. The count reaches zero with the last text, so the last
        // block is closed as well.
        if (in_block == 0) {
            in_block = std::min(left, most_in_a_block);
            blocks += std::to_string(in_block) + " " + std::string(char_begin) + "\n";
        }
        Bytes bytes;
        append_big_endian(bytes, code, code_size);
        blocks += "<" + hex_upper(bytes) + "> <" + hex_upper(as_bytes(text)) + ">\n";
        --left;
        if (--in_block == 0) blocks += std::string(char_end) + "\n";
    }
    return "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo\n"
           "<< /Registry (Adobe)\n/Ordering (UCS)\n/Supplement 0\n>> def\n"
           "/CMapName /Adobe-Identity-" +
           name + " def\n/CMapType 2 def\n1 begincodespacerange\n" +
           std::string(code_size == 1 ? "<00> <FF>" : "<0000> <FFFF>") + "\nendcodespacerange\n" +
           blocks + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

}  // namespace orvan::pdfobj
