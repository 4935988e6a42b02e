#include "field_value.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

#include "base/unicode.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/text_string.h"

namespace morvel {

using orvan::pdfobj::Operation;

namespace {

constexpr int most_parents = 50;
constexpr std::size_t largest_appearance = 1 << 20;

bool is_push_button(QPDFObjectHandle field) {
    constexpr long long push_button = 1 << 16;
    QPDFObjectHandle flags = inherited_entry(field, "/Ff");
    return flags.isInteger() && (flags.getIntValue() & push_button);
}

// A list that shows only what was chosen.
bool is_combo(QPDFObjectHandle field) {
    constexpr long long combo = 1 << 17;
    QPDFObjectHandle flags = inherited_entry(field, "/Ff");
    return flags.isInteger() && (flags.getIntValue() & combo);
}

bool is_blank(const std::string& text) {
    return text.find_first_not_of(std::string_view("\0\t\n\f\r ", 6)) == text.npos;
}

bool says_something(QPDFObjectHandle value) {
    if (value.isString()) return !is_blank(value.getUTF8Value());
    if (value.isName()) return value.getName() != "/Off";
    if (value.isArray()) return value.getArrayNItems() > 0;
    return !value.isNull();
}

// Also true for what cannot be read.
bool draws(QPDFObjectHandle appearance, const std::function<bool(const Operation&)>& what) {
    if (!appearance.isStream()) return !appearance.isNull();
    orvan::Bytes content;
    if (!orvan::pdfobj::append_decoded_data(content, appearance, largest_appearance)) return true;
    bool found = false;
    const bool whole =
        orvan::pdfobj::for_each_operation(orvan::as_text(content), [&](const Operation& operation) {
            found = what(operation);
            return !found;
        });
    return found || !whole;
}

bool draws_text_or_picture(const Operation& operation) {
    if (operation.name == "Do" || operation.name == "BI") return true;
    const bool draws_text = operation.name == "Tj" || operation.name == "TJ" ||
                            operation.name == "'" || operation.name == "\"";
    return draws_text && !operation.operands.empty() &&
           !is_blank(orvan::pdfobj::string_operand(operation.operands.back()));
}

QPDFObjectHandle caption_of(QPDFObjectHandle widget) {
    return widget.getKey("/MK").getKeyIfDict("/CA");
}

bool is_at_most_a_sign(const std::string& text) {
    return orvan::code_points(text).size() <= 1;
}

// Without room for more than a sign.
bool is_small(QPDFObjectHandle widget) {
    constexpr double largest_sign = 20;
    const auto rect = orvan::pdfobj::read_rect(widget.getKey("/Rect"));
    return rect && std::max(std::abs(rect->right - rect->left),
                            std::abs(rect->top - rect->bottom)) <= largest_sign;
}

std::string without_spaces(std::string text) {
    std::erase_if(text, [](unsigned char letter) { return letter <= ' '; });
    return text;
}

// Letters can be drawn in other ways than as text.
bool draws_only_text_and_boxes(std::string_view content) {
    static const std::set<std::string_view> harmless{
        "q",  "Q",  "cm", "w",  "J",  "j",  "d",  "re", "W",  "W*",  "n",   "f",  "S",
        "s",  "B",  "g",  "G",  "rg", "RG", "k",  "K",  "BT", "ET",  "Tf",  "Td", "TD",
        "TL", "T*", "Tm", "Tc", "Tw", "Tj", "TJ", "\"", "'",  "BMC", "BDC", "EMC"};
    bool is_harmless = true;
    const bool is_whole =
        orvan::pdfobj::for_each_operation(content, [&](const Operation& operation) {
            is_harmless = harmless.contains(operation.name);
            return is_harmless;
        });
    return is_whole && is_harmless;
}

// The text in the appearance of the present state, in UTF-8; none when nobody can tell.
std::optional<std::string> shown_text(QPDFObjectHandle widget) {
    QPDFObjectHandle look = shown_look(widget);
    if (look.isNull()) return "";
    orvan::Bytes content;
    if (!look.isStream() ||
        !orvan::pdfobj::append_decoded_data(content, look, largest_appearance) ||
        !draws_only_text_and_boxes(orvan::as_text(content))) {
        return std::nullopt;
    }
    std::string shown;
    orvan::pdfobj::FontTable fonts([](const std::string&, char32_t) { return 0.5; });
    const auto painting =
        orvan::pdfobj::read_painting(look.getDict(), orvan::as_text(content), fonts);
    for (const orvan::pdfobj::PaintedText& text : painting.texts) {
        const auto& font = text.state->font;
        const std::string operand = orvan::pdfobj::string_operand(text.operand);
        for (std::string_view codes = operand; !codes.empty();) {
            if (!font) return std::nullopt;
            const std::size_t size = std::min(font->first_code_size(codes), codes.size());
            std::uint32_t code = 0;
            for (const unsigned char byte : codes.substr(0, size))
                code = code << 8 | byte;
            if (size == 0 || font->text(code).empty()) return std::nullopt;
            for (const char32_t character : font->text(code))
                orvan::append_utf8(shown, character);
            codes.remove_prefix(size);
        }
    }
    return shown;
}

}  // namespace

QPDFObjectHandle inherited_entry(QPDFObjectHandle field, const std::string& key) {
    for (int depth = 0; depth < most_parents && field.isDictionary(); ++depth) {
        QPDFObjectHandle value = field.getKey(key);
        if (!value.isNull()) return value;
        field = field.getKey("/Parent");
    }
    return QPDFObjectHandle::newNull();
}

std::string field_name(QPDFObjectHandle field) {
    std::string name;
    for (int depth = 0; depth < most_parents && field.isDictionary(); ++depth) {
        QPDFObjectHandle part = field.getKey("/T");
        if (part.isString()) {
            const std::string text = orvan::pdfobj::decode_text(part.getStringValue());
            name = name.empty() ? text : text + "." + name;
        }
        field = field.getKey("/Parent");
    }
    return name;
}

std::string quoted_name(std::string_view name) {
    std::string seen = orvan::seen_text(name);
    std::ranges::replace(seen, '"', '\'');
    return '"' + seen + '"';
}

bool is_filled_in(QPDFObjectHandle field) {
    if (has_value(field)) return true;
    if (is_signature_field(field)) return false;
    if (inherited_entry(field, "/FT").isNameAndEquals("/Btn")) {
        return is_push_button(field) || says_something(field.getKey("/AS"));
    }
    if (shows_its_options(field)) return false;
    // An empty field can look filled in: nothing forces its appearance to show its value.
    QPDFObjectHandle appearance = field.getKey("/AP");
    return appearance.isDictionary() && draws(appearance.getKey("/N"), draws_text_or_picture);
}

bool shows_its_options(QPDFObjectHandle widget) {
    QPDFObjectHandle options = inherited_entry(widget, "/Opt");
    if (!inherited_entry(widget, "/FT").isNameAndEquals("/Ch") || is_combo(widget) ||
        !options.isArray()) {
        return false;
    }
    std::string all;
    for (QPDFObjectHandle option : options.getArrayAsVector()) {
        // The text that people see stands behind its value.
        if (option.isArray() && option.getArrayNItems() == 2) option = option.getArrayItem(1);
        if (option.isString()) all += orvan::pdfobj::decode_text(option.getStringValue());
    }
    const std::string shown = without_spaces(shown_text(widget).value_or(""));
    return !shown.empty() && without_spaces(all).find(shown) != std::string::npos;
}

QPDFObjectHandle shown_look(QPDFObjectHandle widget) {
    QPDFObjectHandle look = widget.getKeyIfDict("/AP").getKeyIfDict("/N");
    if (!look.isDictionary()) return look;
    QPDFObjectHandle state = widget.getKey("/AS");
    return look.getKey(state.isName() ? state.getName() : "/Off");
}

bool has_value(QPDFObjectHandle field) {
    return says_something(inherited_entry(field, "/V"));
}

bool is_calculated(QPDFObjectHandle field) {
    return !inherited_entry(field, "/AA").getKeyIfDict("/C").isNull();
}

bool shows_its_value(QPDFObjectHandle widget) {
    const bool is_button = inherited_entry(widget, "/FT").isNameAndEquals("/Btn");
    QPDFObjectHandle value = is_button ? caption_of(widget) : inherited_entry(widget, "/V");
    const std::string expected =
        value.isString() ? orvan::pdfobj::decode_text(value.getStringValue()) : "";
    // The fonts of ticks have signs in place of letters, and boxes without one show nothing.
    const bool is_tick = is_button && !is_push_button(widget) && is_at_most_a_sign(expected);
    if (is_tick && is_small(widget)) return true;  // circles and crosses are drawn in many ways
    const std::optional<std::string> shown = shown_text(widget);
    if (!shown) return false;
    return is_tick ? is_at_most_a_sign(*shown) : without_spaces(*shown) == without_spaces(expected);
}

bool says_other_than_its_value(QPDFObjectHandle widget) {
    QPDFObjectHandle value = inherited_entry(widget, "/V");
    if (!inherited_entry(widget, "/FT").isNameAndEquals("/Tx") || !value.isString() ||
        !inherited_entry(widget, "/AA").isNull() || shown_look(widget).isNull()) {
        return false;
    }
    const std::string shown = without_spaces(shown_text(widget).value_or(""));
    return !shown.empty() &&
           shown != without_spaces(orvan::pdfobj::decode_text(value.getStringValue()));
}

bool shows_nothing_without_look(QPDFObjectHandle widget) {
    if (is_signature_field(widget)) return true;
    QPDFObjectHandle type = inherited_entry(widget, "/FT");
    const bool shows_only_value =
        type.isNameAndEquals("/Tx") || (type.isNameAndEquals("/Ch") && is_combo(widget));
    return shows_only_value && !has_value(widget);
}

bool is_signature_field(QPDFObjectHandle field) {
    return inherited_entry(field, "/FT").isNameAndEquals("/Sig");
}

bool has_blank_look(QPDFObjectHandle widget) {
    QPDFObjectHandle appearances = widget.getKeyIfDict("/AP");
    if (!appearances.isDictionary()) return appearances.isNull();
    const auto anything = [](const Operation&) { return true; };
    return std::ranges::none_of(appearances.getDictAsMap(), [&](auto entry) {
        // Others may make something of an object that cannot be read here.
        const bool is_unknown = entry.second.isIndirect() && entry.second.isNull();
        return is_unknown || draws(entry.second, anything);
    });
}

}  // namespace morvel
