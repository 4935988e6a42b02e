#pragma once

#include "qualifications.h"
#include "xml_document.h"

namespace orvan::trust {

// From its ServiceInformation or ServiceHistoryInstance. What isn't understood, but must be,
// becomes a qualification that nobody can judge.
ServiceExtensions read_service_extensions(const xmlNode* state);

}  // namespace orvan::trust
