#include "plain_drawing.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <map>

#include "base/numbers.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/raw_object.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/syntax.h"

namespace morvel {

using orvan::pdfobj::Operation;
using orvan::pdfobj::skip_space;

namespace {

// The operands of each: n is a number, / a name, s a string, a an array, p a name or dictionary,
// and + one number or more. Patterns, shadings and inline pictures are missing, as viewers differ
// in which of them they can draw.
const std::map<std::string_view, std::string_view> operations{
    {"q", ""},       {"Q", ""},     {"cm", "nnnnnn"}, {"w", "n"},    {"J", "n"},
    {"j", "n"},      {"M", "n"},    {"d", "an"},      {"ri", "/"},   {"i", "n"},
    {"gs", "/"},     {"m", "nn"},   {"l", "nn"},      {"v", "nnnn"}, {"y", "nnnn"},
    {"c", "nnnnnn"}, {"h", ""},     {"re", "nnnn"},   {"S", ""},     {"s", ""},
    {"f", ""},       {"F", ""},     {"f*", ""},       {"B", ""},     {"B*", ""},
    {"b", ""},       {"b*", ""},    {"n", ""},        {"W", ""},     {"W*", ""},
    {"BT", ""},      {"ET", ""},    {"Tc", "n"},      {"Tw", "n"},   {"Tz", "n"},
    {"TL", "n"},     {"Tf", "/n"},  {"Tr", "n"},      {"Ts", "n"},   {"Td", "nn"},
    {"TD", "nn"},    {"T*", ""},    {"Tm", "nnnnnn"}, {"Tj", "s"},   {"TJ", "a"},
    {"'", "s"},      {"\"", "nns"}, {"g", "n"},       {"G", "n"},    {"rg", "nnn"},
    {"RG", "nnn"},   {"k", "nnnn"}, {"K", "nnnn"},    {"cs", "/"},   {"CS", "/"},
    {"sc", "+"},     {"SC", "+"},   {"scn", "+"},     {"SCN", "+"},  {"Do", "/"},
    {"BMC", "/"},    {"MP", "/"},   {"BDC", "/p"},    {"DP", "/p"},  {"EMC", ""}};

bool is_plain_number(std::string_view text) {
    constexpr double largest = 1e6;  // some viewers cut off what is larger
    const auto number = orvan::parse_number<double>(text);
    return number && std::abs(*number) <= largest;
}

bool fits(std::string_view operand, char kind) {
    const bool is_dictionary = operand.starts_with("<<");
    switch (kind) {
        case 'n':
            return is_plain_number(operand);
        case '/':
            return operand.starts_with('/');
        case 's':
            return operand.starts_with('(') || (operand.starts_with('<') && !is_dictionary);
        case 'a':
            return operand.starts_with('[');
        default:
            return operand.starts_with('/') || is_dictionary;
    }
}

bool has_its_operands(const Operation& operation) {
    const auto known = operations.find(operation.name);
    if (known == operations.end()) return false;
    const auto& operands = operation.operands;
    if (known->second == "+") {
        return !operands.empty() && std::ranges::all_of(operands, is_plain_number);
    }
    return std::ranges::equal(operands, known->second, fits);
}

// Widths and dashes below zero, letters with outlines, whose width is taken differently, and unseen
// ones, which can still be copied.
bool has_odd_stroke(const Operation& operation) {
    const auto is_negative = [](std::string_view number) { return number.starts_with('-'); };
    const auto& operands = operation.operands;
    if (operation.name == "w") return is_negative(operands[0]);
    if (operation.name == "Tr") return operands[0] != "0";
    if (operation.name != "d") return false;
    const auto dashes = orvan::pdfobj::array_elements(operands[0]);
    return is_negative(operands[1]) || std::ranges::any_of(dashes, is_negative) ||
           !std::ranges::all_of(dashes, is_plain_number);
}

// Some viewers look for what a form lacks on its page, others do without.
bool lacks_resource(const Operation& operation, QPDFObjectHandle resources) {
    const char* kind = operation.name == "gs"   ? "/ExtGState"
                       : operation.name == "Do" ? "/XObject"
                                                : nullptr;
    if (kind == nullptr) return false;
    const std::string name = orvan::pdfobj::name_operand(operation.operands[0]);
    return resources.getKeyIfDict(kind).getKeyIfDict(name).isNull();
}

// How many numbers a colour has; 0 where viewers may not agree.
int component_count(const std::string& name, QPDFObjectHandle resources) {
    QPDFObjectHandle space = resources.getKeyIfDict("/ColorSpace").getKeyIfDict(name);
    if (space.isNull()) space = QPDFObjectHandle::newName(name);
    QPDFObjectHandle family = space.isArray() ? space.getArrayItem(0) : space;
    const std::map<std::string, int> counts{
        {"/DeviceGray", 1}, {"/DeviceRGB", 3}, {"/DeviceCMYK", 4}, {"/CalGray", 1},
        {"/CalRGB", 3},     {"/Lab", 3},       {"/Indexed", 1},    {"/Separation", 1}};
    const auto known = counts.find(family.isName() ? family.getName() : "");
    if (known != counts.end()) return known->second;
    QPDFObjectHandle detail = space.isArray() ? space.getArrayItem(1) : space;
    if (family.isNameAndEquals("/DeviceN") && detail.isArray()) return detail.getArrayNItems();
    if (!family.isNameAndEquals("/ICCBased") || !detail.isStream()) return 0;
    QPDFObjectHandle count = detail.getDict().getKey("/N");
    return count.isInteger() ? count.getIntValueAsInt() : 0;
}

// Reads the operations one after the other.
class Reader {
  public:
    Reader(std::string_view content, QPDFObjectHandle resources)
        : content_(content), resources_(resources) {}

