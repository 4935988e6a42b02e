#pragma once

#include <functional>
#include <set>
#include <string>

#include "object_set.h"

namespace orvan::pdfobj {

using WholeNames = std::set<std::string, std::less<>>;

// Of all fields below a list such as /Fields.
WholeNames whole_names(QPDFObjectHandle fields);

// A calculation takes fields that have left with their pages for nothing: an invoice's total would
// soon be 0. Takes out the calculations below this list that ask for such fields, so that their
// values stay. `former` tells the names that the form had before, and is asked only when something
// is calculated. Answers the fields that no longer are.
ObjectSet keep_totals(QPDFObjectHandle fields, const std::function<const WholeNames&()>& former);

// Takes these fields out of a form's /CO.
void stop_calculating(QPDFObjectHandle form, const ObjectSet& fields);

}  // namespace orvan::pdfobj
