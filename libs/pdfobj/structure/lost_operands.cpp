/*
 * Takes away the calculate scripts that ask for a field which the form had before and has no
 * longer. keep_totals() reads the script under each field's /AA and /C and has LostNames compare
 * the string literals in it with the names before and now. Scripts are not run: a literal can name
 * a field, a group of fields or, where the script seems to put names together, the beginning of a
 * name. The ids that keep_totals() returns are what stop_calculating() takes out of /CO.
 */
#include "lost_operands.h"

#include "../script_text.h"
#include "base/short_reading.h"
#include "dictionary_parts.h"
#include "field_tree.h"
#include "form_fields.h"

namespace orvan::pdfobj {

namespace {

// Scripts also put names together: "price" + row.
bool makes_names(std::string_view script) {
    // Only a single literal between the brackets counts as a whole name: getField("a") does not
    // make names, getField(row) and getField("a" + row) do. A literal without an end is taken to
    // reach the script's end and so answers true.
    constexpr std::string_view call = "getField";
    for (std::size_t at = script.find(call); at != script.npos; at = script.find(call, at + 1)) {
        const std::size_t name = script.find_first_not_of("\t\n\r (", at + call.size());
        if (name == script.npos || !is_quote(script[name])) return true;
        const std::size_t end = end_of_quoted(script, name).value_or(script.size());
        const std::size_t next = script.find_first_not_of("\t\n\r ", end);
        if (next == script.npos || script[next] != ')') return true;
    }
    return false;
}

class LostNames {
  public:
    LostNames(const WholeNames& former, const WholeNames& present)
        : former_(former), present_(present) {}

    bool are_asked_by(std::string_view script) const {
        const bool makes = makes_names(script);
        for (std::size_t at = 0; at < script.size(); ++at) {
            if (!is_quote(script[at])) continue;
            const std::size_t end = end_of_quoted(script, at).value_or(at + 1);
            const auto text = parse_js_string_literal(script.substr(at, end - at));
            // With ++at the search goes on behind the closing quote or, if the literal has no end,
            // at the next character.
            at = end - 1;
            if (!text) continue;
            if (are_meant_by(*text, makes)) return true;
            // One literal can list several fields, such as "price, tax".
            for (const std::string& name : names_between_commas(*text))
                if (are_meant_by(name, makes)) return true;
        }
        return false;
    }

  private:
    // A group stands for all that is in it.
    bool are_meant_by(const std::string& name, bool is_beginning) const {
        // An empty text is the beginning of all names and would make any lost field count as asked
        // for.
        if (name.empty()) return false;
        // The set is sorted, so the names that begin with this one stand together from here on.
        for (auto entry = former_.lower_bound(name);
             entry != former_.end() && entry->starts_with(name); ++entry) {
            ShortReading::count(50);  // names can be made to be looked for again and again
            // "item" means "item" and "item.price", but "items" only where names are put together.
            const bool is_meant =
                is_beginning || entry->size() == name.size() || (*entry)[name.size()] == '.';
            if (is_meant && !present_.contains(*entry)) return true;
        }
        return false;
    }

    // References: both sets have to outlive this object.
    const WholeNames& former_;
    const WholeNames& present_;
};

}  // namespace

// Needs parents listed before their children, as names[] has an entry for each node read so far.
// "total" below "invoice" gives "invoice.total"; a node without a name of its own repeats its
// parent's, which the set takes once.
WholeNames whole_names(QPDFObjectHandle fields) {
    WholeNames all;
    std::vector<std::string> names;
    for (const FieldNode& node : read_field_tree(fields)) {
        const std::string above = node.parent ? names[*node.parent] : "";
        const std::string own = field_name(node.object);
        names.push_back(above.empty() || own.empty() ? above + own : above + "." + own);
        all.insert(names.back());
    }
    return all;
}

ObjectSet keep_totals(QPDFObjectHandle fields, const std::function<const WholeNames&()>& former) {
    ObjectSet stopped;
    std::optional<WholeNames> present;
    for (const FieldNode& node : read_field_tree(fields)) {
        QPDFObjectHandle field = node.object;
        const auto script = read_action_javascript(entry_of(field.getKey("/AA"), "/C"));
        if (!script) continue;
        // Read at the first script and kept: taking out actions changes no names.
        if (!present) present = whole_names(fields);
        if (!LostNames(former(), *present).are_asked_by(*script)) continue;
        // Changes a copy, as other fields may share the same /AA object.
        QPDFObjectHandle actions = field.getKey("/AA").shallowCopy();
        actions.removeKey("/C");
        field.replaceKey("/AA", actions);
        stopped.insert(id_of(field));
    }
    return stopped;
}

void stop_calculating(QPDFObjectHandle form, const ObjectSet& fields) {
    QPDFObjectHandle order = entry_of(form, "/CO");
    if (fields.empty() || !order.isArray()) return;
    std::vector<QPDFObjectHandle> kept = order.getArrayAsVector();
    std::erase_if(kept, [&](const auto& field) { return fields.contains(id_of(field)); });
    // An order with nothing left in it is removed as a whole.
    if (kept.empty()) return form.removeKey("/CO");
    form.replaceKey("/CO", QPDFObjectHandle::newArray(kept));
}

}  // namespace orvan::pdfobj
