#include "file_account.h"

#include <algorithm>
#include <array>
#include <set>
#include <unordered_map>

#include "cross_reference.h"
#include "pdfobj/cursor.h"
#include "pdfobj/packed_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "plain_writing.h"

namespace morvel {

using orvan::pdfobj::Cursor;
using orvan::pdfobj::id_of;
using orvan::pdfobj::is_digit;
using orvan::pdfobj::is_name;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::PackedObjects;
using orvan::pdfobj::RawValue;
using orvan::pdfobj::read_object_start;
using orvan::pdfobj::read_raw_object;
using orvan::pdfobj::read_raw_value;
using orvan::pdfobj::skip_space;
using orvan::pdfobj::skip_white_space;

namespace {

std::string object_name(std::uint32_t number) {
    return "object " + std::to_string(number);
}

std::string doubt_about(std::uint32_t number) {
    return object_name(number) + " can be read in several ways";
}

// For a /Length that is an object of its own.
orvan::pdfobj::StreamLength lengths(const ParsedRevision& revision) {
    return [&](std::uint32_t number) -> std::optional<std::uint64_t> {
        const auto listed = revision.stored.find(number);
        if (listed.empty() || listed[0].holder != 0) return std::nullopt;
        const auto start =
            read_object_start(revision.file, static_cast<std::size_t>(listed[0].offset));
        return start ? orvan::pdfobj::read_number(revision.file, start->value) : std::nullopt;
    };
}

// The object's value as it stands there, with what follows in its place.
std::string_view text_at(const ParsedRevision& revision, std::size_t place) {
    const auto object = read_raw_object(revision.file, place, lengths(revision));
    return object ? revision.file.substr(object->value.begin, object->end - object->value.begin)
                  : "";
}

std::string text_of(const ParsedRevision& revision, const StoredObject& object) {
    if (object.holder == 0)
        return std::string(text_at(revision, static_cast<std::size_t>(object.offset)));
    const PackedObjects packed(revision.document.object({object.holder, 0}));
    const auto place = static_cast<std::size_t>(object.index);
    if (place >= packed.objects().size()) return {};
    const auto value = read_raw_value(packed.text(), packed.objects()[place].place);
    return std::string(value ? packed.text().substr(value->begin, value->end - value->begin) : "");
}

// What stands before the document, from which the places of objects count.
std::size_t length_of_head(std::string_view file) {
    return std::min(file.find("%PDF-"), file.size());
}

// Shows the number and the value of each object that stands behind `begin`, as written: with all
// that readers could take for a part of it.
template <typename Visit>
void visit_values(const ParsedRevision& revision, std::size_t begin, const Visit& visit) {
    const auto show = [&](std::uint32_t number, std::string_view text, std::size_t at) {
        const std::optional<RawValue> value = read_raw_value(text, at);
        const std::size_t end = value ? value->end : std::min(text.find("endobj", at), text.size());
        visit(number, value, text.substr(at, end - at));
    };
    const std::size_t head = length_of_head(revision.file);
    std::set<std::uint32_t> holders;
    for (const StoredObject& object : revision.stored.all()) {
        const std::size_t place = head + static_cast<std::size_t>(object.offset);
        if (place < begin) continue;
        if (object.holder != 0) {
            holders.insert(object.holder);
        } else if (const auto start = read_object_start(revision.file, place)) {
            show(object.number, revision.file, start->value);
        }
    }
    for (const std::uint32_t holder : holders) {
        const PackedObjects packed(revision.document.object({holder, 0}));
        for (const auto& [number, place] : packed.objects())
            show(number, packed.text(), place);
    }
}

// The objects that refer to this one, as often as they do.
std::vector<std::uint32_t> holders_of(std::uint32_t number, const ParsedRevision& revision) {
    std::vector<std::uint32_t> holders;
    visit_values(revision, 0, [&](std::uint32_t by, const auto&, std::string_view written) {
        orvan::pdfobj::find_possible_references(
            written, [&](std::uint32_t target) { return target == number; },
            [&](std::uint32_t, std::string_view) { holders.push_back(by); });
    });
    return holders;
}

// Whether nothing leads to the object but this entry of the catalog.
bool is_only_in_catalog(std::uint32_t number, const char* key, const ParsedRevision& revision) {
    QPDFObjectHandle catalog = revision.document.catalog();
    return id_of(catalog.getKey(key)).number == number &&
           holders_of(number, revision) == std::vector{id_of(catalog).number};
}

// Notes on the document, which are on no page.
bool is_about_document(std::uint32_t number, const ParsedRevision& revision) {
    const orvan::pdfobj::Document& document = revision.document;
    if (id_of(document.trailer().getKey("/Info")).number != number)
        return is_only_in_catalog(number, "/Metadata", revision);
    return std::ranges::all_of(holders_of(number, revision), [&](std::uint32_t holder) {
        return document.object({holder, 0}).isStreamOfType("/XRef");
    });
}

// Whether these are the document's names for places in it, and nothing else: lists to which only
// the catalog leads. They draw nothing, and office programs write some of them twice.
bool holds_only_places(const ParsedRevision& revision, std::uint32_t number,
                       const RawValue& written) {
    const auto is_list = [](const orvan::pdfobj::RawEntry& entry) {
        return entry.value.starts_with('[') && entry.value.find("<<") == entry.value.npos;
    };
    return !revision.document.encrypted() && std::ranges::all_of(written.entries, is_list) &&
           is_only_in_catalog(number, "/Dests", revision);
}

// Pages take what they lack from those who list them, to some readers, and from their parents to
// others. Those that list pages themselves, and lists that do not count theirs, are two things,
// too.
std::uint32_t find_odd_page(const orvan::pdfobj::Document& document) {
    std::vector<QPDFObjectHandle> open{document.catalog().getKey("/Pages")};
    std::set<ObjectId> known;
    while (!open.empty()) {
        QPDFObjectHandle node = open.back();
        open.pop_back();
        const double count = orvan::pdfobj::number_of(node.getKey("/Count")).value_or(0);
        for (QPDFObjectHandle kid : orvan::pdfobj::values_under(node, "/Kids")) {
            if (!kid.isDictionary()) continue;
            const bool is_list = kid.hasKey("/Kids");
            const bool is_empty =
                is_list && orvan::pdfobj::number_of(kid.getKey("/Count")).value_or(0) <= 0;
            if (id_of(kid.getKey("/Parent")) != id_of(node) || (count <= 0 && !is_empty) ||
                (is_list && kid.isDictionaryOfType("/Page")))
                return id_of(kid).number;
            if (is_list && known.insert(id_of(kid)).second) open.push_back(kid);
        }
    }
    return 0;
}

bool leads_to_signature(std::string_view key) {
    constexpr std::array keys{"/V", "/DV", "/Perms", "/DocMDP", "/UR", "/UR3"};
    return std::ranges::any_of(keys, [&](const char* name) { return is_name(key, name); });
}

// To some readers names end at a zero byte: "/K#00" is another font, or the same one.
bool has_short_name(std::string_view written) {
    bool found = false;
    if (written.find("#00") == written.npos) return false;
    read_raw_value(written, 0, [&](std::string_view word, bool) {
        found |= word.starts_with('/') && word.find("#00") != word.npos;
    });
    return found;
}

// "%PDF-1.7". Readers count from there, from something like it, or from the first byte of the file.
bool has_plain_head(std::string_view file) {
    Cursor cursor(file);
    return cursor.take("%PDF-") && cursor.take_while(is_digit).size() == 1 && cursor.take(".") &&
           cursor.take_while(is_digit).size() == 1 && !cursor.take_white_space().empty();
}

// For a table and for an object stream: viewers pass over what they cannot unpack.
bool is_packed_plainly(const RawValue& dictionary) {
    return std::ranges::all_of(dictionary.entries, [](const orvan::pdfobj::RawEntry& entry) {
        static const std::set<std::string_view> references{"/Root", "/Info", "/Encrypt", "/ID",
                                                           "/Extends"};
        if (references.contains(entry.key)) return true;
        if (entry.key == "/Filter") {
            return entry.value.find("/FlateDecode") != entry.value.npos &&
                   std::ranges::count(entry.value, '/') == 1;
        }
        return entry.key != "/F" && !(is_digit(entry.value[0]) && entry.value.ends_with('R'));
    });
}

// An object that those who look for them find behind the place where these bytes list it, and which
// says something else there. Old forms are full of copies that say the same, and each saving leaves
// its date.
bool has_stray(const ParsedRevision& revision) {
    const auto& [file, document, listed] = revision;
    const auto length_of = lengths(revision);
    std::set<std::size_t> places;
    for (const StoredObject& object : listed.all())
        places.insert(static_cast<std::size_t>(object.offset));
    std::unordered_map<std::uint32_t, std::size_t> found;  // the last of each number
    std::size_t next = 0;
    while (const auto possible = find_possible_object(file, next)) {
        const std::size_t begin = possible->begin;
        const auto start = read_object_start(file, begin);
        if (start) found[start->id.number] = begin;
        // One that breaks off must not be searched for its end through the whole file, as there can
        // be very many; behind where it breaks off, anything may stand.
        const auto limit = places.upper_bound(begin);
        const auto object = read_raw_object(
            file.substr(0, limit == places.end() ? file.size() : *limit), begin, length_of);
        next = object ? object->end : possible->value;
    }
    return std::ranges::any_of(listed.all(), [&](const StoredObject& object) {
        const auto last = found.find(object.number);
        if (last == found.end() || last->second <= static_cast<std::size_t>(object.offset) ||
            places.contains(last->second))
            return false;
        const std::string own = text_of(revision, object);
        const std::string_view other = text_at(revision, last->second);
        return (!other.starts_with(own) || other.find("stream", own.size()) != other.npos) &&
               !is_about_document(object.number, revision);
    });
}

// Where a table leads to something else, many readers look for all objects. Some programs list what
// is no more at the file's first byte.
bool stand_where_listed(const ParsedRevision& revision) {
    return std::ranges::all_of(revision.stored.all(), [&](const StoredObject& object) {
        if (object.offset == 0 && object.holder == 0) return true;
        const auto place = skip_white_space(revision.file, static_cast<std::size_t>(object.offset));
        const auto start = read_object_start(revision.file, place);
        return start && start->begin == place &&
               start->id.number == (object.holder == 0 ? object.number : object.holder);
    });
}

class UpdateReview {
  public:
    UpdateReview(const ParsedRevision& before, const ParsedRevision& after)
        : file_(after.file), begin_(before.file.size()), before_(before), after_(after) {}

