#pragma once

#include <set>
#include <string>

#include "pdfobj/document.h"

namespace morvel {

// What the document says about itself to people: titles, authors, subjects and keywords. Viewers
// show some of them in the bar of their window. Dates and programs are left out, as every honest
// writer states its own.
std::set<std::string> stated_properties(const orvan::pdfobj::Document& document);

}  // namespace morvel
