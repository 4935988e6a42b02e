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
        std::map<int, Row> rows;
        for (const auto& [number, text] : update.objects) {
            rows[number] = {text.empty() ? 0 : 1, text.empty() ? 0 : file_.size(),
                            update.generation};
            if (text.empty()) continue;
            file_ += std::to_string(number) + " " + std::to_string(update.generation) + " obj\n" +
                     text + "\nendobj\n";
        }
        const std::string entries =
            "/Root " + std::to_string(update.root) + " 0 R" + update.trailer;
        has_stream_ ? end_with_stream(rows, entries, update.end)
                    : end_with_table(rows, entries, update.end);
        return *this;
    }

    // Object `number` as the only one of object stream `holder`, both listed by a cross-reference
    // stream with the number 199, as in all updates from then on.
    PdfHistory& update_in_object_stream(int holder, int number, const std::string& text,
                                        const std::string& holder_entries = "") {
        const std::string head = std::to_string(number) + " 0 ";
        const std::map<int, Row> rows{{number, {2, static_cast<std::size_t>(holder)}},
                                      {holder, {1, file_.size()}}};
        file_ += std::to_string(holder) + " 0 obj\n<</Type/ObjStm/N 1/First " +
                 std::to_string(head.size()) + "/Length " +
                 std::to_string(head.size() + text.size()) + holder_entries + ">>\nstream\n" +
                 head + text + "\nendstream\nendobj\n";
        end_with_stream(rows, "/Root 1 0 R", Update().end);
        return *this;
    }

    PdfHistory& append(const std::string& text) {
        file_ += text;
        return *this;
    }

    std::size_t size() const { return file_.size(); }
    orvan::SharedBytes bytes() const { return orvan::share(orvan::to_bytes(file_)); }

  private:
    struct Row {
        int kind = 0;
        std::size_t place = 0;
        int detail = 0;
    };

    void end_with_table(const std::map<int, Row>& rows, const std::string& entries,
                        const std::string& end) {
        std::string table = "xref\n0 0\n";
        for (const auto& [number, row] : rows) {
            char text[64];
            std::snprintf(text, sizeof text, "%d 1\n%010zu %05d %c \n", number, row.place,
                          row.detail, row.kind == 0 ? 'f' : 'n');
            table += text;
        }
        finish(table + "trailer\n<</Size 200/Prev " + std::to_string(startxref_) + entries + ">>",
               end);
    }

    void end_with_stream(std::map<int, Row> rows, const std::string& entries,
                         const std::string& end) {
        has_stream_ = true;
        rows[199] = {1, file_.size()};
        std::string index, data;
        for (const auto& [number, row] : rows) {
            index += std::to_string(number) + " 1 ";
            data += static_cast<char>(row.kind);
            for (int shift = 24; shift >= 0; shift -= 8)
                data += static_cast<char>(row.place >> shift);
            data += static_cast<char>(row.detail);
        }
        finish("199 0 obj\n<</Type/XRef/W[1 4 1]/Size 200/Index[" + index + "]/Prev " +
                   std::to_string(startxref_) + entries + "/Length " + std::to_string(data.size()) +
                   ">>\nstream\n" + data + "\nendstream\nendobj",
               end);
    }

    void finish(const std::string& table, const std::string& end) {
        startxref_ = file_.size();
        file_ += table + "\nstartxref\n" + std::to_string(startxref_) + end;
    }

    std::string file_;
    std::size_t startxref_;
    bool has_stream_ = false;  // in place of a table
};

// The only signature of the file ends at `signed_end`. Whether the verdict on it is anything but
// calm.
using Verdict = LaterChanges::Verdict;

inline bool is_suspicious(const PdfHistory& file, std::size_t signed_end) {
    const SignatureEnd signature{signed_end, false};
    return changes_after(analyze_revisions(file.bytes(), {&signature, 1}), signed_end).verdict !=
           Verdict::Allowed;
}

}  // namespace morvel