    std::string run(std::span<const std::uint32_t> revived) {
        expect(has_plain_head(file_), "something stands before the document");
        const auto former_end = read_file_end(before_.file);
        const auto end = read_file_end(file_);
        auto table = end && end->startxref >= begin_ ? read_cross_references(file_, end->startxref)
                                                     : std::nullopt;
        if (table) table_ = std::move(*table);
        expect(former_end && table && is_table_plain(end->begin, former_end->startxref),
               "the update's table can be read in several ways");
        if (doubt_.empty()) check_objects();
        if (doubt_.empty()) check_hiding_places();
        if (doubt_.empty()) check_places();
        if (doubt_.empty()) check_references();
        // Whoever prepared the signed file may have written these for this moment.
        for (const std::uint32_t number : revived) {
            std::set<std::string> words = unclear_words(former_text(number), 0);
            words.erase("null");
            expect(words.empty(), doubt_about(number));
        }
        return std::move(doubt_);
    }

  private:
    // The first one counts.
    void expect(bool is_plain, const std::string& doubt) {
        if (!is_plain && doubt_.empty()) doubt_ = doubt;
    }

    std::size_t start_at(std::uint64_t offset) const { return skip_white_space(file_, offset); }

    // Where two readers would not find the same rows, one of them looks for the objects itself.
    bool is_table_plain(std::size_t startxref, std::uint64_t former_table) const {
        const RawValue& trailer = table_.trailer;
        const std::string_view behind = Cursor(file_, table_.end).take(startxref - table_.end);
        std::set<std::string> words = unclear_words(file_, trailer.begin);
        std::erase_if(words, [&](const std::string& word) {  // nobody follows other references
            return word.ends_with('R') &&
                   std::ranges::none_of(std::array{"/Root", "/Info", "/Encrypt", "/ID"},
                                        [&](const char* key) { return trailer.find(key) == word; });
        });
        const auto previous = trailer.number("/Prev");
        const bool is_next = previous && start_at(*previous) == start_at(former_table);
        // Behind a newer kind, an old table leads some to older objects.
        const bool is_as_new = table_.own_id || Cursor(file_, start_at(former_table)).sees("xref");
        return skip_space(file_, table_.end) == startxref && is_plain_comment(behind) &&
               is_packed_plainly(trailer) && agrees_with_second_table() && is_next && is_as_new &&
               !can_start_quickly() && has_plain_rows() &&
               std::ranges::includes(unclear_words(before_.document.trailer().unparse(), 0), words);
    }

