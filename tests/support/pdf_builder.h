#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace orvan {

// A PDF file from the texts of its objects: the first is object 1 and the catalog, and so on. The
// cross-reference table and the trailer are right for them; `trailer_entries` are added.
//
//     build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[]/Count 0>>"})
inline Bytes build_pdf(const std::vector<std::string>& objects,
                       const std::string& trailer_entries = "") {
    std::string file = "%PDF-1.7\n%\xE2\xE3\xCF\xD3\n";
    std::string table = "0000000000 65535 f \n";
    for (std::size_t i = 0; i < objects.size(); ++i) {
        char row[21];
        std::snprintf(row, sizeof row, "%010zu 00000 n \n", file.size());
        table += row;
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    const std::string size = std::to_string(objects.size() + 1);
    const std::string startxref = std::to_string(file.size());
    file += "xref\n0 " + size + "\n" + table + "trailer\n<</Size " + size + "/Root 1 0 R" +
            trailer_entries + ">>\nstartxref\n" + startxref + "\n%%EOF\n";
    return to_bytes(file);
}

// The text of a stream object for build_pdf.
inline std::string stream_object(const std::string& data, const std::string& entries = "") {
    return "<</Length " + std::to_string(data.size()) + entries + ">>\nstream\n" + data +
           "\nendstream";
}

// A Letter page for each text, which stands in Helvetica 24 at its top left. Object 1 is the
// catalog, 2 the page tree, 3 the font; page i (from 0) is object 4 + 2i, its content the next.
inline Bytes text_pdf(const std::vector<std::string>& pages) {
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R>>", "",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"};
    std::string kids;
    for (const std::string& text : pages) {
        const std::string page = std::to_string(objects.size() + 1);
        const std::string content = std::to_string(objects.size() + 2);
        kids += page + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents " + content +
                          " 0 R/Resources<</Font<</F1 3 0 R>>>>>>");
        objects.push_back(stream_object("BT /F1 24 Tf 72 700 Td (" + text + ") Tj ET"));
    }
    objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(pages.size()) + ">>";
    return build_pdf(objects);
}

}  // namespace orvan
