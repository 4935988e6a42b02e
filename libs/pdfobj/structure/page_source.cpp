/*
 * Keeps one opened document ready so that pages can be copied out of it into others, again and
 * again. The constructor makes each page stand by itself, cuts its ways to the rest and records
 * which objects belong to pages. import_pages() then works out what belongs to the chosen pages,
 * lets ObjectImport copy what they need except what stays behind, and adds form, layers, tags and
 * attachments by importers of their own. The recorded sets and field places are filled once and
 * serve each import, while the tags are read at the first one.
 */
#include "page_source.h"

#include <algorithm>
#include <map>

#include "base/app_error.h"
#include "destinations.h"
#include "dictionary_parts.h"
#include "drawn_resources.h"
#include "form_fields.h"
#include "form_import.h"
#include "layer_import.h"
#include "object_import.h"
#include "page_copy.h"
#include "page_order.h"
#include "redaction_marks.h"
#include "tag_import.h"

namespace orvan::pdfobj {

namespace {

// New objects get their numbers without all others being parsed first. Nobody writes them under
// these, so they may be higher than those of any file.
Document open_late(const SharedBytes& file) {
    return Document::open(file,
                          {.leave_attachments_locked = true, .highest_old_number = 1'000'000'000});
}

// Every annotation becomes an object, so that it can be told by its number.
std::vector<QPDFObjectHandle> separate_annotations(const Document& document,
                                                   QPDFObjectHandle page) {
    std::vector<QPDFObjectHandle> annotations;
    if (!page.getKey("/Annots").isArray()) return annotations;
    bool changed = false;
    for (QPDFObjectHandle annotation : page.getKey("/Annots").aitems()) {
        if (annotation.isDictionary() && !annotation.isIndirect()) {
            annotation = document.qpdf().makeIndirectObject(annotation);
            changed = true;
        }
        if (annotation.isDictionary()) annotations.push_back(annotation);
    }
    // Entries that aren't dictionaries drop out of the page's list here, but only if a new list is
    // needed anyway.
    if (changed) page.replaceKey("/Annots", QPDFObjectHandle::newArray(annotations));
    return annotations;
}

// The annotation, and the fields that it stands for.
void add_with_parents(ObjectSet& parts, QPDFObjectHandle annotation) {
    // An object already in the set ends the climb: its parents went in with it. This also ends a
    // loop of parents.
    while (annotation.isDictionary() && parts.insert(id_of(annotation)).second)
        annotation = annotation.getKey("/Parent");
}

// Ascending.
std::vector<std::size_t> each_once(std::vector<std::size_t> indices) {
    // For example 4, 1, 4 gives 1, 4. unique() finds only neighbours, so sorting comes first.
    std::ranges::sort(indices);
    indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
    return indices;
}

// The header's version counts unless the catalog states a higher one.
void raise_version(const Document& target, const Document& source) {
    const auto version_of = [](const Document& document) {
        QPDFObjectHandle stated = document.catalog().getKey("/Version");
        const std::string version = document.qpdf().getPDFVersion();
        return stated.isName() ? std::max(version, stated.getName().substr(1)) : version;
    };
    const std::string needed = version_of(source);
    if (needed <= version_of(target)) return;
    target.catalog().replaceKey("/Version", QPDFObjectHandle::newName("/" + needed));
}

// Of the letters in its fonts, by the fonts that these have become.
Usage usage_of_copies(const Usage& usage, const ObjectImport& import) {
    const auto copy_of = [&](std::uint32_t number) {
        return id_of(import.copy_of(ObjectId{number, 0})).number;
    };
    Usage copies;
    for (const auto& [font, codes] : usage.codes)
        copies.codes.emplace(copy_of(font), codes);
    for (const std::uint32_t font : usage.whole_fonts)
        copies.whole_fonts.insert(copy_of(font));
    for (const std::uint32_t program : usage.whole_font_files)
        copies.whole_font_files.insert(copy_of(program));
    for (const std::uint32_t object : usage.followed)
        copies.followed.insert(copy_of(object));
    return copies;
}

}  // namespace

// The other members are read from document_, so it has to be ready first, and pages_ before the
// two that take it. Attachments are read while the pages still have their /AF, which the body
// removes.
PageSource::PageSource(const SharedBytes& file, SignaturePictures pictures)
    : document_(open_late(file)),
      pages_(free_pages(document_)),
      attachments_(document_, pages_),
      outline_(read_outline(document_)),
      labels_(read_page_labels(document_, pages_.size())) {
    state_parents(document_);
    remove_signatures(document_, pages_, pictures);
    Destinations destinations(document_);
    for (QPDFObjectHandle page : pages_) {
        page_ids_.insert(id_of(page));
        // Ways to other pages, and attachments: the copies get those that come along.
        for (const char* key : {"/Parent", "/B", "/SeparationInfo", "/AF"})
            page.removeKey(key);
        // The set also gets the annotations and the fields above them: what must not come along
        // unless its page does.
        page_parts_.insert(id_of(page));
        for (const QPDFObjectHandle& annotation : separate_annotations(document_, page)) {
            destinations.state_pages(annotation);
            add_with_parents(page_parts_, annotation);
        }
    }
    QPDFObjectHandle fields = entry_of(document_.catalog().getKey("/AcroForm"), "/Fields");
    if (!fields.isArray()) return;
    fields_ = fields.getArrayAsVector();
    for (std::size_t place = 0; place < fields_.size(); ++place) {
        const ObjectId id = id_of(fields_[place]);
        if (page_parts_.contains(id)) {
            // With fields A, B, C and only B on no page, A is at 0, C at 2, and B's place 1 goes
            // to fields_off_pages_.
            field_places_.emplace(id, place);
        } else {
            fields_off_pages_.push_back(place);
        }
    }
}

// Those that can come along with these parts, in their order in the form.
std::vector<QPDFObjectHandle> PageSource::fields_among(const ObjectSet& parts) const {
    // Fields on no page come along with any pages. The parts aren't in the form's order, so the
    // places are sorted below.
    std::vector<std::size_t> places = fields_off_pages_;
    for (const ObjectId& id : parts) {
        const auto entry = field_places_.find(id);
        if (entry != field_places_.end()) places.push_back(entry->second);
    }
    std::ranges::sort(places);
    std::vector<QPDFObjectHandle> fields;
    for (const std::size_t place : places)
        fields.push_back(fields_[place]);
    return fields;
}

ObjectSet PageSource::parts_of(const std::vector<std::size_t>& indices) const {
    ObjectSet parts;
    for (const std::size_t index : indices)
        parts.insert(id_of(pages_.at(index)));
    const ObjectSet pages = parts;
    Destinations destinations(document_);
    const auto leads_to_another_page = [&](QPDFObjectHandle link) {
        const ObjectId target = id_of(destinations.page_of(link));
        // A link that leads to none of the source's pages, such as one to a web address, doesn't
        // count as dead.
        return page_ids_.contains(target) && !pages.contains(target);
    };
    for (const std::size_t index : indices) {
        QPDFObjectHandle page = pages_[index];
        QPDFObjectHandle annotations = page.getKey("/Annots");
        if (!annotations.isArray()) continue;
        for (QPDFObjectHandle annotation : annotations.aitems()) {
            const bool is_dead_link = annotation.isDictionary() &&
                                      annotation.getKey("/Subtype").isNameAndEquals("/Link") &&
                                      leads_to_another_page(annotation);
            // A link left out here stays behind, as page_parts_ has it. A field comes in even if
            // some of its widgets stand on other pages; those widgets stay behind.
            if (!is_dead_link) add_with_parents(parts, annotation);
        }
    }
    return parts;
}

std::vector<QPDFObjectHandle> PageSource::import_pages(const Document& target,
                                                       const std::vector<std::size_t>& indices,
                                                       const std::vector<QPDFObjectHandle>& emptied,
                                                       const std::vector<std::size_t>& leaving_with,
                                                       Usage* shown) const {
    const ObjectSet chosen = parts_of(indices);
    if (!tags_) tags_.emplace(document_, pages_);
    const auto stays_behind = [&](ObjectId id) {
        if (document_.has_locked_attachments() && document_.is_locked(document_.object(id))) {
            throw AppError("This page has an attachment that is locked with a password.");
        }
        // Parts of other pages stay behind, and so do all tags: import_tags() brings those that
        // are needed.
        return (page_parts_.contains(id) && !chosen.contains(id)) || tags_->has(id);
    };
    ObjectImport import(target, stays_behind, turn_.get());
    // Where nothing stays behind, it doesn't matter what each page draws.
    const std::vector<std::size_t> different = each_once(indices);
    Usage usage;
    // Counted without repeats: pages 0, 0, 1 of three are only two different ones. If all are
    // taken, usage stays empty.
    if (different.size() < pages_.size()) {
        std::vector<QPDFObjectHandle> leaving;
        for (const std::size_t index : different)
            leaving.push_back(pages_.at(index));
        usage = keep_only_drawn(document_, leaving);
    }
    // All pages have their copies before the first is filled, so that links find theirs.
    std::vector<QPDFObjectHandle> copies;
    std::vector<bool> is_again;
    std::map<std::size_t, QPDFObjectHandle> copies_by_index;
    for (const std::size_t index : indices) {
        const QPDFObjectHandle& page = pages_[index];
        // Asked before copy(), after which the answer would be yes for each page.
        is_again.push_back(import.has_copied(page));
        // Pages that the target has emptied take the first copies, so what leads to them finds the
        // new content. With two emptied and three different pages, the third gets a new object.
        if (!is_again.back() && copies.size() < emptied.size()) {
            import.copy_into(emptied[copies.size()], page);
        }
        copies.push_back(import.copy(page));
        if (!is_again.back()) copies_by_index.emplace(index, copies.back());
    }
    import.finish();
    if (shown != nullptr) shown->merge(usage_of_copies(usage, import));
    import_form(target, document_, fields_among(chosen), import);
    import_layers(target, document_, import);
    import_tags(target, document_, *tags_, different, import);
    // Attachments are told of all pages that leave, also those that go elsewhere, but get copies
    // only of the pages that come here.
    std::vector<std::size_t> leaving = indices;
    leaving.insert(leaving.end(), leaving_with.begin(), leaving_with.end());
    attachments_.import_with(target, copies_by_index, each_once(leaving), import);
    for (std::size_t i = 0; i < copies.size(); ++i) {
        // Until now a repeated page shared its first copy. Its own is made after form and tags are
        // in, so that it starts from a finished page.
        if (is_again[i]) copies[i] = copy_page(target, copies[i]);
        rename_redaction_marks(copies[i]);
    }
    raise_version(target, document_);
    document_.require_readable();
    return copies;
}

std::vector<BookmarkNode> PageSource::bookmarks_to(const std::vector<std::size_t>& indices,
                                                   std::size_t first) const {
    PagePlaces places;
    // Places count on from `first`: pages 5 and 2 with a first of 10 stand at 10 and 11.
    for (std::size_t i = 0; i < indices.size(); ++i)
        places.emplace(indices[i], first + i);
    return bookmarks_among(outline_, places);
}

}  // namespace orvan::pdfobj
