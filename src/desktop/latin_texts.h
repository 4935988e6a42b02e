#pragma once

#include <string>
#include <string_view>

#include "base/bytes.h"

namespace orvan::desktop {

// The toolkit's Serbian texts are complete in Cyrillic letters only. Where the Latin translation
// lacks one, gettext takes it from there, and a dialog has both. From now on the toolkit speaks the
// Cyrillic texts in Latin letters. Main thread only.
void complete_latin_texts();

// A compiled catalog of gettext with its translations in Latin letters; none if it is no catalog.
Bytes latin_catalog(Bytes catalog);

}  // namespace orvan::desktop