    bool take(const Operation& operation) {
        const std::string_view name = operation.name;
        if (!stands_alone(operation) || !has_its_operands(operation)) return false;
        if (has_odd_stroke(operation) || lacks_resource(operation, resources_)) return false;
        if (clips_ && name != "n") return false;  // what is painted while it clips
        clips_ = name == "W" || name == "W*";
        if (name == "q") colours_.push_back(colours_.back());
        if (name == "Q") colours_.pop_back();
        return !colours_.empty() && takes_colour(operation);
    }

    bool has_closed_all() const { return colours_.size() == 1; }

  private:
    // Those of a colour that has more or fewer numbers than its space, viewers read differently.
    bool takes_colour(const Operation& operation) {
        static const std::map<std::string_view, int> own_spaces{{"g", 1}, {"rg", 3}, {"k", 4}};
        std::string name(operation.name);
        const bool is_stroke = name[0] >= 'A' && name[0] <= 'Z';
        std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
        int& count = colours_.back()[is_stroke ? 1 : 0];
        const auto own = own_spaces.find(name);
        if (own != own_spaces.end()) count = own->second;
        if (name == "cs") {
            count = component_count(orvan::pdfobj::name_operand(operation.operands[0]), resources_);
        }
        const bool sets_colour = name == "sc" || name == "scn";
        return !sets_colour || std::cmp_equal(operation.operands.size(), count);
    }

    // Nothing but white space and comments lies between the words.
    bool stands_alone(const Operation& operation) {
        const auto follows = [&](std::string_view word) {
            const auto begin = static_cast<std::size_t>(word.data() - content_.data());
            const bool is_next = skip_space(content_, end_) == begin;
            end_ = begin + word.size();
            return is_next;
        };
        return std::ranges::all_of(operation.operands, follows) && follows(operation.name);
    }

    std::string_view content_;
    QPDFObjectHandle resources_;
    std::size_t end_ = 0;                              // of the last word
    std::vector<std::array<int, 2>> colours_{{1, 1}};  // numbers of a colour: to fill, to stroke
    bool clips_ = false;
};

}  // namespace

bool is_plain_drawing(QPDFObjectHandle form) {
    constexpr std::size_t largest_form = 1 << 20;
    orvan::Bytes bytes;
    if (!orvan::pdfobj::append_decoded_data(bytes, form, largest_form)) return false;
    const std::string_view content = orvan::as_text(bytes);
    Reader reader(content, form.getDict().getKey("/Resources"));
    bool is_plain = true;
    const bool is_whole = orvan::pdfobj::for_each_operation(
        content, [&](const Operation& operation) { return is_plain = reader.take(operation); });
    return is_plain && is_whole && reader.has_closed_all();
}

}  // namespace morvel
