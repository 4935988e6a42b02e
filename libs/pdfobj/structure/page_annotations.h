#pragma once

#include <string>
#include <vector>

#include "../glance.h"
#include "object_set.h"

namespace orvan::pdfobj {

struct PageAnnotation {
    std::size_t position = 0;  // in the page's list, where anything may stand in between
    QPDFObjectHandle object;   // null when the file lacks it
};

// The page's annotations that are objects of their own, in order. Their index here is how comments
// and form fields are told apart; one written into the list itself has none.
std::vector<PageAnnotation> page_annot_refs(const Glance& page);

// Viewers show annotations that a page writes into its list itself like all others. This makes them
// objects of their own, so that everything here knows them.
void make_objects_of_annotations(const Document& document, QPDFObjectHandle page);

// A note by `author`, made now and under a name of its own. It still needs a /Rect; other kinds of
// comments replace its /Subtype.
QPDFObjectHandle new_markup_annotation_dict(const std::string& contents, const std::string& author);

// The annotation goes on top of the others. Every page then has a list of its own, as in some files
// many share one.
void append_page_annots(QPDFObjectHandle page, QPDFObjectHandle annotation);

void remove_annots_from_page(QPDFObjectHandle page, const ObjectSet& annotations);

// Takes every reference to one of these objects out of the list under the key, if there is one.
void remove_refs_from_array_entry(QPDFObjectHandle holder, const std::string& key,
                                  const ObjectSet& objects);

}  // namespace orvan::pdfobj
