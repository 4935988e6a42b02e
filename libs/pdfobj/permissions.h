#pragma once

#include "protection.h"

namespace orvan::pdfobj {

// What the owner allows to whoever opened the document as this was opened.
//
// Some rights are part of others: who may comment may fill in forms, and who may change the content
// may insert, delete, move and turn pages. Up to revision 2 these have no bits of their own.
Permissions permissions_of(const Document& document);

}  // namespace orvan::pdfobj
