#pragma once

#include <map>

#include "document.h"
#include "structure/object_set.h"

namespace orvan::pdfobj {

// What a disk or a transfer did to the midst of a file, which readers take for missing objects and
// pass over without a word.
struct Damage {
    // The table of objects is wrong about some that the document uses. Their places can be found.
    bool has_wrong_places = false;
    // Parts that the document uses are gone.
    bool has_lost_parts = false;
    // Objects of which there is only a part, or something else.
    ObjectSet broken = {};
};

// `table` is the document's as it was before anything else was read: then QPDF mends it.
Damage find_damage(const Document& document, const std::map<QPDFObjGen, QPDFXRefEntry>& table);

// Packs what can still be read of these streams, so that all readers show as much of them.
void mend_streams(const Document& document, const ObjectSet& broken);

// What is left of a font's program draws letters as others, in amounts too. Such fonts go on
// without one: viewers bring a face along, and the font says which letters its codes stand for.
void replace_lost_programs(const Document& document, const ObjectSet& broken);

}  // namespace orvan::pdfobj
