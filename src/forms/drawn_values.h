#pragma once

#include <vector>

#include "pdfobj/document.h"

namespace orvan::forms {

// Whether the document wants its viewers to draw all fields themselves (/NeedAppearances). Each
// does so in its own way, and some lose ticks, formats and letters by it.
bool lets_viewers_draw(const pdfobj::Document& document);

// Those in which people can't read what the file gives as their value. Other programs leave out
// letters that their font lacks, change a value and not its drawing, or leave all drawing to
// viewers. The fields have to state their parents.
std::vector<QPDFObjectHandle> stale_widgets(const pdfobj::Document& document);

}  // namespace orvan::forms
