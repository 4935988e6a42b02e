#include "file_account.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "../core/errors.h"
#include "object_streams.h"
#include "pdfobj/cursor.h"
#include "pdfobj/stream_data.h"
#include "plain_look.h"
#include "plain_writing.h"

namespace morvel {

using orvan::pdfobj::Cursor;
using orvan::pdfobj::Document;
using orvan::pdfobj::is_digit;
using orvan::pdfobj::is_name;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::RawValue;
using orvan::pdfobj::read_number;
using orvan::pdfobj::read_object_start;
using orvan::pdfobj::read_raw_object;
using orvan::pdfobj::read_raw_value;
using orvan::pdfobj::skip_space;
using orvan::pdfobj::StreamLength;
using Kind = CrossReference::Kind;

namespace {

// Beyond it some readers do not believe the table.
constexpr std::uint64_t largest_size = 8'388'608;

// Honest files stay far below; a small hostile one could otherwise cost hours.
constexpr std::size_t largest_row_count = 20'000'000;

std::string object_name(std::uint32_t number) {
    return "object " + std::to_string(number);
}

// Where the first object between `begin` and `end` has its "obj", in whatever way its numbers are
// written; `end` when there is none.
std::size_t find_object_between(std::string_view text, std::size_t begin, std::size_t end) {
    Cursor cursor(text.substr(0, end), begin);
    for (cursor.take_space(); !cursor.is_at_end(); cursor.take_space()) {
        const bool has_digits = !cursor.take_while(is_digit).empty();
        if (cursor.sees("obj")) return cursor.at();
        if (cursor.take_word().empty() && !has_digits) cursor.take(1);
    }
    return end;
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
        const auto is_one_of = [&](std::initializer_list<std::string_view> keys) {
            return std::ranges::find(keys, entry.key) != keys.end();
        };
        if (is_one_of({"/Root", "/Info", "/Encrypt", "/ID", "/Extends"})) return true;
        if (entry.key == "/Filter") {
            return entry.value.find("/FlateDecode") != entry.value.npos &&
                   std::ranges::count(entry.value, '/') == 1;
        }
        return entry.key != "/F" && !(is_digit(entry.value[0]) && entry.value.ends_with('R'));
    });
}

}  // namespace

struct FileAccount::Update {
    std::size_t end, startxref;  // where that word stands
    const Document* before;
    const Document* after;
    CrossReferenceSection section;
    Rows rows = {};
    std::map<std::uint32_t, std::size_t> objects = {};  // where each begins
    std::vector<std::uint32_t> object_streams = {};
    std::string doubt = {};  // the first thing that readers may take in different ways

    void note_doubt(std::uint32_t number) {
        if (doubt.empty()) doubt = object_name(number) + " can be read in several ways";
    }
};

FileAccount::FileAccount(std::string_view file, std::size_t end) : file_(file), end_(end) {
    const std::size_t header = file.substr(0, 1024).find("%PDF-");
    if (header != file.npos) header_offset_ = header;
    quick_start_ = read_quick_start();
    if (const auto file_end = read_file_end(file.substr(0, end))) {
        startxref_ = file_end->startxref;
        read_chain(*startxref_);
    }
}

// A file that was made for quick start names its length in its first object. As long as that is
// true, readers begin with the table behind it; updates make it wrong, and must not make it right.
FileAccount::QuickStart FileAccount::read_quick_start() const {
    const auto no_length = [](std::uint32_t) { return std::nullopt; };
    const auto first = read_raw_object(file_, header_offset_, no_length);
    if (first && !first->value.find("/Linearized")) return {};
    if (first && !first->value.repeats_key && is_written_plainly(file_, first->value.begin)) {
        return {first->value.number("/L").value_or(file_.size()), skip_space(file_, first->end)};
    }
    // Some readers make something of it all the same.
    const bool is_object = first || read_object_start(file_, header_offset_);
    return is_object ? QuickStart{file_.size(), file_.size()} : QuickStart();
}

std::optional<CrossReferenceSection> FileAccount::section_at(std::uint64_t offset,
                                                             std::size_t end) const {
    const std::size_t begin = place_at(offset);
    return begin < end ? read_cross_references(file_.substr(0, end), begin) : std::nullopt;
}

std::size_t FileAccount::place_at(std::uint64_t offset) const {
    return Cursor(file_.substr(header_offset_), offset).at() + header_offset_;
}

