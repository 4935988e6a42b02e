/*
 * Tells what the scripts of form fields do by reading their text, without running them. For each
 * action, recognise hands the script to one of two readers: recognise_af_calls accepts the first
 * complete call it knows, wherever it stands, while recognise_only_call wants nothing else around
 * it. The arguments are cut out as views, split at commas and passed to the decoder that the table
 * names. A script that can't be read this way becomes Unrecognised instead of an error. Two
 * further functions collect the document's scripts and look for scripts in a set of actions.
 */
#include "behaviours.h"

#include <algorithm>
#include <array>

#include "base/unicode.h"
#include "number_text.h"
#include "pdfobj/script_text.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/name_tree.h"

namespace orvan::forms {

using pdfobj::end_of_quoted;
using pdfobj::is_name_part;
using pdfobj::is_quote;
using pdfobj::parse_js_string_literal;
using pdfobj::read_action_javascript;
using pdfobj::without_quotes;

namespace {

// A script passes the index into this list, so the order must stay: AFDate_Format(2) means
// mm/dd/yy.
constexpr auto date_pictures = std::to_array<const char*>(
    {"m/d", "m/d/yy", "mm/dd/yy", "mm/yy", "d-mmm", "d-mmm-yy", "dd-mmm-yy", "yy-mm-dd", "mmm-yy",
     "mmmm-yy", "mmm d, yyyy", "mmmm d, yyyy", "m/d/yy h:MM tt", "m/d/yy HH:MM"});
// Indexed in the same way: AFTime_Format(1) means h:MM tt.
constexpr auto time_pictures =
    std::to_array<const char*>({"HH:MM", "h:MM tt", "HH:MM:ss", "h:MM:ss tt"});
constexpr std::array<const char*, 0> no_pictures{};

// The index found here is cast to CalcOperation, so both must keep the same order.
constexpr auto operations = std::to_array<std::string_view>({"SUM", "PRD", "AVG", "MIN", "MAX"});

// Calls whose bracket never closes are passed over, each after a look through all that follows.
constexpr int most_open_calls = 100;

// The arguments of a call, read without running it: `text` is what follows the function's name.
// None when no brackets come there, or never close.
std::optional<std::string_view> arguments_of_call(std::string_view text) {
    const std::size_t open = text.find_first_not_of("\t\n\f\r ");
    if (open == std::string_view::npos || text[open] != '(') return std::nullopt;
    // The scan starts at the opening bracket, so the depth is at least 1 when a closing one comes.
    // From ("a)", f(1)); it cuts out "a)", f(1): the quoted bracket is skipped, and the inner pair
    // only raises the depth to 2 and lowers it again.
    int depth = 0;
    for (std::size_t i = open; i < text.size(); ++i) {
        if (is_quote(text[i])) {
            const std::optional<std::size_t> end = end_of_quoted(text, i);
            if (!end) return std::nullopt;
            // The loop's own step then goes on at *end.
            i = *end - 1;
        } else if (text[i] == '(') {
            ++depth;
        } else if (text[i] == ')' && --depth == 0) {
            return text.substr(open + 1, i - open - 1);
        }
    }
    return std::nullopt;
}

// At the commas that stand outside of quotes and inner brackets. None when a quote never closes.
std::optional<std::vector<std::string_view>> split_arguments(std::string_view text) {
    // For 1, [2, 3], "a,b" this gives three arguments, because the other two commas stand in
    // brackets or quotes.
    std::vector<std::string_view> arguments;
    std::size_t begin = 0;
    int depth = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (is_quote(c)) {
            const std::optional<std::size_t> end = end_of_quoted(text, i);
            if (!end) return std::nullopt;
            i = *end - 1;
        } else if (c == '(' || c == '[') {
            // Round and square brackets share one counter, so they aren't checked for matching
            // each other.
            ++depth;
        } else if ((c == ')' || c == ']') && depth > 0) {
            // Reached only above zero: a surplus closing bracket is passed over and can't hide
            // later commas.
            --depth;
        } else if (c == ',' && depth == 0) {
            arguments.push_back(trimmed(text.substr(begin, i - begin)));
            begin = i + 1;
        }
    }
    // The last argument has no comma behind it. An empty text therefore gives one empty argument,
    // not none.
    arguments.push_back(trimmed(text.substr(begin)));
    return arguments;
}

std::optional<std::vector<std::string>> list_items(std::string_view list) {
    std::vector<std::string> names;
    // An empty list is valid. It is caught here because splitting would give one empty item, which
    // is no string literal.
    if (trimmed(list).empty()) return names;
    const auto items = split_arguments(list);
    if (!items) return std::nullopt;
    for (const std::string_view item : *items) {
        const std::optional<std::string> name = parse_js_string_literal(item);
        // One item that isn't a string literal makes the whole list unreadable.
        if (!name) return std::nullopt;
        names.push_back(*name);
    }
    return names;
}

// By their place. None for what is missing or of another type.
class AfArguments {
  public:
    // The arguments are views into the script, which has to live as long as this object.
    explicit AfArguments(std::vector<std::string_view> arguments)
        : arguments_(std::move(arguments)) {}

