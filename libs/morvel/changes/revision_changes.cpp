#include "revision_changes.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "../core/errors.h"
#include "annotation_changes.h"
#include "drawn_fields.h"
#include "field_value.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "stated_properties.h"
#include "tag_numbers.h"

namespace morvel {

using orvan::pdfobj::id_of;
using orvan::pdfobj::inherited;
using orvan::pdfobj::number_of;
using orvan::pdfobj::ObjectId;

namespace {

// Honest files stay far below; a small hostile one could otherwise cost hours.
constexpr std::size_t most_things = 5'000'000;

struct Spot {
    Place place = Place::Fixed;
    ObjectId field = {};  // to which the look or value belongs
    auto operator<=>(const Spot&) const = default;
};

struct Thing {
    ObjectId id;
    Spot spot;
    auto operator<=>(const Thing&) const = default;
};

using Entries = std::map<std::string, QPDFObjectHandle>;

// What pages take from their parents where they have none of their own. Some writers give it to
// the page itself. What fields and notes take over, viewers know in different ways.
bool is_inherited_by_pages(const std::string& key) {
    static const std::set<std::string> keys{"/Resources", "/MediaBox", "/CropBox", "/Rotate"};
    return keys.contains(key);
}

bool is_same_item(QPDFObjectHandle a, QPDFObjectHandle b) {
    if (a.isIndirect() || b.isIndirect()) return id_of(a) == id_of(b);
    return a.unparse() == b.unparse();
}

std::vector<QPDFObjectHandle> items_of(QPDFObjectHandle value) {
    if (value.isArray()) return value.getArrayAsVector();
    if (value.isNull()) return {};
    return {value};
}

bool is_font_list(QPDFObjectHandle object) {
    return object.isDictionary() && !object.getKeys().empty() &&
           std::ranges::all_of(object.getDictAsMap(),
                               [](auto entry) { return entry.second.isDictionaryOfType("/Font"); });
}

bool is_about_tags(Place place) {
    return place == Place::Tags || place == Place::TagNumbers;
}

// Programs keep boxes and colours as 32-bit numbers, and write as many digits as they like. Else
// 0.5 is 0.50 to everybody, but 2 is not 2.0: some take only whole numbers for a flag.
bool is_same_value(QPDFObjectHandle a, QPDFObjectHandle b, Place place) {
    if (place == Place::Measures && a.isNumber() && b.isNumber())
        return static_cast<float>(*number_of(a)) == static_cast<float>(*number_of(b));
    if (a.isReal() && b.isReal()) return number_of(a) == number_of(b);
    return a.getTypeCode() == b.getTypeCode() && a.unparseResolved() == b.unparseResolved();
}

class Walk {
  public:
    Walk(const ParsedRevision& before, const ParsedRevision& after, RevisionInfo& info)
        : before_(before),
          after_(after),
          changed_(before.stored.changed_in(after.stored)),
          info_(info),
          annotations_(info, before.document, after.document) {}

    void run() {
        start();
        while (info_.changes_allowed && take_step()) {
        }
        if (!info_.changes_allowed) return;
        if (are_values_drawn_otherwise(before_.document, after_.document)) {
            info_.object_to("fields show their values in another way");
        }
        if (is_new_font_drawn()) info_.object_to("a font came for what had none");
        std::vector<ObjectId> annotations;
        for (const Thing& thing : met_) {
            if (thing.spot.place == Place::Annotation) annotations.push_back(thing.id);
        }
        annotations_.finish(annotations);
        find_revived_objects();
        if (info_.changes_allowed) annotations_.note_drawn_pages();
    }

  private:
    bool is_changed(std::uint32_t number) const {
        return std::ranges::binary_search(changed_, number);
    }

    void start() {
        QPDFObjectHandle before = before_.document.trailer();
        QPDFObjectHandle after = after_.document.trailer();
        // They decide how every string and stream is decrypted.
        const auto key_of = [](QPDFObjectHandle trailer) {
            QPDFObjectHandle encryption = trailer.getKey("/Encrypt"), id = trailer.getKey("/ID");
            if (encryption.isNull()) return std::string();
            return encryption.unparseResolved() +
                   (id.isArray() ? id.getArrayItem(0).unparse() : "");
        };
        if (key_of(before) != key_of(after)) info_.object_to("the encryption was changed");
        if (!std::ranges::includes(stated_properties(before_.document),
                                   stated_properties(after_.document))) {
            info_.object_to("the document's title or author was changed");
        }
        const QPDFObjectHandle catalog = after_.document.catalog();  // may have got a new number
        meet({id_of(catalog), {Place::Catalog}});
        things_.clear();
        compare_values(before_.document.catalog(), catalog, {Place::Catalog});
        for (const std::uint32_t number : before_.stored.holders()) {
            if (!is_changed(number)) meet({{number, 0}, {Place::Fixed}});
        }
    }

