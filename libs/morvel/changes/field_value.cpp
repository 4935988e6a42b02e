#include "field_value.h"

#include <algorithm>

#include "base/unicode.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/text_string.h"

namespace morvel {

namespace {

constexpr int most_parents = 50;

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
bool draws_something(QPDFObjectHandle appearance) {
    constexpr std::size_t largest_appearance = 1 << 20;
    if (!appearance.isStream()) return !appearance.isNull();
    orvan::Bytes content;
    if (!orvan::pdfobj::append_decoded_data(content, appearance, largest_appearance)) return true;
    bool found = false;
    orvan::pdfobj::for_each_operation(orvan::as_text(content), [&](const auto&) {
        found = true;
        return false;
    });
    return found;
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
    return inherited_entry(field, "/FT").isNameAndEquals("/Btn") &&
           (is_push_button(field) || says_something(field.getKey("/AS")));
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

bool has_caption(QPDFObjectHandle widget) {
    return is_push_button(widget) && widget.getKey("/MK").getKeyIfDict("/CA").isString();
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
    return std::ranges::none_of(appearances.getDictAsMap(), [](auto entry) {
        // Others may make something of an object that cannot be read here.
        const bool is_unknown = entry.second.isIndirect() && entry.second.isNull();
        return is_unknown || draws_something(entry.second);
    });
}

}  // namespace morvel
