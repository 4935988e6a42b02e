#include "object_streams.h"

#include <algorithm>
#include <map>

#include "pdfobj/cursor.h"
#include "pdfobj/stream_data.h"
#include "plain_writing.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::read_raw_value;

PackedObjects::PackedObjects(QPDFObjectHandle stream) {
    constexpr std::size_t largest_stream = 1 << 26;
    if (!stream.isStream()) return;
    const auto count = orvan::pdfobj::number_of(stream.getDict().getKey("/N"));
    const auto first = orvan::pdfobj::number_of(stream.getDict().getKey("/First"));
    if (!count || !first || !orvan::pdfobj::append_decoded_data(data_, stream, largest_stream)) {
        return;
    }
    std::vector<Object> objects;
    orvan::pdfobj::Cursor cursor(text());
    for (double i = 0; i < *count; ++i) {
        const auto number = cursor.take_number();
        const auto place = cursor.take_number();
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

std::string check_object_streams(const Document& document, std::span<const std::uint32_t> streams,
                                 std::span<const std::pair<std::uint32_t, CrossReference>> rows,
                                 const ValueCheck& check_value) {
    std::map<std::uint64_t, std::map<std::uint32_t, std::uint32_t>> listed;
    for (const auto& [number, row] : rows) {
        if (row.kind == CrossReference::Kind::Packed) listed[row.place][row.detail] = number;
    }
    for (const std::uint32_t number : streams) {
        const PackedObjects packed(document.object({number, 0}));
        const auto& expected = listed[number];
        bool agrees = !expected.empty() && packed.objects().size() == expected.size();
        for (const auto& [index, object] : expected)
            agrees = agrees && index < packed.objects().size() &&
                     packed.objects()[index].number == object;
        std::size_t last_end = packed.head_end();
        for (const auto& [object, place] : packed.objects()) {
            const auto value = read_raw_value(packed.text(), place);
            agrees = agrees && value && !value->repeats_key && place >= last_end &&
                     is_plain_white_space(packed.text().substr(last_end, place - last_end));
            if (!agrees) break;
            last_end = value->end;
            const std::string problem = check_value(object, *value, packed.text());
            if (!problem.empty()) return problem;
        }
        if (!agrees) {
            return "object stream " + std::to_string(number) + " holds other objects than listed";
        }
    }
    return {};
}

}  // namespace morvel
