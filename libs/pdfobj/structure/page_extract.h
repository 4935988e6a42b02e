#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "base/bytes.h"
#include "form_fields.h"
#include "page_source.h"

namespace orvan::pdfobj {

// Adds to a new file what else belongs to its pages; they are in it already.
using TakeAlong = std::function<void(const Document& source, const Document& target)>;

// New files in the clear, each with some pages of an unprotected one, in the given order, with
// their links and fields. `use` is called with each as it gets ready, from several threads at once.
// Throws pdfobj::PdfError.
void extract_parts(const SharedBytes& file, const std::vector<std::vector<std::uint16_t>>& parts,
                   const std::function<void(std::size_t part, Bytes file)>& use,
                   const TakeAlong& take_along = {});

// One file at a time: for many small parts this takes less than reading the source on each thread.
Bytes extract_pages(const PageSource& source, const std::vector<std::uint16_t>& indices,
                    const TakeAlong& take_along = {});
Bytes extract_pages(const SharedBytes& file, const std::vector<std::uint16_t>& indices,
                    SignaturePictures pictures = SignaturePictures::Kept,
                    const TakeAlong& take_along = {});

}  // namespace orvan::pdfobj
