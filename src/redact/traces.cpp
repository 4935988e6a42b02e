/*
 * Removes what is left of drawn objects and fonts after content was cut. It first surveys what the
 * pages and the rest of the document still use, then reduces the fonts to their used letters, and
 * last takes the resource entries of objects without use out of the listed objects.
 */
#include "traces.h"

#include "pdfobj/fonts/used_letters.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/usage.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;
using pdfobj::ObjectId;
using pdfobj::ObjectSet;

// `value` is an object or stands in one.
void drop_entries(QPDFObjectHandle value, const ObjectSet& dropped) {
    if (value.isStream()) value = value.getDict();
    if (value.isArray()) {
        for (QPDFObjectHandle item : value.getArrayAsVector()) {
            // Indirect objects are left to the caller, which goes through the listed ones itself;
            // following them here could run in circles.
            if (!item.isIndirect()) drop_entries(item, dropped);
        }
    }
    if (!value.isDictionary()) return;
    for (const auto& [key, entry] : value.getDictAsMap()) {
        QPDFObjectHandle names = entry;
        if ((key == "/XObject" || key == "/Font") && names.isDictionary()) {
            // Walks a copy of the entries, so that removing one does not disturb the loop.
            for (const auto& [name, object] : names.getDictAsMap()) {
                if (dropped.contains(id_of(object))) names.removeKey(name);
            }
        } else if (!names.isIndirect()) {
            drop_entries(names, dropped);
        }
    }
}

}  // namespace

void remove_traces(const pdfobj::Document& document, const ObjectSet& taken,
                   const ObjectSet& fonts) {
    if (taken.empty() && fonts.empty()) return;
    pdfobj::Usage usage;
    pdfobj::UsageSurvey survey(usage);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        survey.add_page(page);
    survey.add_rest(document, pdfobj::reachable_objects(document));

    ObjectSet unused;
    for (const ObjectId& id : taken) {
        const bool is_drawn =
            usage.images.contains(id.number) || usage.followed.contains(id.number);
        if (!is_drawn) unused.insert(id);
    }
    ObjectSet cut;
    for (const ObjectId& id : fonts) {
        // Fonts in whole use are neither reduced nor dropped.
        if (usage.whole_fonts.contains(id.number)) continue;
        cut.insert(id);
        if (!usage.codes.contains(id.number)) unused.insert(id);
    }
    pdfobj::keep_used_letters(document, usage, cut);
    if (unused.empty()) return;
    for (const ObjectId& id : document.listed())
        drop_entries(document.object(id), unused);
}

}  // namespace orvan::redact
