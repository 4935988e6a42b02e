#pragma once

#include <array>

#include "config.h"
#include "pdfobj/value.h"

namespace morvel {

// The dictionary that carries the signature value. /ByteRange and /Contents are filled in while
// the update is written.
orvan::pdfobj::Dictionary make_signature_dictionary(const SignerConfig& config,
                                                    orvan::pdfobj::ObjectId catalog);

// The field, which is at the same time its widget on the page.
orvan::pdfobj::Dictionary make_signature_field(const SignerConfig& config,
                                               orvan::pdfobj::ObjectId signature,
                                               const std::array<float, 4>& rect);

// The same of a field that was there and empty: it keeps what else it has.
orvan::pdfobj::Dictionary sign_field(orvan::pdfobj::Dictionary field,
                                     orvan::pdfobj::ObjectId signature);

orvan::pdfobj::Dictionary make_field_lock();

// Field locks came with PDF 1.5: raises the catalog's /Version where the file is older. Throws
// CoreError when a version cannot be read.
void require_field_lock_version(const std::string& header_version,
                                orvan::pdfobj::Dictionary& catalog);

}  // namespace morvel
