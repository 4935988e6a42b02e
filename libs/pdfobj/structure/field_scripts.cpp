#include "field_scripts.h"

#include <algorithm>

#include "../script_text.h"
#include "../text_string.h"
#include "base/app_error.h"
#include "base/json_writer.h"
#include "base/unicode.h"

namespace orvan::pdfobj {

namespace {

// Of all scripts together. Thousands of fields can share one that is long.
constexpr std::size_t most_script_bytes = 64 << 20;

std::string js_literal(std::string_view text) {
    return JsonWriter().value(text).text();
}

// Behind the comment, quoted text, name or other character that begins here.
std::size_t end_of_piece(std::string_view script, std::size_t at) {
    const std::string_view rest = script.substr(at);
    if (rest.starts_with("//")) return std::min(script.find_first_of("\r\n", at), script.size());
    if (rest.starts_with("/*")) return std::min(script.find("*/", at + 2), script.size() - 2) + 2;
    // These two stand in patterns, which are not told from divisions: /\(/ and /'/.
    if (rest.starts_with('\\')) return std::min(at + 2, script.size());
    if (is_quote(rest.front())) {
        const std::size_t end = end_of_quoted(script, at).value_or(at + 1);
        return rest.substr(0, end - at).find_first_of("\r\n") == rest.npos ? end : at + 1;
    }
    const auto name_end = std::ranges::find_if_not(rest, is_name_part);
    return at + std::max<std::size_t>(1, static_cast<std::size_t>(name_end - rest.begin()));
}

// Whether the arguments that begin here are one quoted text.
bool is_lone_text(std::string_view script, std::size_t at) {
    constexpr std::string_view blanks = "\t\n\r ";
    at = script.find_first_not_of(blanks, at);
    if (at == script.npos || !is_quote(script[at])) return false;
    at = script.find_first_not_of(blanks, end_of_piece(script, at));
    return at != script.npos && script[at] == ')';
}

class ScriptRenaming {
  public:
    explicit ScriptRenaming(const RenamedFields& renamed) : renamed_(renamed) {
        JsonWriter names;
        names.begin_object();
        for (const auto& [former, name] : renamed)
            names.key(former).value(name);
        look_up_ = "(function (n) { var names = " + names.end_object().text() +
                   "; n = String(n); for (var k in names) if ((n + '.').indexOf(k + '.') == 0) "
                   "return names[k] + n.slice(k.length); return n; })";
    }

    // The action itself when its script names none of the fields.
    QPDFObjectHandle follow(QPDFObjectHandle action) {
        const std::optional<std::string> script = read_action_javascript(action);
        if (!script) return follow_names(action);
        const std::string followed = follow(*script);
        if (followed == *script) return action;
        action = action.shallowCopy();
        action.replaceKey("/JS", QPDFObjectHandle::newString(encode_text(followed)));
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
        std::vector<QPDFObjectHandle> list = names.getArrayAsVector();
        std::ranges::transform(list, list.begin(),
                               [this](const auto& name) { return follow_name(name); });
        action.replaceKey(key, QPDFObjectHandle::newArray(list));
        return action;
    }

    QPDFObjectHandle follow_name(QPDFObjectHandle name) const {
        if (!name.isString()) return name;
        const auto followed = new_name(decode_text(name.getStringValue()));
        return followed ? QPDFObjectHandle::newString(encode_text(*followed)) : name;
    }

    // What stands between a pair of brackets.
    enum class Brackets : std::uint8_t { Other, Name, MadeName, Calculation, Operands };

    std::string follow(std::string_view script) {
        std::string out;
        std::vector<Brackets> open = {Brackets::Other};
        std::string_view called;  // the last piece that is no blank
        for (std::size_t at = 0; at < script.size();) {
            const std::string_view piece = script.substr(at, end_of_piece(script, at) - at);
            at += piece.size();
            const std::size_t size_before = out.size();
            out += is_quote(piece.front()) ? follow_text(piece, open.back()) : std::string(piece);
            if (piece == "(") {
                open.push_back(opened_by(called, is_lone_text(script, at), open.back()));
                if (open.back() == Brackets::MadeName) out += look_up_ + "(";
            } else if (piece == ")" && open.size() > 1) {
                if (open.back() == Brackets::MadeName) out += ")";
                open.pop_back();
            } else if (piece == "," && open.back() == Brackets::Calculation) {
                open.back() = Brackets::Operands;
            }
            if (!trimmed(piece).empty()) called = piece;
            written_ += out.size() - size_before;
            if (written_ > most_script_bytes) {
                throw AppError("The scripts of this form are too long to be copied.");
            }
        }
        return out;
    }

    static Brackets opened_by(std::string_view called, bool has_lone_text, Brackets around) {
        if (called == "getField") return has_lone_text ? Brackets::Name : Brackets::MadeName;
        if (called == "AFSimple_Calculate") return Brackets::Calculation;
        return called == "Array" && around == Brackets::Operands ? around : Brackets::Other;
    }

    std::string follow_text(std::string_view piece, Brackets place) const {
        const bool names_fields = place == Brackets::Name || place == Brackets::Operands;
        const auto text = names_fields ? parse_js_string_literal(piece) : std::nullopt;
        if (!text) return std::string(piece);
        if (const auto name = new_name(*text)) return js_literal(*name);
        if (place == Brackets::Name) return std::string(piece);
        std::string list;
        bool has_changed = false;
        for (const std::string& former : names_between_commas(*text)) {
            const std::optional<std::string> name = new_name(former);
            has_changed |= name.has_value();
            list += (list.empty() ? "" : ", ") + name.value_or(former);
        }
        return has_changed ? js_literal(list) : std::string(piece);
    }

    std::optional<std::string> new_name(std::string_view name) const {
        for (std::size_t end = name.find('.');; end = name.find('.', end + 1)) {
            const std::string_view group = name.substr(0, end);
            const auto entry = renamed_.find(group);
            if (entry != renamed_.end())
                return entry->second + std::string(name.substr(group.size()));
            if (end == name.npos) return std::nullopt;
        }
    }

    const RenamedFields& renamed_;
    // The same as a function of scripts, for names that they put together: "price" + row.
    std::string look_up_;
    std::size_t written_ = 0;
};

}  // namespace

void follow_renamed_fields(const std::vector<QPDFObjectHandle>& objects,
                           const RenamedFields& renamed) {
    if (renamed.empty()) return;
    ScriptRenaming renaming(renamed);
    for (QPDFObjectHandle object : objects) {
        if (object.hasKey("/A")) object.replaceKey("/A", renaming.follow(object.getKey("/A")));
        if (!object.getKey("/AA").isDictionary()) continue;
        QPDFObjectHandle actions =
            object.replaceKeyAndGetNew("/AA", object.getKey("/AA").shallowCopy());
        for (const auto& [event, action] : actions.getDictAsMap())
            actions.replaceKey(event, renaming.follow(action));
    }
}

}  // namespace orvan::pdfobj
