#pragma once

#include <set>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

using ObjectSet = std::set<ObjectId>;

inline ObjectSet ids_of(const std::vector<QPDFObjectHandle>& objects) {
    ObjectSet ids;
    for (const QPDFObjectHandle& object : objects)
        ids.insert(id_of(object));
    return ids;
}

// Whatever still refers to these finds null there.
inline void erase_objects(const Document& document, const ObjectSet& ids) {
    for (const ObjectId& id : ids) {
        document.object(id).getTypeCode();  // so that it is among those read_so_far()
        document.qpdf().replaceObject(static_cast<int>(id.number), id.generation,
                                      QPDFObjectHandle::newNull());
    }
}

}  // namespace orvan::pdfobj
