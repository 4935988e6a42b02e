#pragma once

#include <cstdio>
#include <map>
#include <string>

#include "base/bytes.h"
#include "morvel/changes/revisions.h"

namespace morvel {

// A PDF file that grows by appended updates, as text. An update may do what no honest program
// does: free objects, change the catalog's number, leave out the end marker.
class PdfHistory {
  public:
    explicit PdfHistory(const orvan::Bytes& file) : file_(file.begin(), file.end()) {
        startxref_ = std::stoul(file_.substr(file_.rfind("startxref") + 10));
    }

    struct Update {
        std::map<int, std::string> objects;  // an empty text frees the object
        int root = 1;
        int generation = 0;  // of the objects
        std::string trailer = "";
        std::string end = "\n%%EOF\n";
    };

    PdfHistory& update(const Update& update) {
        std::string table = "xref\n0 0\n";
        for (const auto& [number, text] : update.objects) {
            char row[64];
            std::snprintf(row, sizeof row, "%d 1\n%010zu %05d %c \n", number,
                          text.empty() ? 0 : file_.size(), update.generation,
                          text.empty() ? 'f' : 'n');
            table += row;
            if (text.empty()) continue;
            file_ += std::to_string(number) + " " + std::to_string(update.generation) + " obj\n" +
                     text + "\nendobj\n";
        }
        const std::size_t start = file_.size();
        file_ += table + "trailer\n<</Size 200/Prev " + std::to_string(startxref_) + "/Root " +
                 std::to_string(update.root) + " 0 R" + update.trailer + ">>\nstartxref\n" +
                 std::to_string(start) + update.end;
        startxref_ = start;
        return *this;
    }

    // Object `number` as the only one of object stream `holder`, both listed by a cross-reference
    // stream with the number 199.
    PdfHistory& update_in_object_stream(int holder, int number, const std::string& text,
                                        const std::string& holder_entries = "") {
        const std::string head = std::to_string(number) + " 0 ";
        const std::size_t holder_start = file_.size();
        file_ += std::to_string(holder) + " 0 obj\n<</Type/ObjStm/N 1/First " +
                 std::to_string(head.size()) + "/Length " +
                 std::to_string(head.size() + text.size()) + holder_entries + ">>\nstream\n" +
                 head + text + "\nendstream\nendobj\n";
        const std::size_t start = file_.size();
        std::string rows;
        const auto add_row = [&](int type, std::size_t field) {
            rows += static_cast<char>(type);
            for (int shift = 24; shift >= 0; shift -= 8)
                rows += static_cast<char>(field >> shift);
            rows += '\0';
        };
        add_row(2, static_cast<std::size_t>(holder));
        add_row(1, holder_start);
        add_row(1, start);
        file_ += "199 0 obj\n<</Type/XRef/W[1 4 1]/Size 200/Root 1 0 R/Index[" +
                 std::to_string(number) + " 1 " + std::to_string(holder) + " 1 199 1]/Prev " +
                 std::to_string(startxref_) + "/Length " + std::to_string(rows.size()) +
                 ">>\nstream\n" + rows + "\nendstream\nendobj\nstartxref\n" +
                 std::to_string(start) + "\n%%EOF\n";
        startxref_ = start;
        return *this;
    }

    PdfHistory& append(const std::string& text) {
        file_ += text;
        return *this;
    }

    std::size_t size() const { return file_.size(); }
    orvan::SharedBytes bytes() const { return orvan::share(orvan::to_bytes(file_)); }

  private:
    std::string file_;
    std::size_t startxref_;
};

// The only signature of the file ends at `signed_end`.
inline bool is_suspicious(const PdfHistory& file, std::size_t signed_end) {
    const SignatureEnd signature{signed_end, false};
    return changes_after(analyze_revisions(file.bytes(), {&signature, 1}), signed_end).suspicious;
}

}  // namespace morvel
