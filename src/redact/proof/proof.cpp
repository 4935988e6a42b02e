/*
 * Compares a document before and after a redaction and throws AppError when too much or too little
 * has gone. require_only_marked_gone checks a marked page, first by its letters and then by its
 * picture; require_same_letters checks letters on pages without marks. require_gone looks for
 * taken objects that are still in the file and lets them pass only if they are shown as fully as
 * before. pages_with_changes compares the objects that pages are drawn from, which tells where
 * letters may differ.
 */
#include "proof.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <set>

#include "base/app_error.h"
#include "pdf/pages_apart.h"
#include "pdf/text/letters/text_objects.h"
#include "pdfobj/object_comparison.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/object_set.h"
#include "redact/cutting/shown_parts.h"
#include "redact/marks/marks.h"
#include "redact/reading/page_letters.h"
#include "redact/reading/page_picture.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;
using pdfobj::ObjectId;
using pdfobj::ObjectSet;

// Compares objects of two documents by id, so both have to number them alike. Verdicts are kept
// across calls, which spares walking shared fonts again for each page.
class Comparison {
  public:
    Comparison(const pdfobj::Document& before, const pdfobj::Document& after)
        : before_(before), after_(after) {}

    // Whether both say the same, and so does all that they lead to.
    bool is_same(const QPDFObjectHandle& before, const QPDFObjectHandle& after) {
        if (!pdfobj::is_same_object(before, after)) return false;
        ObjectSet met;  // that have come up now
        std::vector<QPDFObjectHandle> open{after};
        while (!open.empty()) {
            const QPDFObjectHandle object = open.back();
            open.pop_back();
            const pdfobj::ObjectId id = id_of(object);
            // Direct objects have number 0: they cannot be looked up, but are walked for the
            // references in them. An indirect one is skipped if it is known to be the same or was
            // met in this walk, which also ends cycles.
            if (id.number != 0 && (same_.contains(id) || !met.insert(id).second)) continue;
            if (id.number != 0 && is_changed(id)) return false;
            for (const QPDFObjectHandle& value : pdfobj::values_of(object))
                open.push_back(value);
        }
        // Nothing is kept from a walk that found a change, as the objects met on the way may lead
        // to it.
        same_.merge(met);
        return true;
    }

  private:
    bool is_changed(const pdfobj::ObjectId& id) {
        const auto [known, is_new] = changed_.try_emplace(id);
        if (is_new) {
            QPDFObjectHandle before = before_.object(id), after = after_.object(id);
            // A picture that stays a picture counts as unchanged, stencil masks included, but the
            // walk still goes on to what it refers to.
            const bool are_pictures = before.isImage(false) && after.isImage(false);  // no letters
            known->second = !are_pictures && !pdfobj::is_same_object(before, after);
        }
        return known->second;
    }

    const pdfobj::Document& before_;
    const pdfobj::Document& after_;
    std::map<pdfobj::ObjectId, bool> changed_;
    ObjectSet same_;  // with all that they lead to
};

// Whether everybody still sees as much of it as before, as of a letterhead.
bool is_seen(const ObjectId& id, const ShownObjects& before, const ShownObjects& after) {
    // `before` covers the marked pages only. An object that they did not show, or that no page
    // shows now, does not count as seen.
    const auto former = before.find(id), present = after.find(id);
    if (former == before.end() || present == after.end()) return false;
    constexpr double rounding = 0.5;  // points
    // Parts are measured in fractions of the object, so half a point is divided by its size. At a
    // width of 100 points that is 0.005: a part from 0 to 1 has to be covered from 0.005 to 0.995.
    const double across = rounding / former->second.width, up = rounding / former->second.height;
    return std::ranges::all_of(former->second.parts, [&](const Rect& part) {
        return lies_within(
            {part.left + across, part.bottom + up, part.right - across, part.top - up},
            present->second.parts);
    });
}

