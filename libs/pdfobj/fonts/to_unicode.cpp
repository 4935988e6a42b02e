#include "to_unicode.h"

#include <algorithm>
#include <map>

#include "../operand.h"
#include "base/bytes.h"

namespace orvan::pdfobj {

namespace {

constexpr std::string_view char_begin = "beginbfchar", char_end = "endbfchar";
constexpr std::string_view range_begin = "beginbfrange", range_end = "endbfrange";

// The hexadecimal strings and brackets of one mapping block.
std::vector<std::string_view> tokens_of(std::string_view block) {
    std::vector<std::string_view> tokens;
    for (std::size_t at = 0; (at = block.find_first_of("<[]", at)) != std::string_view::npos;) {
        const std::size_t end = block[at] == '<' ? block.find('>', at) : at;
        if (end == std::string_view::npos) break;
        tokens.push_back(block.substr(at, end + 1 - at));
        at = end + 1;
    }
    return tokens;
}

// Which codes are wanted, and in how many bytes they have to stand.
struct Wanted {
    const std::vector<bool>& codes;
    std::size_t least_bytes = 2;
};

// The text for a code in the middle of a range: the last character counts on.
std::string counted_on(std::string text, std::size_t steps) {
    for (std::size_t i = text.size(); i-- > 0 && steps > 0; steps >>= 8) {
        steps += static_cast<std::uint8_t>(text[i]);
        text[i] = static_cast<char>(steps);
    }
    return text;
}

class Mappings {
  public:
    explicit Mappings(const Wanted& wanted) : wanted_(wanted) {}

    bool add_characters(const std::vector<std::string_view>& tokens) {
        for (std::size_t i = 0; i + 1 < tokens.size(); i += 2) {
            const std::optional<std::size_t> code = code_of(tokens[i]);
            if (!code) return false;
            add(*code, string_operand(tokens[i + 1]));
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
                for (std::size_t code = *first; code <= *last; ++code) {
                    if (steps_left_ == 0) return false;
                    --steps_left_;
                    if (is_used(code)) add(code, counted_on(text, code - *first));
                }
                continue;
            }
            std::size_t code = *first;
            for (++i; i < tokens.size() && tokens[i] != "]"; ++i) {
                add(code++, string_operand(tokens[i]));
            }
            ++i;
        }
        return true;
    }

    void add(std::size_t code, std::string text) {
        if (is_used(code)) texts_[code] = std::move(text);
    }

    std::map<std::size_t, std::string> take_texts() { return std::move(texts_); }

    std::string text() const {
        constexpr std::size_t most_in_a_block = 100;
        std::string out;
        std::size_t left = texts_.size();
        std::size_t in_block = 0;
        for (const auto& [code, text] : texts_) {
            if (in_block == 0) {
                in_block = std::min(left, most_in_a_block);
                out += std::to_string(in_block) + " " + std::string(char_begin) + "\n";
            }
            const std::uint8_t bytes[] = {static_cast<std::uint8_t>(code >> 8),
                                          static_cast<std::uint8_t>(code)};
            const std::size_t unused = wanted_.codes.size() > 256 ? 0 : 1;
            out += "<" + hex_upper(ByteView(bytes).subspan(unused)) + "> <" +
                   hex_upper(as_bytes(text)) + ">\n";
            --left;
            if (--in_block == 0) out += std::string(char_end) + "\n";
        }
        return out;
    }

  private:
    std::optional<std::size_t> code_of(std::string_view token) const {
        const std::string bytes = string_operand(token);
        if (!token.starts_with('<') || bytes.size() > 2 || bytes.size() < wanted_.least_bytes) {
            return std::nullopt;
        }
        std::size_t code = 0;
        for (const char byte : bytes)
            code = code << 8 | static_cast<std::uint8_t>(byte);
        return code;
    }
    bool is_used(std::size_t code) const {
        return code < wanted_.codes.size() && wanted_.codes[code];
    }

    const Wanted wanted_;
    std::size_t steps_left_ = 1 << 22;  // for hostile files that map everything again and again
    std::map<std::size_t, std::string> texts_;
};

// Adds what all blocks hold. False for one in an unusual form.
bool add_blocks(std::string_view program, Mappings& mappings) {
    for (std::size_t at = 0;;) {
        const std::size_t begin =
            std::min(program.find(char_begin, at), program.find(range_begin, at));
        if (begin == std::string_view::npos) return true;
        const bool range = program.substr(begin).starts_with(range_begin);
        const std::size_t end = program.find(range ? range_end : char_end, begin);
        if (end == std::string_view::npos) return false;
        const std::vector<std::string_view> tokens = tokens_of(program.substr(begin, end - begin));
        if (!(range ? mappings.add_ranges(tokens) : mappings.add_characters(tokens))) return false;
        at = end + (range ? range_end : char_end).size();
    }
}

// Written whole: how other programs part and space theirs doesn't matter then.
std::string program_of(const Mappings& mappings, std::size_t code_size) {
    return "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo\n"
           "<< /Registry (Adobe)\n/Ordering (UCS)\n/Supplement 0\n>> def\n"
           "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n1 begincodespacerange\n" +
           std::string(code_size == 1 ? "<00> <FF>" : "<0000> <FFFF>") + "\nendcodespacerange\n" +
           mappings.text() + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

}  // namespace

std::optional<std::string> cut_to_unicode(std::string_view program,
                                          const std::vector<bool>& codes) {
    const auto has = [&](std::string_view word) { return program.find(word) != program.npos; };
    if (has("usecmap") || !has("beginbf")) return std::nullopt;
    const std::size_t code_size = codes.size() > 256 ? 2 : 1;
    Mappings mappings({codes, code_size});
    if (!add_blocks(program, mappings)) return std::nullopt;
    return program_of(mappings, code_size);
}

std::map<std::size_t, std::string> read_to_unicode(std::string_view program) {
    const std::vector<bool> all(1 << 16, true);
    Mappings mappings({all, 1});
    add_blocks(program, mappings);
    return mappings.take_texts();
}

std::u32string with_bytes_in_order(std::u32string letters) {
    const auto is_swapped = [](char32_t c) { return c > 0xFF && c < 0x10000 && (c & 0xFF) == 0; };
    if (letters.size() < 2 || !std::ranges::all_of(letters, is_swapped)) return letters;
    for (char32_t& letter : letters)
        letter >>= 8;
    const char32_t first = letters[0], rest = letters[1] - first;
    if (letters.size() == 2 && letters[1] > 'z' && rest >= 'a' && rest <= 'z')
        letters = {first, first, rest};
    return letters;
}

std::string make_to_unicode(const std::map<std::size_t, std::string>& texts,
                            std::size_t code_size) {
    const std::vector<bool> codes(code_size == 1 ? 1 << 8 : 1 << 16, true);
    Mappings mappings({codes, code_size});
    for (const auto& [code, text] : texts)
        mappings.add(code, text);
    return program_of(mappings, code_size);
}

}  // namespace orvan::pdfobj
