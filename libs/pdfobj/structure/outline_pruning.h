#pragma once

#include "destinations.h"

namespace orvan::pdfobj {

// Takes out the bookmarks that lead to these pages. One that has others below it stays as their
// heading until these go, too.
void remove_bookmarks(const Document& document, Destinations& destinations,
                      const ObjectSet& removed_pages);

}  // namespace orvan::pdfobj
