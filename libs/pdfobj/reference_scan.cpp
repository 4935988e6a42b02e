#include "reference_scan.h"

#include <set>

#include "object_streams.h"
#include "stream_data.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

// More than one update adds. References further up, as damaged files have them, are out of reach,
// and numbers beyond them would make some readers reserve much memory.
constexpr std::uint32_t room = 1000;

// Parsing all objects would take seconds where there are many, so this only looks for "12 0 R".
// Chance finds in binary data do no harm: some numbers stay unused.
void find_references(std::set<std::uint32_t>& numbers, std::string_view text, std::uint32_t above) {
    for (std::size_t at = text.find('R'); at != std::string_view::npos;
         at = text.find('R', at + 1)) {
        if (at == 0 || !is_white_space(text[at - 1])) continue;
        std::size_t begin = at;
        if (!number_before(text, begin)) continue;
        const auto number = number_before(text, begin);
        if (number && *number > above) numbers.insert(*number);
    }
}

}  // namespace

std::uint32_t highest_referred_number(const Document& document, std::uint32_t highest) {
    std::set<std::uint32_t> numbers;
    find_references(numbers, as_text(document.bytes()), highest);
    Bytes objects;
    for (const int number : object_streams(document)) {
        QPDFObjectHandle stream = document.qpdf().getObject(number, 0);
        if (!stream.isStream()) continue;
        objects.clear();
        append_decoded_data(objects, stream);
        find_references(numbers, as_text(objects), highest);
    }
    for (const std::uint32_t number : numbers) {
        if (number - highest > room) break;
        highest = number;
    }
    return highest;
}

}  // namespace orvan::pdfobj
