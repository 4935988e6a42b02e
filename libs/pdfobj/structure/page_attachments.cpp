/*
 * Carries attached files along with pages that move to another document, and takes them out with
 * pages that are removed. PageAttachments records at the start which source pages name which file;
 * left_by() and import_with() then apply the same test to decide whether a file leaves.
 * import_with() collects the files in an AttachedFiles, which settles clashes of names, and writes
 * the target's list once at the end. remove_attachments() works within one document and goes by
 * object ids, not by names.
 */
#include "page_attachments.h"

#include <algorithm>

#include "../page_tree.h"
#include "../stream_data.h"
#include "../text_string.h"
#include "dictionary_parts.h"
#include "name_tree.h"

namespace orvan::pdfobj {

namespace {

// Takes the first of the two entries that holds a stream. Without either the data is empty, so two
// such files count as the same.
Bytes attached_data(QPDFObjectHandle file) {
    QPDFObjectHandle streams = entry_of(file, "/EF");
    Bytes data;
    for (const char* key : {"/UF", "/F"}) {
        QPDFObjectHandle stream = entry_of(streams, key);
        if (!stream.isStream()) continue;
        append_decoded_data(data, stream);
        break;
    }
    return data;
}

// Works for any dictionary with an /AF, and so for the catalog as well.
ObjectSet files_of(const std::vector<QPDFObjectHandle>& pages) {
    ObjectSet files;
    for (const QPDFObjectHandle& page : pages)
        files.merge(ids_of(values_under(page, "/AF")));
    files.erase(ObjectId{});  // those that stand on their page alone
    return files;
}

// The target's list of files while others come to it.
class AttachedFiles {
  public:
    explicit AttachedFiles(const Document& document)
        : document_(document),
          files_(read_names(document, "/EmbeddedFiles")),
          pages_(read_pages(document)),
          files_of_pages_(files_of(pages_)) {}

    // "Offer.pdf" becomes "Offer.pdf 2" beside another one; the same file is not there twice.
    // Answers the file that the new pages bring, or share with others; null where it was the
    // document's own before.
    QPDFObjectHandle add(const std::string& name, QPDFObjectHandle file, ObjectImport& import) {
        std::string free_name = name;
        // Ends at a free name or at a file with the same data. If "a.pdf" and "a.pdf 2" are taken
        // by files with other data, the new one becomes "a.pdf 3". The same data under an
        // unrelated name is not noticed.
        for (int number = 2;; ++number) {
            const auto other = std::ranges::find(files_, free_name, &NamedObject::name);
            if (other == files_.end()) break;
            if (attached_data(other->object) == attached_data(file)) {
                // In a new document nothing came before the pages.
                const bool is_own =
                    !pages_.empty() && !files_of_pages_.contains(id_of(other->object));
                // Null keeps the file off the new pages. If they named it, removing them later
                // could take the document's own file away.
                return is_own ? QPDFObjectHandle::newNull() : other->object;
            }
            free_name = name + " " + std::to_string(number);
        }
        QPDFObjectHandle copy = import.copy(file);
        // The list of names and the pages must refer to one object, as remove_attachments()
        // matches them by id.
        if (!copy.isIndirect()) copy = document_.qpdf().makeIndirectObject(copy);
        import.finish();
        // Entered at once, so that the next add() sees this name as taken.
        files_.push_back({free_name, copy});
        return copy;
    }

    void write() { write_names(document_, "/EmbeddedFiles", files_); }