    // A table can name a stream with rows of the same kind. Some readers look there first, some
    // last and some never.
    bool agrees_with_second_table() const {
        if (!table_.trailer.find("/XRefStm")) return true;
        const auto place = table_.trailer.number("/XRefStm");
        const auto second = place ? read_cross_references(file_, *place) : std::nullopt;
        return second && second->trailer.find("/Root") == table_.trailer.find("/Root") &&
               std::ranges::all_of(second->rows, [&](const CrossReferences::Row& row) {
                   return std::ranges::find(table_.rows, row) != table_.rows.end();
               });
    }

    // A file that was made for quick start names its length in its first object. As long as that is
    // true, readers begin with the table behind it: updates make it wrong, and must not make it
    // right again.
    bool can_start_quickly() const {
        const auto first = read_raw_object(file_, 0, [](std::uint32_t) { return std::nullopt; });
        if (!first) return read_object_start(file_, 0).has_value();  // something to some readers
        if (!first->value.find("/Linearized")) return false;
        const auto length = first->value.number("/L");
        return !length || *length >= file_.size() ||
               !unclear_words(file_, first->value.begin).empty();
    }

    bool has_plain_rows() const {
        constexpr std::uint64_t largest_size = 8'388'608;  // some do not believe in a larger one
        const std::uint64_t size = table_.trailer.number("/Size").value_or(0);
        std::set<std::uint32_t> numbers;
        for (const auto& [number, kind, place, detail] : table_.rows) {
            if (number >= size || !numbers.insert(number).second) return false;
            if (kind != CrossReferences::Row::Kind::Free || number == 0) continue;
            // Programs count on when they take an object out. Some readers take another first row
            // for that of object 0, and some look for all objects when the stream that packed ones
            // lie in is gone.
            const auto former = before_.stored.find(number);
            const std::uint32_t last = former.empty() ? 0 : former[0].generation;
            if (detail > last + 1 || before_.stored.holders().contains(number)) return false;
        }
        const bool takes_a_place = table_.own_id && !numbers.contains(table_.own_id->number) &&
                                   !before_.stored.find(table_.own_id->number).empty();
        const auto all = after_.stored.all();
        return (all.empty() || all.back().number < size) && size <= largest_size && !takes_a_place;
    }

