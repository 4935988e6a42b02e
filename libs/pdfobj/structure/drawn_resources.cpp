/*
 * Works out which resources pages draw with and cuts the lists they name down to match. Each
 * public function fills a Usage through a UsageSurvey, page by page, and then edits the /Resources
 * dictionaries in place or puts smaller ones there. for_each_resource() flattens a list into
 * Resource records, which answer for themselves whether a Usage covers them. The pages have to be
 * surveyed before anything is taken out, because a later page may draw the same resource.
 */
#include "drawn_resources.h"

#include <algorithm>
#include <map>
#include <string>

#include "../content_stream.h"
#include "../reachable_objects.h"
#include "dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

// One entry of a list. `names` is a handle to the group's own dictionary, so removing a key
// through it changes the list it was read from.
struct Resource {
    std::string group;
    QPDFObjectHandle names;  // of the group
    std::string name;
    QPDFObjectHandle object;

    // Names that every drawing uses without asking.
    bool is_always_used() const { return group == "/ColorSpace" && name.starts_with("/Default"); }

    // An indirect object counts by its number, so it is found under whatever name a list gives it.
    // A direct one has no number, and its group and name have to stand for it.
    bool is_used(const Usage& usage) const {
        if (!object.isIndirect()) return usage.followed_names.contains({group, name});
        const std::uint32_t number = id_of(object).number;
        return usage.followed.contains(number) || usage.whole_fonts.contains(number);
    }
};

template <typename See>
void for_each_resource(QPDFObjectHandle list, See see) {
    if (!list.isDictionary()) return;
    for (const auto& [group, names] : list.getDictAsMap()) {
        if (!QPDFObjectHandle(names).isDictionary()) continue;
        for (const auto& [name, object] : QPDFObjectHandle(names).getDictAsMap())
            see(Resource{group, names, name, object});
    }
}

// Letters and pictures are streams; a list of letters tells of them, too, and layers have names.
bool tells_of_pages(const Resource& resource) {
    if (resource.group == "/Properties") return true;
    // The visitor answers whether to go on, so the search ends at the first telling object. A font
    // that is just a dictionary naming Helvetica tells nothing; one with an embedded font file
    // does, because that file is a stream.
    bool tells = false;
    ObjectSet entered;
    enter_objects({resource.object}, entered, [&](QPDFObjectHandle object) {
        tells |= object.isStream() || !entry_of(object, "/Differences").isNull();
        return !tells;
    });
    return tells;
}

// The same list where there is nothing to leave out.
QPDFObjectHandle used_part(QPDFObjectHandle list, const Usage& usage) {
    QPDFObjectHandle part = list.shallowCopy();
    bool is_less = false;
    for_each_resource(list, [&](const Resource& resource) {
        if (resource.is_always_used() || resource.is_used(usage)) return;
        // A shallow copy still shares the group dictionaries with `list`. Before the first removal
        // each group is copied as well, or the name would vanish from the original too. This must
        // happen once: a second round would bring back names already taken out.
        if (!std::exchange(is_less, true)) {
            for (const auto& [group, names] : list.getDictAsMap())
                part.replaceKey(group, QPDFObjectHandle(names).shallowCopy());
        }
        QPDFObjectHandle names = part.getKey(resource.group);
        names.removeKey(resource.name);
        if (names.getKeys().empty()) part.removeKey(resource.group);
    });
    return is_less ? part : list;
}

// All lists of resources that a page and its notes can draw with, those of their forms included.
void add_lists_of(QPDFObjectHandle page, std::vector<QPDFObjectHandle>& lists, ObjectSet& entered) {
    const auto add_list = [&](QPDFObjectHandle holder) {
        QPDFObjectHandle list = entry_of(holder, "/Resources");
        if (list.isDictionary()) lists.push_back(list);
        return true;
    };
    // The page itself is not among the objects to enter, so its own list is added here.
    add_list(page);
    std::vector<QPDFObjectHandle> open{entry_of(page, "/Resources")};
    for (const QPDFObjectHandle& annotation : values_under(page, "/Annots"))
        open.push_back(entry_of(annotation, "/AP"));
    enter_objects(open, entered, [&](auto object) { return add_list(entries_of(object)); });
}

}  // namespace

