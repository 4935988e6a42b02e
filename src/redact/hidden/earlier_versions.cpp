/*
 * Counts the earlier states of a file that still hold text or data the present document no longer
 * has. A PDF can be changed by appending to it, which leaves the older bytes in place, so the file
 * is opened again as if it ended at each former end mark. Each such version is compared object by
 * object with the present one. It counts only if an object that it used itself says something that
 * is now gone; a mere rearrangement does not count.
 */
#include "earlier_versions.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>

#include "base/word_list.h"
#include "finding.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/name_tree.h"

namespace orvan::redact {

namespace {

// Each version is opened and compared by itself, so their number has to have a bound.
constexpr std::size_t most_versions = 100;

// Just past each mark at which the file once ended, the newest first.
std::vector<std::size_t> former_ends(std::string_view file) {
    constexpr std::string_view mark = "%%EOF";
    std::vector<std::size_t> ends;
    // A mark at 0 ends the search: nothing stands before it, and place - 1 would wrap. Example:
    // marks at 900 and 400 give the ends 905 and 405; the first is the present end and is dropped
    // below, which leaves 405.
    for (std::size_t place = file.rfind(mark); place != file.npos && place > 0;
         place = file.rfind(mark, place - 1)) {
        ends.push_back(place + mark.size());
        // Lets one more in than the bound, since the present end is erased afterwards: 101
        // collected leave 100.
        if (ends.size() > most_versions) break;
    }
    if (!ends.empty()) ends.erase(ends.begin());
    return ends;
}

// What an object says by itself: texts and data, but not when it was changed.
std::set<std::string> sayings(QPDFObjectHandle object) {
    // Bounds the work on a single object; parts beyond this number are not read.
    constexpr std::size_t most_parts = 100'000;
    std::set<std::string> found;
    std::vector<QPDFObjectHandle> open{object};
    for (std::size_t parts = 0; !open.empty() && parts < most_parts; ++parts) {
        QPDFObjectHandle part = open.back();
        open.pop_back();
        if (part.isString() && !part.getStringValue().empty()) found.insert(part.getStringValue());
        if (part.isStream()) {
            Bytes data;
            pdfobj::append_stored_data(data, part);
            // The data of a stream counts as one single word, so a change anywhere in it makes a
            // different one.
            if (!data.empty()) found.insert(std::string(as_text(data)));
            part = part.getDict();
        }
        const auto add = [&](const QPDFObjectHandle& inner) {
            // Indirect objects are not followed. They have entries of their own in the
            // cross-reference table and are compared there, and references that lead in a circle
            // cannot trap this loop.
            if (!QPDFObjectHandle(inner).isIndirect()) open.push_back(inner);
        };
        if (part.isArray()) std::ranges::for_each(part.getArrayAsVector(), add);
        if (!part.isDictionary()) continue;
        // Programs renew these whenever they save. If they counted, nearly every version would
        // seem to have lost something.
        for (const auto& [key, value] : part.getDictAsMap())
            if (!has_word("/ModDate /M /CreationDate /ID", key)) add(value);
    }
    return found;
}

// Programs pack objects into these, and read them when they open the file.
bool is_packing(QPDFObjectHandle object) {
    QPDFObjectHandle type = object.isStream() ? object.getDict().getKey("/Type") : object;
    return type.isNameAndEquals("/ObjStm") || type.isNameAndEquals("/XRef");
}

// Both tables describe the same file, one of them only its beginning, so equal places mean the
// same bytes. Type 1 is an offset in the file; type 2 is an object stream and the position within
// it.
bool is_same_place(const QPDFXRefEntry& a, const QPDFXRefEntry& b) {
    if (a.getType() != b.getType()) return false;
    if (a.getType() == 1) return a.getOffset() == b.getOffset();
    return a.getType() != 2 || (a.getObjStreamNumber() == b.getObjStreamNumber() &&
                                a.getObjStreamIndex() == b.getObjStreamIndex());
}

pdfobj::ObjectSet used_objects(const pdfobj::Document& document) {
    return pdfobj::ids_of(pdfobj::reachable_objects(document, deleted_pages(document)));
}

// The document as it is, which the earlier versions are compared with.
class PresentVersion {
  public:
    explicit PresentVersion(const pdfobj::Document& document)
        : document_(document),
          places_(document.qpdf().getXRefTable()),
          used_(used_objects(document)) {}

