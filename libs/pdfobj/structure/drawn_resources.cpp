#include "drawn_resources.h"

#include <algorithm>
#include <optional>

#include "../content_stream.h"
#include "../operand.h"
#include "../reachable_objects.h"
#include "../resources.h"
#include "../stream_data.h"
#include "base/parallel.h"
#include "base/short_reading.h"
#include "dictionary_parts.h"
#include "object_import.h"

namespace orvan::pdfobj {

namespace {

AskedNames asked_by(std::string_view content) {
    AskedNames asked;
    asked.is_whole = for_each_operation(content, [&](const Operation& operation) {
        if (const std::optional<AskedResource> resource = asked_resource(operation))
            asked.names.emplace(resource->group, name_operand(resource->name));
        return true;
    });
    return asked;
}

AskedNames asked_by_page(QPDFObjectHandle page, std::size_t most_read) {
    const PageContent content = page_content(page, most_read);
    AskedNames asked = asked_by(content.text);
    asked.is_whole &= content.whole;
    return asked;
}

std::vector<ObjectId> content_ids(QPDFObjectHandle page) {
    std::vector<ObjectId> ids;
    for (const QPDFObjectHandle& stream : values_under(page, "/Contents"))
        ids.push_back(id_of(stream));
    return ids;
}

// Somebody whose content is drawn with resources of its own: a page, a form, a pattern or a font.
struct Owner {
    QPDFObjectHandle entries;
    std::set<std::pair<std::string, std::string>> drawn;  // as in AskedNames
    bool may_draw_all = false;
};

QPDFObjectHandle entries_of(QPDFObjectHandle object) {
    return object.isStream() ? object.getDict() : object;
}

// Goes through all that a page draws, as viewers do.
class Drawing {
  public:
    explicit Drawing(ReadContents& known) : known_(known) {}

    // The page comes first. It may draw all when its content is longer than `most_read`.
    std::vector<Owner> read(QPDFObjectHandle page, std::size_t most_read = 1 << 28) {
        owners_.push_back({page, {}});
        const auto [entry, is_new] = known_.pages.try_emplace(content_ids(page));
        if (is_new) entry->second = asked_by_page(page, most_read);
        follow(entry->second, 0);
        if (QPDFObjectHandle annotations = page.getKey("/Annots"); annotations.isArray()) {
            for (const QPDFObjectHandle& annotation : annotations.getArrayAsVector())
                draw_annotation(annotation);
        }
        follow_open();
        for (std::size_t known = 0; known != drawn_.size();) {
            known = drawn_.size();
            find_missing();
            follow_open();
        }
        return std::move(owners_);
    }

  private:
    void follow_open() {
        while (!open_.empty()) {
            const auto [stream, owner] = open_.back();
            open_.pop_back();
            follow(asked_by_stream(stream), owner);
        }
    }

    const AskedNames& asked_by_stream(QPDFObjectHandle stream) {
        const auto [entry, is_new] = known_.forms.try_emplace(id_of(stream));
        if (!is_new) return entry->second;
        Bytes data;
        const bool is_whole = append_decoded_data(data, stream);
        entry->second = asked_by(as_text(data));
        entry->second.is_whole &= is_whole;
        return entry->second;
    }

    void follow(const AskedNames& asked, std::size_t owner) {
        constexpr std::size_t most_drawings = 100'000;  // in files made to have no end
        if (!asked.is_whole || drawn_.size() > most_drawings) {
            owners_[owner].may_draw_all = owners_[0].may_draw_all = true;
        }
        for (const auto& name : asked.names) {
            if (!use(name, owner)) missing_.insert(name);
        }
    }

    bool use(const std::pair<std::string, std::string>& name, std::size_t owner) {
        ShortReading::count(50);  // names can be made to be looked for again and again
        const auto& [group, key] = name;
        QPDFObjectHandle resources = owners_[owner].entries.getKey("/Resources");
        QPDFObjectHandle object = entry_of(entry_of(resources, group), key);
        if (object.isNull()) return false;
        if (owners_[owner].drawn.insert(name).second) draw(group, object, owner);
        return true;
    }

    // What its own resources lack, a form finds among those of the page, or of the form that draws
    // it, as viewers see fit.
    void find_missing() {
        for (const auto& name : std::set(missing_)) {
            for (std::size_t owner = 0; owner < owners_.size(); ++owner)
                use(name, owner);
        }
    }

    void draw(const std::string& group, QPDFObjectHandle object, std::size_t owner) {
        if (group == "/XObject" || group == "/Pattern") {
            draw_form(object, owner);
        } else if (group == "/Font") {
            draw_letters(object, owner);
        }
        // Shading patterns have settings as well.
        QPDFObjectHandle settings = group == "/Pattern" ? entry_of(object, "/ExtGState") : object;
        if (group != "/ExtGState" && group != "/Pattern") return;
        draw_form(entry_of(entry_of(settings, "/SMask"), "/G"), owner);
        QPDFObjectHandle font = entry_of(settings, "/Font");
        if (font.isArray() && font.getArrayNItems() > 0) draw_letters(font.getArrayItem(0), owner);
    }

