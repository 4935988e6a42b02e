/*
 * Decides for one operation after another whether its spelling, its operands and its place leave
 * no room for doubt. takes() first checks what lies between the words, then has_its_operands()
 * compares the operands with a table of patterns, and may_stand_here() asks whether the current
 * place allows the operator. The place and the count of saved states move on only with an
 * operation that is taken, so operations have to come in the order of the content.
 */
#include "plain_content.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/numbers.h"
#include "base/word_list.h"
#include "operand.h"
#include "raw_object.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

// The operands of each: n is a number, 2 one up to that, w a width, / a name, s a string, t a list
// of strings and numbers, d one of widths, p properties, c any number of colours, * the entries of
// a picture.
const std::map<std::string_view, std::string_view> operators{
    {"q", ""},     {"Q", ""},       {"cm", "nnnnnn"}, {"w", "w"},     {"J", "2"},
    {"j", "2"},    {"M", "n"},      {"m", "nn"},      {"l", "nn"},    {"v", "nnnn"},
    {"y", "nnnn"}, {"c", "nnnnnn"}, {"h", ""},        {"re", "nnnn"}, {"S", ""},
    {"s", ""},     {"f", ""},       {"F", ""},        {"f*", ""},     {"B", ""},
    {"B*", ""},    {"b", ""},       {"b*", ""},       {"n", ""},      {"Do", "/"},
    {"BT", ""},    {"ET", ""},      {"Tc", "n"},      {"Tw", "n"},    {"Tz", "n"},
    {"TL", "n"},   {"Tf", "/n"},    {"Tr", "7"},      {"Ts", "n"},    {"Td", "nn"},
    {"TD", "nn"},  {"T*", ""},      {"Tm", "nnnnnn"}, {"Tj", "s"},    {"TJ", "t"},
    {"'", "s"},    {"\"", "nns"},   {"W", ""},        {"W*", ""},     {"d", "dn"},
    {"ri", "/"},   {"i", "n"},      {"gs", "/"},      {"g", "n"},     {"G", "n"},
    {"rg", "nnn"}, {"RG", "nnn"},   {"k", "nnnn"},    {"K", "nnnn"},  {"cs", "/"},
    {"CS", "/"},   {"BMC", "/"},    {"MP", "/"},      {"EMC", ""},    {"BDC", "/p"},
    {"DP", "/p"},  {"sc", "c"},     {"SC", "c"},      {"scn", "c"},   {"SCN", "c"},
    {"BI", "*"},   {"BX", ""},      {"EX", ""},       {"d0", "nn"},   {"d1", "nnnnnn"},
    {"sh", "/"}};

// Some readers cut off what is long or large.
constexpr std::size_t longest_word = 127;

bool is_plain_number(std::string_view word) {
    constexpr double largest = 1e7;
    // "+5" is tried as "5", while "+-5" keeps its plus, so that both signs reach the parser
    // together.
    if (word.starts_with('+') && !word.starts_with("+-")) word.remove_prefix(1);
    const auto number = parse_number<double>(word);
    return number && std::abs(*number) <= largest && word.size() <= longest_word;
}

// What is no digit in a hexadecimal one is nothing to some readers, and a zero to others.
bool is_plain_string(std::string_view word) {
    if (word.starts_with('(')) return true;
    return word.starts_with('<') && word.ends_with('>') &&
           std::ranges::all_of(word.substr(1, word.size() - 2), [](char c) {
               return is_white_space(c) || is_digit(c) || (c >= 'A' && c <= 'F') ||
                      (c >= 'a' && c <= 'f');
           });
}

// Some take other bytes for blanks, or for the end of the name.
bool is_plain_name(std::string_view word) {
    // Both the result of name_operand() and the spelling are tested: the first may hold no control
    // characters, the second only visible ASCII. A "/" alone is refused.
    const std::string name = name_operand(word);
    return word.size() > 1 && word.size() <= longest_word && word[0] == '/' &&
           std::ranges::all_of(name, [](unsigned char c) { return c >= ' ' && c != 127; }) &&
           std::ranges::all_of(word, [](char c) { return c > ' ' && c <= '~'; });
}

