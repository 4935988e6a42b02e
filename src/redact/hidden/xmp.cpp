/*
 * Walks through XML metadata with libxml2's streaming reader and collects the text of a few known
 * elements under the labels people see. read_xmp keeps at most one such element open at a time:
 * label_of decides whether a start tag opens one, text nodes below it are gathered, and the end
 * tag at the same depth stores the value.
 */
#include "xmp.h"

#include <libxml/xmlreader.h>

#include <array>
#include <limits>
#include <memory>
#include <optional>

#include "base/unicode.h"

namespace orvan::redact {

namespace {

struct FreeReader {
    void operator()(xmlTextReader* reader) const { xmlFreeTextReader(reader); }
};

// The view borrows libxml2's memory, which holds no longer than until the reader's next step, so
// it has to be used or copied before that.
std::string_view view(const xmlChar* text) {
    return text != nullptr ? reinterpret_cast<const char*>(text) : std::string_view();
}

// Compares the local name, without its namespace prefix, and minds upper and lower case: "creator"
// gives "Author", but "CreatorTool" gives "Creator". Null for all other elements.
const char* label_of(std::string_view element) {
    static constexpr std::array<std::pair<std::string_view, const char*>, 8> labels{
        {{"creator", "Author"},
         {"title", "Title"},
         {"subject", "Keywords"},
         {"description", "Subject"},
         {"CreatorTool", "Creator"},
         {"Producer", "Producer"},
         {"Author", "Author"},
         {"AuthorsPosition", "Author position"}}};
    for (const auto& [name, label] : labels) {
        if (name == element) return label;
    }
    return nullptr;
}

}  // namespace

std::vector<std::pair<std::string, std::string>> read_xmp(ByteView packet) {
    std::vector<std::pair<std::string, std::string>> values;
    const std::string text = repaired_utf8(as_text(packet));
    // The parser takes the length as an int, so a longer packet yields no values instead of a
    // wrapped length.
    if (text.size() > std::numeric_limits<int>::max()) return values;
    // No network, and entities stay unread.
    const std::unique_ptr<xmlTextReader, FreeReader> reader(
        xmlReaderForMemory(text.data(), static_cast<int>(text.size()), nullptr, "UTF-8",
                           XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
    const char* label = nullptr;  // of the value that is being read
    int depth = 0;                // of its element
    std::string value;
    // The reader answers 1 for each node, 0 at the end and -1 on an error; the last two both end
    // the loop. A value still open at that point is dropped, as it is stored at its end tag.
    while (reader && xmlTextReaderRead(reader.get()) == 1) {
        const int type = xmlTextReaderNodeType(reader.get());
        // An empty element has no end tag that would close it again, so it must not open a value.
        // While one is open, elements inside it can't replace its label.
        if (type == XML_READER_TYPE_ELEMENT && label == nullptr &&
            xmlTextReaderIsEmptyElement(reader.get()) == 0) {
            label = label_of(view(xmlTextReaderConstLocalName(reader.get())));
            depth = xmlTextReaderDepth(reader.get());
            value.clear();
        } else if (type == XML_READER_TYPE_TEXT && label != nullptr) {
            // The space keeps list items apart: two entries "tax" and "2020" become "tax 2020"
            // once the end is trimmed.
            value += std::string(view(xmlTextReaderConstValue(reader.get()))) + ' ';
        } else if (type == XML_READER_TYPE_END_ELEMENT && label != nullptr &&
                   xmlTextReaderDepth(reader.get()) == depth) {
            if (!is_all_white_space(value)) values.emplace_back(label, trimmed(value));
            label = nullptr;
        }
    }
    return values;
}

}  // namespace orvan::redact