    // These three also in quotes, as some programs write them.
    std::optional<double> number(std::size_t index) const {
        return parse_decimal(without_quotes(argument(index)));
    }

    std::optional<std::uint8_t> small_integer(std::size_t index) const {
        const std::optional<double> value = number(index);
        // The negated form also refuses NaN, for which both comparisons are false. The cast needs
        // a value in range and drops fractions, so 2.7 becomes 2.
        if (!value || !(*value >= 0 && *value <= 255)) return std::nullopt;
        return static_cast<std::uint8_t>(*value);
    }

    std::optional<bool> flag(std::size_t index) const {
        const std::string_view text = without_quotes(argument(index));
        if (text == "true") return true;
        if (text == "false") return false;
        // Numbers serve as flags too: 0 is false and another number true.
        const std::optional<double> value = number(index);
        if (!value) return std::nullopt;
        return *value != 0;
    }

    std::optional<std::string> text(std::size_t index) const {
        return parse_js_string_literal(argument(index));
    }

    // ["a", "b"], new Array("a", "b") or "a, b".
    std::optional<std::vector<std::string>> names(std::size_t index) const {
        std::string_view list = argument(index);
        // Cuts the beginning off step by step: new Array("a", "b") becomes Array("a", "b") and
        // then ("a", "b"), whose inside goes to list_items. The word new may also be absent.
        if (list.starts_with("new")) list = trimmed(list.substr(3));
        const bool is_constructed = list.starts_with("Array");
        if (is_constructed) list = trimmed(list.substr(5));
        const std::string_view brackets = is_constructed ? "()" : "[]";
        // The size is tested first, since an empty view has no front or back.
        if (list.size() > 1 && list.front() == brackets[0] && list.back() == brackets[1])
            return list_items(list.substr(1, list.size() - 2));
        // After the word Array only round brackets will do; a plain string there isn't taken for a
        // list.
        if (is_constructed) return std::nullopt;
        const std::optional<std::string> names = parse_js_string_literal(list);
        if (!names) return std::nullopt;
        return pdfobj::names_between_commas(*names);
    }

  private:
    std::string_view argument(std::size_t index) const {
        // An argument beyond the end reads as empty text.
        return index < arguments_.size() ? arguments_[index] : std::string_view();
    }

