#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Documents can leave it to viewers which layers they show, by purposes, uses and several lists of
// settings, and these decide in different ways.

// Whether the window shows just the layers that are on by the plain settings, which all heed.
// Layers that had no number get one.
bool are_layers_settled(const Document& document);

// Leaves nothing to decide: what the window shows is on, the rest is off, on paper as well.
void settle_layers(const Document& document);

}  // namespace orvan::pdfobj
