/*
 * Brings document-level scripts along when fields are copied from one document to another. The
 * words of the fields' actions are matched against the functions each source script defines, and
 * the matches are followed from script to script until no new one turns up. Each script found is
 * then copied, adapted to the renamed fields and compared with what the target had at the start.
 * It is added, or skipped as already there, or left out because its function names clash, which
 * ends the calculations that name its functions.
 */
#include "script_import.h"

#include <algorithm>

#include "../script_text.h"
#include "dictionary_parts.h"
#include "name_tree.h"

namespace orvan::pdfobj {

namespace {

using Words = std::set<std::string, std::less<>>;

// Gives each run of name characters, also those inside strings and comments of the script. The
// views point into `script`, which has to outlive them.
std::vector<std::string_view> words_in(std::string_view script) {
    std::vector<std::string_view> words;
    for (auto at = script.begin(); at != script.end();) {
        const auto begin = std::find_if(at, script.end(), is_name_part);
        at = std::find_if_not(begin, script.end(), is_name_part);
        if (begin != at) words.emplace_back(begin, at);
    }
    return words;
}

// "function add(a, b) {" and "add = function (a, b) {".
Words functions_in(std::string_view script) {
    Words functions;
    std::string_view last;
    for (const std::string_view word : words_in(script)) {
        // Both views lie in the same script, so the text from the end of one to the start of the
        // other can be taken by pointer. Without its blanks, it is empty for "function add" and
        // "=" for "add = function", while "function (a" leaves "(" and counts as neither.
        const auto between = [&](std::string_view a, std::string_view b) {
            const char* const end = a.data() + a.size();
            std::string text(end, b.data());
            std::erase_if(text, [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); });
            return text;
        };
        if (last == "function" && between(last, word).empty()) functions.emplace(word);
        if (word == "function" && !last.empty() && between(last, word) == "=")
            functions.emplace(last);
        last = word;
    }
    return functions;
}

bool share_words(const Words& a, const Words& b) {
    return std::ranges::any_of(a, [&](const std::string& word) { return b.contains(word); });
}

// Whether the text itself names one of the fields, or the beginning of its name: "price" + row.
bool names_one_of(std::string_view script, const RenamedFields& fields) {
    for (std::size_t at = 0; at < script.size(); ++at) {
        if (!is_quote(script[at])) continue;
        // A quote that is never closed is passed over alone, and the search goes on right behind
        // it.
        const std::size_t end = end_of_quoted(script, at).value_or(at + 1);
        const auto text = parse_js_string_literal(script.substr(at, end - at));
        at = end - 1;
        // Each name starts with an empty text, so "" would match all fields.
        if (!text || text->empty()) continue;
        // With a field "price1" in the list, both "price" and "price1.net" match, but "price10"
        // does not.
        const auto is_meant = [&](const auto& field) {
            return field.first.starts_with(*text) || text->starts_with(field.first + ".");
        };
        if (std::ranges::any_of(fields, is_meant)) return true;
    }
    return false;
}

struct Script {
    NamedObject named;
    std::string text;
    Words functions;
};

std::vector<Script> scripts_of(const Document& document) {
    std::vector<Script> scripts;
    std::size_t size = 0;
    for (const NamedObject& named : read_names(document, "/JavaScript")) {
        const std::optional<std::string> text = read_action_javascript(named.object);
        if (!text) continue;
        size += text->size();
        // The limit is for all scripts together. The one that exceeds it and those after it are
        // left out.
        if (size > longest_script) break;
        scripts.push_back({named, *text, functions_in(*text)});
    }
    return scripts;
}

void add_words(Words& words, QPDFObjectHandle action) {
    const std::optional<std::string> script = read_action_javascript(action);
    if (!script) return;
    for (const std::string_view word : words_in(*script))
        words.emplace(word);
}

Words words_of(const std::vector<QPDFObjectHandle>& fields) {
    Words words;
    for (QPDFObjectHandle field : fields) {
        add_words(words, field.getKey("/A"));
        QPDFObjectHandle actions = field.getKey("/AA");
        if (!actions.isDictionary()) continue;
        for (const auto& [event, action] : actions.getDictAsMap())
            add_words(words, action);
    }
    return words;
}

// With those that they call in turn.
std::vector<Script> called_scripts(std::vector<Script> scripts, Words words) {
    std::vector<Script> called;
    for (bool is_new = true; is_new;) {
        // Scripts that define none of the words move to the front and wait, the others are taken.
        // If a field names total() and that script names tax(), the first round takes the script
        // with total, the second the one with tax, and a third finds nothing and ends the loop.
        const auto rest = std::stable_partition(
            scripts.begin(), scripts.end(),
            [&](const Script& script) { return !share_words(script.functions, words); });
        is_new = rest != scripts.end();
        for (auto script = rest; script != scripts.end(); ++script) {
            // The words are read before the script is moved from, and kept as strings, because
            // views would point into its text.
            for (const std::string_view word : words_in(script->text))
                words.emplace(word);
            called.push_back(std::move(*script));
        }
        scripts.erase(rest, scripts.end());
    }
    return called;
}

void end_calls_of(const Words& functions, std::vector<QPDFObjectHandle>& calculated) {
    std::erase_if(calculated, [&](QPDFObjectHandle field) {
        QPDFObjectHandle actions = entry_of(field, "/AA");
        Words words;
        add_words(words, entry_of(actions, "/C"));
        if (!share_words(functions, words)) return false;
        // The field gets its own copy of /AA first, so that removing /C does not reach others that
        // share the dictionary.
        actions = field.replaceKeyAndGetNew("/AA", actions.shallowCopy());
        actions.removeKey("/C");
        return true;
    });
}

}  // namespace

