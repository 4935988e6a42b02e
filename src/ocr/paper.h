#pragma once

#include "base/image.h"

namespace orvan::ocr {

// Makes the paper of a grey picture white, however yellowed, shaded or dark it is, and what
// stands on it black: Tesseract takes such paper for photographs, and loses the words on it.
void whiten_paper(Image& grey, double pixels_per_inch);

}  // namespace orvan::ocr
