/*
 * Renames what a PDF calls its form fields, the states of its tick boxes, its text styles and its
 * inks, with a callback that answers the new names. Fields are renamed level by level through
 * their tree. For the rest, a NewNames remembers the answer for an old name, so that places which
 * refer to one another by that name still agree afterwards. One NewNames therefore has to serve a
 * whole walk over the objects of the document.
 */
#include "form_names.h"

#include <map>
#include <set>

#include "base/word_list.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/form_fields.h"

namespace orvan::redact {

namespace {

void change_field_names(QPDFObjectHandle top, const ChangeText& change) {
    const std::vector<pdfobj::FieldNode> fields = pdfobj::read_field_tree(top);
    // Names are kept apart by parent, since fields under different parents may share one. A field
    // without a parent has its siblings in the array at the top, any other in the /Kids of its
    // parent. What a level has is read at its first change and used again for later ones.
    std::map<std::optional<std::size_t>, pdfobj::FieldNames> levels;
    for (const pdfobj::FieldNode& field : fields) {
        // A node without /T has no name of its own, as is usual for the mere widgets of a field.
        if (pdfobj::entry_of(field.object, "/T").isNull()) continue;
        const auto name = change(pdfobj::field_name(field.object));
        if (!name) continue;
        auto level = levels.find(field.parent);
        if (level == levels.end()) {
            QPDFObjectHandle siblings =
                field.parent ? pdfobj::entry_of(fields[*field.parent].object, "/Kids") : top;
            level = levels.emplace(field.parent, siblings).first;
        }
        pdfobj::set_field_name(field.object, level->second.take(*name));
    }
}

// New names by the old ones, of which no two are the same.
class NewNames {
  public:
    explicit NewNames(const ChangeText& change) : change_(change) {}

    const std::string& of(const std::string& old) {
        // The old name stands for itself unless the callback answers, and the callback is asked
        // once for it, however many places use it. If /A and /B are both to become /X, the second
        // one gets /X_. The reference stays valid while the map grows.
        const auto [entry, is_new] = names_.emplace(old, old);
        const auto other = is_new ? change_(old) : std::nullopt;
        if (other) {
            entry->second = *other;
            while (!taken_.insert(entry->second).second)
                entry->second += '_';
        }
        return entry->second;
    }

    void change_entry(QPDFObjectHandle holder, const std::string& key) {
        QPDFObjectHandle value = holder.getKey(key);
        // A value may also be a text or a list, which stays.
        if (!value.isName()) return;
        const std::string& name = of(value.getName());
        if (name != value.getName()) holder.replaceKey(key, QPDFObjectHandle::newName(name));
    }

    void change_keys(QPDFObjectHandle entries) {
        if (!entries.isDictionary()) return;
        // This loops over a copy, so that keys can be taken out of the dictionary meanwhile.
        for (const auto& [old, value] : entries.getDictAsMap()) {
            const std::string& name = of(old);
            if (name == old) continue;
            entries.removeKey(old);
            entries.replaceKey(name, value);
        }
    }

  private:
    const ChangeText& change_;
    std::map<std::string, std::string> names_;
    std::set<std::string> taken_;
};

// "[/Separation /Red ...]", "[/DeviceN [/Red /Blue] ...]"
void change_inks(QPDFObjectHandle space, NewNames& names) {
    if (!space.isArray() || space.getArrayNItems() < 2) return;
    QPDFObjectHandle family = space.getArrayItem(0), inks = space.getArrayItem(1);
    const auto changed = [&](QPDFObjectHandle ink) {
        return ink.isName() ? QPDFObjectHandle::newName(names.of(ink.getName())) : ink;
    };
    if (family.isNameAndEquals("/Separation")) space.setArrayItem(1, changed(inks));
    if (!family.isNameAndEquals("/DeviceN") || !inks.isArray()) return;
    for (int i = 0; i < inks.getArrayNItems(); ++i)
        inks.setArrayItem(i, changed(inks.getArrayItem(i)));
    if (space.getArrayNItems() > 4)
        names.change_keys(pdfobj::entry_of(space.getArrayItem(4), "/Colorants"));
}

}  // namespace

void change_form_names(const pdfobj::Document& document, const ChangeText& change) {
    QPDFObjectHandle form = pdfobj::entry_of(document.catalog(), "/AcroForm");
    change_field_names(pdfobj::entry_of(form, "/Fields"), change);
    // PDF itself gives the name /Off to a box without a tick.
    const ChangeText change_state = [&](const std::string& state) {
        return state == "/Off" ? std::nullopt : change(state);
    };
    NewNames states(change_state);
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        const bool is_field =
            object.isDictionary() && (object.hasKey("/FT") || object.hasKey("/AS"));
        if (!is_field) continue;
        // These entries name a key of the appearances below. Both go through the same NewNames, or
        // a box would find no picture for its state.
        for (const char* key : {"/AS", "/V", "/DV"})
            states.change_entry(object, key);
        for (const char* key : {"/N", "/R", "/D"})
            states.change_keys(pdfobj::entry_of(object.getKey("/AP"), key));
    }
}

void change_style_names(const pdfobj::Document& document, const ChangeText& change) {
    QPDFObjectHandle structure = document.catalog().getKey("/StructTreeRoot");
    QPDFObjectHandle roles = pdfobj::entry_of(structure, "/RoleMap");
    const std::set<std::string> own =
        roles.isDictionary() ? roles.getKeys() : std::set<std::string>();
    const ChangeText change_own = [&](const std::string& style) {
        return own.contains(style) ? change(style) : std::nullopt;
    };
    const ChangeText change_ink = [&](const std::string& ink) {
        return has_word("/All /None /Cyan /Magenta /Yellow /Black", ink) ? std::nullopt
                                                                         : change(ink);
    };
    NewNames styles(change_own), inks(change_ink);
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        pdfobj::for_each_part(object, [&](QPDFObjectHandle part) {
            change_inks(part, inks);
            // In other dictionaries /S means other things, such as the kind of an action. An
            // element of the structure also has its parent in /P.
            if (!own.empty() && part.isDictionary() && part.hasKey("/P"))
                styles.change_entry(part, "/S");
        });
    }
    if (own.empty()) return;
    // Keys first, then values, as a style may stand for another one of the document: with /Offer
    // for /Lead and /Lead for /P, the key and the value /Lead get the same new name, and /P stays.
    styles.change_keys(roles);
    for (const std::string& role : roles.getKeys())
        styles.change_entry(roles, role);
}

}  // namespace orvan::redact
