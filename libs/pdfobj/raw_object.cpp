/*
 * Reads PDF objects straight from the file's text, without building values from them.
 * read_raw_object takes the object's head with read_object_start, lets ValueReader step over the
 * value, and for a stream finds the data by its stated length or else by searching for
 * "endstream". Entries and stream data are views into the given text, which must outlive them.
 * Failure is reported as an empty optional. A separate, looser scan, find_possible_references,
 * looks for references in any text, well formed or not.
 */
#include "raw_object.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <span>
#include <utility>

#include "cursor.h"
#include "operand.h"

namespace orvan::pdfobj {

namespace {

// A file decides how deep its objects nest; beyond this depth the value counts as unreadable.
constexpr std::size_t deepest_object = 500;
constexpr std::size_t usual_entries = 12;

// Steps over one value. Nesting is kept on a stack of its own.
class ValueReader {
  public:
    // The visitor is kept by reference and must outlive the reader. The cursor is copied, so the
    // caller's own doesn't move and has to go on from the end in the result.
    ValueReader(const Cursor& cursor, const WordVisitor& visit) : cursor_(cursor), visit_(visit) {}

    std::optional<RawValue> read() {
        RawValue result;
        result.entries.reserve(usual_entries);
        entries_.reserve(usual_entries);
        cursor_.take_space();
        result.begin = cursor_.at();
        // The first step either reads a simple value, which leaves the stack empty, or opens a
        // container, and then the loop runs until that one is closed. Space behind the value isn't
        // part of it.
        do {
            if (!step(result)) return std::nullopt;
        } while (!open_.empty());
        result.end = cursor_.at();
        return result;
    }

  private:
    struct Level {
        bool is_dictionary = false;
        bool has_key = false;  // the value is still to come
        // Where the level's entries start in entries_, and where the text of the value now being
        // read begins.
        std::size_t first_entry = 0, value_begin = 0;
    };

    bool step(RawValue& result) {
        cursor_.take_space();
        if (!open_.empty() && cursor_.take(open_.back().is_dictionary ? ">>" : "]")) {
            // A key without a value, as in "<< /A >>", makes the whole object unreadable.
            if (open_.back().has_key) return false;
            // Has to come before finish_value: it drops the closed level's entries, so that the
            // last one in entries_ is again the outer key whose value just ended. It must run at
            // each closing, even when a repeated key is already known.
            result.repeats_key |= repeats_key(open_.back());
            open_.pop_back();
            finish_value(result);
            return true;
        }
        if (!open_.empty() && open_.back().is_dictionary && !open_.back().has_key) {
            return take_key();
        }
        if (!open_.empty()) open_.back().value_begin = cursor_.at();
        // Tested before simple values, where a single "<" would start a hexadecimal string.
        if (cursor_.take("<<")) return open(true);
        if (cursor_.take("[")) return open(false);
        const std::size_t begin = cursor_.at();
        if (!take_simple_value()) return false;
        // Must come before finish_value, though both look at the same level. Containers themselves
        // aren't shown, just the names and simple values in them, in file order. The visitor may
        // thus have seen words of a value that later proves unreadable.
        show(begin, !open_.empty() && open_.back().is_dictionary);
        finish_value(result);
        return true;
    }

    bool open(bool is_dictionary) {
        if (open_.size() == deepest_object) return false;
        open_.push_back({is_dictionary, false, entries_.size()});
        return true;
    }

    bool take_key() {
        const std::size_t begin = cursor_.at();
        if (!take_name()) return false;
        show(begin, false);
        entries_.push_back({cursor_.since(begin), {}});
        open_.back().has_key = true;
        return true;
    }

    void show(std::size_t begin, bool is_entry) const {
        if (visit_) visit_(cursor_.since(begin), is_entry);
    }

    void finish_value(RawValue& result) {
        // Elements of an array and the outermost value belong to no key.
        if (open_.empty() || !open_.back().is_dictionary) return;
        open_.back().has_key = false;
        entries_.back().value = cursor_.since(open_.back().value_begin);
        // Just the outermost dictionary's entries reach the result. "<< /A [1 2] /B << /C 3 >> >>"
        // yields /A with "[1 2]" and /B with "<< /C 3 >>", but not /C.
        if (open_.size() == 1) result.entries.push_back(entries_.back());
    }

