#include "object_queue.h"

#include <algorithm>

namespace orvan::pdfobj {

void ObjectQueue::add(const QPDFObjectHandle& reference) {
    Item item{id_of(reference), reference};
    if (!met_.insert(item.id.number).second) return;
    if (item.object.isNull()) item = with_other_generation(item.id).value_or(item);
    highest_number_ = std::max(highest_number_, item.id.number);
    items_.push_back(std::move(item));
}

// Some files refer to an object by a wrong generation, which lenient readers overlook: the
// reference stays as it is, and the object stays with it.
std::optional<ObjectQueue::Item> ObjectQueue::with_other_generation(ObjectId id) const {
    const std::vector<ObjectId>& listed = document_.listed();
    auto other = std::lower_bound(listed.begin(), listed.end(), ObjectId{id.number, 0});
    for (; other != listed.end() && other->number == id.number; ++other) {
        QPDFObjectHandle object = document_.object(*other);
        if (!object.isNull()) return Item{*other, object};
    }
    return std::nullopt;
}

}  // namespace orvan::pdfobj
