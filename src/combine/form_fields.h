#pragma once

#include <set>
#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::combine {

using ObjectSet = std::set<pdfobj::ObjectId>;

bool is_widget(QPDFObjectHandle annotation);

// Takes these widgets out of the form, and every field that is left without one.
void remove_widgets(const pdfobj::Document& document, const ObjectSet& widgets);

// A widget and its copy on another page.
struct CopiedWidget {
    QPDFObjectHandle original;
    QPDFObjectHandle copy;
};

// Gives the copied widgets of one page fields of their own, under new names, so that the copy of a
// page is filled in without changing the original.
void add_copied_fields(const pdfobj::Document& document, const std::vector<CopiedWidget>& widgets);

// A name that is not among `taken`: the name itself, or "Name_2", "Name_3" ... Adds it there.
std::string free_field_name(const std::string& name, std::set<std::string>& taken);

// The partial names of these fields.
std::set<std::string> field_names(QPDFObjectHandle fields);

// Empties the signature fields: a signature holds for the whole file that was signed.
void clear_signatures(const pdfobj::Document& document);

}  // namespace orvan::combine