    // Goes from cheap checks to costly ones. An object at the same place that is still in use has
    // lost nothing. One at the same place that is no longer used, say because its page was
    // deleted, still has its words looked up. Only words found nowhere lead to the question
    // whether the earlier version used the object at all.
    bool lacks_words_of(const pdfobj::Document& earlier) {
        std::optional<pdfobj::ObjectSet> used;  // by the earlier version
        for (const auto& [id, entry] : earlier.qpdf().getXRefTable()) {
            // Type 0 marks a free number, with no object behind it.
            if (entry.getType() == 0) continue;
            const auto same = places_.find(id);
            const bool is_same = same != places_.end() && is_same_place(entry, same->second);
            const pdfobj::ObjectId own{static_cast<std::uint32_t>(id.getObj()),
                                       static_cast<std::uint16_t>(id.getGen())};
            if (is_same && used_.contains(own)) continue;
            QPDFObjectHandle before = earlier.qpdf().getObject(id);
            // Packing streams are passed over because their bytes change with any object in them,
            // and those objects have entries of their own.
            if (is_packing(before) || says(sayings(before))) continue;
            // Walks the whole earlier document, so it waits until an object with lost words turns
            // up and is then kept for the others.
            if (!used) used = used_objects(earlier);
            if (used->contains(own)) return true;
        }
        return false;
    }

  private:
    // Whether all of this still stands somewhere in it.
    bool says(const std::set<std::string>& words) {
        if (words.empty()) return true;
        // Filled at the first question, since a version without changed objects never asks. Only
        // objects in use are read: words left in an unused object count as gone.
        if (said_.empty()) {
            for (const pdfobj::ObjectId& id : used_)
                for (const std::string& word : sayings(document_.object(id)))
                    said_.insert(std::hash<std::string>()(word));
        }
        return std::ranges::all_of(words, [&](const std::string& word) {
            return said_.contains(std::hash<std::string>()(word));
        });
    }

    // Only a reference, so the document has to outlive this object.
    const pdfobj::Document& document_;
    const std::map<QPDFObjGen, QPDFXRefEntry> places_;
    const pdfobj::ObjectSet used_;
    std::unordered_set<std::size_t> said_;  // by their hashes: they can be large
};

}  // namespace

// Page objects that are still in the file but belong neither to the page tree nor to the named
// pages. A link or another leftover reference can still lead to one, so being referred to does not
// make a page part of the document.
pdfobj::ObjectSet deleted_pages(const pdfobj::Document& document) {
    pdfobj::ObjectSet kept = pdfobj::ids_of(pdfobj::read_pages(document));
    for (const char* list : {"/Pages", "/Templates"})  // that scripts add to the document
        for (const pdfobj::NamedObject& page : pdfobj::read_names(document, list))
            kept.insert(pdfobj::id_of(page.object));
    pdfobj::ObjectSet deleted;
    for (const pdfobj::ObjectId& id : document.listed())
        if (!kept.contains(id) && document.object(id).isDictionaryOfType("/Page"))
            deleted.insert(id);
    return deleted;
}

std::optional<HiddenDataFinding> find_earlier_versions(
    const SharedBytes& file, const std::optional<pdfobj::Password>& password) {
    const std::vector<std::size_t> ends = former_ends(as_text(*file));
    // A file with a single end mark has no earlier version and is not even opened.
    if (ends.empty()) return std::nullopt;
    pdfobj::Document::Options options{.password = password, .leave_attachments_locked = true};
    std::size_t count = 0;
    try {
        const pdfobj::Document document = pdfobj::Document::open(file, options);
        PresentVersion present(document);
        // Set only after the present document was opened, which may still be repaired. A cut that
        // does not give a whole file has to fail here, or a patched-up piece would be taken for a
        // version.
        options.recover = false;
        for (const std::size_t end : ends) {
            options.length = end;
            // A failure in here skips only this one cut, and the older ones are still tried.
            try {
                count += present.lacks_words_of(pdfobj::Document::open(file, options)) ? 1 : 0;
            } catch (const pdfobj::PdfError&) {
                // Files for the web have such a mark near their beginning.
            }
        }
    } catch (const pdfobj::PdfError&) {
        // The present document itself could not be read, so there is nothing to compare with.
        return std::nullopt;
    }
    if (count == 0) return std::nullopt;
    HiddenDataFinding finding{HiddenDataCategory::EarlierVersions};
    finding.count = count;
    finding.detail = counted(count, "earlier version", "earlier versions") +
                     " of this document. What was changed or deleted since can still be read in "
                     "the file.";
    return finding;
}

}  // namespace orvan::redact
