#include "raw_object.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "operand.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

constexpr std::size_t deepest_object = 500;
constexpr std::size_t usual_entries = 12;

bool starts_with(std::string_view text, std::size_t at, std::string_view word) {
    return at <= text.size() && text.substr(at).starts_with(word);
}

// Steps over one value. Nesting is kept on a stack of its own.
class ValueReader {
  public:
    ValueReader(std::string_view text, std::size_t at, const WordVisitor& visit)
        : text_(text), at_(at), visit_(visit) {}

    std::optional<RawValue> read() {
        RawValue result;
        result.entries.reserve(usual_entries);
        keys_.reserve(usual_entries);
        result.begin = at_ = skip_space(text_, at_);
        do {
            if (!step(result)) return std::nullopt;
        } while (!open_.empty());
        result.end = at_;
        return result;
    }

  private:
    struct Level {
        bool is_dictionary = false;
        bool has_key = false;  // the value is still to come
        std::size_t first_key = 0;
    };

    bool step(RawValue& result) {
        at_ = skip_space(text_, at_);
        if (!open_.empty() && closes()) {
            if (open_.back().has_key) return false;
            result.repeats_key |= repeats_key(open_.back());
            at_ += open_.back().is_dictionary ? 2 : 1;
            open_.pop_back();
            finish_value(result);
            return true;
        }
        if (!open_.empty() && open_.back().is_dictionary && !open_.back().has_key) {
            return take_key();
        }
        if (open_.size() == 1) value_begin_ = at_;
        if (starts_with(text_, at_, "<<")) return open(true, 2);
        if (starts_with(text_, at_, "[")) return open(false, 1);
        const std::size_t begin = at_;
        if (!take_simple_value()) return false;
        show(begin, !open_.empty() && open_.back().is_dictionary);
        finish_value(result);
        return true;
    }

    bool closes() const { return starts_with(text_, at_, open_.back().is_dictionary ? ">>" : "]"); }

    bool open(bool is_dictionary, std::size_t length) {
        if (open_.size() == deepest_object) return false;
        at_ += length;
        open_.push_back({is_dictionary, false, keys_.size()});
        return true;
    }

    bool take_key() {
        const std::size_t begin = at_;
        if (!take_name()) return false;
        show(begin, false);
        keys_.push_back(text_.substr(begin, at_ - begin));
        open_.back().has_key = true;
        return true;
    }

    void show(std::size_t begin, bool is_entry) const {
        if (visit_) visit_(text_.substr(begin, at_ - begin), is_entry);
    }

    void finish_value(RawValue& result) {
        if (open_.empty() || !open_.back().is_dictionary) return;
        open_.back().has_key = false;
        if (open_.size() > 1) return;
        result.entries.push_back({keys_.back(), text_.substr(value_begin_, at_ - value_begin_)});
    }

    // Drops the keys of the level.
    bool repeats_key(const Level& level) {
        const auto keys = std::span(keys_).subspan(level.first_key);
        const bool has_escapes = std::ranges::any_of(
            keys, [](std::string_view key) { return key.find('#') != key.npos; });
        std::vector<std::string> names;
        if (has_escapes) std::ranges::transform(keys, std::back_inserter(names), name_operand);
        std::ranges::sort(names);
        std::ranges::sort(keys);
        const bool repeated = std::ranges::adjacent_find(keys) != keys.end() ||
                              std::ranges::adjacent_find(names) != names.end();
        keys_.resize(level.first_key);
        return repeated;
    }

    bool take_name() {
        if (at_ >= text_.size() || text_[at_] != '/') return false;
        at_ = end_of_word(text_, at_ + 1);
        return true;
    }

    bool take_simple_value() {
        if (at_ >= text_.size()) return false;
        if (text_[at_] == '/') return take_name();
        if (text_[at_] == '(') return take_literal_string();
        if (text_[at_] == '<') return take_hexadecimal_string();
        const std::size_t end = end_of_word(text_, at_);
        const std::string_view word = text_.substr(at_, end - at_);
        const bool is_number =
            !word.empty() && word.find_first_not_of("0123456789+-.") == word.npos;
        if (!is_number && word != "true" && word != "false" && word != "null") return false;
        at_ = end;
        if (std::ranges::all_of(word, is_digit)) take_rest_of_reference();
        return true;
    }

    void take_rest_of_reference() {
        std::size_t at = at_;
        if (!read_number(text_, at, &at)) return;
        at = skip_space(text_, at);
        const std::size_t end = end_of_word(text_, at);
        if (text_.substr(at, end - at) == "R") at_ = end;
    }