std::size_t FileAccount::start_at(std::uint64_t offset) const {
    return orvan::pdfobj::skip_white_space(file_, place_at(offset));
}

// From the newest section to the oldest, whose rows are out of date where a newer one has its own.
void FileAccount::read_chain(std::uint64_t newest) {
    std::vector<std::uint64_t> open{newest};
    std::set<std::uint64_t> seen;
    while (!open.empty()) {
        const std::uint64_t offset = open.back();
        open.pop_back();
        if (!seen.insert(offset).second) continue;
        const auto section = section_at(offset, end_);
        if (!section) continue;
        add(*section);
        for (const char* key : {"/Prev", "/XRefStm"}) {
            if (const auto next = section->trailer.number(key)) open.push_back(*next);
        }
    }
}

void FileAccount::add(const CrossReferenceSection& section) {
    row_count_ += section.rows.size();
    if (row_count_ > largest_row_count) throw CoreError::invalid_structure("too many objects");
    places_.push_back({section.begin, 0});
    for (const auto& [number, row] : section.rows) {
        rows_.try_emplace(number, row);
        if (row.kind == Kind::Free) continue;
        highest_number_ = std::max(highest_number_, number);
        if (row.kind == Kind::Packed || place_at(row.place) == file_.size()) continue;
        places_.push_back({start_at(row.place), number});
    }
}

std::optional<std::size_t> FileAccount::place_of(std::uint32_t number) const {
    auto row = rows_.find(number);
    if (row != rows_.end() && row->second.kind == Kind::Packed) {
        row = rows_.find(static_cast<std::uint32_t>(row->second.place));
    }
    if (row == rows_.end() || row->second.kind != Kind::Offset) return std::nullopt;
    return start_at(row->second.place);
}

StreamLength FileAccount::lengths(const Rows* newer) const {
    return [this, newer](std::uint32_t number) -> std::optional<std::uint64_t> {
        const CrossReference* row = nullptr;
        for (const Rows* rows : {newer, &rows_}) {
            if (row || !rows) continue;
            const auto found = rows->find(number);
            if (found != rows->end()) row = &found->second;
        }
        if (!row || row->kind != Kind::Offset) return std::nullopt;
        const auto start = read_object_start(file_, place_at(row->place));
        return start ? read_number(file_, start->value) : std::nullopt;
    };
}

// An object that is missing where the table has it can make readers look for all others, and what
// an update brings decides what they find.
std::string FileAccount::find_trap() const {
    if (const auto unlisted = find_unlisted_object()) {
        return "no table lists the object at " + std::to_string(*unlisted);
    }
    for (const auto& [number, row] : rows_) {
        if (row.kind != Kind::Offset) continue;
        const auto start = read_object_start(file_.substr(0, end_), place_at(row.place));
        if (!start || start->id != ObjectId{number, static_cast<std::uint16_t>(row.detail)}) {
            return object_name(number) + " is not where the signed document lists it";
        }
    }
    return {};
}

std::optional<std::size_t> FileAccount::find_unlisted_object() const {
    const std::string_view file = file_.substr(0, end_);
    const StreamLength length_of = lengths();
    std::vector<Place> places = places_;
    std::ranges::sort(places);
    std::size_t at = 0;
    for (auto place = places.begin(); place != places.end() && place->offset < end_;) {
        const auto next = std::ranges::upper_bound(places, place->offset, {}, &Place::offset);
        const std::span<const Place> same(place, next);
        place = next;
        const std::size_t begin = same.front().offset;
        if (begin < at) continue;
        const std::size_t found = find_object_between(file, at, begin);
        if (found != begin) return found;
        at = begin;
        const auto start = read_object_start(file, begin);
        if (!start || start->begin != begin) continue;  // a table, or a place where nothing is
        // One that breaks off must not be searched for its end through the whole file, as there
        // can be very many; behind where it breaks off, anything may stand.
        const std::size_t limit = next == places.end() ? end_ : std::min(next->offset, end_);
        const auto object = read_raw_object(file.substr(0, limit), begin, length_of);
        at = object ? object->end : start->value;
        // An update could make an object stream of it.
        const auto type = object && object->stream ? object->value.find("/Type") : std::nullopt;
        if (type && is_digit(type->front())) return begin;
        const auto is_meant = [&](const Place& listed) {
            return listed.number == 0 || listed.number == start->id.number;
        };
        if (std::ranges::none_of(same, is_meant)) return begin;
        // Who looks for objects takes the last one of a number.
        if (begin > place_of(start->id.number).value_or(begin)) return begin;
    }
    const std::size_t found = find_object_between(file, at, end_);
    return found == end_ ? std::nullopt : std::optional(found);
}

