/*
 * Notes where content streams show text in certain fonts and later writes other codes into those
 * strings. What add collects, stream by stream, replace goes through in the same order of places,
 * copying the bytes between them. The map given to replace alone decides which fonts change; it
 * does not ask for unclear or spaced ones.
 */
#include "shown_codes.h"

#include "content_stream.h"
#include "operand.h"
#include "stream_data.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

void append_string(Bytes& out, std::string_view string, const ShownCodes::NewCodes& font) {
    const std::string old = string_operand(string);
    std::string text;
    for (std::size_t i = 0; i + font.size <= old.size(); i += font.size) {
        std::uint32_t code = 0;
        // The first byte is the highest: 01 02 make the code 258.
        for (const char byte : std::string_view(old).substr(i, font.size))
            code = code << 8 | static_cast<std::uint8_t>(byte);
        const auto renamed = font.codes.find(code);
        if (renamed != font.codes.end()) code = renamed->second;
        // A font with one byte per code keeps only the low eight bits, so its new codes must stay
        // below 256.
        if (font.size == 2) text += static_cast<char>(code >> 8);
        text += static_cast<char>(code);
    }
    if (string.starts_with('<')) {
        append_hexadecimal_string(out, text);
    } else {
        append_literal_string(out, text);
    }
}

// A string, or an array of strings and gaps.
void append_operand(Bytes& out, std::string_view operand, const ShownCodes::NewCodes& font) {
    if (!operand.starts_with('[')) return append_string(out, operand, font);
    std::size_t done = 0;
    for (const std::string_view element : array_elements(operand)) {
        if (!element.starts_with('(') && !element.starts_with('<')) continue;
        const auto begin = static_cast<std::size_t>(element.data() - operand.data());
        // In "[(A) -20 (B)]" the second string begins at 9 and done is 4, so " -20 " is copied as
        // it stands.
        append(out, operand.substr(done, begin - done));
        append_string(out, element, font);
        done = begin + element.size();
    }
    append(out, operand.substr(done));
}

}  // namespace

void ShownCodes::add(std::uint32_t stream, std::vector<Place> places) {
    const auto [entry, is_new] = places_.try_emplace(stream, places);
    if (is_new || entry->second == places) return;
    // Two readings disagree, so the fonts of both are in doubt. The first reading stays the noted
    // one.
    for (const std::vector<Place>& reading : {entry->second, places})
        for (const Place& place : reading)
            unclear_.insert(place.font);
}

void ShownCodes::replace(const Document& document,
                         const std::map<std::uint32_t, NewCodes>& fonts) const {
    for (const auto& [stream, places] : places_) {
        Bytes out;
        Bytes data;
        std::size_t done = 0;
        QPDFObjectHandle object = document.object({stream, 0});
        for (const Place& place : places) {
            const auto font = fonts.find(place.font);
            if (font == fonts.end()) continue;
            // Decoded only once a place needs it. On failure done is still 0, and the stream stays
            // untouched.
            if (data.empty() && !append_decoded_data(data, object)) break;
            const std::string_view text = as_text(data);
            // Places have to rise without overlapping, or this length would wrap around.
            append(out, text.substr(done, place.begin - done));
            append_operand(out, text.substr(place.begin, place.end - place.begin), font->second);
            done = place.end;
        }
        if (done == 0) continue;
        append(out, as_text(data).substr(done));
        replace_data(object, out);
    }
}

}  // namespace orvan::pdfobj
