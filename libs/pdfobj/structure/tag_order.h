#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// How much of a document its structure tells, by what the document itself says.
enum class Tagged { No, InPart, Wholly };

Tagged is_tagged(const Document& document);

// Of pages that come together.
Tagged together(Tagged one, Tagged other);

// Whether an element holds others of any kind, all in one language.
bool is_group(QPDFObjectHandle root, QPDFObjectHandle element);

// The standard wants one element at the top. Others can come below it then.
void gather_in_document(const Document& document);

// Screen readers go through a document in the order of its structure. What pages brought along
// stands at its end until they have their places: this puts each part where its page is, below the
// one element that the standard wants at the top. What was there keeps its order.
void settle_tags(const Document& document, Tagged tagged);

// Pages have been put in another order. What tells only of those that `moved`, by their new places,
// follows them.
void move_tags(const Document& document, const std::vector<bool>& moved);

}  // namespace orvan::pdfobj
