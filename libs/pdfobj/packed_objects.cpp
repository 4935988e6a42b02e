/*
 * Decodes an object stream and reads the pairs of number and place at its head.
 */
#include "packed_objects.h"

#include "cursor.h"
#include "stream_data.h"

namespace orvan::pdfobj {

PackedObjects::PackedObjects(QPDFObjectHandle stream) {
    if (!stream.isStream()) return;
    const auto count = number_of(stream.getDict().getKey("/N"));
    const auto first = number_of(stream.getDict().getKey("/First"));
    if (!count || !first || !append_decoded_data(data_, stream)) return;
    std::vector<Object> objects;
    Cursor cursor(text());
    for (double i = 0; i < *count; ++i) {
        const auto number = cursor.take_number();
        const auto place = cursor.take_number();
        // Places are written relative to /First: with /First at 50, a written 12 becomes 62 in the
        // text.
        const double begin = *first + static_cast<double>(place.value_or(0));
        if (!number || !place || *number > largest_object_number || begin < 0 ||
            begin > static_cast<double>(data_.size())) {
            // One bad pair drops them all, since `objects_` is only set after the loop.
            return;
        }
        objects.push_back({static_cast<std::uint32_t>(*number), static_cast<std::size_t>(begin)});
    }
    head_end_ = cursor.at();
    objects_ = std::move(objects);
}

}  // namespace orvan::pdfobj