    std::vector<std::string_view> arguments_;
};

using Decoded = std::optional<FieldBehaviour>;

Decoded decode_number_format(const AfArguments& arguments) {
    const auto decimals = arguments.small_integer(0);
    const auto separators = arguments.small_integer(1);
    const auto negative = arguments.small_integer(2);
    // The argument at index 3 isn't read, so whatever stands there can't make the call unreadable.
    const auto currency = arguments.text(4);
    const auto prepend = arguments.flag(5);
    if (!decimals || !separators || !negative || !currency || !prepend) return std::nullopt;
    return NumberFormat{*decimals, *separators, *negative, *prepend, *currency};
}

Decoded decode_percent_format(const AfArguments& arguments) {
    const auto decimals = arguments.small_integer(0);
    const auto separators = arguments.small_integer(1);
    if (!decimals || !separators) return std::nullopt;
    return PercentFormat{*decimals, *separators};
}

// A picture, or the number of a usual one.
template <typename Format, const auto& usual = no_pictures>
Decoded decode_picture(const AfArguments& arguments) {
    // Text is tried first, so a quoted "2" is a picture of its own and not the number of a usual
    // one.
    if (const auto picture = arguments.text(0)) return Format{*picture};
    const auto number = arguments.small_integer(0);
    // Where no usual pictures are given, this refuses all numbers, and the functions ending in Ex
    // take only text.
    if (!number || *number >= usual.size()) return std::nullopt;
    return Format{usual[*number]};
}

Decoded decode_special_format(const AfArguments& arguments) {
    const auto kind = arguments.small_integer(0);
    if (!kind || *kind > 3) return std::nullopt;
    return SpecialFormat{*kind};
}

Decoded decode_range(const AfArguments& arguments) {
    const auto check_minimum = arguments.flag(0);
    const auto minimum = arguments.number(1);
    const auto check_maximum = arguments.flag(2);
    const auto maximum = arguments.number(3);
    // All four must be readable, even a limit whose check is switched off. In the result the two
    // flags come before the two limits.
    if (!check_minimum || !minimum || !check_maximum || !maximum) return std::nullopt;
    return RangeValidate{*check_minimum, *check_maximum, *minimum, *maximum};
}

Decoded decode_calculation(const AfArguments& arguments) {
    std::string name = arguments.text(0).value_or("");
    // Small letters are accepted as well: "avg" becomes "AVG", found at index 2. A missing name
    // stays empty and is not found.
    for (char& c : name) {
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    }
    const auto* const operation = std::ranges::find(operations, name);
    const auto fields = arguments.names(1);
    if (operation == operations.end() || !fields) return std::nullopt;
    return SimpleCalculate{static_cast<CalcOperation>(operation - operations.begin()), *fields};
}

// Ties the name of a script function to the decoder for its arguments.
struct AfFunction {
    std::string_view name;
    Decoded (*decode)(const AfArguments&);
};

// Names are compared whole, so AFDate_Format and AFDate_FormatEx don't get in each other's way.
constexpr auto functions = std::to_array<AfFunction>({
    {"AFNumber_Format", decode_number_format},
    {"AFPercent_Format", decode_percent_format},
    {"AFDate_Format", decode_picture<DateFormat, date_pictures>},
    {"AFDate_FormatEx", decode_picture<DateFormat>},
    {"AFTime_Format", decode_picture<TimeFormat, time_pictures>},
    {"AFTime_FormatEx", decode_picture<TimeFormat>},
    {"AFSpecial_Format", decode_special_format},
    {"AFRange_Validate", decode_range},
    {"AFSimple_Calculate", decode_calculation},
});

using Recognise = FieldBehaviour (*)(std::string_view script);

// Keeps two cases apart: no action under the key gives none, while an action without a readable
// script gives Unrecognised.
std::optional<FieldBehaviour> recognise(QPDFObjectHandle actions, const char* key,
                                        Recognise recognise_script) {
    QPDFObjectHandle action = actions.getKey(key);
    if (action.isNull()) return std::nullopt;
    const std::optional<std::string> script = read_action_javascript(action);
    return script ? recognise_script(*script) : Unrecognised{};
}

// What follows blanks, semicolons and comments.
std::string_view without_idle_beginning(std::string_view script) {
    for (;;) {
        // When only blanks and semicolons are left, the search finds nothing and the minimum
        // removes the whole rest.
        script.remove_prefix(std::min(script.find_first_not_of("\t\n\v\f\r ;"), script.size()));
        const bool is_block = script.starts_with("/*");
        if (!is_block && !script.starts_with("//")) return script;
        const std::size_t end = is_block ? script.find("*/", 2) : script.find_first_of("\r\n");
        // A line comment may run to the end of the script, leaving nothing. A block that never
        // closes is returned as it stands, so that it isn't taken for an empty rest.
        if (end == std::string_view::npos) return is_block ? script : std::string_view();
        script.remove_prefix(end + (is_block ? 2 : 1));
    }
}

bool is_unrecognised(const std::optional<FieldBehaviour>& behaviour) {
    return behaviour && std::holds_alternative<Unrecognised>(*behaviour);
}

}  // namespace