    // Drops the entries of the level. Some programs write one twice, which all readers take alike.
    bool repeats_key(const Level& level) {
        const auto entries = std::span(entries_).subspan(level.first_entry);
        std::vector<std::string> names;
        // The keys become views of these strings, so the vector must not grow and move them.
        names.reserve(entries.size());
        for (RawEntry& entry : entries) {
            // Escaped names are compared decoded: "/A#42" is the same key as "/AB". The entries in
            // the result were copied before and keep their spelling.
            if (entry.key.find('#') != entry.key.npos)
                entry.key = names.emplace_back(name_operand(entry.key));
        }
        std::ranges::sort(entries, {},
                          [](const RawEntry& entry) { return std::pair(entry.key, entry.value); });
        const bool repeated =
            std::ranges::adjacent_find(entries, [](const RawEntry& one, const RawEntry& other) {
                // The same key with the same text twice is no conflict. Values are compared as
                // written, so "1" and "1.0" differ.
                return one.key == other.key && one.value != other.value;
            }) != entries.end();
        entries_.resize(level.first_entry);
        return repeated;
    }

    bool take_name() {
        if (!cursor_.take("/")) return false;
        cursor_.take_word();
        return true;
    }

    bool take_simple_value() {
        if (cursor_.sees("/")) return take_name();
        if (cursor_.sees("(")) return take_literal_string();
        if (cursor_.sees("<")) return take_hexadecimal_string();
        const std::string_view word = cursor_.take_word();
        const bool is_number =
            !word.empty() && word.find_first_not_of("0123456789+-.") == word.npos;
        if (!is_number && word != "true" && word != "false" && word != "null") return false;
        // A sign or a point rules out an object number, so "+1" is never tried as the start of a
        // reference.
        if (std::ranges::all_of(word, is_digit)) take_rest_of_reference();
        return true;
    }

    void take_rest_of_reference() {
        // Looks ahead on a copy, since most numbers in arrays start no reference: in "[1 2 3]" the
        // cursor stays behind 1, and 2 is read next as a value of its own.
        Cursor ahead = cursor_;
        // "42 0R" is a reference to some readers only.
        if (!ahead.take_number() || ahead.take_space().empty()) return;
        if (ahead.take_word() == "R") cursor_ = ahead;
    }

    bool take_literal_string() {
        int open = 0;
        while (!cursor_.is_at_end()) {
            const char c = cursor_.take(1).front();
            // Skips the escaped character, so that "\)" doesn't count. "(a(b)c\))" goes to depth
            // 2, back to 1, and ends at the last parenthesis.
            if (c == '\\') cursor_.take(1);
            if (c == '(') ++open;
            if (c == ')' && --open == 0) return true;
        }
        return false;
    }

    bool take_hexadecimal_string() {
        cursor_.take("<");
        cursor_.take_while([](char c) {
            return is_digit(c) || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f') ||
                   is_white_space(c);
        });
        return cursor_.take(">");
    }