    void draw_form(QPDFObjectHandle form, std::size_t owner) {
        if (!form.isStream() || form.getDict().getKey("/Subtype").isNameAndEquals("/Image")) return;
        draw_with(form, owner_of(form, owner));
    }

    // Those of some fonts are drawn like forms.
    void draw_letters(QPDFObjectHandle font, std::size_t owner) {
        QPDFObjectHandle letters = entry_of(font, "/CharProcs");
        if (!letters.isDictionary()) return;
        const std::size_t own = owner_of(font, owner);
        for (const auto& [name, letter] : letters.getDictAsMap())
            if (QPDFObjectHandle(letter).isStream()) draw_with(letter, own);
    }

    void draw_annotation(QPDFObjectHandle annotation) {
        QPDFObjectHandle icons = entry_of(annotation, "/MK");
        for (const char* key : {"/I", "/RI", "/IX"})
            draw_form(entry_of(icons, key), 0);
        QPDFObjectHandle looks = entry_of(annotation, "/AP");
        if (!looks.isDictionary()) return;
        for (const auto& [key, look] : looks.getDictAsMap()) {
            if (!QPDFObjectHandle(look).isDictionary()) {
                draw_look(look);
                continue;
            }
            for (const auto& [state, one] : QPDFObjectHandle(look).getDictAsMap())
                draw_look(one);
        }
    }

    // Programs write new text with the fonts that are there.
    void draw_look(QPDFObjectHandle look) {
        if (!look.isStream()) return;
        draw_form(look, 0);
        QPDFObjectHandle fonts = entry_of(look.getDict().getKey("/Resources"), "/Font");
        if (!fonts.isDictionary()) return;
        for (const std::string& name : fonts.getKeys())
            owners_[owner_of(look, 0)].drawn.emplace("/Font", name);
    }

    // Without resources of its own a drawing uses those of whoever draws it.
    std::size_t owner_of(QPDFObjectHandle object, std::size_t drawer) {
        QPDFObjectHandle entries = entries_of(object);
        if (!entries.getKey("/Resources").isDictionary()) return drawer;
        if (!object.isIndirect()) {
            owners_.push_back({entries, {}});
            return owners_.size() - 1;
        }
        const auto [entry, is_new] = places_.try_emplace(id_of(object), owners_.size());
        if (is_new) owners_.push_back({entries, {}});
        return entry->second;
    }

    void draw_with(QPDFObjectHandle stream, std::size_t owner) {
        if (drawn_.emplace(id_of(stream), owner).second) open_.emplace_back(stream, owner);
    }