FileAccount::Findings FileAccount::take_update(std::size_t end, const Document* before,
                                               const Document* after,
                                               std::span<const std::uint32_t> revived) {
    const auto file_end = read_file_end(file_.substr(0, end));
    std::optional<CrossReferenceSection> section;
    if (file_end && place_at(file_end->startxref) >= end_) {
        section = section_at(file_end->startxref, end);
    }
    Findings findings{"the update has no readable cross-reference table", {}};
    if (section) {
        Update update{end, file_end->begin, before, after, std::move(*section)};
        findings.problem = find_problem(update);
        if (findings.problem.empty()) {
            for (const std::uint32_t number : revived)
                check_revived_object(update, number);
        }
        findings.doubt = std::move(update.doubt);
        for (const auto& [number, row] : update.section.rows)
            rows_.erase(number);
        add(update.section);
    }
    end_ = end;
    startxref_ = file_end ? std::optional(file_end->startxref) : std::nullopt;
    return findings;
}

std::string FileAccount::find_problem(Update& update) const {
    std::string problem = check_table(update);
    if (problem.empty()) problem = check_second_table(update);
    if (problem.empty()) problem = check_objects(update);
    if (problem.empty()) problem = check_hiding_places(update);
    if (problem.empty()) problem = check_rows(update);
    if (problem.empty() && update.after) problem = check_packed_objects(update);
    return problem;
}

std::string FileAccount::check_table(Update& update) const {
    const CrossReferenceSection& section = update.section;
    if (!section.exact || skip_space(file_, section.end) != update.startxref) {
        return "the update's cross-reference table is malformed";
    }
    if (section.trailer.repeats_key) return "the update's trailer repeats a key";
    if (!is_packed_plainly(section.trailer))
        return "the update's table is packed in an unusual way";
    const auto previous = section.trailer.number("/Prev");
    if (quick_start_.length >= end_ && startxref_ && start_at(*startxref_) != quick_start_.table) {
        return "the file can come to be read from its first table";
    }
    if (section.own_id && rows_.contains(section.own_id->number) &&
        rows_.at(section.own_id->number).kind != Kind::Free &&
        std::ranges::find(section.rows, section.own_id->number,
                          &std::pair<std::uint32_t, CrossReference>::first) == section.rows.end()) {
        return "the update's table takes the place of " + object_name(section.own_id->number);
    }
    if (!previous || !startxref_ || start_at(*previous) != start_at(*startxref_)) {
        return "the update does not continue the document";
    }
    // Some readers then look for the objects themselves, and find older ones.
    if (!section.own_id && !Cursor(file_, start_at(*startxref_)).sees("xref")) {
        return "the update has an old table though the document has a new one";
    }
    std::uint32_t highest = highest_number_;
    for (const auto& [number, row] : section.rows) {
        if (!update.rows.emplace(number, row).second) {
            return object_name(number) + " is listed twice";
        }
        highest = std::max(highest, number);
    }
    update.doubt = check_free_rows(update.rows);
    for (const char* key : {"/Root", "/Info", "/Encrypt", "/ID"}) {  // nobody follows others
        const auto words = unclear_words(update, section.trailer.find(key).value_or(""), 0);
        if (!words.empty()) return "the trailer refers to what does not exist";
    }
    const auto any = [](ObjectId) { return true; };
    if (!find_unclear_words(file_, section.trailer.begin, any).empty()) {
        return "the update's trailer can be read in several ways";
    }
    if (!is_written_plainly(file_, section.trailer.begin) ||
        !is_plain_comment(Cursor(file_, section.end).take(update.startxref - section.end))) {
        update.doubt = "the update's trailer can be read in several ways";
    }
    if (!has_plain_head(file_)) {
        update.doubt =
            "something stands before the document, so that readers look for its parts "
            "in different places";
    }
    const std::uint64_t size = section.trailer.number("/Size").value_or(0);
    if (size <= highest || size > largest_size) return "the update's /Size is wrong";
    return {};
}