// Viewers count widths in different fractions, so letters behind a gap shift by that much.
constexpr double nearest = 0.5;

// By what can be seen: codes that nobody can read may have changed, and what others read as can
// depend on their neighbours, such as that of a bracket.
bool is_same(const PageLetter& one, const PageLetter& other) {
    // Colour and visible ink must agree exactly, while the origin may move by less than half a
    // point.
    if (one.colour != other.colour || one.leaves_ink != other.leaves_ink ||
        std::hypot(one.origin.x - other.origin.x, one.origin.y - other.origin.y) >= nearest) {
        return false;
    }
    // Their room is that of the font, which tells less without the letters that have gone.
    if (!one.leaves_ink) return true;
    return std::abs(one.ink.width() - other.ink.width()) < nearest &&
           std::abs(one.ink.height() - other.ink.height()) < nearest;
}

// Letters by their places.
class PlacedLetters {
  public:
    // Keeps pointers into `letters`, so that list has to outlive this object. Letters without a
    // place are left out and can never be taken.
    explicit PlacedLetters(const PageLetters& letters) {
        for (const PageLetter& letter : letters)
            if (letter.has_place) places_.emplace(cell(letter.origin, 0, 0), &letter);
    }
    // Asked after the taking, this tells whether letters are left that had no partner before.
    bool has_seen_ones() const {
        return std::ranges::any_of(places_,
                                   [](const auto& entry) { return entry.second->is_seen; });
    }

    // Each answers for a single one.
    bool take(const PageLetter& wanted) {
        // Letters less than half a point apart can round to neighbouring cells, but no further:
        // 10.24 falls into cell 20 and 10.26 into 21. So the eight cells around are searched too,
        // after the same column and row.
        for (const int dx : {0, -1, 1}) {
            for (const int dy : {0, -1, 1}) {
                const auto [begin, end] = places_.equal_range(cell(wanted.origin, dx, dy));
                const auto found = std::find_if(
                    begin, end, [&](const auto& entry) { return is_same(*entry.second, wanted); });
                if (found == end) continue;
                places_.erase(found);
                return true;
            }
        }
        return false;
    }

  private:
    static std::pair<long, long> cell(Point place, int dx, int dy) {
        return {std::lround(place.x / nearest) + dx, std::lround(place.y / nearest) + dy};
    }

    std::multimap<std::pair<long, long>, const PageLetter*> places_;
};

// Whoever searches the page finds letters where it says that they are.
bool says_under_mark(const pdf::Page& page, const Boxes& marks) {
    if (!pdf::has_said_texts(page)) return false;
    return std::ranges::any_of(pdf::read_text_objects(page), [&](const pdf::TextObject& text) {
        for (std::size_t i = 0; i < text.text.size(); ++i) {
            // Blanks and control characters say nothing that could be read.
            if (text.text[i] <= U' ') continue;
            // The box of the said character takes the place of ink, so the usual test for letters
            // under a mark can be used.
            if (is_under_mark({.is_seen = true, .ink = text.char_boxes[i], .origin = {}}, marks))
                return true;
        }
        return false;
    });
}

constexpr const char* letters_changed =
    "Letters beside a mark would have gone or moved as well, so nothing was blacked out. Print the "
    "document to a new PDF, and black it out there.";

// Whether all letters that no mark touches are still there, and no others have come.
bool has_same_letters(const PageLetters& before, const PageLetters& after, const Boxes& marks) {
    PlacedLetters places(after);
    // A letter that a mark touches at all is free to go or to stay; a hidden or unseen one is too.
    const auto has_to_stay = [&](const PageLetter& letter) {
        return letter.is_seen && !letter.is_hidden && !overlaps(letter.ink, marks);
    };
    for (const PageLetter& letter : before)
        if (has_to_stay(letter) && !places.take(letter)) return false;
    // Letters that may go take their partners last, so that they cannot use up one that a letter
    // which has to stay needs. Whether they find one does not matter; it only keeps them from
    // counting as new below.
    for (const PageLetter& letter : before)
        if (letter.has_place && !has_to_stay(letter)) places.take(letter);
    return !places.has_seen_ones();
}

