/*
 * Removes what still tells of cut content: drawings that nothing uses, letters in fonts, and
 * descriptions in the structure. remove_traces first surveys what the pages draw, then removes
 * unused images and forms, and only then turns to the fonts, as the rest of the document may still
 * need their letters. The survey fills `usage` and `shown`, which all later steps read, so their
 * order matters. silence_structure works on its own, from the numbers and annotations that it is
 * given.
 */
#include "traces.h"

#include <algorithm>
#include <array>

#include "base/app_error.h"
#include "pdfobj/fonts/letter_order.h"
#include "pdfobj/fonts/used_letters.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/marked_content.h"
#include "pdfobj/usage.h"
#include "redact/cutting/content_traces.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::ObjectId;
using pdfobj::ObjectSet;

// Of content that names none itself.
QPDFObjectHandle page_of(QPDFObjectHandle element) {
    constexpr int most_levels = 500;
    // Parents that form a circle would otherwise keep this going for ever.
    for (int level = 0; element.isDictionary() && level < most_levels; ++level) {
        if (QPDFObjectHandle page = element.getKey("/Pg"); page.isDictionary()) return page;
        element = element.getKey("/P");
    }
    return QPDFObjectHandle::newNull();
}

// What an image brings along: each can show the same.
void add_companions(QPDFObjectHandle image, ObjectSet& objects) {
    if (!image.isStream()) return;
    QPDFObjectHandle entries = image.getDict();
    for (const char* key : {"/SMask", "/Mask"}) {
        // A /Mask can also be an array of colours, which is no object to remove.
        if (entries.getKey(key).isStream()) objects.insert(id_of(entries.getKey(key)));
    }
    QPDFObjectHandle alternates = entries.getKey("/Alternates");
    if (!alternates.isArray()) return;
    for (const QPDFObjectHandle& alternate : alternates.getArrayAsVector()) {
        QPDFObjectHandle other = pdfobj::entry_of(alternate, "/Image");
        if (other.isStream()) objects.insert(id_of(other));
    }
}

// Nothing refers to these any longer, nor are they there for whatever does from elsewhere.
void remove_objects(const pdfobj::Document& document, const ObjectSet& removed) {
    if (removed.empty()) return;
    for (const QPDFObjectHandle& object : pdfobj::reachable_objects(document)) {
        pdfobj::for_each_part(object, [&](QPDFObjectHandle part) {
            if (!part.isDictionary()) return;
            // The loop runs over a copy of the entries, so they can be removed meanwhile.
            // References go before the objects themselves do.
            for (const auto& [name, value] : part.getDictAsMap())
                if (removed.contains(id_of(value))) part.removeKey(name);
        });
    }
    pdfobj::erase_objects(document, removed);
}

}  // namespace