    bool take_step() {
        for (std::vector<std::uint32_t>* rest : {&things_, &fixed_, &links_}) {
            if (rest->empty()) continue;
            current_ = rest->back();
            rest->pop_back();
            visit(Thing(met_[current_]));
            return true;
        }
        return false;
    }

    void meet(const Thing& thing) {
        if (thing.spot.place == Place::Destination) return;
        const auto [known, is_new] =
            numbers_.try_emplace(thing, static_cast<std::uint32_t>(met_.size()));
        if (!is_new) return;
        if (met_.size() == most_things) throw CoreError::invalid_structure("too many objects");
        met_.push_back(thing);
        holders_.push_back(current_);
        const Place place = thing.spot.place;
        const bool is_link = place == Place::Link;
        (is_link ? links_ : place == Place::Fixed ? fixed_ : things_).push_back(known->second);
        if (place < Place::FieldLook) places_.try_emplace(thing.id, place);
    }

    void visit(const Thing& thing) {
        const auto& [id, spot] = thing;
        const bool is_link = spot.place == Place::Link;
        if (is_link || spot.place == Place::Fixed) {
            const auto own = places_.find(id);  // where it is judged
            if (own != places_.end() && (is_link || own->second == Place::PageTree)) return;
        }
        if (is_link) return meet({id, {Place::Fixed}});
        if (!is_changed(id.number)) return follow_unchanged(thing);
        if (spot.place == Place::Annotation && info_.comments.contains(id)) {
            return annotations_.may_correct(id) ? void() : differ(spot);
        }
        const auto before = read(before_, id), after = read(after_, id);
        if (!before || !after) return differ(spot);
        compare_values(*before, *after, spot);
    }

    void follow_unchanged(const Thing& thing) {
        QPDFObjectHandle object = before_.document.object(thing.id);
        if (object.isNull()) {
            // It can have run beyond the end of the earlier revision.
            if (after_.document.object(thing.id).isNull()) return;
            return info_.object_to("object " + std::to_string(thing.id.number) +
                                   " has become readable");
        }
        const ObjectId field = thing.spot.place == Place::Annotation ? thing.id : thing.spot.field;
        std::vector<Reference> references;
        add_references(object, thing.spot.place, references);
        for (const Reference& reference : references) {
            const bool is_look = reference.place == Place::FieldLook;
            meet({reference.target, {reference.place, is_look ? field : ObjectId()}});
        }
    }

    // None for what readers may read in different ways: many look only at the number of a
    // reference, not at its generation.
    std::optional<QPDFObjectHandle> read(const ParsedRevision& revision, ObjectId id) {
        const auto listed = revision.stored.find(id.number);
        if (listed.empty()) return QPDFObjectHandle::newNull();
        if (listed.size() > 1 || listed[0].generation != id.generation) return std::nullopt;
        QPDFObjectHandle object = revision.document.object(id);
        if (object.isNull()) return std::nullopt;
        return object;
    }

    void compare(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& spot) {
        if (spot.place == Place::Free) return;
        if (before.isIndirect() && after.isIndirect() && id_of(before) == id_of(after)) {
            return meet({id_of(before), spot});
        }
        // Some readers know things by their number, and some want a value to stand where it is
        // used. Only lists may move, and the form, which many writers keep in the catalog.
        const bool may_move = spot.place == Place::Annotations || spot.place == Place::Form ||
                              is_about_tags(spot.place);
        if ((before.isIndirect() || after.isIndirect()) && !may_move && !before.isNull() &&
            !after.isNull()) {
            return differ(spot);
        }
        const auto resolve = [&](const ParsedRevision& revision, QPDFObjectHandle& value) {
            if (!value.isIndirect()) return true;
            const auto object = read(revision, id_of(value));
            if (object) value = *object;
            return object.has_value();
        };
        if (!resolve(before_, before) || !resolve(after_, after)) return differ(spot);
        compare_values(before, after, spot);
    }

