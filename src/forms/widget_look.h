#pragma once

#include <optional>
#include <string>
#include <vector>

#include "field_records.h"

namespace orvan::forms {

// The one under the key, to be changed: others may refer to the same one, and keep it.
QPDFObjectHandle own_dictionary(QPDFObjectHandle holder, const char* key);

// Whether somebody has drawn it.
bool has_appearance(const pdfobj::Glance& widget);

// A widget's /MK, which tells how it looks around its value.

// "/BC" is the colour of the border, "/BG" that of the ground.
std::optional<DrawnColor> read_mk_colour(const pdfobj::Glance& widget, const char* key);
std::optional<std::string> read_mk_caption(const pdfobj::Glance& widget);

// Without numbers the colour goes.
void set_mk_colour(QPDFObjectHandle widget, const char* key, const std::vector<float>& colour);
void set_mk_caption(QPDFObjectHandle widget, const std::string& caption);

}  // namespace orvan::forms
