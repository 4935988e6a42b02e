/*
 * Decodes an object stream and reads the pairs of number and place at its head, turning each place
 * into an offset in the whole decoded text.
 */
#include "object_streams.h"

#include "pdfobj/cursor.h"
#include "pdfobj/stream_data.h"

namespace morvel {

PackedObjects::PackedObjects(QPDFObjectHandle stream) {
    constexpr std::size_t largest_stream = 1 << 26;
    if (!stream.isStream()) return;
    const auto count = orvan::pdfobj::number_of(stream.getDict().getKey("/N"));
    const auto first = orvan::pdfobj::number_of(stream.getDict().getKey("/First"));
    if (!count || !first || !orvan::pdfobj::append_decoded_data(data_, stream, largest_stream)) {
        return;
    }
    // Collected apart and moved over only once each pair has passed, so a broken head leaves no
    // objects at all.
    std::vector<Object> objects;
    orvan::pdfobj::Cursor cursor(text());
    for (double i = 0; i < *count; ++i) {
        const auto number = cursor.take_number();
        const auto place = cursor.take_number();
        // Places count from /First: with /First 20, place 5 becomes offset 25.
        const double begin = *first + static_cast<double>(place.value_or(0));
        if (!number || !place || *number > orvan::pdfobj::largest_object_number || begin < 0 ||
            begin > static_cast<double>(data_.size())) {
            return;
        }
        objects.push_back({static_cast<std::uint32_t>(*number), static_cast<std::size_t>(begin)});
    }
    head_end_ = cursor.at();
    objects_ = std::move(objects);
}

}  // namespace morvel