    void compare_values(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& spot) {
        if (spot.place == Place::TagNumbers &&
            before.unparseResolved() != after.unparseResolved()) {
            return are_tags_kept() ? void() : differ(spot);
        }
        if (spot.place == Place::Annotations ||
            (spot.place == Place::Tags && annotations_.revision_is_signed() &&
             (before.isArray() || after.isArray()))) {
            return compare_lists(before, after, spot);
        }
        if (spot.place == Place::Form && before.isNull() && after.isDictionary()) {
            before = QPDFObjectHandle::newDictionary();
        }
        if (before.isDictionary() && after.isDictionary()) {
            return compare_dictionaries(before, after, spot);
        }
        if (before.isStream() && after.isStream()) {
            orvan::Bytes old_data, new_data;
            orvan::pdfobj::append_stored_data(old_data, before);
            orvan::pdfobj::append_stored_data(new_data, after);
            if (old_data != new_data) return differ(spot);
            return compare_dictionaries(before.getDict(), after.getDict(), spot);
        }
        if (!before.isArray() || !after.isArray()) {
            return is_same_value(before, after, spot.place) ? void() : differ(spot);
        }
        auto old_items = before.getArrayAsVector(), new_items = after.getArrayAsVector();
        if (old_items.size() != new_items.size()) return differ(spot);
        for (std::size_t i = 0; i < old_items.size(); ++i)
            compare(old_items[i], new_items[i],
                    {place_of_item(spot.place, old_items, i), spot.field});
    }

    // All of the earlier items stay, in their order; what comes between them has to be allowed.
    void compare_lists(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& spot) {
        auto old_items = items_of(before);
        const auto new_items = items_of(after);
        std::erase_if(old_items, [&](const QPDFObjectHandle& item) {
            return spot.place == Place::Annotations && info_.comments.contains(id_of(item)) &&
                   std::ranges::none_of(
                       new_items,
                       [&](const QPDFObjectHandle& other) { return is_same_item(item, other); }) &&
                   annotations_.may_correct(id_of(item));
        });
        auto next = old_items.begin();
        for (const QPDFObjectHandle& item : new_items) {
            if (next != old_items.end() && is_same_item(*next, item)) {
                compare(*next++, item, {place_of_item(spot.place, {&item, 1}, 0), spot.field});
            } else if (spot.place == Place::Annotations) {
                if (!annotations_.may_add(item)) return differ(spot);
            } else if (spot.place == Place::Tags && !is_tag_of_field(item)) {
                return differ(spot);
            }
        }
        if (next != old_items.end()) differ(spot);
    }

    void compare_dictionaries(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& spot) {
        const Entries old_entries = before.getDictAsMap(), new_entries = after.getDictAsMap();
        const ObjectId own_field = spot.place == Place::Annotation ? id_of(before) : spot.field;
        Entries all = old_entries;
        all.insert(new_entries.begin(), new_entries.end());
        for (const auto& [key, any_value] : all) {
            const auto find = [&](const Entries& entries, QPDFObjectHandle holder) {
                const auto entry = entries.find(key);
                if (entry != entries.end()) return entry->second;
                return spot.place == Place::PageTree && is_inherited_by_pages(key)
                           ? inherited(holder, key)
                           : QPDFObjectHandle::newNull();
            };
            QPDFObjectHandle old_value = find(old_entries, before);
            QPDFObjectHandle new_value = find(new_entries, after);
            if (may_change_entry(key, before, after, spot)) continue;
            const Place place = place_of_entry(spot.place, key, before, old_value);
            compare(old_value, new_value,
                    {place, place == Place::FieldLook ? own_field : ObjectId()});
        }
    }

    bool may_change_entry(const std::string& key, QPDFObjectHandle before, QPDFObjectHandle after,
                          const Spot& spot) {
        QPDFObjectHandle former = before.getKey(key), present = after.getKey(key);
        switch (spot.place) {
            case Place::Catalog:
                // It has no streams but the metadata: one that takes the number of what was never
                // there, such as bookmarks, is still nothing to readers.
                return former.isNull() && present.isStream() &&
                       present.getDict().getKeys() == std::set<std::string>{"/Length"};
            case Place::PageTree:
                return key == "/StructParents" && has_other_tag_number(former, present);
            case Place::Annotation:
                return (key == "/StructParent" && has_other_tag_number(former, present)) ||
                       annotations_.may_change_entry(key, before, after);
            case Place::Form:
                return may_change_form_entry(key, former, present);
            case Place::FormResources:
                return former.isNull() &&
                       place_of_entry(spot.place, key, before, former) == Place::FormFonts;
            case Place::FormFonts:
                return former.isNull();
            case Place::Drawing:
            case Place::FieldLook:
                if (!former.isNull() || !is_font_list(before) || !is_font_list(after)) return false;
                new_fonts_.insert(key);
                return true;
            case Place::Tags:
                return annotations_.revision_is_signed() && key == "/ParentTreeNextKey";
            default:
                return false;
        }
    }