    Cursor cursor_;
    const WordVisitor& visit_;
    std::vector<Level> open_;
    std::vector<RawEntry> entries_;  // of all open dictionaries
};

// What the dictionary says, where "endstream" follows.
std::optional<std::uint64_t> read_length(const RawValue& dictionary,
                                         const StreamLength& length_of) {
    const auto text = dictionary.find("/Length");
    const auto length = text ? read_number(*text, 0) : std::nullopt;
    // In "12 0 R" the number read is 12, that of the object which holds the length, so length_of
    // is asked for it. A plain "12" is the length itself.
    const bool is_elsewhere = length && text->ends_with('R');
    return is_elsewhere ? length_of(static_cast<std::uint32_t>(*length)) : length;
}

// Accepts the length if "endstream" follows the data, with white space between at most. The cursor
// moves on success only, so that the caller can still search from the start of the data.
std::optional<std::string_view> take_by_length(Cursor& cursor,
                                               std::optional<std::uint64_t> length) {
    if (!length || *length > cursor.rest().size()) return std::nullopt;
    Cursor ahead = cursor;
    const std::string_view data = ahead.take(*length);
    ahead.take_white_space();
    if (!ahead.sees("endstream")) return std::nullopt;
    cursor = ahead;
    return data;
}

}  // namespace

std::optional<std::string_view> RawValue::find(std::string_view key) const {
    // Gives the first match in file order where a key is repeated.
    const auto entry = std::ranges::find_if(
        entries, [&](const RawEntry& candidate) { return is_name(candidate.key, key); });
    return entry == entries.end() ? std::nullopt : std::optional(entry->value);
}

std::optional<std::uint64_t> RawValue::number(std::string_view key) const {
    const auto text = find(key);
    std::size_t stop = 0;
    const auto number = text ? read_number(*text, 0, &stop) : std::nullopt;
    // The number must fill the whole value: for "12 0 R" reading stops at 2 of 6 characters, so a
    // reference gives none.
    return number && stop == text->size() ? number : std::nullopt;
}

std::optional<RawValue> read_raw_value(std::string_view file, std::size_t at,
                                       const WordVisitor& visit) {
    return ValueReader(Cursor(file, at), visit).read();
}

std::optional<ObjectStart> read_object_start(std::string_view file, std::size_t at) {
    Cursor cursor(file, at);
    cursor.take_space();
    ObjectStart start;
    start.begin = cursor.at();
    const auto number = cursor.take_number();
    const auto generation = cursor.take_number();
    cursor.take_space();
    // The limits are checked before the casts below, which would otherwise cut the numbers down to
    // those of another object.
    if (!number || !generation || *number > UINT32_MAX || *generation > UINT16_MAX ||
        !cursor.take("obj")) {
        return std::nullopt;
    }
    start.id = {static_cast<std::uint32_t>(*number), static_cast<std::uint16_t>(*generation)};
    // Directly behind "obj": for "12 0 obj" at the start of a file, begin is 0 and value is 8.
    start.value = cursor.at();
    return start;
}

std::optional<RawObject> read_raw_object(std::string_view file, std::size_t at,
                                         const StreamLength& length_of) {
    const std::optional<ObjectStart> start = read_object_start(file, at);
    if (!start) return std::nullopt;
    RawObject object;
    object.id = start->id;
    object.begin = start->begin;
    std::optional<RawValue> value = read_raw_value(file, start->value);
    if (!value) return std::nullopt;
    object.value = std::move(*value);
    Cursor cursor(file, object.value.end);
    cursor.take_space();
    if (cursor.take("stream")) {
        // Takes CR LF, either one alone, or neither.
        cursor.take("\r");
        cursor.take("\n");
        const auto length = read_length(object.value, length_of);
        // Zero where no length is known, and never more than the file holds, however large the
        // stated number is.
        object.stated_length = std::min<std::uint64_t>(length.value_or(0), file.size());
        object.stream = take_by_length(cursor, length);
        object.is_length_right = object.stream.has_value();
        // The first "endstream" ends the data, and a line break in front of it stays part of them.
        // If the word is nowhere, the next check fails.
        if (!object.stream) object.stream = cursor.take(cursor.rest().find("endstream"));
        if (!cursor.take("endstream")) return std::nullopt;
        cursor.take_space();
    }
    if (!cursor.take("endobj")) return std::nullopt;
    object.end = cursor.at();
    return object;
}

void find_possible_references(
    std::string_view text, const std::function<bool(std::uint32_t number)>& wanted,
    const std::function<void(std::uint32_t number, std::string_view written)>& visit) {
    const auto parts_words = [](char c) {
        return !std::isalnum(static_cast<unsigned char>(c)) && c != '#' &&
               (c == '%' || !is_delimiter(c));
    };
    // The number in front of the present one, and where it begins.
    std::uint32_t former = 0;
    std::size_t former_begin = text.npos;
    // In "12 0 R" the first round remembers 12 and its place, the second reads 0, sees the R and
    // reports 12 with all six characters. No space is needed before the R, so "12 0R" is reported
    // too.
    for (Cursor cursor(text); !cursor.is_at_end();) {
        const std::size_t begin = cursor.at();
        std::uint32_t present = 0;
        // Unsigned arithmetic wraps, so 4294967301 is taken for 5.
        for (const char digit : cursor.take_while(is_digit))  // some readers cut off the first bits
            present = present * 10 + static_cast<std::uint32_t>(digit - '0');
        cursor.take_while(parts_words);
        const bool is_reference = cursor.sees("R") || cursor.sees("#");
        if (former_begin != text.npos && is_reference && wanted(former)) {
            cursor.take(1);
            visit(former, cursor.since(former_begin));
        }
        former = present;
        // Remembered if another number follows after nothing but separators; with letters or
        // brackets between, the two can't form a reference.
        former_begin = is_digit(cursor.next()) ? begin : text.npos;
        cursor.take_while([](char c) { return !is_digit(c); });
    }
}

bool is_name(std::string_view written, std::string_view name) {
    // Decodes just where a '#' shows that the spelling may differ, which spares plain names the
    // work.
    return written == name || (written.find('#') != written.npos && name_operand(written) == name);
}

std::size_t end_of_word(std::string_view text, std::size_t at) {
    Cursor cursor(text, at);
    cursor.take_word();
    return cursor.at();
}

std::optional<std::uint64_t> read_number(std::string_view text, std::size_t at, std::size_t* end) {
    Cursor cursor(text, at);
    const auto number = cursor.take_number();
    // Set even if no number was found, so callers must look at the result first.
    if (end) *end = cursor.at();
    return number;
}

}  // namespace orvan::pdfobj