// The same for pages that no mark touches: nearly always they have the same letters in the same
// order, and these are compared as they are read.
bool reads_the_same(const pdf::Page& before, const pdf::Page& after) {
    const DrawnLetters letters(before), present(after);
    const auto is_same_at = [&](int i) {
        const PageLetter one = letters.at(i), other = present.at(i);
        return one.is_seen == other.is_seen && (!one.is_seen || is_same(one, other));
    };
    // The counts are compared first, so each index is valid in both. If the order or number
    // differs, the letters are matched by place instead; with no marks given, all that are seen
    // and not hidden have to stay.
    return (letters.count() == present.count() &&
            std::ranges::all_of(std::views::iota(0, letters.count()), is_same_at)) ||
           has_same_letters(letters.all(), present.all(), {});
}

bool has_only_texts(const pdf::Page& page) {
    // Forms, paths and pictures all make this false, and a page without objects gives true.
    for (int i = pdf::FPDFPage_CountObjects(page.get()); i-- > 0;) {
        const int type = pdf::FPDFPageObj_GetType(pdf::FPDFPage_GetObject(page.get(), i));
        if (type != pdf::FPDF_PAGEOBJ_TEXT) return false;
    }
    return true;
}

}  // namespace

void require_only_marked_gone(const pdf::PdfiumDocument& before, const pdf::PdfiumDocument& after,
                              const MarkedPage& page) {
    const pdf::Page old_page = before.load_seen_page(page.index);
    const pdf::Page new_page = after.load_seen_page(page.index);
    // What the page says about its text is tested apart from the drawn letters, as a search can
    // find it even where nothing is drawn.
    const bool says_any = says_under_mark(new_page, page.marks);
    const PageLetters letters = DrawnLetters(old_page, page.scanned).all();
    const PageLetters remaining = DrawnLetters(new_page, page.scanned).all();
    const auto is_left = [&](const PageLetter& one) { return is_under_mark(one, page.marks); };
    // Comes before the comparison of the other letters, so that a letter left under a mark gets
    // the message that names the remedy for it.
    if (says_any || std::ranges::any_of(remaining, is_left)) {
        throw AppError(
            "Letters under a mark stand elsewhere than their font says, so they could not be "
            "removed alone. Mark the whole line.");
    }
    Boxes changed = page.marks;
    changed.insert(changed.end(), page.emptied.begin(), page.emptied.end());
    if (!has_same_letters(letters, remaining, page.marks)) throw AppError(letters_changed);
    // A letter that a mark only touches may be gone as a whole, so its ink beyond the mark must
    // not count as a changed drawing.
    for (const PageLetter& letter : letters)
        if (letter.is_seen && overlaps(letter.ink, page.marks)) changed.push_back(letter.ink);
    // Without drawings the letters have told everything, and with the whole page under marks there
    // is nothing beside them to compare.
    if (has_only_texts(old_page) || lies_within(page.frame.box, page.marks)) return;
    PagePicture picture(old_page, page.frame);
    PagePicture present(new_page, page.frame);
    // Pixels: ends of lines, and how dashes go on; and the thin strokes of a redrawn scan.
    const std::size_t unseen = page.has_redrawn ? picture.size() / 200 : 4;
    // The same areas are hidden in both pictures before counting, so only differences elsewhere
    // remain.
    picture.hide(changed);
    present.hide(changed);
    if (picture.count_changes(present) <= unseen) return;
    throw AppError(
        "Drawings beside a mark would have changed as well, so nothing was blacked out. Print the "
        "document to a new PDF, and black it out there.");
}