// Kinds are tried in turn, and what none of them settles falls through to the last line, where a
// name fits. So "/" needs no test of its own, and "p" takes a name or a dictionary that can be
// read. A digit as the kind allows exactly one character: for "2", an operand "1" fits but "3" and
// "1.0" do not.
bool fits(std::string_view operand, char kind) {
    const auto are_all = [&](const auto& is_plain) {
        return operand.starts_with('[') &&
               std::ranges::all_of(array_elements(operand),
                                   [&](std::string_view item) { return is_plain(item); });
    };
    if (is_digit(kind)) return operand.size() == 1 && operand[0] >= '0' && operand[0] <= kind;
    if (kind == 'n') return is_plain_number(operand);
    if (kind == 'w') return is_plain_number(operand) && number_operand(operand) >= 0;
    if (kind == 's') return is_plain_string(operand);
    if (kind == 't')
        return are_all([](auto item) { return is_plain_number(item) || is_plain_string(item); });
    if (kind == 'd') {
        // An empty list of dashes passes, and so does [0 3], but [0 0] has nothing above zero and
        // is refused.
        const std::vector<double> widths = number_operands(array_elements(operand));
        return are_all([](auto item) { return fits(item, 'w'); }) &&
               (widths.empty() || *std::ranges::max_element(widths) > 0);
    }
    if (kind == 'p' && operand.starts_with("<<")) return read_raw_value(operand, 0).has_value();
    return is_plain_name(operand) || (kind == 'c' && is_plain_number(operand));
}

bool has_its_operands(const Operation& operation) {
    const auto known = operators.find(operation.name);
    if (known == operators.end()) return false;
    const auto is_colour = [](std::string_view operand) { return fits(operand, 'c'); };
    // A lone "c" takes any number of operands. Other patterns need one operand for each letter, so
    // "re" with three numbers is refused.
    if (known->second == "c") return std::ranges::all_of(operation.operands, is_colour);
    return known->second == "*" || std::ranges::equal(operation.operands, known->second, fits);
}

}  // namespace

bool PlainContent::may_stand_here(std::string_view name) const {
    const bool is_of_path = builds_path(name) || ends_path(name) || has_word("W W*", name);
    const bool sets_state = has_word("w J j M d i ri gs g G rg RG k K cs CS sc SC scn SCN", name);
    switch (where_) {
        case Place::Clip:
            return ends_path(name) || sets_state;
        case Place::Path:
            return is_of_path || sets_state;
        case Place::SavedText:
            return has_word("Q Tf Tj TJ g rg k", name);
        case Place::Text:
            if (name == "q") return may_save_in_text_;
            return !is_of_path && !has_word("Q Do sh BI BT", name);
        default:
            // These need an open text or a path that has begun, and Q needs a saved state to go
            // back to.
            return !has_word("Td TD Tm T* Tj TJ ' \" ET W W* l c v y h", name) &&
                   (name != "Q" || depth_ > 0);
    }
}

bool PlainContent::takes(const Operation& operation) {
    const std::string_view name = operation.name;
    // Nothing but white space and comments may lie between the words.
    std::vector<std::string_view> words = operation.operands;
    words.insert(name == "BI" ? words.begin() : words.end(), name);
    const bool is_alone = std::ranges::all_of(words, [&](std::string_view word) {
        // The offset is the distance between two pointers, so each word must be a view into
        // content_. end_ moves behind each word in turn, and the next has to start just where
        // skipping space from there stops.
        const auto begin = static_cast<std::size_t>(word.data() - content_.data());
        return skip_space(content_, std::exchange(end_, begin + word.size())) == begin;
    });
    // Set for a refused operation too, so that the next one is measured from its end. For BI this
    // also passes over the data of the picture.
    end_ = operation.end;
    if (!is_alone || !has_its_operands(operation) || !may_stand_here(name)) return false;
    // Not all readers draw the square ends of a line that goes nowhere, or any ends of a closed
    // one.
    if (name == "J") line_ends_ = std::max(line_ends_, operation.operands[0][0]);
    if (name == "m" || !begin_.empty()) {
        const std::vector<double> point = number_operands(operation.operands);
        // begin_ is filled only right after an m. With line_ends_ at '1', "5 5 m h" is refused and
        // "5 5 m 5 5 l" is taken; at '2' both are refused.
        const bool goes_nowhere = (name == "h" && line_ends_ > '0') ||
                                  (name == "l" && begin_ == point && line_ends_ > '1');
        begin_ = name == "m" ? point : std::vector<double>();
        if (goes_nowhere) return false;
    }
    if (name == "q") ++depth_;
    if (name == "Q") --depth_;
    if (where_ == Place::SavedText && name == "Q")
        where_ = Place::Text;
    else if (where_ == Place::Text && name == "q")
        where_ = Place::SavedText;
    if (name == "BT") where_ = Place::Text;
    if (builds_path(name)) where_ = Place::Path;
    if (name == "W" || name == "W*") where_ = Place::Clip;
    // No path can begin within a text, so the end of either leads back to the page.
    if (name == "ET" || ends_path(name)) where_ = Place::Page;
    return true;
}

}  // namespace orvan::pdfobj
