#pragma once

#include <map>
#include <set>
#include <string>

#include "header_footer_manifest.h"

namespace orvan::stamp_content {

// The words of headers and footers as they stand on the pages, by the id of their entry and the
// page.
using HeaderFooterWords = std::map<std::pair<std::string, std::size_t>, std::multiset<std::string>>;

HeaderFooterWords header_footer_words(const pdfobj::Document& document);

// Takes out of the templates what has gone from a page, and out of the manifest what had no words.
void forget_words(HeaderFooterManifest& manifest, const HeaderFooterWords& before,
                  const HeaderFooterWords& after);

}  // namespace orvan::stamp_content
