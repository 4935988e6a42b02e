#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "object_set.h"

namespace orvan::pdfobj {

// Takes these widgets out of the form, and every field that is left without one. Answers these
// fields: calculations and buttons may still name them.
ObjectSet remove_widgets(const Document& document, const ObjectSet& widgets);

// Removes the second form of the same fields, in a language of its own. Viewers that know it
// prefer it, so they would not see that fields have come or gone.
void remove_xfa(QPDFObjectHandle form);

// A widget and its copy on another page.
struct CopiedWidget {
    QPDFObjectHandle original;
    QPDFObjectHandle copy;
};

// Gives the copied widgets of one page fields of their own, under new names, so that the copy of a
// page is filled in without changing the original, and has totals of its own.
void add_copied_fields(const Document& document, const std::vector<CopiedWidget>& widgets);

std::string field_name(QPDFObjectHandle field);  // its part of the whole name
void set_field_name(QPDFObjectHandle field, const std::string& name);

// The names that the fields of one level have.
class FieldNames {
  public:
    explicit FieldNames(QPDFObjectHandle fields);

    // The name itself when it is free, else "Name_2", "Name_3" ... It is taken from then on.
    std::string take(const std::string& name);

  private:
    std::map<std::string, int> taken_;  // with the number that was last tried
};

// Lets every widget and field name the field above it. Some files only have it the other way round,
// and their widgets would seem to belong to no field.
void state_parents(const Document& document);

// Whether all do so anyway.
bool states_parents(const Document& document);

}  // namespace orvan::pdfobj
