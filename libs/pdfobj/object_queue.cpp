#include "object_queue.h"

#include <algorithm>

namespace orvan::pdfobj {

void ObjectQueue::add(const QPDFObjectHandle& reference) {
    ObjectId id = id_of(reference);
    if (!met_.insert(id.number).second) return;
    QPDFObjectHandle object = reference;
    // A number has one live object. Some files refer to it by a wrong generation, which lenient
    // readers overlook: the reference stays as it is and the object stays with it.
    if (const std::optional<ObjectId> live = document_.live_id(id.number); live && *live != id) {
        id = *live;
        object = document_.object(id);
    }
    highest_number_ = std::max(highest_number_, id.number);
    items_.push_back({id, object});
}

}  // namespace orvan::pdfobj
