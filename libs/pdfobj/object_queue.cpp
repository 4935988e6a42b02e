#include "object_queue.h"

#include <algorithm>

namespace orvan::pdfobj {

std::optional<ObjectId> ObjectQueue::add(QPDFObjectHandle reference) {
    ObjectId id = id_of(reference);
    if (id.number > largest_object_number && reference.isNull()) return std::nullopt;
    const auto [known, is_new] = numbers_.try_emplace(id.number, id.number);
    if (is_new) {
        items_.push_back(live_object(reference));
        if (numbers_anew_) known->second = static_cast<std::uint32_t>(items_.size());
        items_.back().id.number = known->second;
        highest_number_ = std::max(highest_number_, known->second);
    }
    id.number = known->second;
    return id;
}

// A number has one live object, the one with the highest generation: the others were deleted.
// Some files refer to it by a wrong generation, which lenient readers overlook, so the reference
// stays as it is and the object stays with it. A generation that leads to nothing is a damaged one.
ObjectQueue::Item ObjectQueue::live_object(const QPDFObjectHandle& reference) const {
    const ObjectId id = id_of(reference);
    const std::vector<ObjectId>& listed = document_.listed();
    const auto after = std::upper_bound(listed.begin(), listed.end(), ObjectId{id.number, 65535});
    if (after == listed.begin() || std::prev(after)->number != id.number) return {id, reference};
    if (*std::prev(after) == id) return {id, reference};  // without parsing it
    QPDFObjectHandle live = document_.object(*std::prev(after));
    if (live.isNull()) return {id, reference};
    return {*std::prev(after), live};
}

}  // namespace orvan::pdfobj
