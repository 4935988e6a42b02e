#include "signed_file.h"

#include <algorithm>

#include "morvel/core/errors.h"

namespace orvan::sign {

ReadSignatures read_signatures(const SignedFile& file) {
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        return {morvel::extract_signature_fields_strict(document),
                morvel::inspect_signatures(document).signatures};
    } catch (const pdfobj::PdfError& error) {
        throw morvel::VerifyError(morvel::VerifyError::Kind::CmsVerification,
                                  std::string("failed to parse PDF: ") + error.what());
    }
}

const morvel::InspectedSignature* find_inspected(
    const std::vector<morvel::InspectedSignature>& inventory, const std::string& field_name) {
    const auto found =
        std::ranges::find(inventory, field_name, &morvel::InspectedSignature::field_name);
    return found == inventory.end() ? nullptr : &*found;
}

}  // namespace orvan::sign
