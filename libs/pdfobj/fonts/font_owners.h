/*
 * Gives HarfBuzz handles owners that release them through the library's own destroy functions, and
 * wraps bytes in a blob.
 */
#pragma once

#include <hb.h>

#include <memory>

#include "base/bytes.h"

namespace orvan::pdfobj {

// Owners for the handles of the font libraries.
template <auto destroy>
struct Destroy {
    template <typename T>
    void operator()(T* object) const {
        destroy(object);
    }
};

using Blob = std::unique_ptr<hb_blob_t, Destroy<hb_blob_destroy>>;
using HbFace = std::unique_ptr<hb_face_t, Destroy<hb_face_destroy>>;
using HbFont = std::unique_ptr<hb_font_t, Destroy<hb_font_destroy>>;

// Looks into the bytes.
inline Blob blob_of(ByteView bytes) {
    // Nothing is copied and no callback frees the bytes, so they must outlive the blob and
    // whatever is made from it.
    return Blob(hb_blob_create(reinterpret_cast<const char*>(bytes.data()),
                               static_cast<unsigned>(bytes.size()), HB_MEMORY_MODE_READONLY,
                               nullptr, nullptr));
}

}  // namespace orvan::pdfobj
