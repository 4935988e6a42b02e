#pragma once

#include <optional>
#include <string>

#include "object_import.h"
#include "object_set.h"

namespace orvan::pdfobj {

// Files that are attached to a document. Some belong to pages, which name them under /AF, as the
// standard has it: these come and go with their pages, and all others with the whole document.
class PageAttachments {
  public:
    PageAttachments(const Document& source, const std::vector<QPDFObjectHandle>& pages);

    // The names of those that come along with none of these parts, each of which leaves alone.
    std::vector<std::string> left_by(const std::vector<std::vector<std::uint16_t>>& parts) const;

    // `copies` are imported pages by their numbers in the source, of which `leaving` leave it
    // together: a file comes when all pages that it belongs to are among these. One of the document
    // itself comes with the last page, and belongs to the copies from then on.
    void import_with(const Document& target, const std::map<std::size_t, QPDFObjectHandle>& copies,
                     const std::vector<std::size_t>& leaving, ObjectImport& import) const;

  private:
    struct File {
        std::optional<std::string> name;  // in the document's list; some stand on pages only
        QPDFObjectHandle object;
        std::vector<std::size_t> pages;  // ascending; none: the document's own
    };
    bool leaves_with(const File& file, const std::vector<std::size_t>& pages) const;

    std::size_t page_count_;
    std::vector<File> files_;
};

// Takes the files that belong to removed pages only out of the document.
void remove_attachments(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                        const std::vector<QPDFObjectHandle>& removed);

}  // namespace orvan::pdfobj
