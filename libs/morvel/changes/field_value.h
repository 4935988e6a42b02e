#pragma once

#include <string>

#include "pdfobj/document.h"

namespace morvel {

// Fields are given by their own dictionary or by that of a widget.

// "address.street"
std::string field_name(QPDFObjectHandle field);

// As a report tells it: fields can be called "none", or turn the line round.
std::string quoted_name(std::string_view name);

// Whether somebody gave it a value: filling in is no longer possible, only replacing. Sums that a
// script of the form calculates change with the other answers; what signers saw, pages tell.
bool is_filled_in(QPDFObjectHandle field);

bool is_signature_field(QPDFObjectHandle field);

// Whether the text in its appearance is another one than its value, as far as nobody has to guess:
// scripts of the form can put values into other words.
bool says_other_than_its_value(QPDFObjectHandle widget);

// Whether it looks alike to viewers that draw its value anew. Nobody can tell it of a list.
bool shows_its_value(QPDFObjectHandle widget);

// Whether viewers that draw no values show all of them by their looks.
bool has_all_looks(const orvan::pdfobj::Document& document);

// Viewers draw captions, lists of options and values; else there is nothing to draw.
bool shows_nothing_without_look(QPDFObjectHandle widget);

// Without an appearance, or with one that draws nothing.
bool has_blank_look(QPDFObjectHandle widget);

}  // namespace morvel