Usage keep_only_drawn(const Document& document, const std::vector<QPDFObjectHandle>& pages) {
    Usage usage;
    UsageSurvey survey(usage);
    std::map<ObjectId, bool> telling;
    for (QPDFObjectHandle page : pages) {
        bool has_to_be_read = false;
        for_each_resource(page.getKey("/Resources"), [&](const Resource& resource) {
            if (has_to_be_read) return;
            const auto [entry, is_new] = telling.try_emplace(id_of(resource.object));
            // Direct objects share one empty id, so a stored verdict may belong to another of them
            // and is worked out anew each time.
            if (is_new || !resource.object.isIndirect()) entry->second = tells_of_pages(resource);
            has_to_be_read = entry->second;
        });
        survey.add_page(page, has_to_be_read ? most_looked_through : 0);
    }
    std::vector<QPDFObjectHandle> holders = pages;
    for (const std::uint32_t number : usage.followed) {
        const QPDFObjectHandle object = document.object({number, 0});
        if (QPDFObjectHandle(object).isStream()) holders.push_back(object);
    }
    std::map<ObjectId, QPDFObjectHandle> parts;  // of lists that pages share
    for (const QPDFObjectHandle& holder : holders) {
        QPDFObjectHandle entries = entries_of(holder);
        QPDFObjectHandle list = entries.getKey("/Resources");
        // A holder whose drawing is unclear keeps its full list, as nothing in it can be called
        // unused.
        if (!list.isDictionary() || usage.unclear.contains(id_of(holder).number)) continue;
        QPDFObjectHandle part = list;
        // Holders that shared an indirect list go on sharing one part. Direct lists are never put
        // in `parts`, so their empty id finds nothing here and each is cut down by itself.
        if (const auto known = parts.find(id_of(list)); known != parts.end()) {
            part = known->second;
        } else {
            part = used_part(list, usage);
            // used_part() answers a direct copy when it left something out. As an indirect object
            // it can be named by several holders.
            if (list.isIndirect() && !part.isIndirect())
                part = document.qpdf().makeIndirectObject(part);
            if (list.isIndirect()) parts.emplace(id_of(list), part);
        }
        entries.replaceKey("/Resources", part);
    }
    return usage;
}

void drop_resources_of(const std::vector<QPDFObjectHandle>& removed,
                       const std::vector<QPDFObjectHandle>& kept) {
    Usage of_removed, of_kept;
    UsageSurvey removal(of_removed), survey(of_kept);
    for (const QPDFObjectHandle& page : removed)
        removal.add_page(page);

    // Only what others name would stay in the file.
    std::vector<QPDFObjectHandle> lists;
    ObjectSet entered;
    for (const QPDFObjectHandle& page : kept)
        add_lists_of(page, lists, entered);
    std::vector<Resource> doomed;
    // What neither side drew stays. A list met twice yields its resources twice, which does no
    // harm, as removing a missing key changes nothing.
    for (const QPDFObjectHandle& list : lists) {
        for_each_resource(list, [&](const Resource& resource) {
            if (!resource.is_always_used() && resource.is_used(of_removed))
                doomed.push_back(resource);
        });
    }
    // A kept page can only save resources from removal, so the survey stops as soon as none is
    // left to save.
    for (auto page = kept.begin(); page != kept.end() && !doomed.empty(); ++page) {
        survey.add_page(*page);
        // What such a page draws is not known, so the indirect objects in the lists it can reach
        // count as drawn. This takes a fresh set, since `entered` already holds the forms met
        // before.
        if (of_kept.unclear.contains(id_of(*page).number)) {
            std::vector<QPDFObjectHandle> own_lists;
            ObjectSet own;
            add_lists_of(*page, own_lists, own);
            for (const QPDFObjectHandle& list : own_lists) {
                for_each_resource(list, [&](const Resource& resource) {
                    of_kept.followed.insert(id_of(resource.object).number);
                });
            }
        }
        std::erase_if(doomed, [&](const Resource& resource) { return resource.is_used(of_kept); });
    }
    for (Resource& resource : doomed)
        resource.names.removeKey(resource.name);
}

void replace_lost_fonts(const Document& document, const std::vector<QPDFObjectHandle>& pages) {
    Usage usage;
    UsageSurvey survey(usage);
    for (const QPDFObjectHandle& page : pages)
        survey.add_page(page);
    // Leaving here keeps an unused font object out of the document.
    if (usage.lost_fonts.empty()) return;
    QPDFObjectHandle font = document.qpdf().makeIndirectObject(QPDFObjectHandle::parse(
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"));
    // The holders share one new font object, each under the name that was lost there, so their
    // content needs no change.
    for (const auto& [number, name] : usage.lost_fonts) {
        QPDFObjectHandle holder = entries_of(document.object({number, 0}));
        if (!holder.isDictionary()) continue;
        dictionary_in(dictionary_in(holder, "/Resources"), "/Font").replaceKey(name, font);
    }
}

}  // namespace orvan::pdfobj