void import_scripts(const Document& target, const Document& source,
                    const std::vector<QPDFObjectHandle>& fields, const RenamedFields& renamed,
                    std::vector<QPDFObjectHandle>& calculated, ObjectImport& import) {
    const Words words = words_of(fields);
    if (words.empty()) return;
    const std::vector<Script> called = called_scripts(scripts_of(source), words);
    if (called.empty()) return;
    const std::vector<Script> present = scripts_of(target);
    std::vector<NamedObject> names = read_names(target, "/JavaScript");
    const std::size_t former_count = names.size();
    Words others;
    for (const Script& script : called) {
        // The copied action sits under /A, as it would in a field, so that the renaming can treat
        // this holder like one. The action is read back from it afterwards.
        QPDFObjectHandle holder =
            QPDFObjectHandle::newDictionary({{"/A", import.copy(script.named.object)}});
        import.finish();
        if (names_one_of(script.text, renamed)) follow_renamed_fields({holder}, renamed);
        const QPDFObjectHandle action = holder.getKey("/A");
        const std::string text = read_action_javascript(action).value_or("");
        // The comparison comes after the renaming, so a script that was brought along earlier with
        // the same new names is recognised and not added twice.
        const auto is_same = [&](const Script& other) { return other.text == text; };
        if (std::ranges::any_of(present, is_same)) continue;
        const auto has_same_names = [&](const Script& other) {
            return share_words(other.functions, script.functions);
        };
        if (std::ranges::any_of(present, has_same_names)) {
            // The whole script stays out, even when just one function clashes. If it has add and
            // tax and the target has add, calculations that name either of them end.
            others.insert(script.functions.begin(), script.functions.end());
            continue;
        }
        std::string name = script.named.name;
        const auto is_taken = [&](const NamedObject& other) { return other.name == name; };
        // The test sees `name` as it grows: "Calc" becomes "Calc_2", and "Calc_2_2" if that is
        // taken too. Scripts added in this loop count as well.
        while (std::ranges::any_of(names, is_taken))
            name += "_2";
        names.push_back({name, action});
    }
    if (names.size() > former_count) write_names(target, "/JavaScript", names);
    end_calls_of(others, calculated);
}

}  // namespace orvan::pdfobj