  private:
    const Document& document_;
    std::vector<NamedObject> files_;
    // Has to stand before the set below, which is built from it. Both show the target as it was at
    // the start; pages that come in later are not added.
    std::vector<QPDFObjectHandle> pages_;
    ObjectSet files_of_pages_;
};

}  // namespace

PageAttachments::PageAttachments(const Document& source, const std::vector<QPDFObjectHandle>& pages)
    : page_count_(pages.size()) {
    // Leads from an object's id to its index in `files_`, so that a page's reference finds the
    // file that the document lists.
    std::map<ObjectId, std::size_t> places;
    for (const auto& [name, file] : read_names(source, "/EmbeddedFiles")) {
        if (file.isIndirect()) places.emplace(id_of(file), files_.size());
        files_.push_back({name, file, {}});
    }
    for (std::size_t number = 0; number < pages.size(); ++number) {
        for (const QPDFObjectHandle& file : values_under(pages[number], "/AF")) {
            const auto [entry, is_new] = places.try_emplace(id_of(file), files_.size());
            // Inline files all have the same empty id, which cannot tell them apart, so each
            // becomes an entry of its own.
            if (is_new || !file.isIndirect()) {
                files_.push_back({std::nullopt, file, {number}});
            } else if (auto& owners = files_[entry->second].pages;
                       owners.empty() || owners.back() != number) {
                // Pages are gone through in ascending order, so comparing with the last owner is
                // enough to avoid duplicates. The list stays sorted, as includes() and
                // binary_search() need it.
                owners.push_back(number);
            }
        }
    }
}

// A file of pages 2 and 5 leaves with {1, 2, 5}, but not with {2}. For the document's own files
// only the number of pages is compared, so `pages` must be sorted and free of duplicates.
bool PageAttachments::leaves_with(const File& file, const std::vector<std::size_t>& pages) const {
    return file.pages.empty() ? pages.size() == page_count_
                              : std::ranges::includes(pages, file.pages);
}

std::vector<std::string> PageAttachments::left_by(
    const std::vector<std::vector<std::uint16_t>>& parts) const {
    std::vector<std::vector<std::size_t>> leaving;
    for (const std::vector<std::uint16_t>& part : parts) {
        // The set sorts and drops repeats: {3, 1, 3} becomes {1, 3}. Counted twice, a page could
        // make a part look like the whole document.
        const std::set<std::size_t> pages(part.begin(), part.end());
        leaving.emplace_back(pages.begin(), pages.end());
    }
    std::vector<std::string> names;
    for (const File& file : files_) {
        if (std::ranges::any_of(leaving, [&](const auto& part) { return leaves_with(file, part); }))
            continue;
        const std::optional<std::string> shown = pdf_object_text(entry_of(file.object, "/UF"));
        names.push_back(shown ? *shown
                              : pdf_object_text(entry_of(file.object, "/F"))
                                    .value_or(decode_text(file.name.value_or(""))));
    }
    return names;
}

void PageAttachments::import_with(const Document& target,
                                  const std::map<std::size_t, QPDFObjectHandle>& copies,
                                  const std::vector<std::size_t>& leaving,
                                  ObjectImport& import) const {
    if (files_.empty()) return;
    AttachedFiles attached(target);
    for (const File& file : files_) {
        if (!leaves_with(file, leaving)) continue;
        const bool is_of_document = file.pages.empty();
        // A file that only pages name gets no entry in the target's list either.
        QPDFObjectHandle copy =
            file.name ? attached.add(*file.name, file.object, import) : import.copy(file.object);
        if (copy.isNull()) continue;
        for (auto [number, page] : copies) {
            // `leaving` has decided whether the file comes; `copies` decides which pages name it.
            // The document's own goes to each of the copies.
            if (!is_of_document && !std::ranges::binary_search(file.pages, number)) continue;
            std::vector<QPDFObjectHandle> files = values_under(page, "/AF");
            files.push_back(copy);
            page.replaceKey("/AF", QPDFObjectHandle::newArray(files));
        }
    }
    import.finish();
    attached.write();
}

void remove_attachments(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                        const std::vector<QPDFObjectHandle>& removed) {
    ObjectSet gone = files_of(removed);
    if (gone.empty()) return;
    std::vector<QPDFObjectHandle> staying = kept;
    // The catalog can name files under /AF, too, and these must outlast the pages.
    staying.push_back(document.catalog());
    for (const ObjectId& id : files_of(staying))
        gone.erase(id);
    std::vector<NamedObject> files = read_names(document, "/EmbeddedFiles");
    const auto is_gone = [&](const NamedObject& file) { return gone.contains(id_of(file.object)); };
    if (std::erase_if(files, is_gone) > 0) write_names(document, "/EmbeddedFiles", files);
}

}  // namespace orvan::pdfobj
