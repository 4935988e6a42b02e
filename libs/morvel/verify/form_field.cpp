/*
 * Follows a form field down its tree and keeps what each dictionary adds or replaces.
 * FieldContext::apply() has to see the dictionaries from the root downwards, because names are
 * appended and the nearest type and value win. The free functions judge a single dictionary by its
 * keys.
 */
#include "form_field.h"

#include <algorithm>

#include "pdfobj/text_string.h"

namespace morvel {

std::optional<QPDFObjectHandle> own_value(QPDFObjectHandle field) {
    QPDFObjectHandle value = field.getKey("/V");
    if (!value.isNull()) return value;
    // getKey() cannot tell a missing key from one that is null.
    const auto entries = field.getDictAsMap();
    const auto found = entries.find("/V");
    if (found == entries.end()) return std::nullopt;
    return found->second;
}

void FieldContext::apply(QPDFObjectHandle field) {
    QPDFObjectHandle field_type = field.getKey("/FT");
    if (!field_type.isNull()) {
        // Looks at the inherited type before it is replaced. /Tx below /Sig sets the conflict, a
        // repeated /Sig does not, and later dictionaries cannot clear the flag.
        const bool below_signature = type == Type::Signature;
        type = !field_type.isName()             ? Type::Malformed
               : field_type.getName() == "/Sig" ? Type::Signature
                                                : Type::Other;
        type_conflict = type_conflict || (below_signature && type != Type::Signature);
    }
    QPDFObjectHandle partial_name = field.getKey("/T");
    if (partial_name.isString()) {
        partial_names.push_back(orvan::pdfobj::decode_text(partial_name.getStringValue()));
    }
    if (std::optional<QPDFObjectHandle> own = own_value(field)) {
        // Has to look at the inherited value before it is replaced below.
        value_conflict = value_conflict || (value && is_nameless_widget(field));
        // A null written directly takes the inherited value away, while a reference is kept even
        // if it leads to null.
        const bool explicit_null = own->isNull() && !own->isIndirect();
        value = explicit_null ? std::nullopt : std::move(own);
    }
}

std::string FieldContext::qualified_name() const {
    std::string name;
    for (const std::string& part : partial_names) {
        // Compares addresses instead of testing for an empty name, so that an empty first part
        // still gets its dot.
        if (&part != &partial_names.front()) name += '.';
        name += part;
    }
    return name;
}

bool is_nameless_widget(QPDFObjectHandle dictionary) {
    return dictionary.getKey("/Subtype").isNameAndEquals("/Widget") &&
           !dictionary.getKey("/T").isString();
}

bool is_pure_widget(QPDFObjectHandle dictionary) {
    static constexpr const char* field_keys[] = {"/FT", "/T",  "/TU",   "/TM",   "/Ff", "/V",
                                                 "/DV", "/AA", "/Kids", "/Lock", "/SV"};
    return is_nameless_widget(dictionary) &&
           std::none_of(std::begin(field_keys), std::end(field_keys),
                        [&](const char* key) { return dictionary.hasKey(key); });
}

bool looks_like_field(QPDFObjectHandle dictionary) {
    return dictionary.hasKey("/FT") || dictionary.hasKey("/V") ||
           dictionary.getKey("/Subtype").isNameAndEquals("/Widget");
}

}  // namespace morvel
