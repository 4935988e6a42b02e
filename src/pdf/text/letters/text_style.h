#pragma once

#include <optional>
#include <string>

#include "base/geometry.h"
#include "pdf/pdfium_owners.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// How a text object looks.
struct TextStyle {
    FontFlags flags;
    float size = 0;
    RgbaColor color{0, 0, 0, 255};
    TextRenderMode render_mode = TextRenderMode::Fill;
};

// `to_page` is that of the forms around the object.
TextStyle derive_text_style(FPDF_PAGEOBJECT text_object, const Matrix& to_page = {});

// The way that its letters run on the page. A negative size of type turns them round, as some
// programs do on pages that lie upside down. None when it cannot be read.
std::optional<Matrix> type_matrix(FPDF_PAGEOBJECT text_object, const Matrix& to_page = {});

// In points, measured across the text's own direction. Negative for mirrored letters, 0 when it
// cannot be read.
float type_size(FPDF_PAGEOBJECT text_object, const Matrix& to_page = {});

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
std::optional<RgbaColor> read_stroke_color(FPDF_PAGEOBJECT object);

}  // namespace orvan::pdf
