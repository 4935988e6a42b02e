/*
 * Rewrites field names inside the scripts and actions of a form without a full parser.
 * ScriptRenaming cuts a script into pieces, keeps a stack of what each open bracket means, and
 * replaces quoted texts where that meaning says they name fields. Names that a script puts
 * together while it runs go through a look-up function instead. The same walk with an empty map
 * and a set for `told` just collects the names that are spelled out, which end_calculations() uses
 * to find totals that lack an item.
 */
#include "field_scripts.h"

#include <algorithm>
#include <array>

#include "../script_text.h"
#include "../text_string.h"
#include "base/app_error.h"
#include "base/json_writer.h"
#include "base/unicode.h"
#include "dictionary_parts.h"
#include "field_tree.h"
#include "widgets.h"

namespace orvan::pdfobj {

namespace {

// Of all scripts together. Thousands of fields can share one that is long.
constexpr std::size_t most_script_bytes = 64 << 20;

// JSON quoting escapes quotes, backslashes and line ends, and the result also reads as a
// JavaScript string.
std::string js_literal(std::string_view text) {
    return JsonWriter().value(text).text();
}

// Behind the comment, quoted text, name or other character that begins here.
std::size_t end_of_piece(std::string_view script, std::size_t at) {
    // The answer is always greater than `at`, which has to lie within the script; follow() relies
    // on this to come to an end. Line comments stop before their line break, and an unclosed block
    // comment reaches to the end of the script.
    const std::string_view rest = script.substr(at);
    if (rest.starts_with("//")) return std::min(script.find_first_of("\r\n", at), script.size());
    if (rest.starts_with("/*")) return std::min(script.find("*/", at + 2), script.size() - 2) + 2;
    // These two stand in patterns, which are not told from divisions: /\(/ and /'/.
    if (rest.starts_with('\\')) return std::min(at + 2, script.size());
    if (is_quote(rest.front())) {
        // A quoted text that would run over a line end is taken for a lone quote, such as the one
        // in /'/. Then one character is passed, and the code behind it is still read.
        const std::size_t end = end_of_quoted(script, at).value_or(at + 1);
        return rest.substr(0, end - at).find_first_of("\r\n") == rest.npos ? end : at + 1;
    }
    const auto name_end = std::ranges::find_if_not(rest, is_name_part);
    return at + std::max<std::size_t>(1, static_cast<std::size_t>(name_end - rest.begin()));
}

// Whether the arguments that begin here are one quoted text.
bool is_lone_text(std::string_view script, std::size_t at) {
    // True for the arguments in getField("price"), false in getField("price" + row), where a plus
    // follows the text instead of the closing bracket.
    constexpr std::string_view blanks = "\t\n\r ";
    at = script.find_first_not_of(blanks, at);
    if (at == script.npos || !is_quote(script[at])) return false;
    at = script.find_first_not_of(blanks, end_of_piece(script, at));
    return at != script.npos && script[at] == ')';
}

class ScriptRenaming {
  public:
    // `told` gets the names that the scripts spell out.
    explicit ScriptRenaming(const RenamedFields& renamed, std::set<std::string>* told = nullptr)
        : renamed_(renamed), told_(told) {
        JsonWriter names;
        names.begin_object();
        for (const auto& [former, name] : renamed)
            names.key(former).value(name);
        // The dot added on both sides makes whole parts match: with "price" renamed, "price.net"
        // is found and "prices" is not.
        look_up_ = "(function (n) { var names = " + names.end_object().text() +
                   "; n = String(n); for (var k in names) if ((n + '.').indexOf(k + '.') == 0) "
                   "return names[k] + n.slice(k.length); return n; })";
    }

    // The action itself when its script names none of the fields.
    QPDFObjectHandle follow(QPDFObjectHandle action) {
        // An action without a script may still list fields by name. One with a script is copied
        // before it changes, since other objects may share it.
        const std::optional<std::string> script = read_action_javascript(action);
        if (!script) return follow_names(action);
        const std::string followed = follow(*script);
        if (followed == *script) return action;
        action = action.shallowCopy();
        action.replaceKey("/JS", text_object(followed));
        return action;
    }

