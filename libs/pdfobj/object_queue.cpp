#include "object_queue.h"

#include <algorithm>

namespace orvan::pdfobj {

bool ObjectQueue::add(const QPDFObjectHandle& reference) {
    ObjectId id = id_of(reference);
    const auto [known, is_new] = met_.try_emplace(id.number, false);
    if (!is_new) return known->second;

    // A number has one live object. Some files refer to it by a wrong generation, which lenient
    // readers overlook: the reference stays as it is and the object stays with it.
    QPDFObjectHandle object = reference;
    if (const std::optional<ObjectId> live = document_.live_id(id.number); live && *live != id) {
        id = *live;
        object = document_.object(id);
    }
    if (object.isNull()) return false;
    known->second = true;
    highest_number_ = std::max(highest_number_, id.number);
    items_.push_back({id, object});
    return true;
}

}  // namespace orvan::pdfobj
