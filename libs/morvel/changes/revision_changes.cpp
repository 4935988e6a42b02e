#include <algorithm>
#include <set>
#include <unordered_set>

#include "../core/errors.h"
#include "annotation_changes.h"
#include "field_value.h"
#include "parts.h"
#include "pdfobj/object_comparison.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "revision_objects.h"
#include "whole_document.h"

namespace morvel {

using orvan::pdfobj::id_of;
using orvan::pdfobj::inherited;
using orvan::pdfobj::number_of;
using orvan::pdfobj::ObjectId;

namespace {

// Honest files stay far below; a small hostile one could otherwise cost hours.
constexpr std::size_t most_things = 5'000'000;
constexpr int deepest_move = 100;

struct Spot {
    Part part = Part::Other;
    ObjectId field = {};  // to which the look or value belongs
    auto operator<=>(const Spot&) const = default;
};

struct Thing {
    ObjectId id, later_id;  // in both revisions: some things may move
    Spot spot;
    auto operator<=>(const Thing&) const = default;
};

// Some readers know things by their number, and some want a value to stand where it is used. But
// lists may move, as may the form, which many writers keep in the catalog, and the names of what a
// page draws.
bool may_move(Part part) {
    static const std::set<Part> movable{Part::Annotations, Part::Form,       Part::Tags,
                                        Part::Tag,         Part::TagNumbers, Part::Resources};
    return movable.contains(part);
}

// Programs keep boxes and colours as 32-bit numbers, and write as many digits as they like. Else
// 0.5 is 0.50 to everybody, but 2 is not 2.0: some take only whole numbers for a flag.
bool is_same_value(QPDFObjectHandle a, QPDFObjectHandle b, Part part) {
    if (part == Part::Measures && a.isNumber() && b.isNumber())
        return static_cast<float>(*number_of(a)) == static_cast<float>(*number_of(b));
    if (a.isReal() && b.isReal()) return number_of(a) == number_of(b);
    return a.getTypeCode() == b.getTypeCode() && a.unparseResolved() == b.unparseResolved();
}

bool only_sets_flags(const std::string& key, QPDFObjectHandle before, QPDFObjectHandle after) {
    constexpr long long read_only = 0x40, locked = 0x80, locked_contents = 0x200;
    const long long flags = key == "/Ff" ? 1 : read_only | locked | locked_contents;
    if ((!before.isNull() && !before.isInteger()) || !after.isInteger()) return false;
    const long long former = before.isNull() ? 0 : before.getIntValue(), now = after.getIntValue();
    return (now & ~flags) == (former & ~flags) && (former & ~now) == 0;
}

// Without these nobody sees a page or follows a bookmark there. Programs that sign give the number
// of an object that was never there to a part of a font, to the form or to their field.
bool is_nothing(QPDFObjectHandle object, Part part) {
    static const std::set<std::string> telling{"/A",      "/AA",    "/Annots", "/Contents", "/D",
                                               "/Dest",   "/First", "/Kids",   "/Last",     "/Next",
                                               "/Parent", "/Prev",  "/S",      "/Title"};
    QPDFObjectHandle entries = orvan::pdfobj::entries_of(object);
    if (!entries.isDictionary() || (part != Part::Page && part != Part::Way))
        return object.isNull();
    return std::ranges::none_of(entries.getDictAsMap(), [&](const auto& entry) {
        return telling.contains(entry.first);  // also where nothing is yet
    });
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
        while (info_.objection.empty() && !open_.empty()) {
            current_ = open_.back();
            open_.pop_back();
            visit(Thing(met_[current_]));
        }
        if (!info_.objection.empty()) return;
        // Readers take for a page whatever is listed as one.
        if (orvan::pdfobj::read_pages(before_.document).size() !=
            orvan::pdfobj::read_pages(after_.document).size())
            info_.object_to("the list of pages was changed");
        if (are_values_drawn_otherwise(before_.document, after_.document)) {
            info_.object_to("fields show their values in another way");
        }
        if (is_new_font_drawn()) info_.object_to("a font came for what had none");
        std::vector<ObjectId> annotations;
        for (const Thing& thing : met_) {
            if (thing.spot.part == Part::Annotation) annotations.push_back(thing.id);
        }
        annotations_.finish(annotations);
        find_revived_objects();
    }

