#pragma once

#include "base/geometry.h"
#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

// What other readers make of an annotation that this window shows by its look.
struct OtherReaders {
    // They show the same: it has one look, made of nothing but a few things with one meaning.
    bool show_alike = true;
    // False when nobody can tell what all of them make of it, or where they paint it.
    bool is_clear = true;
    bool has_signs = false;  // letters or pictures: some readers see them where others see nothing
    std::vector<Rect> rooms = {};    // where some of them may show something, and nobody knows what
    std::vector<Rect> painted = {};  // and these all over
};
OtherReaders other_readers_of(QPDFObjectHandle annotation);

}  // namespace orvan::pdf
