/*
 * Finds the pages on which entries have their texts by searching the page content for the entries'
 * ids, and uses this to carry entries from one document to another. The pages have to be in the
 * target before take_header_footers_along() runs, since it looks for the marks there and not in
 * the source.
 */
#include "header_footer_pages.h"

#include <algorithm>

#include "header_footer_sections.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"

namespace orvan::stamp_content {

std::map<std::string, std::vector<std::uint16_t>> pages_with_marked_texts(
    const pdfobj::Document& document, const std::vector<HeaderFooterEntry>& entries) {
    std::map<std::string, std::vector<std::uint16_t>> found;
    if (entries.empty()) return found;
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    for (std::size_t index = 0; index < pages.size(); ++index) {
        std::string text = pdfobj::page_content(pages[index]).text;
        if (text.find(header_footer_mark) == std::string::npos) continue;
        // Where another program has put the properties of marks.
        QPDFObjectHandle resources = pdfobj::inherited(pages[index], "/Resources");
        if (resources.isDictionary()) {
            QPDFObjectHandle properties = resources.getKey("/Properties");
            if (properties.isDictionary()) {
                // Written out in full, because a mere reference such as "7 0 R" would not show the
                // id.
                for (auto& [name, one] : properties.getDictAsMap())
                    text += one.unparseResolved();
            }
        }
        for (const HeaderFooterEntry& entry : entries) {
            // The id as a PDF string with its delimiters, so that "ab" is not found within
            // "(abc)".
            const std::string id = QPDFObjectHandle::newString(entry.id).unparse();
            if (text.find(id) != std::string::npos)
                found[entry.id].push_back(static_cast<std::uint16_t>(index));
        }
    }
    return found;
}

void take_header_footers_along(const pdfobj::Document& source, const pdfobj::Document& target) {
    std::optional<HeaderFooterManifest> added = read_header_footer_manifest(source);
    if (!added) return;
    HeaderFooterManifest manifest =
        read_header_footer_manifest(target).value_or(HeaderFooterManifest());
    // Pages that come back, or of another copy of the same document.
    std::erase_if(added->entries, [&](const auto& entry) {
        return std::ranges::find(manifest.entries, entry.id, &HeaderFooterEntry::id) !=
               manifest.entries.end();
    });
    auto pages = pages_with_marked_texts(target, added->entries);
    // The map has a key only for entries that were found on at least one page.
    std::erase_if(added->entries, [&](const auto& entry) { return !pages.contains(entry.id); });
    if (added->entries.empty()) return;
    for (HeaderFooterEntry& entry : added->entries) {
        // The source's page indices do not hold here: if a footer stood on pages 0 to 9 and pages
        // 2 and 3 of them were added behind five others, its pages are now 5 and 6.
        entry.spec.pages = pages[entry.id];
        manifest.entries.push_back(std::move(entry));
    }
    write_header_footer_manifest(target, manifest);
}

}  // namespace orvan::stamp_content
