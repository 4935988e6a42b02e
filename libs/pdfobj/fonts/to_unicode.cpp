#include "to_unicode.h"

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

std::optional<std::size_t> code_of(std::string_view token) {
    const std::string bytes = string_operand(token);
    if (!token.starts_with('<') || bytes.size() != 2) return std::nullopt;
    return static_cast<std::size_t>(static_cast<std::uint8_t>(bytes[0]) << 8 |
                                    static_cast<std::uint8_t>(bytes[1]));
}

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
    explicit Mappings(const std::vector<bool>& codes) : codes_(codes) {}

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
            out += "<" + hex_upper(bytes) + "> <" + hex_upper(as_bytes(text)) + ">\n";
            --left;
            if (--in_block == 0) out += std::string(char_end) + "\n";
        }
        return out;
    }

  private:
    bool is_used(std::size_t code) const { return code < codes_.size() && codes_[code]; }
    void add(std::size_t code, std::string text) {
        if (is_used(code)) texts_[code] = std::move(text);
    }

    const std::vector<bool>& codes_;
    std::map<std::size_t, std::string> texts_;
};

// Steps back over the number before "beginbf...".
std::size_t start_of_line(std::string_view program, std::size_t at) {
    while (at > 0 && program[at - 1] != '\n' && program[at - 1] != '\r')
        --at;
    return at;
}

}  // namespace

std::optional<std::string> cut_to_unicode(std::string_view program,
                                          const std::vector<bool>& codes) {
    if (program.find("usecmap") != std::string_view::npos) return std::nullopt;
    Mappings mappings(codes);
    std::optional<std::size_t> first_block;
    std::size_t at = 0;
    for (;;) {
        const std::size_t begin =
            std::min(program.find(char_begin, at), program.find(range_begin, at));
        if (begin == std::string_view::npos) break;
        const bool range = program.substr(begin).starts_with(range_begin);
        const std::size_t end = program.find(range ? range_end : char_end, begin);
        if (end == std::string_view::npos) return std::nullopt;
        const std::vector<std::string_view> tokens = tokens_of(program.substr(begin, end - begin));
        if (!(range ? mappings.add_ranges(tokens) : mappings.add_characters(tokens))) {
            return std::nullopt;
        }
        if (!first_block) first_block = start_of_line(program, begin);
        at = end + (range ? range_end : char_end).size();
    }
    if (!first_block) return std::nullopt;
    return std::string(program.substr(0, *first_block)) + mappings.text() +
           std::string(program.substr(at));
}

}  // namespace orvan::pdfobj
