/*
 * Declares the handlers for bookmarks and links, some that only read the document and some that
 * change it.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer list_bookmarks(AppState&, const Arguments&);
Answer set_bookmarks(AppState&, const Arguments&);

Answer list_links(AppState&, const Arguments&);
Answer list_links_pages(AppState&, const Arguments&);
Answer add_link(AppState&, const Arguments&);
Answer remove_link(AppState&, const Arguments&);

}  // namespace orvan::commands