// `taken` is a copy, as it grows here by all that pages and fields could draw. An object in it
// goes only if the survey finds no use for it, so callers may pass too many but not leave out what
// they cut from elsewhere.
void remove_traces(const pdfobj::Document& document, ObjectSet taken, const ObjectSet& fonts) {
    pdfobj::Usage usage;
    pdfobj::ShownCodes shown(pdfobj::fonts_with_programs_of(document, fonts));
    pdfobj::UsageSurvey survey(usage, &shown);
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    for (const QPDFObjectHandle& page : pages) {
        survey.add_page(page);
        add_drawable(pdfobj::inherited(page, "/Resources"), taken);
    }
    add_drawable(entry_of(entry_of(document.catalog(), "/AcroForm"), "/DR"), taken);
    ObjectSet companions;  // of images that are drawn, contents of pages, icons of buttons
    for (const QPDFObjectHandle& object : pdfobj::reachable_objects(document)) {
        for (const char* key : {"/I", "/RI", "/IX"})
            companions.insert(id_of(entry_of(entry_of(object, "/MK"), key)));
    }

    for (const QPDFObjectHandle& page : pages)
        companions.merge(content_streams(page));
    for (const auto& [number, image] : usage.images)
        add_companions(document.object({number, 0}), companions);
    // The survey doesn't count masks, icons and contents of pages as drawn images, so `companions`
    // speaks for them.
    const auto is_drawn = [&](const ObjectId& id) {
        return usage.images.contains(id.number) || usage.followed.contains(id.number) ||
               companions.contains(id);
    };
    ObjectSet unused;
    for (const ObjectId& id : taken) {
        unused.insert(id);
        // If image 7 is not drawn, its mask 9 becomes a candidate as well. Should image 8, which
        // is drawn, share mask 9, then `companions` has it and the next step spares it.
        if (!is_drawn(id)) add_companions(document.object(id), unused);
    }
    // Number 0 belongs to what is no object of its own, so it can't be removed by id.
    std::erase_if(unused, [&](const ObjectId& id) { return id.number == 0 || is_drawn(id); });
    remove_objects(document, unused);

    const auto is_shown = [&](const ObjectId& id) {
        return usage.codes.contains(id.number) || usage.whole_fonts.contains(id.number);
    };
    unused = fonts;
    // First guess, from the pages alone: fonts of which no letter was shown.
    std::erase_if(unused, is_shown);
    // Letters can be drawn with patterns, and these with the same letters.
    survey.add_rest(document, pdfobj::reachable_objects(document, unused));
    // Asked again, since the rest of the document may have turned out to use some of them.
    std::erase_if(unused, is_shown);
    ObjectSet cut = fonts;
    // What remains are fonts of which some letters are known to be used. Unused ones are removed
    // below, and those needed whole keep all letters.
    std::erase_if(cut, [&](const ObjectId& id) {
        return unused.contains(id) || usage.whole_fonts.contains(id.number);
    });
    const ObjectSet left = pdfobj::put_letters_in_order(document, usage, shown, cut);
    // This has to come before letters are dropped. Drawings may already be gone from the document
    // in memory, so the message holds only as long as the caller does not save it after this
    // error.
    if (std::ranges::any_of(left, [&](const ObjectId& font) {
            return pdfobj::tells_order_of_use(document, usage, font);
        })) {
        throw AppError(
            "A font in this document numbers its letters as the text uses them, which could tell "
            "the words under the marks, and it can't be changed. So nothing was blacked out. Print "
            "the document to a new PDF, and black it out there.");
    }
    pdfobj::keep_used_letters(document, usage, left, pdfobj::LostLetters::Secret);
    // Where content goes on to set a font without text, readers miss it.
    std::erase_if(unused, [&](const ObjectId& id) {
        // Such a font is replaced under its own number, so the content that sets it still finds
        // one. Helvetica is among the standard fonts and needs no font file. True takes it off the
        // list, or remove_objects would remove it after all.
        if (!usage.followed.contains(id.number)) return false;
        document.qpdf().replaceObject(
            static_cast<int>(id.number), id.generation,
            QPDFObjectHandle::parse("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"));
        return true;
    });
    remove_objects(document, unused);
}

// Damaged trees lack some elements that pages refer to: so none is looked for from the root.
void silence_structure(const pdfobj::Document& document, const StructureNumbers& numbers,
                       const pdfobj::ObjectSet& annotations) {
    const bool has_any = !numbers.empty() || !annotations.empty();
    if (!has_any || !entry_of(document.catalog(), "/StructTreeRoot").isDictionary()) return;
    // An item counts by the annotation that it points to, or by its number on the page or form
    // that holds it.
    const auto is_cut = [&](QPDFObjectHandle element, QPDFObjectHandle item) {
        if (annotations.contains(id_of(entry_of(item, "/Obj")))) return true;
        QPDFObjectHandle number = item.isDictionary() ? item.getKey("/MCID") : item;
        if (!number.isInteger()) return false;
        QPDFObjectHandle page = entry_of(item, "/Pg");
        if (!page.isDictionary()) page = page_of(element);
        return std::ranges::any_of(
            std::array{page, entry_of(item, "/Stm")}, [&](const auto& holder) {
                const auto cut = numbers.find(id_of(holder));
                return cut != numbers.end() && cut->second.contains(number.getIntValue());
            });
    };
    for (const QPDFObjectHandle& object : pdfobj::reachable_objects(document)) {
        pdfobj::for_each_part(object, [&](const QPDFObjectHandle& part) {
            // One cut item is enough: an element with items 3 and 4 is silenced whole if only 3
            // was cut.
            const bool loses_any = std::ranges::any_of(
                pdfobj::values_under(part, "/K"),
                [&](const QPDFObjectHandle& item) { return is_cut(part, item); });
            if (loses_any) pdfobj::drop_element_descriptions(part);
        });
    }
}

}  // namespace orvan::redact