    // Nothing but objects, each listed at its place, up to the table.
    void check_objects() {
        const auto length_of = lengths(after_);
        Cursor cursor(file_, begin_);
        const auto take_gap = [&] {
            expect(is_plain_white_space(cursor.take_space()),
                   "bytes that are no object were added");
            return cursor.at();
        };
        for (std::size_t at = take_gap(); at != table_.begin && doubt_.empty(); at = take_gap()) {
            const auto object = read_raw_object(file_, at, length_of);
            if (!object || object->end > table_.begin)
                return expect(false, "bytes that are no object were added");
            check_object(*object);
            cursor = Cursor(file_, object->end);
        }
        if (table_.own_id) note_object(*read_object_start(file_, table_.begin));
    }

    // An older table can have the number as well, for what is no more.
    bool is_listed_here(ObjectId id) const {
        return std::ranges::any_of(table_.rows, [&](const CrossReferences::Row& row) {
            return row.number == id.number && row.detail == id.generation &&
                   row.kind == CrossReferences::Row::Kind::Offset;
        });
    }

    void note_object(const orvan::pdfobj::ObjectStart& start) {
        brought_.insert(start.id.number);
        places_.insert(start.value);
    }

    void check_object(const orvan::pdfobj::RawObject& object) {
        const auto& [id, at, end, value, stream, is_length_right, length] = object;
        // Some writers list the line break before the object.
        const auto listed = after_.stored.find(id.number);
        const bool is_listed = listed.size() == 1 && listed[0].holder == 0 &&
                               listed[0].generation == id.generation &&
                               start_at(static_cast<std::uint64_t>(listed[0].offset)) == at;
        // Some give a number again to something that nothing refers to.
        const bool is_again = id.generation > 0 && is_listed_here(id);
        const orvan::pdfobj::ObjectStart start = *read_object_start(file_, at);
        note_object(start);
        // Some leave a former table behind and list it as an object.
        const auto type = stream ? value.find("/Type") : std::nullopt;
        const bool is_same_table = value.find("/Root") == table_.trailer.find("/Root") &&
                                   value.find("/Encrypt") == table_.trailer.find("/Encrypt");
        const bool is_packed = type && is_name(*type, "/ObjStm");
        expect((is_listed || is_again) && begins_plainly(file_, start) && is_length_right &&
                   is_framed_plainly(file_, object) && (!is_packed || is_packed_plainly(value)) &&
                   (!type || !is_name(*type, "/XRef") || is_same_table),
               doubt_about(id.number));
        check_value(id.number, value, file_);
        if (is_packed) check_packed_objects(id.number);
    }

