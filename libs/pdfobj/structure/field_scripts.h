#pragma once

#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>
#include <vector>

namespace orvan::pdfobj {

// New whole names of fields, or of groups with all that is in them, by the former ones.
using RenamedFields = std::map<std::string, std::string, std::less<>>;

// Scripts find fields by their names. Where these fields and widgets came with others that had to
// take new names, theirs would go on adding up the strangers that have the old ones: they name the
// new ones from now on. Actions that they share with others stay as they are for those.
// Throws AppError when the scripts would grow beyond all measure.
void follow_renamed_fields(const std::vector<QPDFObjectHandle>& objects,
                           const RenamedFields& renamed);

}  // namespace orvan::pdfobj
