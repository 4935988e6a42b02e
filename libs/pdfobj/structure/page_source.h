#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "../usage.h"
#include "object_set.h"
#include "outline.h"
#include "page_attachments.h"
#include "page_labels.h"
#include "page_tags.h"
#include "signature_removal.h"

namespace orvan::pdfobj {

// A document that pages are taken out of, for another one. Throws PdfError.
class PageSource {
  public:
    explicit PageSource(const SharedBytes& file,
                        SignaturePictures pictures = SignaturePictures::Kept);

    std::size_t page_count() const { return pages_.size(); }
    const Document& document() const { return document_; }
    // Whether the file packs its small objects. Then one of its pages should, or it gets larger.
    bool is_packed() const { return document_.trailer().hasKey("/W"); }

    // Several threads can take pages out of one source: each has its turn at import_pages() and at
    // document(). What they make of the pages then needs none.
    std::recursive_mutex& turn() const { return *turn_; }

    // Brings the pages with these indexes into `target`, as objects that stand nowhere in its page
    // tree yet: set_pages() gives them their places. An index that is listed again gives a copy of
    // its own. The first pages become the contents of `emptied`, cleared pages of the target.
    //
    // Pages bring what they draw and nothing else; fonts and pictures that they share stay shared.
    // Links keep leading to the same pages, and go where these stay behind. Layers keep their
    // state, and form fields go on working, under new names where the target has theirs already.
    // Signatures are no more than pictures. The target has to be written before this ends.
    //
    // `leaving_with` are other pages that leave the source at the same time: attachments that
    // belong to them all come along, too. `shown` is told of the letters that the pages show, by
    // the target's fonts; not where all pages come and nothing tells of others.
    std::vector<QPDFObjectHandle> import_pages(const Document& target,
                                               const std::vector<std::size_t>& indices,
                                               const std::vector<QPDFObjectHandle>& emptied = {},
                                               const std::vector<std::size_t>& leaving_with = {},
                                               Usage* shown = nullptr) const;

    // The bookmarks that lead to these pages, which stand in another document in this order, from
    // its page `first` on.
    std::vector<BookmarkNode> bookmarks_to(const std::vector<std::size_t>& indices,
                                           std::size_t first = 0) const;

    // One for each page; empty when the document has no labels of its own.
    const std::vector<PageLabel>& labels() const { return labels_; }

  private:
    ObjectSet parts_of(const std::vector<std::size_t>& indices) const;
    std::vector<QPDFObjectHandle> fields_among(const ObjectSet& parts) const;

    std::unique_ptr<std::recursive_mutex> turn_ = std::make_unique<std::recursive_mutex>();
    Document document_;
    std::vector<QPDFObjectHandle> pages_;
    PageAttachments attachments_;
    mutable std::optional<PageTags> tags_;  // read when the first page leaves
    std::vector<BookmarkNode> outline_;
    std::vector<PageLabel> labels_;
    ObjectSet page_ids_;
    // All pages with their annotations and fields: what comes along only with its page.
    ObjectSet page_parts_;
    // The form's own fields by their places. Where there are many, going through all of them for
    // each of many pages would take ages.
    std::vector<QPDFObjectHandle> fields_;
    std::map<ObjectId, std::size_t> field_places_;
    std::vector<std::size_t> fields_off_pages_;
};

}  // namespace orvan::pdfobj