    ReadContents& known_;
    std::vector<Owner> owners_;
    std::map<ObjectId, std::size_t> places_;  // of the owners that are objects
    std::set<std::pair<std::string, std::string>> missing_;
    std::set<std::pair<ObjectId, std::size_t>> drawn_;
    std::vector<std::pair<QPDFObjectHandle, std::size_t>> open_;
};

// Names that every drawing uses without asking.
bool is_always_used(const std::string& group, const std::string& name) {
    return group == "/ColorSpace" && name.starts_with("/Default");
}

}  // namespace

void DrawnResources::read_ahead(const std::vector<QPDFObjectHandle>& pages,
                                std::recursive_mutex& turn) {
    std::vector<std::pair<QPDFObjectHandle, AskedNames*>> unread;  // with a page that has it
    {
        const std::lock_guard lock(turn);
        for (const QPDFObjectHandle& page : pages) {
            if (done_.contains(id_of(page))) continue;
            const auto [entry, is_new] = known_.pages.try_emplace(content_ids(page));
            if (is_new) unread.emplace_back(page, &entry->second);
        }
    }
    if (unread.empty()) return;
    std::vector<std::optional<Document>> copies(worker_count());
    ShortReading* const reading = ShortReading::current();
    run_parallel(unread.size(), [&](std::size_t i, std::size_t worker) {
        const ShortReading::Help help(reading);
        if (!copies[worker]) copies[worker] = Document::create_empty();
        auto [page, content] = unread[i];
        QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
        {
            const std::lock_guard lock(turn);
            ObjectImport import(
                *copies[worker], [](ObjectId) { return false; }, &turn);
            copy.replaceKey("/Contents", import.copy(page.getKey("/Contents")));
            import.finish();
        }
        *content = asked_by_page(copy, most_looked_through);
    });
}

void DrawnResources::keep_only_drawn(const Document& document, QPDFObjectHandle page) {
    if (!done_.insert(id_of(page)).second) return;
    for (Owner& owner : Drawing(known_).read(page, most_looked_through)) {
        QPDFObjectHandle resources = owner.entries.getKey("/Resources");
        if (owner.may_draw_all || !resources.isDictionary()) continue;
        QPDFObjectHandle remaining = QPDFObjectHandle::newDictionary();
        bool is_less = false;
        for (const auto& [group, entries] : resources.getDictAsMap()) {
            if (!QPDFObjectHandle(entries).isDictionary()) {
                remaining.replaceKey(group, entries);
                continue;
            }
            QPDFObjectHandle drawn = QPDFObjectHandle::newDictionary();
            for (const auto& [name, object] : QPDFObjectHandle(entries).getDictAsMap()) {
                if (is_always_used(group, name) || owner.drawn.contains({group, name})) {
                    drawn.replaceKey(name, object);
                } else {
                    is_less = true;
                }
            }
            if (!drawn.getKeys().empty()) remaining.replaceKey(group, drawn);
        }
        if (!is_less) continue;
        // Most pages of a book draw with the same few fonts.
        QPDFObjectHandle& shared = lists_[remaining.unparse()];
        if (!shared.isInitialized()) shared = document.qpdf().makeIndirectObject(remaining);
        owner.entries.replaceKey("/Resources", shared);
    }
}

namespace {

// All lists of resources that pages and their notes can draw with, those of their forms included.
std::vector<QPDFObjectHandle> lists_of(const std::vector<QPDFObjectHandle>& pages) {
    std::vector<QPDFObjectHandle> lists;
    std::vector<QPDFObjectHandle> open;
    const auto add_list = [&](QPDFObjectHandle holder) {
        QPDFObjectHandle list = entry_of(holder, "/Resources");
        if (!list.isDictionary()) return;
        lists.push_back(list);
        open.push_back(list);
    };
    ObjectSet entered;
    for (const QPDFObjectHandle& page : pages) {
        add_list(page);
        for (const QPDFObjectHandle& annotation : values_under(page, "/Annots"))
            open.push_back(entry_of(annotation, "/AP"));
        while (!open.empty()) {
            const QPDFObjectHandle object = open.back();
            open.pop_back();
            if (object.isIndirect() && !entered.insert(id_of(object)).second) continue;
            add_list(entries_of(object));
            for (const QPDFObjectHandle& value : values_of(object))
                open.push_back(value);
        }
    }
    return lists;
}

struct Resource {
    const std::string& group;
    QPDFObjectHandle names;  // of the group
    const std::string& name;
    QPDFObjectHandle object;
};

template <typename See>
void for_each_resource(QPDFObjectHandle list, See see) {
    for (const auto& [group, names] : list.getDictAsMap()) {
        if (!QPDFObjectHandle(names).isDictionary()) continue;
        for (const auto& [name, object] : QPDFObjectHandle(names).getDictAsMap())
            see(Resource{group, names, name, object});
    }
}

// Things that stand in a list itself become objects, so that they are known again in others.
ObjectSet drawn_objects(const std::vector<Owner>& owners) {
    ObjectSet objects;
    for (Owner owner : owners) {
        for (const auto& [group, name] : owner.drawn) {
            QPDFObjectHandle names = entry_of(owner.entries.getKey("/Resources"), group);
            QPDFObjectHandle object = entry_of(names, name);
            if (!object.isIndirect() && (object.isDictionary() || object.isArray())) {
                object = owner.entries.getOwningQPDF()->makeIndirectObject(object);
                names.replaceKey(name, object);
            }
            objects.insert(id_of(object));
        }
    }
    return objects;
}

}  // namespace

void drop_resources_of(const std::vector<QPDFObjectHandle>& removed,
                       const std::vector<QPDFObjectHandle>& kept) {
    ReadContents known;
    ObjectSet drawn_by_removed;
    for (const QPDFObjectHandle& page : removed)
        drawn_by_removed.merge(drawn_objects(Drawing(known).read(page)));

    // Only what others name would stay in the file.
    const std::vector<QPDFObjectHandle> lists = lists_of(kept);
    ObjectSet doomed;
    ObjectSet always_used;
    for (const QPDFObjectHandle& list : lists) {
        for_each_resource(list, [&](const Resource& resource) {
            const ObjectId id = id_of(resource.object);
            if (drawn_by_removed.contains(id)) doomed.insert(id);
            if (is_always_used(resource.group, resource.name)) always_used.insert(id);
        });
    }
    always_used.insert(ObjectId{});  // plain values
    for (const ObjectId& id : always_used)
        doomed.erase(id);
    for (auto page = kept.begin(); page != kept.end() && !doomed.empty(); ++page) {
        const std::vector<Owner> owners = Drawing(known).read(*page);
        if (std::ranges::any_of(owners, &Owner::may_draw_all)) return;
        for (const ObjectId& id : drawn_objects(owners))
            doomed.erase(id);
    }
    if (doomed.empty()) return;
    for (const QPDFObjectHandle& list : lists) {
        for_each_resource(list, [&](Resource resource) {
            if (doomed.contains(id_of(resource.object))) resource.names.removeKey(resource.name);
        });
    }
}

}  // namespace orvan::pdfobj