  private:
    // Buttons that clear, send or hide fields list their names.
    QPDFObjectHandle follow_names(QPDFObjectHandle action) const {
        if (!action.isDictionary()) return action;
        const char* const key = action.getKey("/S").isNameAndEquals("/Hide") ? "/T" : "/Fields";
        QPDFObjectHandle names = action.getKey(key);
        if (!names.isArray() && !names.isString()) return action;
        action = action.shallowCopy();
        if (names.isString()) {
            action.replaceKey(key, follow_name(names));
            return action;
        }
        // The array may mix names with references to fields; follow_name() hands back unchanged
        // what is no string.
        std::vector<QPDFObjectHandle> list = names.getArrayAsVector();
        std::ranges::transform(list, list.begin(),
                               [this](const auto& name) { return follow_name(name); });
        action.replaceKey(key, QPDFObjectHandle::newArray(list));
        return action;
    }

    QPDFObjectHandle follow_name(QPDFObjectHandle name) const {
        if (!name.isString()) return name;
        const auto followed = new_name(decode_text(name.getStringValue()));
        return followed ? text_object(*followed) : name;
    }

    // What stands between a pair of brackets.
    enum class Brackets : std::uint8_t { Other, Name, MadeName, Calculation, Operands, Arguments };

    // The last pieces that are no blanks, the newest first.
    using LastPieces = std::array<std::string_view, 3>;

    std::string follow(std::string_view script) {
        std::string out;
        // The bottom entry stands for code outside brackets and is never popped, so back() stays
        // valid after a stray closing bracket.
        std::vector<Brackets> open = {Brackets::Other};
        LastPieces last;
        for (std::size_t at = 0; at < script.size();) {
            const std::string_view piece = script.substr(at, end_of_piece(script, at) - at);
            at += piece.size();
            const std::size_t size_before = out.size();
            out += is_quote(piece.front()) ? follow_text(piece, open.back()) : std::string(piece);
            if (piece == "(") {
                // The kind follows from the pieces before the bracket, so `last` must not hold the
                // bracket itself yet.
                open.push_back(opened_by(last, is_lone_text(script, at), open.back()));
                // getField("price" + row) becomes getField((function ...)("price" + row)). The
                // additional bracket is closed when this entry of the stack is popped.
                if (open.back() == Brackets::MadeName) out += look_up_ + "(";
            } else if (piece == ")" && open.size() > 1) {
                if (open.back() == Brackets::MadeName) out += ")";
                open.pop_back();
            } else if (piece == "," && open.back() == Brackets::Calculation) {
                // In AFSimple_Calculate("SUM", "a, b") the first argument is the kind of
                // calculation and stays as it is. Behind the first comma stand the fields.
                open.back() = Brackets::Operands;
            }
            // Blanks are passed over, so getField ("a") is understood like getField("a"). The
            // views point into `script`, which outlives them.
            if (!trimmed(piece).empty()) last = {piece, last[0], last[1]};
            written_ += out.size() - size_before;
            if (written_ > most_script_bytes) {
                throw AppError("The scripts of this form are too long to be copied.");
            }
        }
        return out;
    }

    // Array("a", "b") among the operands keeps their meaning, so the texts in it are still taken
    // for fields.
    static Brackets opened_by(const LastPieces& last, bool has_lone_text, Brackets around) {
        const std::string_view called = last[0];
        if (called == "getField") return has_lone_text ? Brackets::Name : Brackets::MadeName;
        if (called == "AFSimple_Calculate") return Brackets::Calculation;
        if (called == "Array" && around == Brackets::Operands) return around;
        return is_own_function(last) ? Brackets::Arguments : Brackets::Other;
    }

    // Of the document: addUp("price", "tax").
    static bool is_own_function(const LastPieces& last) {
        // Words that can stand before a bracket without being functions of the document. Methods
        // of objects other than `this` do not count either: the text in util.printf("price")
        // stays.
        static constexpr std::string_view others[] = {"if",     "while",  "for",   "switch",
                                                      "return", "typeof", "catch", "eval"};
        const auto& [called, before, owner] = last;
        return !called.empty() && is_name_part(called.front()) && !called.starts_with("AF") &&
               std::ranges::find(others, called) == std::end(others) &&
               (before != "." || owner == "this");
    }