// Programs count on when they take an object out. Some readers take another first row for that of
// object 0, and some look for all objects when the stream that packed ones lie in is gone.
std::string FileAccount::check_free_rows(const Rows& rows) const {
    std::unordered_set<std::uint64_t> holders;
    for (const auto& [number, row] : rows_)
        if (row.kind == Kind::Packed) holders.insert(row.place);
    for (const auto& [number, row] : rows) {
        if (row.kind != Kind::Free || number == 0) continue;
        const auto former = rows_.find(number);
        const bool was_in_use = former != rows_.end() && former->second.kind == Kind::Offset;
        const std::uint32_t last = was_in_use ? former->second.detail : 0;
        if (row.detail > last + 1 || holders.contains(number))
            return object_name(number) + " was taken out in an odd way";
    }
    return {};
}

// A table can name a stream with rows of the same kind. Some readers look there first, some last
// and some never.
std::string FileAccount::check_second_table(const Update& update) const {
    const RawValue& trailer = update.section.trailer;
    if (!trailer.find("/XRefStm")) return {};
    const auto second = section_at(trailer.number("/XRefStm").value_or(update.end), update.end);
    const bool agrees = second && second->exact &&
                        second->trailer.find("/Root") == trailer.find("/Root") &&
                        std::ranges::all_of(second->rows, [&](const auto& row) {
                            const auto listed = update.rows.find(row.first);
                            return listed != update.rows.end() && listed->second == row.second;
                        });
    return agrees ? "" : "the update's two cross-reference tables differ";
}

// Nothing but objects, each listed at its place, up to the table.
std::string FileAccount::check_objects(Update& update) const {
    const std::string_view file = file_.substr(0, update.end);
    const StreamLength length_of = lengths(&update.rows);
    Cursor cursor(file, end_);
    const auto take_gap = [&] {
        if (!is_plain_white_space(cursor.take_space()) && update.doubt.empty()) {
            update.doubt = "odd bytes stand between the update's objects";
        }
        return cursor.at();
    };
    std::size_t at = take_gap();
    while (at != update.section.begin) {
        const auto object = read_raw_object(file, at, length_of);
        if (!object || object->end > update.section.begin) {
            return "bytes that are no object were added at " + std::to_string(at);
        }
        const std::uint32_t number = object->id.number;
        if (!begins_plainly(file, *read_object_start(file, at))) {
            return object_name(number) + " does not begin as every reader expects it";
        }
        if (object->value.repeats_key) return object_name(number) + " repeats a key";
        if (!object->is_length_right)
            return object_name(number) + " has another length than it says";
        const auto row = update.rows.find(number);
        // Some writers list the line break before the object.
        if (row == update.rows.end() || row->second.kind != Kind::Offset ||
            row->second.detail != object->id.generation || place_at(row->second.place) < end_ ||
            start_at(row->second.place) != at) {
            return object_name(number) + " is not listed where it stands";
        }
        if (!is_framed_plainly(file, *object)) update.note_doubt(number);
        const std::string problem = check_value(update, number, object->value, file);
        if (!problem.empty()) return problem;
        update.objects.emplace(number, at);
        const auto type = object->stream ? object->value.find("/Type") : std::nullopt;
        if (type && is_name(*type, "/ObjStm")) {
            if (!is_packed_plainly(object->value)) {
                return object_name(number) + " is packed in an unusual way";
            }
            update.object_streams.push_back(number);
        }
        // Some writers leave one behind and list it as an object.
        const RawValue& trailer = update.section.trailer;
        if (type && is_name(*type, "/XRef") &&
            (object->value.find("/Root") != trailer.find("/Root") ||
             object->value.find("/Encrypt") != trailer.find("/Encrypt"))) {
            return object_name(number) + " could pass for the document's table";
        }
        cursor = Cursor(file, object->end);
        at = take_gap();
    }
    if (update.section.own_id) update.objects.emplace(update.section.own_id->number, at);
    return {};
}

std::set<std::string> FileAccount::unclear_words(const Update& update, std::string_view text,
                                                 std::size_t at) const {
    const auto words =
        find_unclear_words(text, at, [&](ObjectId id) { return exists(update, id); });
    return {words.begin(), words.end()};
}

bool FileAccount::exists(const Update& update, ObjectId id) const {
    if (update.section.own_id == id) return true;
    for (const Rows* rows : {&update.rows, &rows_}) {
        const auto row = rows->find(id.number);
        if (row == rows->end()) continue;
        // Where a second table lists packed objects, the first one has this number for them.
        constexpr std::uint16_t hidden_from_old_readers = 65535;
        if (row->second.kind == Kind::Packed) {
            return id.generation == 0 || id.generation == hidden_from_old_readers;
        }
        return row->second.kind == Kind::Offset && row->second.detail == id.generation;
    }
    return false;
}

