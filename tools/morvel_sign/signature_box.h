#pragma once

#include "arguments.h"
#include "base/bytes.h"
#include "morvel/appearance/visible_appearance.h"
#include "morvel/signer/signer.h"

namespace morvel_sign {

// The signer's name and the reason, as large as they fit into the rectangle on this file's page.
morvel::VisibleAppearance signature_box(const orvan::SharedBytes& file, const Arguments& arguments,
                                        const morvel::Signer& signer);

}  // namespace morvel_sign
