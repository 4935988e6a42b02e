/*
 * Gathers texts from the information dictionary and from the metadata stream into one set. The set
 * does not tell where a text came from, so the same title in both places counts once. The metadata
 * are searched as plain text and not parsed as XML.
 */
#include "stated_properties.h"

#include "pdfobj/stream_data.h"
#include "pdfobj/text_string.h"

namespace morvel {

namespace {

// What stands between the tags of this element, in whatever order and languages.
void add_texts(std::string_view xml, const std::string& element, std::set<std::string>& texts) {
    const std::size_t begin = xml.find("<" + element), end = xml.find("</" + element, begin);
    if (begin == xml.npos || end == xml.npos) return;
    // Each round takes what lies between the end of one tag and the start of the next, so a title
    // with a list item A inside gives just A. Both searches are capped at `end`, which keeps out
    // what follows the element.
    for (std::size_t at = begin; at < end;) {
        const std::size_t text = std::min(xml.find('>', at), end - 1) + 1;
        at = std::min(xml.find('<', text), end);
        const std::string_view found = xml.substr(text, at - text);
        if (found.find_first_not_of(" \t\r\n") != found.npos) texts.emplace(found);
    }
}

}  // namespace

std::set<std::string> stated_properties(const orvan::pdfobj::Document& document) {
    constexpr std::size_t largest_metadata = 1 << 24;
    std::set<std::string> texts;
    QPDFObjectHandle information = document.trailer().getKey("/Info");
    for (const char* key : {"/Title", "/Author", "/Subject", "/Keywords"}) {
        QPDFObjectHandle text = information.getKeyIfDict(key);
        if (text.isString()) texts.insert(orvan::pdfobj::decode_text(text.getStringValue()));
    }
    orvan::Bytes metadata;
    QPDFObjectHandle stream = document.catalog().getKey("/Metadata");
    // Without metadata that can be decoded, the texts of the information dictionary still count.
    if (!stream.isStream() ||
        !orvan::pdfobj::append_decoded_data(metadata, stream, largest_metadata)) {
        return texts;
    }
    for (const char* element : {"dc:title", "dc:creator", "dc:description"})
        add_texts(orvan::as_text(metadata), element, texts);
    return texts;
}

}  // namespace morvel
