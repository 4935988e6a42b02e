#pragma once

#include "morvel/changes/page_pictures.h"
#include "pdf/engine.h"

namespace orvan::pdf {

// Draws the pages of signed files as they were when somebody signed, for the signature library. The
// engine must outlive what comes out.
morvel::PainterOf signed_page_painter(Engine& engine);

}  // namespace orvan::pdf
