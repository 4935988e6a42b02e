/*
 * Stamps headers and footers onto pages, and lists, changes and removes them through a manifest in
 * the document with an entry for each. The id of the entry goes into the mark around its texts on
 * each page, which is how they are found again. Functions that change the document do so to texts
 * and manifest within one edit_objects call. list_header_footers writes nothing: what it reads off
 * the pages goes into the entries it returns. forget_redacted_words runs a redaction between two
 * readings of the words and then cleans the templates.
 */
#include "header_footers.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "base/uuid.h"
#include "header_footer_pages.h"
#include "header_footer_removal.h"
#include "header_footer_sections.h"
#include "header_footer_standing.h"
#include "header_footer_text.h"
#include "header_footer_words.h"
#include "pdf/object_edit.h"
#include "pdf/standard_fonts.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/text_string.h"
#include "stamped_text.h"

namespace orvan::stamp_content {

namespace {

constexpr const char* write_failure = "Could not serialize the document.";

std::string local_date() {
    // The date in the comment beside this becomes "2024-03-09".
    const std::string now = pdfobj::pdf_date_now();  // "D:20240309..."
    return now.substr(2, 4) + '-' + now.substr(6, 2) + '-' + now.substr(8, 2);
}

// Texts beside each other, above or below the page's own.
struct Row {
    std::array<double, 3> widths{};  // at the left, in the middle and at the right
    // Zero or less, as letters like "g" reach below the line.
    double bottom = 0;               // of their letters, from the line that all of them stand on
    double top = 0;

