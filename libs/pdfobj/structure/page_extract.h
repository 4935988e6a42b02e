#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "../protection.h"
#include "base/bytes.h"
#include "page_source.h"

namespace orvan::pdfobj {

struct ExtractOptions {
    SignaturePictures pictures = SignaturePictures::Kept;
    // Adds to a new file what else belongs to its pages; they are in it already.
    std::function<void(const Document& source, const Document& target)> take_along = {};
    // Leaves letters out of the fonts that these pages don't show: they tell of the other pages,
    // and with many small parts each would be as large as the whole.
    bool only_shown_letters = false;
    // Other pages that leave the source together with these (see PageSource::import_pages).
    std::vector<std::size_t> leaving_with = {};
    // Encrypt the new files; none writes them in the clear.
    const Protection* protection = nullptr;
};

// Leaves letters out of a new document's fonts that its pages don't show: see import_pages().
void keep_shown_letters(const Document& document, Usage shown);

// New files, each with some pages of an unprotected one, in the given order, with their links,
// fields and bookmarks. Title and attachments of the document come with all pages only: they can
// tell of any. `use` is called with each as it gets ready, from several threads at once.
// Throws pdfobj::PdfError.
void extract_parts(const PageSource& source, const SharedBytes& file,
                   const std::vector<std::vector<std::uint16_t>>& parts,
                   const std::function<void(std::size_t part, Bytes file)>& use,
                   const ExtractOptions& options = {});

Bytes extract_pages(const SharedBytes& file, const std::vector<std::uint16_t>& indices,
                    const ExtractOptions& options = {});

// One part at a time, always without what belongs to the whole document: for many small ones this
// takes less than reading the source on each thread.
Bytes extract_part(const PageSource& source, const std::vector<std::uint16_t>& indices,
                   const ExtractOptions& options = {});

}  // namespace orvan::pdfobj