    // Pages can share their list of fonts with the form, where signers put their own.
    bool is_new_font_drawn() {
        if (new_fonts_.empty()) return false;
        return std::ranges::any_of(met_, [&](const Thing& thing) {
            bool is_drawn = false;
            orvan::pdfobj::for_each_operation(
                drawing_text(before_.document.object(thing.id), thing.spot.place),
                [&](const orvan::pdfobj::Operation& operation) {
                    is_drawn |= operation.name == "Tf" && !operation.operands.empty() &&
                                new_fonts_.contains(
                                    orvan::pdfobj::name_operand(operation.operands.front()));
                    return !is_drawn;
                });
            return is_drawn;
        });
    }

    bool has_other_tag_number(QPDFObjectHandle before, QPDFObjectHandle after) {
        return before.isInteger() && after.isInteger() &&
               before.getIntValue() != after.getIntValue() && are_tags_kept();
    }

    bool are_tags_kept() {
        if (!keeps_tags_) keeps_tags_ = morvel::are_tags_kept(before_.document, after_.document);
        return *keeps_tags_;
    }

    bool may_change_form_entry(const std::string& key, QPDFObjectHandle before,
                               QPDFObjectHandle after) {
        if (key == "/SigFlags" || (key == "/DR" && before.isNull())) return true;
        // How fields look that are filled in already is seen to by are_values_drawn_otherwise().
        const bool is_new_style = (key == "/DA" || key == "/Q") && before.isNull();
        // Fields that say other than they show would then show it.
        const bool draws_no_fields =
            key == "/NeedAppearances" && !(after.isBool() && after.getBoolValue());
        return (is_new_style || draws_no_fields || key == "/CO") &&
               annotations_.fill_in("the form was changed");
    }

    void differ(const Spot& spot) {
        if (spot.place == Place::FieldLook && annotations_.may_fill_in(spot.field)) return;
        info_.object_to(name_of(current_) + " was changed");
    }

    // As people know it: by the field or the page that it belongs to.
    std::string name_of(std::uint32_t thing) const {
        const std::string object = "object " + std::to_string(met_[thing].id.number);
        std::string part;
        for (; thing != 0; thing = holders_[thing]) {
            const auto& [id, spot] = met_[thing];
            if (spot.place == Place::Annotation && part.empty()) {
                const std::string field = field_name(before_.document.object(id));
                if (!field.empty()) return "the field " + quoted_name(field);
                part = "a note on ";
            }
            if (spot.place != Place::PageTree) continue;
            const auto pages = orvan::pdfobj::read_pages(before_.document);
            const auto page = std::ranges::find(
                pages, id, [](const QPDFObjectHandle& candidate) { return id_of(candidate); });
            if (page == pages.end()) return "the list of pages";
            return part + "page " + std::to_string(page - pages.begin() + 1);
        }
        return object;
    }

    // From the update's objects to those that lay in the signed bytes and that nobody met there.
    void find_revived_objects() {
        std::unordered_set<std::uint32_t> known(changed_.begin(), changed_.end());
        for (const Thing& thing : met_)
            known.insert(thing.id.number);
        std::vector<std::uint32_t> open(changed_.begin(), changed_.end());
        std::vector<Reference> references;
        while (!open.empty()) {
            const auto listed = after_.stored.find(open.back());
            open.pop_back();
            references.clear();
            for (const StoredObject& object : listed) {
                add_references(after_.document.object({object.number, object.generation}),
                               Place::Drawing, references);
            }
            for (const Reference& reference : references) {
                const std::uint32_t number = reference.target.number;
                if (after_.stored.find(number).empty() || !known.insert(number).second) continue;
                info_.revived_objects.push_back(number);
                open.push_back(number);
            }
        }
    }

    const ParsedRevision& before_;
    const ParsedRevision& after_;
    const std::vector<std::uint32_t> changed_;  // by their numbers, ascending
    RevisionInfo& info_;
    AnnotationJudge annotations_;

    std::set<std::string> new_fonts_;
    std::optional<bool> keeps_tags_;  // once it was asked for
    std::vector<Thing> met_;
    std::vector<std::uint32_t> holders_;  // of each, the first that refers to it
    std::map<Thing, std::uint32_t> numbers_;
    std::uint32_t current_ = 0;
    // Still to be visited: links last, when everything that has a place of its own is known.
    std::vector<std::uint32_t> things_, fixed_, links_;
    std::map<ObjectId, Place> places_;  // of what has one of its own
};

}  // namespace

void judge_changes(const ParsedRevision& before, const ParsedRevision& after, RevisionInfo& info) {
    Walk(before, after, info).run();
}

}  // namespace morvel