    // For boxes measured at the wanted size; place_of and part_that_fits scale them down from
    // there.
    void add(std::size_t column, const Rect& box) {
        widths[column] = box.width();
        bottom = std::min(bottom, box.bottom);
        top = std::max(top, box.top);
    }
};

// Where a text has to begin so that it touches the margin beside it, and its row that above or
// below. `part` is what is left of the row's size.
Point place_of(std::size_t slot, const Rect& box, const Row& row, double part,
               const pdfobj::PageFrame& page, double margin) {
    // Slots 0 to 2 are the header from left to right, 3 to 5 the footer. The box's own left edge
    // is taken off because letters need not begin exactly where the text does.
    const std::size_t column = slot % 3;
    const double x = column == 0   ? margin - box.left
                     : column == 1 ? page.width() / 2 - (box.left + box.right) / 2
                                   : page.width() - margin - box.right;
    // With a height of 800, a margin of 36, a top of 10 and a part of 0.5, a header's line is at
    // 800 - 36 - 5 = 759. With a bottom of -4, a footer's is at 36 + 2 = 38. Going by the row and
    // not by the text's own box keeps neighbors on one line.
    return {x, slot < 3 ? page.height() - margin - part * row.top : margin - part * row.bottom};
}

// Texts beside each other get smaller together until none runs over the next, nor off the page.
// Answers what part of its size is left to each. `room` is what the margins leave.
double part_that_fits(const Row& row, double room, double gap) {
    double part = 1;
    const auto fit = [&](double width, double space) {
        // Margins that leave no room at all do not shrink the text.
        if (width > space && space > 0) part = std::min(part, space / width);
    };
    const auto [left, middle, right] = row.widths;
    if (middle == 0) {
        // Two texts share the room and keep a gap: 400 and 200 in a room of 500 with a gap of 12
        // get 488 / 600, about 0.81 of their size.
        fit(left + right, left > 0 && right > 0 ? room - gap : room);
        return part;
    }
    // The middle text is centered, so each side has just half of what it leaves, and the wider
    // side decides. With widths of 100, 300 and 50, a room of 500 and a gap of 12, the left asks
    // for 300 + 2 * 100 = 500 in 476, which gives 0.952; the right, with 400, fits.
    for (const double side : {left, right})
        fit(middle + 2 * side, side > 0 ? room - 2 * gap : room);
    return part;
}

void stamp_texts(const pdfobj::Document& document, const HeaderFooterEntry& entry) {
    const HeaderFooterSpec& spec = entry.spec;
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    // Comes before the pages are looked up by these indexes below.
    require_pages(spec.pages, pages.size());
    const bool has_text =
        std::ranges::any_of(spec.texts, [](const auto& text) { return text && !text->empty(); });
    if (spec.pages.empty() || !has_text) return;

    // A size of zero or less stands for 12; others are kept between 1 and 400.
    const float wanted_size = spec.font_size > 0 ? std::clamp(spec.font_size, 1.0f, 400.0f) : 12;
    const double margin = std::max(spec.margin_pts, 0.0f);
    StampedText writer(document, spec.color);
    pdfobj::PageStamps stamps(document);
    const auto text_in = [&](std::size_t slot, std::size_t page) {
        return one_line(substitute_header_footer_tokens(spec.texts[slot].value_or(""), page,
                                                        pages.size(), spec.start_number,
                                                        entry.applied_date));
    };
    // With the longest number, so that all pages get the same size and the same line.
    std::array<Row, 2> rows;
    for (std::size_t slot = 0; slot < spec.texts.size(); ++slot) {
        // On 120 pages numbered from 1 this measures "120", also for the page that will say "7".
        const std::string text = text_in(slot, pages.size() - 1);
        if (!text.empty()) rows[slot / 3].add(slot % 3, writer.measure(text, wanted_size));
    }
    for (const std::uint16_t index : spec.pages) {
        QPDFObjectHandle page = pages[index];
        const pdfobj::PageFrame shown = pdfobj::displayed_visible_frame(page);
        std::string texts;
        for (std::size_t slot = 0; slot < spec.texts.size(); ++slot) {
            const std::string text = text_in(slot, index);
            if (text.empty()) continue;
            const Row& row = rows[slot / 3];
            // Worked out for each page, since the widths of pages can differ; pages of the same
            // width get the same size.
            const double part = part_that_fits(row, shown.width() - 2 * margin, wanted_size);
            const auto size = static_cast<float>(wanted_size * part);
            // Measured again at the final size, as place_of wants the box of the text as it will
            // be drawn.
            const Point place =
                place_of(slot, writer.measure(text, size), row, part, shown, margin);
            texts += writer.text(page, text, size,
                                 {Matrix{1, 0, 0, 1, place.x, place.y}.then(shown.to_page())});
        }
        // A page where all texts come out empty gets no marks.
        if (texts.empty()) continue;
        // The "q" right before the mark and the "Q" right after it are what marked_sections looks
        // for to take the whole out again. The color is set inside them, so it does not reach the
        // rest of the page.
        stamps.append(page, std::string("q\n") + header_footer_mark + " <</Id " +
                                QPDFObjectHandle::newString(entry.id).unparse() + ">> BDC\n" +
                                writer.color(page) + texts + "EMC\nQ\n");
    }
    writer.finish();
}

void remove_texts(pdf::EngineDocument& document, const pdfobj::Document& objects,
                  const std::vector<HeaderFooterEntry>& entries) {
    // Callers of this file's functions get an AppError with a text for people instead of the
    // library's PdfError.
    try {
        pdfobj::FontTable fonts(pdf::standard_widths(document.pdfium()));
        remove_header_footer_texts(objects, fonts, entries);
    } catch (const pdfobj::PdfError&) {
        throw AppError("Could not remove a header/footer object.");
    }
}

// Calls `change` with the manifest and its entry of this id, and stores the manifest.
template <typename Change>
void change_entry(pdf::EngineDocument& document, const std::string& id, const char* none,
                  Change change) {
    pdf::edit_objects(document, write_failure, [&](const pdfobj::Document& objects) {
        std::optional<HeaderFooterManifest> manifest = read_header_footer_manifest(objects);
        if (!manifest) throw AppError(none);
        const auto entry = std::ranges::find(manifest->entries, id, &HeaderFooterEntry::id);
        if (entry == manifest->entries.end()) throw AppError("Header/footer entry not found.");
        // `change` may erase the entry, so the iterator must not be used after this.
        change(objects, *manifest, entry);
        write_header_footer_manifest(objects, *manifest);
    });
}

}  // namespace

std::vector<HeaderFooterEntry> list_header_footers(pdf::EngineDocument& document,
                                                   bool as_on_pages) {
    const auto objects = pdf::read_objects(document, "Could not read the document.");
    auto entries = read_header_footer_manifest(objects).value_or(HeaderFooterManifest()).entries;
    const auto marked = pages_with_marked_texts(objects, entries);
    pdfobj::FontTable fonts(pdf::standard_widths(document.pdfium()));
    for (HeaderFooterEntry& entry : entries) {
        const auto found = marked.find(entry.id);
        const bool is_marked = found != marked.end();
        const std::vector<std::uint16_t> pages =
            is_marked ? found->second : pages_with_unmarked_texts(objects, fonts, entry);
        // As they were given, when they are still the same.
        const std::set<std::uint16_t> before(entry.spec.pages.begin(), entry.spec.pages.end());
        // A list given as 3, 1, 1 stays like that when the texts are found on 1 and 3; other pages
        // replace it.
        if (!std::ranges::equal(before, pages)) entry.spec.pages = pages;
        if (!is_marked) continue;
        // Before read_on_pages, which compares the pages with the templates: with the old ones, a
        // changed text would not read like its template and old numbers in it would go unnoticed.
        take_standing_texts(objects, fonts, entry);
        if (as_on_pages) entry.on_pages = read_on_pages(objects, fonts, entry);
    }
    return entries;
}

void apply_header_footer(pdf::EngineDocument& document, const HeaderFooterSpec& spec) {
    pdf::edit_objects(document, write_failure, [&](const pdfobj::Document& objects) {
        HeaderFooterManifest manifest =
            read_header_footer_manifest(objects).value_or(HeaderFooterManifest());
        manifest.entries.push_back({random_uuid(), spec, local_date()});
        // Stamped from the entry in the manifest, so that the id in the marks and the date in the
        // texts are those that get stored.
        stamp_texts(objects, manifest.entries.back());
        write_header_footer_manifest(objects, manifest);
    });
}

void update_header_footer(pdf::EngineDocument& document, const std::string& entry_id,
                          const HeaderFooterSpec& spec, bool keeps_date) {
    change_entry(document, entry_id, "No header/footer to update.",
                 [&](const pdfobj::Document& objects, HeaderFooterManifest&, auto entry) {
                     // Has to come first, while the entry still says what was stamped and where;
                     // after the assignment it describes the new texts. The id stays, so callers
                     // can go on using it.
                     remove_texts(document, objects, {*entry});
                     *entry = {entry_id, spec, keeps_date ? entry->applied_date : local_date()};
                     stamp_texts(objects, *entry);
                 });
}

void delete_header_footer(pdf::EngineDocument& document, const std::string& entry_id) {
    change_entry(document, entry_id, "No header/footer to delete.",
                 [&](const pdfobj::Document& objects, HeaderFooterManifest& manifest, auto entry) {
                     // Needs the entry, so it comes before the erasing.
                     remove_texts(document, objects, {*entry});
                     manifest.entries.erase(entry);
                 });
}

void remove_header_footer(pdf::EngineDocument& document) {
    pdf::edit_objects(document, write_failure, [&](const pdfobj::Document& objects) {
        if (const auto manifest = read_header_footer_manifest(objects)) {
            remove_texts(document, objects, manifest->entries);
        }
        // Done even if no manifest could be read, when no texts are known to remove.
        remove_header_footer_manifest(objects);
    });
}

void forget_redacted_words(pdf::EngineDocument& document, const std::function<void()>& redact) {
    constexpr const char* failure = "Could not remove redacted content.";
    const auto objects = pdf::read_objects(document, failure);
    // Manifest and words are both read before the redaction: the first is what gets written back,
    // the second what the pages are compared with afterwards.
    auto manifest = read_header_footer_manifest(objects);
    const HeaderFooterWords before = header_footer_words(objects);
    redact();
    // Without marked texts there is nothing to compare, and the manifest is left as the redaction
    // made it. Past this line there is a manifest, since header_footer_words finds no words
    // without one.
    if (before.empty()) return;
    // The redaction has looked for its words in the manifest as in any text, and may have made it
    // unreadable.
    pdf::edit_objects(document, failure, [&](const pdfobj::Document& changed) {
        forget_words(*manifest, before, header_footer_words(changed));
        write_header_footer_manifest(changed, *manifest);
    });
}

}  // namespace orvan::stamp_content
