/*
 * Wraps the little of libxml2 that signed lists need: parsing, finding elements by namespace and
 * name, and copying out attributes and text. The XmlDocument owns the tree, so the nodes from
 * children() are valid only as long as it lives. Strings are copies and may outlive it.
 */
#include "xml_document.h"

#include <libxml/parser.h>

#include <limits>

#include "base/unicode.h"

namespace orvan::trust {

namespace {

struct FreeText {
    void operator()(xmlChar* text) const { xmlFree(text); }
};

std::string_view view(const xmlChar* text) {
    return text != nullptr ? reinterpret_cast<const char*>(text) : std::string_view();
}

// Takes over text that libxml2 has allocated and frees it even if the copy throws. Null becomes an
// empty string.
std::string take(xmlChar* text) {
    const std::unique_ptr<xmlChar, FreeText> owner(text);
    return std::string(view(text));
}

}  // namespace

XmlDocument parse_xml(ByteView text) {
    // The parser takes the length as an int, so a longer text would be passed with a wrong length.
    if (text.size() > std::numeric_limits<int>::max()) return nullptr;
    XmlDocument document(xmlReadMemory(reinterpret_cast<const char*>(text.data()),
                                       static_cast<int>(text.size()), nullptr, nullptr,
                                       XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
    if (document && document->intSubset != nullptr) return nullptr;
    return document;
}

// Compares the namespace's address, not its prefix, which each document may choose. An element
// without a namespace never matches.
bool is_element(const xmlNode* node, std::string_view space, std::string_view name) {
    return node != nullptr && node->type == XML_ELEMENT_NODE && view(node->name) == name &&
           node->ns != nullptr && view(node->ns->href) == space;
}

// Looks at direct children only, in document order.
std::vector<xmlNode*> children(const xmlNode* parent, std::string_view space,
                               std::string_view name) {
    std::vector<xmlNode*> found;
    for (xmlNode* child = parent->children; child != nullptr; child = child->next) {
        if (is_element(child, space, name)) found.push_back(child);
    }
    return found;
}

std::string attribute(xmlNode* node, const char* name) {
    return take(xmlGetNoNsProp(node, reinterpret_cast<const xmlChar*>(name)));
}

std::string text_in(const xmlNode* node) {
    return std::string(trimmed(take(xmlNodeGetContent(node))));
}

}  // namespace orvan::trust
