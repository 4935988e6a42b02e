#pragma once

#include <vector>

#include "pdfobj/document.h"

namespace orvan::combine {

// Brings all pages of `source` into `target`, as objects that stand nowhere in its page tree yet:
// set_pages() gives them their places. Fonts and pictures that pages share stay shared. Links keep
// leading to the same pages, layers keep their state, and form fields keep working, under new
// names where the target has these already. `source` is changed on the way: use a document opened
// for this alone.
std::vector<QPDFObjectHandle> import_pages(const pdfobj::Document& target,
                                           const pdfobj::Document& source);

}  // namespace orvan::combine