  private:
    void start() {
        // They decide how every string and stream is decrypted.
        const auto key_of = [](const orvan::pdfobj::Document& document) {
            QPDFObjectHandle trailer = document.trailer();
            QPDFObjectHandle encryption = trailer.getKey("/Encrypt"), id = trailer.getKey("/ID");
            if (encryption.isNull()) return std::string();
            return encryption.unparseResolved() +
                   (id.isArray() ? id.getArrayItem(0).unparse() : "");
        };
        if (key_of(before_.document) != key_of(after_.document))
            info_.object_to("the encryption was changed");
        if (stated_properties(before_.document) != stated_properties(after_.document))
            info_.object_to("the document's title, author or date was changed");
        // The catalog may have got a new number.
        QPDFObjectHandle former = before_.document.catalog(), present = after_.document.catalog();
        for (const QPDFObjectHandle& catalog : {present, former})
            meet({id_of(catalog), id_of(catalog), {Part::Catalog}});
        open_.clear();
        compare_values(former, present, {Part::Catalog});
        for (const std::uint32_t number : before_.stored.holders()) {
            if (!std::ranges::binary_search(changed_, number))
                meet({{number, 0}, {number, 0}, {Part::Other}});
        }
    }

    void meet(const Thing& thing) {
        const auto next = static_cast<std::uint32_t>(met_.size());
        if (!numbers_.try_emplace(thing, next).second) return;
        if (met_.size() == most_things) throw CoreError::invalid_structure("too many objects");
        met_.push_back(thing);
        holders_.push_back(current_);
        open_.push_back(next);
    }

    void visit(const Thing& thing) {
        const auto& [id, later_id, spot] = thing;
        // Looks and values belong to the field that holds them.
        const Spot own{spot.part, spot.part == Part::Annotation ? id : spot.field};
        if (id == later_id && !std::ranges::binary_search(changed_, id.number)) {
            QPDFObjectHandle object = before_.document.object(id);
            // It can have run beyond the end of the earlier revision.
            if (object.isNull() && !after_.document.object(id).isNull()) {
                info_.object_to("object " + std::to_string(id.number) + " has become readable");
            }
            return is_nothing(object, spot.part) ? void() : follow(object, own);
        }
        if (spot.part == Part::Annotation && info_.comments.contains(id) &&
            before_.document.object(id).unparseResolved() !=
                after_.document.object(id).unparseResolved())
            return annotations_.may_correct(id) ? void() : differ(spot);
        auto before = read(before_, id);
        const auto after = read(after_, later_id);
        if (!before || !after) return differ(spot);
        const bool is_still_nothing =
            is_nothing(*before, spot.part) && is_nothing(*after, spot.part);
        if (!is_still_nothing) compare_values(*before, *after, own);
    }

    static Spot spot_below(const Spot& holder, Part part) {
        return {part, part == Part::Look || part == Part::Value ? holder.field : ObjectId()};
    }

    // Everything that the signed value leads to.
    void follow(const QPDFObjectHandle& value, const Spot& spot) {
        std::vector<Reference> references;
        add_references(value, spot.part, references);
        for (const Reference& reference : references)
            meet({reference.target, reference.target, spot_below(spot, reference.part)});
    }

    // None for what readers read in different ways: many look only at a reference's first number.
    std::optional<QPDFObjectHandle> read(const ParsedRevision& revision, ObjectId id) {
        const auto listed = revision.stored.find(id.number);
        if (listed.empty()) return QPDFObjectHandle::newNull();
        if (listed.size() > 1 || listed[0].generation != id.generation) return std::nullopt;
        QPDFObjectHandle object = revision.document.object(id);
        if (object.isNull()) return std::nullopt;
        return object;
    }