    // Readers go by the numbers in the stream or by its objects' order: both have to be as listed.
    void check_packed_objects(std::uint32_t holder) {
        const PackedObjects packed(after_.document.object({holder, 0}));
        std::size_t last_end = packed.head_end();
        std::int32_t index = 0;
        expect(!packed.objects().empty(), doubt_about(holder));
        for (const auto& [number, place] : packed.objects()) {
            const auto value = read_raw_value(packed.text(), place);
            const auto listed = after_.stored.find(number);
            const bool agrees =
                value && place >= last_end && listed.size() == 1 && listed[0].holder == holder &&
                listed[0].index == index++ &&
                is_plain_white_space(packed.text().substr(last_end, place - last_end));
            expect(agrees, doubt_about(holder));
            if (!agrees) return;
            last_end = value->end;
            check_value(number, *value, packed.text());
            brought_.insert(number);
        }
    }

    // `text` is what the value was read from.
    void check_value(std::uint32_t number, const RawValue& value, std::string_view text) {
        const auto type = value.find("/Type");
        // Readers that look for objects take the document's beginning from catalogs.
        const auto root = orvan::pdfobj::id_of(after_.document.catalog()).number;
        const bool is_catalog = type && is_name(*type, "/Catalog");
        // A type can stand by itself, for a stream that was signed.
        const bool hides_type = text[value.begin] == '/' || (type && is_digit(type->front()));
        expect(
            (!is_catalog || root == number) && !hides_type && is_clear(number, text, value.begin),
            doubt_about(number));
    }

    // What readers take in different ways in the value at `at`.
    std::set<std::string> unclear_words(std::string_view text, std::size_t at) const {
        return find_unclear_words(text, at, [&](ObjectId id) {
            if (table_.own_id == id || is_listed_here(id)) return true;
            const auto listed = after_.stored.find(id.number);
            // Where a second table lists packed objects, the first one has this number for them.
            constexpr std::uint16_t hidden_from_old_readers = 65535;
            return !listed.empty() &&
                   (listed[0].generation == id.generation ||
                    (listed[0].holder != 0 && id.generation == hidden_from_old_readers));
        });
    }

    // Whether all readers take the object's value alike, but for what was signed like that.
    bool is_clear(std::uint32_t number, std::string_view text, std::size_t at) const {
        std::set<std::string> words = unclear_words(text, at);
        if (before_.stored.find(number).empty()) {  // what a new text says is for others to judge
            std::erase_if(words, [](const std::string& word) { return word.starts_with('('); });
        }
        const std::set<std::string> former = unclear_words(former_text(number), 0);
        // What was a number to some readers must not become one to all. References can go with what
        // they led to.
        const auto is_kept = [&](const std::string& word) {
            return (!is_digit(word.front()) && word.front() != '-') || word.ends_with('R') ||
                   words.contains(word);
        };
        return std::ranges::includes(former, words) && std::ranges::all_of(former, is_kept);
    }

    // As it stood before the update; empty for a new object.
    std::string former_text(std::uint32_t number) const {
        const auto listed = before_.stored.find(number);
        return listed.empty() ? "" : text_of(before_, listed[0]);
    }

    // Some readers that look for objects find them in streams and strings too.
    void check_hiding_places() {
        for (auto object = find_possible_object(file_, begin_); object;
             object = find_possible_object(file_, object->value)) {
            expect(places_.contains(object->value),
                   "an object hides at " + std::to_string(object->begin));
        }
        auto trailer = find_possible_trailer(file_, begin_);
        if (trailer && !table_.own_id)  // the table has one
            trailer = find_possible_trailer(file_, *trailer + 1);
        expect(!trailer, "a second trailer hides in the update");
    }

    // What the update lists elsewhere has come with it.
    void check_places() {
        for (const std::uint32_t number : before_.stored.changed_in(after_.stored)) {
            expect(after_.stored.find(number).empty() || brought_.contains(number),
                   doubt_about(number));
        }
    }

