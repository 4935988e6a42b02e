#pragma once

#include <functional>
#include <map>
#include <set>
#include <vector>

#include "base/boxes.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// What pages show of an image or form that they draw, maybe within another one. Office programs and
// browsers crop a picture by showing a part of it.
struct ShownParts {
    QPDFObjectHandle object;
    Boxes parts;                    // from 0 to 1 both ways, the lower left corner first
    std::set<std::size_t> pages{};  // that draw it, from 1
    double width = 0, height = 0;   // in points, as it is drawn last
};
using ShownObjects = std::map<pdfobj::ObjectId, ShownParts>;

// `seen_on` tells what is to be seen of a page.
ShownObjects shown_objects(const std::vector<QPDFObjectHandle>& pages,
                           const std::function<Rect(QPDFObjectHandle page)>& seen_on);

}  // namespace orvan::redact
