#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace morvel {

// What a form field hands down to its kids.
struct FieldContext {
    enum class Type { None, Signature, Other, Malformed };

    std::optional<QPDFObjectHandle> value;  // the nearest /V that is not null
    std::vector<std::string> partial_names;
    Type type = Type::None;
    bool type_conflict = false;   // something else below a signature field
    bool value_conflict = false;  // a widget that replaces the value of its field

    // Takes over the keys of the next dictionary on the way down.
    void apply(QPDFObjectHandle field);

    std::string qualified_name() const;
};

// A widget annotation without a name of its own.
bool is_nameless_widget(QPDFObjectHandle dictionary);

// A widget that is only an appearance of its parent field.
bool is_pure_widget(QPDFObjectHandle dictionary);

// A form field or a widget, to judge by its keys.
bool looks_like_field(QPDFObjectHandle dictionary);

// /V as it stands in the dictionary: a reference stays one, also to an object that is missing.
std::optional<QPDFObjectHandle> own_value(QPDFObjectHandle field);

}  // namespace morvel
