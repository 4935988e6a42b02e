/*
 * Tells whether a form holds a signature, first by a quick search of the raw bytes and then by a
 * walk through the tree of fields, which keeps its own stack instead of recursing.
 */
#include "signatures.h"

#include <cstring>
#include <set>
#include <string_view>
#include <vector>

namespace orvan::pdf {

bool has_signatures(const pdfobj::Document& document) {
    // Signing writes this name in plain sight; looking for it spares most forms the walk.
    constexpr std::string_view mark = "/ByteRange";
    const ByteView file = document.bytes();
    if (::memmem(file.data(), file.size(), mark.data(), mark.size()) == nullptr) return false;
    std::vector<QPDFObjectHandle> open{document.catalog().getKey("/AcroForm").getKey("/Fields")};
    std::set<pdfobj::ObjectId> seen;
    while (!open.empty()) {
        QPDFObjectHandle fields = open.back();
        open.pop_back();
        if (!fields.isArray()) continue;
        for (QPDFObjectHandle field : fields.aitems()) {
            if (!field.isDictionary()) continue;
            // Kids can lead back to a field above them; without the set of seen objects the walk
            // would not end.
            if (field.isIndirect() && !seen.insert(pdfobj::id_of(field)).second) continue;
            QPDFObjectHandle value = field.getKey("/V");
            if (value.isDictionary() && value.getKey("/ByteRange").isArray()) return true;
            // A field without kids pushes a null here, which the check for an array drops.
            open.push_back(field.getKey("/Kids"));
        }
    }
    return false;
}

}  // namespace orvan::pdf