    bool take_literal_string() {
        int open = 0;
        for (; at_ < text_.size(); ++at_) {
            if (text_[at_] == '\\') {
                ++at_;
            } else if (text_[at_] == '(') {
                ++open;
            } else if (text_[at_] == ')' && --open == 0) {
                ++at_;
                return true;
            }
        }
        return false;
    }

    bool take_hexadecimal_string() {
        const auto is_part = [](char c) {
            return is_digit(c) || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f') ||
                   is_white_space(c);
        };
        do {
            ++at_;
        } while (at_ < text_.size() && is_part(text_[at_]));
        if (at_ >= text_.size() || text_[at_] != '>') return false;
        ++at_;
        return true;
    }

    std::string_view text_;
    std::size_t at_;
    const WordVisitor& visit_;
    std::size_t value_begin_ = 0;  // of the entry of the outermost dictionary
    std::vector<Level> open_;
    std::vector<std::string_view> keys_;  // of all open dictionaries
};

// What the dictionary says, where "endstream" follows; else the next "endstream".
std::optional<std::size_t> end_by_length(std::string_view file, const RawValue& dictionary,
                                         std::size_t begin, const StreamLength& length_of) {
    std::optional<std::uint64_t> length;
    if (const auto text = dictionary.find("/Length")) {
        length = read_number(*text, 0);
        if (length && text->ends_with('R')) length = length_of(static_cast<std::uint32_t>(*length));
    }
    if (length && *length <= file.size() - begin) {
        const std::size_t end = begin + static_cast<std::size_t>(*length);
        std::size_t at = end;
        while (at < file.size() && is_white_space(file[at]))
            ++at;
        if (starts_with(file, at, "endstream")) return end;
    }
    return std::nullopt;
}

}  // namespace

std::optional<std::string_view> RawValue::find(std::string_view key) const {
    const auto entry = std::ranges::find_if(
        entries, [&](const RawEntry& candidate) { return is_name(candidate.key, key); });
    return entry == entries.end() ? std::nullopt : std::optional(entry->value);
}

std::optional<std::uint64_t> RawValue::number(std::string_view key) const {
    const auto text = find(key);
    std::size_t stop = 0;
    const auto number = text ? read_number(*text, 0, &stop) : std::nullopt;
    return number && stop == text->size() ? number : std::nullopt;
}

std::optional<RawValue> read_raw_value(std::string_view file, std::size_t at,
                                       const WordVisitor& visit) {
    return ValueReader(file, at, visit).read();
}

std::optional<ObjectStart> read_object_start(std::string_view file, std::size_t at) {
    ObjectStart start;
    start.begin = at = skip_space(file, at);
    const auto number = read_number(file, at, &at);
    const auto generation = read_number(file, at, &at);
    at = skip_space(file, at);
    if (!number || !generation || *number > UINT32_MAX || *generation > UINT16_MAX ||
        !starts_with(file, at, "obj")) {
        return std::nullopt;
    }
    start.id = {static_cast<std::uint32_t>(*number), static_cast<std::uint16_t>(*generation)};
    start.value = at + 3;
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
    at = skip_space(file, object.value.end);
    if (starts_with(file, at, "stream")) {
        at += 6;
        if (starts_with(file, at, "\r")) ++at;
        if (starts_with(file, at, "\n")) ++at;
        const auto right_end = end_by_length(file, object.value, at, length_of);
        object.is_length_right = right_end.has_value();
        const std::size_t end = right_end ? *right_end : file.find("endstream", at);
        if (end == file.npos) return std::nullopt;
        object.stream = file.substr(at, end - at);
        at = skip_space(file, file.find("endstream", end) + 9);
    }
    if (!starts_with(file, at, "endobj")) return std::nullopt;
    object.end = at + 6;
    return object;
}

bool is_name(std::string_view written, std::string_view name) {
    return written == name || (written.find('#') != written.npos && name_operand(written) == name);
}

std::size_t end_of_word(std::string_view text, std::size_t at) {
    while (at < text.size() && !is_white_space(text[at]) && !is_delimiter(text[at]))
        ++at;
    return at;
}

std::optional<std::uint64_t> read_number(std::string_view text, std::size_t at, std::size_t* end) {
    at = skip_space(text, at);
    std::size_t stop = at;
    while (stop < text.size() && is_digit(text[stop]))
        ++stop;
    if (end) *end = stop;
    return parse_number<std::uint64_t>(text.substr(at, stop - at));
}

}  // namespace orvan::pdfobj
