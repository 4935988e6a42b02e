#pragma once

#include <string>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// The catalog's trees of names (/EmbeddedFiles, /JavaScript, /Dests) and of numbers (/PageLabels):
// sorted lists that are spread over many objects. Read whole and in order; loops and what is
// damaged are left out.

struct NamedObject {
    std::string name;  // as the file has it
    QPDFObjectHandle object;
};

struct NumberedObject {
    long long number = 0;
    QPDFObjectHandle object;
};

std::vector<NamedObject> read_name_tree(QPDFObjectHandle root);
std::vector<NumberedObject> read_number_tree(QPDFObjectHandle root);

// A tree of these: by name, each name once.
QPDFObjectHandle new_name_tree(std::vector<NamedObject> objects);

// The tree that the catalog's /Names has under this key ("/JavaScript").
std::vector<NamedObject> read_names(const Document& document, const std::string& key);

// Puts these in its place; an empty list removes it.
void write_names(const Document& document, const std::string& key,
                 const std::vector<NamedObject>& objects);

}  // namespace orvan::pdfobj
