/*
 * Silences the document's structure where content was cut. Every part of every reachable object is
 * tried as a structure element: if one of its items under /K names a cut sequence or annotation,
 * the element loses its descriptions. A sequence is known by its number together with the page or
 * form that holds it.
 */
#include "structure_traces.h"

#include <algorithm>
#include <array>

#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/marked_content.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;

// Of content that names none itself.
QPDFObjectHandle page_of(QPDFObjectHandle element) {
    constexpr int most_levels = 500;
    // The limit ends the climb where damaged parents lead round in a circle.
    for (int level = 0; element.isDictionary() && level < most_levels; ++level) {
        if (QPDFObjectHandle page = element.getKey("/Pg"); page.isDictionary()) return page;
        element = element.getKey("/P");
    }
    return QPDFObjectHandle::newNull();
}

}  // namespace

// Damaged trees lack some elements that pages refer to: so none is looked for from the root.
void silence_structure(const pdfobj::Document& document, const StructureNumbers& numbers,
                       const pdfobj::ObjectSet& annotations) {
    const bool has_any = !numbers.empty() || !annotations.empty();
    if (!has_any || !entry_of(document.catalog(), "/StructTreeRoot").isDictionary()) return;
    const auto is_cut = [&](QPDFObjectHandle element, QPDFObjectHandle item) {
        if (annotations.contains(id_of(entry_of(item, "/Obj")))) return true;
        // An item is either the bare number or a dictionary with it; child elements have none and
        // are not cut here.
        QPDFObjectHandle number = item.isDictionary() ? item.getKey("/MCID") : item;
        if (!number.isInteger()) return false;
        QPDFObjectHandle page = entry_of(item, "/Pg");
        if (!page.isDictionary()) page = page_of(element);
        // Numbers repeat from one holder to the next: with {12: {3}}, item 3 counts on page 12 but
        // not on page 14.
        return std::ranges::any_of(
            std::array{page, entry_of(item, "/Stm")}, [&](const auto& holder) {
                const auto cut = numbers.find(id_of(holder));
                return cut != numbers.end() && cut->second.contains(number.getIntValue());
            });
    };
    for (const QPDFObjectHandle& object : pdfobj::reachable_objects(document)) {
        pdfobj::for_each_part(object, [&](const QPDFObjectHandle& part) {
            const bool loses_any = std::ranges::any_of(
                pdfobj::values_under(part, "/K"),
                [&](const QPDFObjectHandle& item) { return is_cut(part, item); });
            if (loses_any) pdfobj::drop_element_descriptions(part);
        });
    }
}

}  // namespace orvan::redact
