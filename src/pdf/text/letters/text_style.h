#pragma once

#include <optional>
#include <string>

#include "base/geometry.h"
#include "pdf/pdfium_owners.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// How the text looks, without its letters and its size. `matrix` is that of its type.
TextRun read_look(FPDF_PAGEOBJECT text_object, const Matrix& matrix);

// From the square of a letter, one wide and high, to the page. None when it cannot be read.
std::optional<Matrix> type_matrix(FPDF_PAGEOBJECT text_object, const Matrix& to_page);

// As the font calls itself, in UTF-8; empty when it does not.
std::string font_base_name(FPDF_FONT font);

// Without the tag that a subset has in front: "ABCDEF+Name".
std::string normalize_font_name(const std::string& name);

bool is_bold_font_name(const std::string& base_name);
bool is_italic_font_name(const std::string& base_name);
bool is_symbol_font_name(const std::string& base_name);
bool is_typewriter_font_name(const std::string& base_name);
// Many programs, all of TeX among them, do not say it in the font's flags.
bool is_serif_font_name(const std::string& base_name);

std::optional<RgbaColor> read_fill_color(FPDF_PAGEOBJECT object);

}  // namespace orvan::pdf