    void compare(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& spot) {
        if (spot.part == Part::Free) return;
        if (before.isIndirect() && after.isIndirect() &&
            (id_of(before) == id_of(after) || may_move(spot.part)))
            return meet({id_of(before), id_of(after), spot});
        const bool has_moved = before.isIndirect() || after.isIndirect();
        if (has_moved && !may_move(spot.part) && !before.isNull() && !after.isNull())
            return differ(spot);
        const auto resolve = [&](const ParsedRevision& revision, QPDFObjectHandle value) {
            return value.isIndirect() ? read(revision, id_of(value)) : std::optional(value);
        };
        const auto former = resolve(before_, before), present = resolve(after_, after);
        if (!former || !present) return differ(spot);
        // References can lead in a ring, in which each revision has others.
        if (depth_ == deepest_move) throw CoreError::invalid_structure("objects hold each other");
        depth_ += has_moved;
        compare_values(*former, *present, spot);
        depth_ -= has_moved;
    }

    void compare_values(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& expected) {
        const bool is_list = before.isArray() || after.isArray();
        if (is_list && (expected.part == Part::Annotations || expected.part == Part::Tags))
            return compare_lists(before, after, expected);
        const Spot spot{seen_part(expected.part, before), expected.field};
        if (before.isDictionary() && after.isDictionary() && spot.part != Part::Look)
            return compare_dictionaries(before, after, spot);
        if (before.isStream() && after.isStream()) {
            const bool is_look = spot.part == Part::Look;
            if (!orvan::pdfobj::have_same_data(before, after) ||
                (is_look && before.getDict().unparse() != after.getDict().unparse()))
                return differ(spot);
            return compare_dictionaries(before.getDict(), after.getDict(),
                                        {is_look ? Part::Drawing : spot.part});
        }
        if (!before.isArray() || !after.isArray() || spot.part == Part::Look)
            return is_same_value(before, after, spot.part) ? follow(before, spot) : differ(spot);
        auto old_items = before.getArrayAsVector(), new_items = after.getArrayAsVector();
        if (old_items.size() != new_items.size()) return differ(spot);
        for (std::size_t i = 0; i < old_items.size(); ++i)
            compare(old_items[i], new_items[i], spot_below(spot, part_of_item(spot.part, i)));
    }

    // All of the earlier items stay, in their order; what comes between them has to be allowed.
    void compare_lists(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& spot) {
        const bool is_of_tags = spot.part == Part::Tags;
        auto old_items = orvan::pdfobj::items_of(before);
        const auto new_items = orvan::pdfobj::items_of(after);
        std::erase_if(old_items, [&](const QPDFObjectHandle& item) {
            return !is_of_tags && info_.comments.contains(id_of(item)) &&
                   std::ranges::find(new_items, id_of(item), id_of) == new_items.end() &&
                   annotations_.may_correct(id_of(item));
        });
        auto next = old_items.begin();
        for (const QPDFObjectHandle& item : new_items) {
            if (next != old_items.end() && id_of(*next) == id_of(item)) {
                compare(*next++, item, {part_of_item(spot.part, 0)});
            } else if (!(is_of_tags ? is_tag_of_field(item) : annotations_.may_add(item))) {
                return differ(spot);
            }
        }
        if (next != old_items.end()) differ(spot);
    }

    void compare_dictionaries(QPDFObjectHandle before, QPDFObjectHandle after, const Spot& spot) {
        // What pages take from their parents some writers give to the page itself. What fields and
        // notes take over, viewers know in different ways.
        std::map<std::string, QPDFObjectHandle> old_entries = before.getDictAsMap(),
                                                new_entries = after.getDictAsMap();
        if (spot.part == Part::Page) {
            for (const char* key : {"/Resources", "/MediaBox", "/CropBox", "/Rotate"}) {
                old_entries.try_emplace(key, inherited(before, key));
                new_entries.try_emplace(key, inherited(after, key));
            }
        }
        for (const auto& [key, value] : new_entries)
            old_entries.try_emplace(key, QPDFObjectHandle::newNull());
        for (auto& [key, old_value] : old_entries) {
            QPDFObjectHandle new_value =
                new_entries.try_emplace(key, QPDFObjectHandle::newNull()).first->second;
            const Step& step = step_to(spot.part, key);
            const Spot below = spot_below(spot, step.part);
            if (step.may == May::Begin && old_value.isNull() && new_value.isDictionary()) {
                QPDFObjectHandle empty = QPDFObjectHandle::newDictionary();
                empty.replaceKey("/Type", new_value.getKey("/Type"));
                compare(empty, new_value, below);
            } else if (step.may != May::Stay && old_value.unparse() != new_value.unparse() &&
                       may_change(step, key, old_value, new_value, spot)) {
                if (step.is_filling_in && !info_.is_by_an_authority())
                    info_.deeds.push_back({name_of(current_) + " was changed", Liberty::FillIn});
                compare(old_value, old_value, below);  // what it leads to stays as it was
            } else {
                compare(old_value, new_value, below);
            }
        }
    }