void require_same_letters(const pdf::PdfiumDocument& before, const pdf::PdfiumDocument& after,
                          const std::vector<std::size_t>& pages) {
    const std::vector<bool> verdicts =
        pdf::read_apart(pages.size(), removal_failure, [&](std::size_t i) {
            // `i` counts within `pages`, so it has to be turned into the index of the page first.
            return reads_the_same(before.load_seen_page(pages[i]), after.load_seen_page(pages[i]));
        });
    // One page that differs refuses the whole redaction. An empty list of pages passes.
    if (!std::ranges::all_of(verdicts, std::identity())) throw AppError(letters_changed);
}

void require_gone(const pdfobj::Document& before, const pdfobj::Document& document,
                  const ObjectSet& taken, const std::vector<MarkedPage>& marked) {
    ObjectSet left;
    // An id that is still listed but leads to null holds nothing any more and counts as gone.
    for (const ObjectId& id : taken)
        if (document.lists(id) && !document.object(id).isNull()) left.insert(id);
    if (left.empty()) return;
    std::vector<QPDFObjectHandle> marked_pages;
    for (const MarkedPage& page : marked)
        marked_pages.push_back(pdfobj::read_pages(before).at(page.index));
    // The former view covers the marked pages only, the present one all pages: a letterhead may
    // still be seen in full on another page.
    const ShownObjects former = shown_objects(marked_pages, pdfobj::visible_box);
    const ShownObjects present = shown_objects(pdfobj::read_pages(document), pdfobj::visible_box);
    // What is still seen as fully as on the marked pages gives away nothing that was hidden, so it
    // may stay in the file.
    std::erase_if(left, [&](const ObjectId& id) { return is_seen(id, former, present); });
    if (left.empty()) return;
    // A set, so that pages shared by several objects are listed once and in order.
    std::set<std::size_t> showing;
    for (const ObjectId& id : left)
        if (const auto shown = present.find(id); shown != present.end())
            showing.insert(shown->second.pages.begin(), shown->second.pages.end());
    for (const MarkedPage& page : marked)
        showing.erase(page.index + 1);
    if (!showing.empty()) {
        std::string list;  // "2, 5"
        for (const std::size_t page : showing)
            list += (list.empty() ? "" : ", ") + std::to_string(page);
        throw AppError(
            "An image or graphic on this page is shared with another page. Removing it here would "
            "leave the other page's copy — and everything in it — readable in the file, so the "
            "redaction was refused. Pages that show it: " +
            list);
    }
    // Reached when only marked pages show what is left, or none at all.
    throw AppError(
        "An image or graphic under a mark is still in the saved file: something else in this "
        "document references it — another page, an annotation's appearance, or a second copy on "
        "this same page — so removing it from under the mark did not remove its pixels. The "
        "redaction was refused.");
}

std::vector<std::size_t> pages_with_changes(const pdfobj::Document& before,
                                            const pdfobj::Document& after) {
    // Positions count from 0, as the indexes that require_same_letters takes do.
    const auto old_pages = pdfobj::read_pages(before), new_pages = pdfobj::read_pages(after);
    Comparison comparison(before, after);
    std::vector<std::size_t> changed;
    for (std::size_t i = 0; i < std::max(old_pages.size(), new_pages.size()); ++i) {
        // A page that only one document has is changed, and the tests of `i` keep it from being
        // read in the other. Resources may come from a parent in the page tree, so they are looked
        // up with inheritance, unlike the contents.
        const bool is_same = i < old_pages.size() && i < new_pages.size() &&
                             comparison.is_same(pdfobj::inherited(old_pages[i], "/Resources"),
                                                pdfobj::inherited(new_pages[i], "/Resources")) &&
                             comparison.is_same(QPDFObjectHandle(old_pages[i]).getKey("/Contents"),
                                                QPDFObjectHandle(new_pages[i]).getKey("/Contents"));
        if (!is_same) changed.push_back(i);
    }
    return changed;
}

}  // namespace orvan::redact
