#pragma once

#include <set>

#include "../document.h"

namespace orvan::pdfobj {

using ObjectSet = std::set<ObjectId>;

// Whatever still refers to these finds null there.
inline void erase_objects(const Document& document, const ObjectSet& ids) {
    for (const ObjectId& id : ids) {
        document.object(id).getTypeCode();  // so that it is among those read_so_far()
        document.qpdf().replaceObject(static_cast<int>(id.number), id.generation,
                                      QPDFObjectHandle::newNull());
    }
}

}  // namespace orvan::pdfobj