    bool may_change(const Step& step, const std::string& key, QPDFObjectHandle before,
                    QPDFObjectHandle after, const Spot& holder) {
        switch (step.may) {
            case May::Come:
                return before.isNull();
            case May::Change:
                return true;
            case May::Renumber:
                return (step.part != Part::Other || after.isInteger()) && are_tags_kept();
            case May::Lock:
                return only_sets_flags(key, before, after);
            case May::TurnOff:
                return !after.isBool() || !after.getBoolValue();
            case May::GetFonts:
                if (!before.isNull() || !after.isDictionaryOfType("/Font")) return false;
                new_fonts_.insert(key);
                return true;
            case May::GetLook:
                return before.isNull() && annotations_.may_fill_in(holder.field);
            default:
                return false;
        }
    }

    // Pages can share their list of fonts with the form, where signers put their own.
    bool is_new_font_drawn() {
        if (new_fonts_.empty()) return false;
        return std::ranges::any_of(met_, [&](const Thing& thing) {
            const auto& [text, is_whole] =
                drawing_text(before_.document.object(thing.id), thing.spot.part);
            return !is_whole || std::ranges::any_of(names_in(text), [&](const std::string& font) {
                return new_fonts_.contains(font);
            });
        });
    }

    bool are_tags_kept() {
        if (!keeps_tags_) keeps_tags_ = morvel::are_tags_kept(before_.document, after_.document);
        return *keeps_tags_;
    }

    void differ(const Spot& spot) {
        const bool is_look = spot.part == Part::Look || spot.part == Part::Value;
        if (is_look && annotations_.may_fill_in(spot.field)) return;
        if (spot.part == Part::TagNumbers && are_tags_kept()) return;
        info_.object_to(name_of(current_) + " was changed");
    }

    // As people know it: by the field or the page that it belongs to.
    std::string name_of(std::uint32_t thing) const {
        if (met_[thing].spot.part == Part::Form) return "the form";
        const std::string object = "object " + std::to_string(met_[thing].id.number);
        for (; thing != 0; thing = holders_[thing]) {
            const auto& [id, later_id, spot] = met_[thing];
            const std::string field =
                spot.part == Part::Annotation ? field_name(before_.document.object(id)) : "";
            if (!field.empty()) return "the field " + quoted_name(field);
            if (spot.part != Part::Page) continue;
            const auto pages = orvan::pdfobj::read_pages(before_.document);
            const auto page = std::ranges::find(pages, id, id_of);
            if (page == pages.end()) return "the list of pages";
            return "page " + std::to_string(page - pages.begin() + 1);
        }
        return object;
    }

    // From the update's objects to those that lay in the signed bytes and that nobody met there.
    void find_revived_objects() {
        std::unordered_set<std::uint32_t> known(changed_.begin(), changed_.end());
        for (const Thing& thing : met_)
            known.insert(thing.id.number);
        known.insert(id_of(before_.document.trailer().getKey("/Info")).number);
        std::vector<std::uint32_t> open(changed_.begin(), changed_.end());
        while (!open.empty()) {
            std::vector<Reference> references;
            for (const StoredObject& object : after_.stored.find(open.back())) {
                add_references(after_.document.object({object.number, object.generation}),
                               Part::Drawing, references);
            }
            open.pop_back();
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
    std::vector<std::uint32_t> open_;  // still to be visited
    std::uint32_t current_ = 0;
    int depth_ = 0;  // of things that moved, below the current one
};

}  // namespace

void judge_changes(const ParsedRevision& before, const ParsedRevision& after, RevisionInfo& info) {
    Walk(before, after, info).run();
}

}  // namespace morvel