    // What was signed must not lead only some readers to what came later.
    void check_references() {
        const auto is_new = [&](std::uint32_t number) {
            return brought_.contains(number) && before_.stored.find(number).empty();
        };
        visit_values(before_, 0, [&](std::uint32_t, const auto& value, std::string_view text) {
            orvan::pdfobj::find_possible_references(
                text, is_new, [&](std::uint32_t number, std::string_view written) {
                    const bool is_plain = written == std::to_string(number) + " 0 R";
                    expect(value && !value->repeats_key && is_plain, doubt_about(number));
                });
        });
    }

    std::string_view file_;
    std::size_t begin_;
    const ParsedRevision &before_, &after_;
    CrossReferences table_;
    std::set<std::uint32_t> brought_;  // with the update, by number
    std::set<std::size_t> places_;     // where those stand that are not packed: behind "obj"
    std::string doubt_;
};

}  // namespace

std::string find_trap(const ParsedRevision& revision) {
    const bool is_plain =
        are_tables_plain(revision.file, read_file_end(revision.file)->startxref) &&
        stand_where_listed(revision);
    if (!is_plain) return "some readers cannot follow its tables";
    return has_stray(revision) ? "readers that look for its objects find other ones" : "";
}

std::string find_second_reading(const ParsedRevision& revision, std::size_t begin) {
    if (const std::uint32_t page = find_odd_page(revision.document)) return doubt_about(page);
    std::string doubt;
    std::set<std::uint32_t> signatures;
    visit_values(revision, begin, [&](std::uint32_t number, const auto& value, auto written) {
        if (!doubt.empty() || !value) return;
        if (has_short_name(written) ||
            (value->repeats_key && !holds_only_places(revision, number, *value)))
            doubt = doubt_about(number);
        if (value->find("/ByteRange")) signatures.insert(number);
    });
    if (!doubt.empty() || signatures.empty()) return doubt;
    // Nobody signs the value of a signature. Whoever takes it for a note, too, shows it.
    const auto look_for_signatures = [&](std::string_view written) {
        orvan::pdfobj::find_possible_references(
            written, [&](std::uint32_t number) { return signatures.contains(number); },
            [&](std::uint32_t number, std::string_view) { doubt = doubt_about(number); });
    };
    visit_values(revision, 0, [&](std::uint32_t, const auto& value, std::string_view written) {
        if (!value || value->entries.empty()) return look_for_signatures(written);
        for (const orvan::pdfobj::RawEntry& entry : value->entries)
            if (!leads_to_signature(entry.key)) look_for_signatures(entry.value);
    });
    return doubt;
}

std::string find_unsigned_part(const ParsedRevision& revision, std::size_t begin,
                               std::span<const UnsignedGap> gaps) {
    const std::string_view file = revision.file;
    const std::size_t head = length_of_head(file);
    const auto length_of = lengths(revision);
    for (const StoredObject& object : revision.stored.all()) {
        const std::size_t place = head + static_cast<std::size_t>(object.offset);
        const auto start = read_object_start(file, place);
        if (object.holder != 0 || place < begin || !start || start->id.number != object.number)
            continue;
        const auto value = read_raw_value(file, start->value);
        std::uint64_t end = value ? value->end : UINT64_MAX;
        const bool is_stream = value && Cursor(file, skip_space(file, end)).sees("stream");
        const auto whole = is_stream ? read_raw_object(file, place, length_of) : std::nullopt;
        if (is_stream) end = whole ? std::max(whole->end, end + whole->stated_length) : UINT64_MAX;
        if (end > file.size())
            return object_name(object.number) + " does not end within the document";
        for (const UnsignedGap& gap : gaps) {
            if (end <= gap.begin || gap.end <= start->begin) continue;
            bool is_own = false;
            read_raw_value(file, value->begin, [&](std::string_view word, bool) {
                is_own |=
                    word.data() == file.data() + gap.begin && word.size() == gap.end - gap.begin;
            });
            if (!is_own || is_stream)
                return object_name(object.number) + " is read out of the value of a signature";
        }
    }
    return {};
}

std::string find_doubt(const ParsedRevision& before, const ParsedRevision& after,
                       std::span<const std::uint32_t> revived) {
    return UpdateReview(before, after).run(revived);
}

}  // namespace morvel
