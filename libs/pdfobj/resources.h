#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "content_stream.h"
#include "document.h"

namespace orvan::pdfobj {

// What an operand such as "/F1" names in a resource dictionary's group "/Font"; null when nothing.
QPDFObjectHandle resource(QPDFObjectHandle resources, const char* group, std::string_view name);

// The name under which the page's content can use the object from now on: "/F7". The same for the
// same object.
std::string add_resource(QPDFObjectHandle page, const char* group, QPDFObjectHandle object);

// What an operation draws with: an operand that names it, and the group where it stands.
struct AskedResource {
    const char* group = nullptr;
    std::string_view name;
};
std::optional<AskedResource> asked_resource(const Operation& operation);

// Gives a page, or the dictionary of a form, resources that nothing else uses, so that what is
// taken out of them is gone.
void own_resources(QPDFObjectHandle holder);

// An array of six numbers; anything else changes nothing.
Matrix matrix_of(QPDFObjectHandle array);
Matrix matrix_operand(const std::vector<std::string_view>& operands);

}  // namespace orvan::pdfobj
