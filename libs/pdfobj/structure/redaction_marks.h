#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "../document.h"
#include "base/page_values.h"

namespace orvan::pdfobj {

// An area that is to be removed and has not been removed yet. In the file it is an annotation of
// the kind /Redact.
struct RedactionMark {
    std::string id;
    std::uint16_t page = 0;
    NormRect rect;                // of the visible box as displayed
    std::array<float, 3> fill{};  // red, green, blue
    // Made by this program. Those of others can be read and applied, not changed.
    bool is_own() const;
};

RedactionMark new_redaction_mark(std::uint16_t page, const NormRect& rect);

// In the order of the pages and their annotations; one with several areas gives several marks. Each
// has an id of its own, also where a file gives the same name to several.
// Throws AppError when one can't be read: what is marked and not listed would be forgotten.
std::vector<RedactionMark> read_redaction_marks(const Document& document);

bool is_redaction(QPDFObjectHandle annotation);
// Whether this is one, or a page or list with one.
bool holds_redaction_mark(QPDFObjectHandle object);

// Puts the program's own marks in place of those that the document has, and leaves others alone.
// Throws AppError for a mark without a page.
void write_redaction_marks(const Document& document, const std::vector<RedactionMark>& marks);

// For a page that was copied: each of the program's own marks on it gets a name of its own, so that
// who deletes one does not delete the original.
void rename_redaction_marks(QPDFObjectHandle page);

// Whether `name` is that of a mark's annotation made by this program, or the annotation is one.
bool is_own_redaction_mark(std::string_view name);
bool is_own_redaction_mark(QPDFObjectHandle annotation);

}  // namespace orvan::pdfobj
