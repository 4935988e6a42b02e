#pragma once

#include <string>

#include "pdfobj/document.h"

namespace morvel {

// Fields are given by their own dictionary or by that of a widget.

// "address.street"
std::string field_name(QPDFObjectHandle field);

// Whether the reader sees a value there: filling in is no longer possible, only replacing.
bool is_filled_in(QPDFObjectHandle field);

bool is_signature_field(QPDFObjectHandle field);

// The field's own entry or the one that it inherits.
QPDFObjectHandle inherited_entry(QPDFObjectHandle field, const std::string& key);

bool has_value(QPDFObjectHandle field);

// By a script of the form, from the values of others.
bool is_calculated(QPDFObjectHandle field);

// Whether the text in its appearance is the value of its field.
bool shows_its_value(QPDFObjectHandle widget);

// Without an appearance, or with one that draws nothing.
bool has_blank_look(QPDFObjectHandle widget);

}  // namespace morvel
