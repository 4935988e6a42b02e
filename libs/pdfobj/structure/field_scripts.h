#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// New whole names of fields, or of groups with all that is in them, by the former ones.
using RenamedFields = std::map<std::string, std::string, std::less<>>;

// Scripts find fields by their names. Where these fields and widgets came with others that had to
// take new names, theirs would go on adding up the strangers that have the old ones: they name the
// new ones from now on. Actions that they share with others stay as they are for those.
// Throws AppError when the scripts would grow beyond all measure.
void follow_renamed_fields(const std::vector<QPDFObjectHandle>& objects,
                           const RenamedFields& renamed);

// The whole names of a form's fields and groups, by their objects.
std::map<ObjectId, std::string> field_names_by_object(QPDFObjectHandle form);

// Calculations that read fields which have gone would go on without them, and a total without its
// items is 0. They end, and what they have made stays. Takes their fields out of the list.
void end_calculations(std::vector<QPDFObjectHandle>& calculated,
                      const std::set<std::string>& gone_fields);

}  // namespace orvan::pdfobj
