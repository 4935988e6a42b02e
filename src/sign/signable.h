#pragma once

#include <string>
#include <vector>

#include "base/app_error.h"
#include "signed_file.h"

namespace orvan::sign {

// Refuses a document that cannot be signed, in words for the user, before a card or a server is
// asked for anything. `new_field` is the name of the signature to be. Answers the older signatures,
// which are sound. Throws AppError.
std::vector<CheckedSignature> require_signable(SignedFile file, const std::string& new_field);

// Only the first of its checks: nothing can be added to an encrypted file.
void require_unprotected(const SharedBytes& file);

// Why a document is not signed of which readers make different things.
AppError shown_otherwise();

// All signatures of a signed file. One that is broken, or that was changed after, makes the file
// unfit to carry another one. Throws AppError.
std::vector<CheckedSignature> require_sound_signatures(const SignedFile& file,
                                                       const std::string& new_field);

}  // namespace orvan::sign
