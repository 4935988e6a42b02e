#pragma once

#include "../ltv/dss.h"

namespace morvel {

// Adds the issuers' answers that a signature's /Contents has brought along, and those of its
// time-stamp. Nobody has checked them yet; a broken signature has none.
void collect_carried_revocation(ByteView contents, DssData& answers);

}  // namespace morvel