// Goes from one "AF" to the next until a known name with complete brackets is found. That call
// decides, even if its arguments can't be decoded; later ones aren't tried.
FieldBehaviour recognise_af_calls(std::string_view script) {
    int open_calls = 0;
    std::size_t at = script.find("AF");
    while (at != std::string_view::npos && open_calls < most_open_calls) {
        std::size_t end = at;
        while (end < script.size() && is_name_part(script[end]))
            ++end;
        const std::string_view name = script.substr(at, end - at);
        // Passes over an "AF" in the middle of a longer name, as in myAFNumber_Format.
        const bool is_inside = at > 0 && is_name_part(script[at - 1]);
        // Names with _Keystroke are accepted without a table entry, and their arguments aren't
        // decoded.
        const bool is_keystroke = name.find("_Keystroke") != std::string_view::npos;
        const auto* const function = std::ranges::find(functions, name, &AfFunction::name);
        if (!is_inside && (is_keystroke || function != functions.end())) {
            if (const auto text = arguments_of_call(script.substr(end))) {
                if (is_keystroke) return Keystroke{};
                const auto arguments = split_arguments(*text);
                const Decoded behaviour =
                    arguments ? function->decode(AfArguments(*arguments)) : std::nullopt;
                return behaviour.value_or(Unrecognised{});
            }
            ++open_calls;
        }
        // Goes on behind the name just read, so the search moves forward with each turn.
        at = script.find("AF", end);
    }
    return Unrecognised{};
}

// Accepts blanks, semicolons and comments before and after the call, but no other code.
FieldBehaviour recognise_only_call(std::string_view script) {
    const std::string_view call = without_idle_beginning(script);
    const std::size_t name_end = call.find_first_of("\t\n\f\r (");
    if (!call.starts_with("AF") || name_end == std::string_view::npos) return Unrecognised{};
    const auto arguments = arguments_of_call(call.substr(name_end));
    if (!arguments) return Unrecognised{};
    // The arguments are a view into the same text, so the pointer one past them skips the closing
    // bracket. For AFRange_Validate(true, 0, true, 9); // x the rest is ; // x, which counts as
    // empty.
    const char* const behind = arguments->data() + arguments->size() + 1;
    const std::string_view rest(behind, static_cast<std::size_t>(call.end() - behind));
    return without_idle_beginning(rest).empty() ? recognise_af_calls(call) : Unrecognised{};
}

// A format is accepted with other code around the call, a validation or calculation only when the
// call is all there is.
FieldBehaviourSet read_field_behaviours(const pdfobj::Glance& field) {
    QPDFObjectHandle actions = field.entry("/AA");
    if (!actions.isDictionary()) return {};
    FieldBehaviourSet behaviours{.format = recognise(actions, "/F", recognise_af_calls),
                                 .validate = recognise(actions, "/V", recognise_only_call),
                                 .calculate = recognise(actions, "/C", recognise_only_call)};
    if (is_unrecognised(behaviours.validate)) {
        // Keeps the text of a validation that wasn't understood; it stays empty if the action has
        // no readable script.
        behaviours.validation_script = read_action_javascript(actions.getKey("/V"));
    }
    // The keystroke action is read only for this answer. Another known call in it counts as
    // recognised too.
    behaviours.has_unrecognised_action =
        is_unrecognised(behaviours.format) || is_unrecognised(behaviours.validate) ||
        is_unrecognised(behaviours.calculate) ||
        is_unrecognised(recognise(actions, "/K", recognise_af_calls));
    return behaviours;
}

std::vector<std::string> document_scripts(const pdfobj::Document& document) {
    std::vector<std::string> scripts;
    std::size_t size = 0;
    for (const pdfobj::NamedObject& named : pdfobj::read_names(document, "/JavaScript")) {
        std::optional<std::string> script = read_action_javascript(named.object);
        if (!script) continue;
        size += script->size();
        // The limit is on the sum of all scripts. The one that passes it ends the collection, even
        // if a later one would still fit.
        if (size > pdfobj::longest_script) break;
        scripts.push_back(std::move(*script));
    }
    return scripts;
}

bool any_action_has_script(QPDFObjectHandle actions) {
    if (!actions.isDictionary()) return false;
    // One /JS entry that isn't null is enough, whether or not it can be read as a script.
    return std::ranges::any_of(actions.getKeys(), [&](const std::string& key) {
        return !pdfobj::entry_of(actions.getKey(key), "/JS").isNull();
    });
}

}  // namespace orvan::forms
