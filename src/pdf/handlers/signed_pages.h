#pragma once

#include "morvel/changes/page_pictures.h"
#include "pdf/engine.h"

namespace orvan::pdf {

// Compares the pages of signed files with what was signed, for the signature library. The engine
// must outlive what comes out.
morvel::ComparerOf signed_pages_comparer(Engine& engine);

}  // namespace orvan::pdf
