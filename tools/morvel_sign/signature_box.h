#pragma once

#include "arguments.h"
#include "morvel/appearance/visible_appearance.h"
#include "morvel/signer/signer.h"

namespace morvel_sign {

// The signer's name and the reason, as large as they fit into the rectangle.
morvel::VisibleAppearance signature_box(const morvel::Signer& signer, const Arguments& arguments);

}  // namespace morvel_sign