    std::string follow_text(std::string_view piece, Brackets place) const {
        const bool names_fields =
            place == Brackets::Name || place == Brackets::Operands || place == Brackets::Arguments;
        // Text that is not changed is given back as it was written, quotes and escapes included,
        // so follow() can tell by comparison whether anything happened.
        const auto text = names_fields ? parse_js_string_literal(piece) : std::nullopt;
        if (!text) return std::string(piece);
        if (const auto name = new_name(*text)) return js_literal(*name);
        if (place != Brackets::Operands) return std::string(piece);
        std::string list;
        bool has_changed = false;
        // The whole text was tried as one name first. Now its parts are: with "b" renamed to
        // "b_2", "a, b" becomes "a, b_2".
        for (const std::string& former : names_between_commas(*text)) {
            const std::optional<std::string> name = new_name(former);
            has_changed |= name.has_value();
            list += (list.empty() ? "" : ", ") + name.value_or(former);
        }
        return has_changed ? js_literal(list) : std::string(piece);
    }

    std::optional<std::string> new_name(std::string_view name) const {
        if (told_ != nullptr) told_->emplace(name);
        // Tries ever longer groups up to the whole name, and the shortest renamed one wins. With
        // "order" renamed to "order_2", "order.tax" is found at "order" and becomes "order_2.tax".
        for (std::size_t end = name.find('.');; end = name.find('.', end + 1)) {
            const std::string_view group = name.substr(0, end);
            const auto entry = renamed_.find(group);
            if (entry != renamed_.end())
                return entry->second + std::string(name.substr(group.size()));
            if (end == name.npos) return std::nullopt;
        }
    }

    const RenamedFields& renamed_;
    std::set<std::string>* const told_;
    // The same as a function of scripts, for names that they put together: "price" + row.
    std::string look_up_;
    std::size_t written_ = 0;
};

bool is_or_holds_one_of(const std::string& name, const std::set<std::string>& fields) {
    // In a sorted set, the first name not less than "item." shows whether the group "item" holds
    // any. The dot keeps "items" from counting as a member.
    const auto member = fields.lower_bound(name + ".");
    return fields.contains(name) || (member != fields.end() && member->starts_with(name + "."));
}

}  // namespace

std::map<ObjectId, std::string> field_names_by_object(QPDFObjectHandle form) {
    std::map<ObjectId, std::string> names;
    for (const FieldNode& node : read_field_tree(entry_of(form, "/Fields"))) {
        QPDFObjectHandle field = node.object;
        // A kid without /T has no name of its own, and a direct one has no id to be listed by.
        if (!field.isIndirect() || !field.hasKey("/T")) continue;
        names.emplace(id_of(field), qualified_field_name(field).value_or(""));
    }
    return names;
}

void end_calculations(std::vector<QPDFObjectHandle>& calculated,
                      const std::set<std::string>& gone_fields) {
    std::erase_if(calculated, [&](QPDFObjectHandle field) {
        QPDFObjectHandle actions = entry_of(field, "/AA");
        if (!actions.isDictionary()) return false;
        std::set<std::string> read;
        // What counts is `read`; the answer is dropped. The empty map is a temporary that lives
        // until the end of this statement, long enough for the reference that the object keeps.
        ScriptRenaming({}, &read).follow(actions.getKey("/C"));
        const bool lacks_one = std::ranges::any_of(
            read, [&](const std::string& name) { return is_or_holds_one_of(name, gone_fields); });
        if (!lacks_one) return false;
        // Other fields may share this dictionary of actions, so the calculation is taken out of a
        // copy.
        actions = field.replaceKeyAndGetNew("/AA", actions.shallowCopy());
        actions.removeKey("/C");
        return true;
    });
}

void follow_renamed_fields(const std::vector<QPDFObjectHandle>& objects,
                           const RenamedFields& renamed) {
    if (renamed.empty()) return;
    // One object for the whole loop, so that the limit on size covers the scripts of these objects
    // together.
    ScriptRenaming renaming(renamed);
    for (QPDFObjectHandle object : objects) {
        if (object.hasKey("/A")) object.replaceKey("/A", renaming.follow(object.getKey("/A")));
        if (!object.getKey("/AA").isDictionary()) continue;
        QPDFObjectHandle actions =
            object.replaceKeyAndGetNew("/AA", object.getKey("/AA").shallowCopy());
        // getDictAsMap() answers a map of its own, so replacing entries does not disturb the loop.
        for (const auto& [event, action] : actions.getDictAsMap())
            actions.replaceKey(event, renaming.follow(action));
    }
}

}  // namespace orvan::pdfobj
