#pragma once

#include <libxml/tree.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace orvan::trust {

struct FreeXml {
    void operator()(xmlDoc* document) const { xmlFreeDoc(document); }
};
using XmlDocument = std::unique_ptr<xmlDoc, FreeXml>;

// Null for what is not well-formed. Neither loads nor replaces anything from outside the text; a
// document type, which could change what the elements say, is refused.
XmlDocument parse_xml(ByteView text);

bool is_element(const xmlNode* node, std::string_view space, std::string_view name);
// Of trusted lists.
constexpr std::string_view list_space = "http://uri.etsi.org/02231/v2#";

std::vector<xmlNode*> children(const xmlNode* parent, std::string_view space,
                               std::string_view name);

std::string attribute(xmlNode* node, const char* name);  // empty when absent
// All text inside, comments left out: a signature doesn't cover them, so they must not part it.
std::string text_in(const xmlNode* node);

}  // namespace orvan::trust
