#include "drawn_resources.h"

#include <tuple>

#include "../content_stream.h"
#include "../operand.h"
#include "../resources.h"
#include "../stream_data.h"
#include "base/short_reading.h"
#include "dictionary_parts.h"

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
    explicit Drawing(std::map<ObjectId, AskedNames>& known) : known_(known) {}

    // The page comes first. It may draw all when its content is longer than `most_read`.
    std::vector<Owner> read(QPDFObjectHandle page, std::size_t most_read = 1 << 28) {
        owners_.push_back({page, {}});
        const PageContent content = page_content(page, most_read);
        AskedNames asked = asked_by(content.text);
        asked.is_whole &= content.whole;
        follow(asked, 0);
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
        const auto [entry, is_new] = known_.try_emplace(id_of(stream));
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

    std::map<ObjectId, AskedNames>& known_;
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

// Where the names of one group are listed: the object that holds them, which pages may share.
ObjectId list_of(QPDFObjectHandle holder, const std::string& group) {
    QPDFObjectHandle resources = holder.getKey("/Resources");
    const ObjectId id = id_of(entry_of(resources, group));
    return id.number != 0 ? id : id_of(resources);
}

}  // namespace

void drop_resources_of(const std::vector<QPDFObjectHandle>& removed,
                       const std::vector<QPDFObjectHandle>& kept) {
    ObjectSet staying_lists;
    for (QPDFObjectHandle page : kept) {
        QPDFObjectHandle resources = page.getKey("/Resources");
        if (!resources.isDictionary()) continue;
        for (const std::string& group : resources.getKeys())
            staying_lists.insert(list_of(page, group));
    }
    staying_lists.erase(ObjectId{});

    std::map<ObjectId, AskedNames> known;
    using Entry = std::tuple<ObjectId, std::string, std::string>;  // list, group, name
    std::map<Entry, QPDFObjectHandle> doomed;                      // with the group's names
    for (const QPDFObjectHandle& page : removed) {
        for (Owner& owner : Drawing(known).read(page)) {
            for (const auto& [group, name] : owner.drawn) {
                const ObjectId list = list_of(owner.entries, group);
                if (!staying_lists.contains(list) || is_always_used(group, name)) continue;
                doomed.emplace(Entry{list, group, name},
                               owner.entries.getKey("/Resources").getKey(group));
            }
        }
    }
    for (auto page = kept.begin(); page != kept.end() && !doomed.empty(); ++page) {
        for (Owner& owner : Drawing(known).read(*page)) {
            if (owner.may_draw_all) return;
            for (const auto& [group, name] : owner.drawn)
                doomed.erase({list_of(owner.entries, group), group, name});
        }
    }
    for (auto& [entry, names] : doomed)
        names.removeKey(std::get<2>(entry));
}

}  // namespace orvan::pdfobj