// Shows where the object's value stood before the update, if it had one.
void FileAccount::visit_former_value(const Update& update, std::uint32_t number,
                                     const ValueVisitor& visit) const {
    const auto row = rows_.find(number);
    if (row == rows_.end() || row->second.kind == Kind::Free) return;
    const auto& [kind, place, detail] = row->second;
    if (kind == Kind::Offset) {
        const auto start = read_object_start(file_.substr(0, end_), place_at(place));
        if (start) visit(file_, start->value);
        return;
    }
    if (!update.before) return;
    const PackedObjects packed(update.before->object({static_cast<std::uint32_t>(place), 0}));
    if (detail < packed.objects().size()) visit(packed.text(), packed.objects()[detail].place);
}

// Whoever prepared the signed file may have written it for this moment.
void FileAccount::check_revived_object(Update& update, std::uint32_t number) const {
    visit_former_value(update, number, [&](std::string_view text, std::size_t at) {
        const auto value = read_raw_value(text, at);
        std::set<std::string> words = unclear_words(update, text, at);
        words.erase("null");
        if (!value || value->repeats_key || !words.empty() || !is_written_plainly(text, at) ||
            !has_plain_look(*update.after, *value)) {
            update.note_doubt(number);
        }
    });
}

// `text` is what the value was read from.
std::string FileAccount::check_value(Update& update, std::uint32_t number, const RawValue& value,
                                     std::string_view text) const {
    const auto type = value.find("/Type");
    if (type && is_digit(type->front())) return object_name(number) + " hides its type";
    // Readers that look for objects take the document's beginning from these.
    const auto root = update.section.trailer.find("/Root");
    if (type && is_name(*type, "/Catalog") && (!root || read_number(*root, 0) != number)) {
        return object_name(number) + " could pass for the catalog";
    }
    if (update.after && !has_plain_look(*update.after, value)) {
        return object_name(number) + " has a box or a look that readers take in different ways";
    }
    if (update.after && !draws_plainly(update.after->object({number, 0}))) {
        update.note_doubt(number);
    }
    std::set<std::string> words = unclear_words(update, text, value.begin);
    std::set<std::string> former;
    visit_former_value(update, number, [&](std::string_view former_text, std::size_t at) {
        former = unclear_words(update, former_text, at);
    });
    if (!rows_.contains(number)) {  // what a new text says to each reader is for others to judge
        std::erase_if(words, [](const std::string& word) { return word.starts_with('('); });
    }
    if (!words.contains("null")) former.erase("null");  // many writers leave such entries out
    if (words != former || !is_written_plainly(text, value.begin)) update.note_doubt(number);
    return {};
}

std::string FileAccount::check_packed_objects(Update& update) const {
    return check_object_streams(
        *update.after, update.object_streams, update.section.rows,
        [&](std::uint32_t number, const RawValue& value, std::string_view text) {
            return check_value(update, number, value, text);
        });
}

// Some readers that look for objects find them in streams and strings too.
std::string FileAccount::check_hiding_places(const Update& update) const {
    std::set<std::size_t> known;
    for (const auto& [number, begin] : update.objects) {
        if (const auto start = read_object_start(file_, begin)) known.insert(start->value - 3);
    }
    for (auto at = find_possible_object(file_, end_, update.end); at;
         at = find_possible_object(file_, *at + 3, update.end)) {
        if (!known.contains(*at)) return "an object hides at " + std::to_string(*at);
    }
    int trailers = update.section.own_id ? 0 : -1;  // the table has one
    for (auto at = find_possible_trailer(file_, end_, update.end); at;
         at = find_possible_trailer(file_, *at + 1, update.end)) {
        if (++trailers > 0) return "a trailer hides at " + std::to_string(*at);
    }
    return {};
}

// What the update lists has come with it or stands where it stood.
std::string FileAccount::check_rows(const Update& update) const {
    for (const auto& [number, row] : update.rows) {
        if (row.kind == Kind::Free || update.objects.contains(number)) continue;
        const auto former = rows_.find(number);
        if (former != rows_.end() && former->second == row) continue;
        const bool packed_here =
            row.kind == Kind::Packed &&
            std::ranges::find(update.object_streams, row.place) != update.object_streams.end();
        if (!packed_here) return object_name(number) + " is listed where it does not stand";
    }
    return {};
}

}  // namespace morvel
