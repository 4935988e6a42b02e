#pragma once

#include "pdfobj/document.h"

namespace morvel {

// Whether a widget looks alike on the screen and on paper, under the mouse and in all viewers: only
// then does one picture of it tell what others see.
bool has_steady_look(QPDFObjectHandle widget);

}  // namespace morvel
