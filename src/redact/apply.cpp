/*
 * Cuts what lies under marked areas out of a document, paints black boxes there and checks the
 * result against the document as it was. apply_redactions() leads: it gathers the areas, lets a
 * Redaction collect the words under them and cut, removes repeats of these words, has the outcome
 * proved and puts staged annotations back. The Redaction keeps the earlier state from its
 * construction on, so it has to be built before the document changes. find_refusing_pages() only
 * rehearses the cutting, page by page.
 */
#include "apply.h"

#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/word_list.h"
#include "pdf/document_info.h"
#include "pdf/drawn_fonts.h"
#include "pdf/object_edit.h"
#include "pdf/page_content.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_order.h"
#include "redact/cutting/content_cut.h"
#include "redact/marks/marked_annotations.h"
#include "redact/marks/staged_annotations.h"
#include "redact/proof/proof.h"
#include "redact/reading/page_letters.h"
#include "redact/traces/private_copies.h"
#include "redact/traces/traces.h"
#include "repeated_words.h"

namespace orvan::redact {

namespace {

using pdf::EngineDocument;

// That the boxes cover together.
double union_area(const Boxes& boxes) {
    // The left and right edges slice the plane into upright strips, and in each strip the heights
    // are merged. Two boxes of 2 by 2, one from x 0 and one from x 1, give strips 0 to 1, 1 to 2
    // and 2 to 3 with 2 covered in each: 6 together, not 8.
    std::vector<double> edges;
    for (const Rect& box : boxes) {
        if (!box.empty()) edges.insert(edges.end(), {box.left, box.right});
    }
    std::sort(edges.begin(), edges.end());
    double area = 0;
    for (std::size_t i = 0; i + 1 < edges.size(); ++i) {
        std::vector<std::pair<double, double>> columns;
        for (const Rect& box : boxes) {
            // Since the edges of the boxes are the borders of the strips, no box ends within a
            // strip: it spans the strip or stays out of it.
            if (!box.empty() && box.left <= edges[i] && box.right >= edges[i + 1]) {
                columns.emplace_back(box.bottom, box.top);
            }
        }
        std::sort(columns.begin(), columns.end());
        double covered = 0, reached = columns.empty() ? 0 : columns.front().first;
        for (const auto& [bottom, top] : columns) {
            // Counts only what rises above the height already reached: 0 to 2 and then 1 to 3 add
            // 2 and 1.
            if (top > reached) covered += top - std::max(bottom, reached);
            reached = std::max(reached, top);
        }
        area += (edges[i + 1] - edges[i]) * covered;
    }
    return area;
}

// What no mark covers of the image.
double uncovered_area(const Boxes& marks, const Rect& image) {
    Boxes all = marks;
    all.push_back(image);
    return union_area(all) - union_area(marks);
}

// Throws AppError when taking these images off a page would destroy far more than was marked.
void check_image_removals(const Boxes& images, const Boxes& marks, bool is_scan) {
    // The scan is looked for among all images first, so that its message, which tells a way out,
    // wins over the general one below.
    for (const Rect& image : images) {
        const double area = image.area();
        // Rounding may leave a sliver bare: 0.001 percent of the image, but at least 0.01. An
        // image of 600 by 800 may thus have 4.8 of its 480000 uncovered. An image without area
        // counts as not covered.
        const bool is_covered =
            area > 0 && uncovered_area(marks, image) <= std::max(area * 0.00001, 0.01);
        if (is_scan && !is_covered) {
            throw AppError(
                "This page is a scan — a single page-sized image — and this image cannot be edited "
                "in place, so redacting any part of it would destroy the whole page. Save the page "
                "as a picture, make a new document of that, and black it out there.");
        }
    }
    for (const Rect& image : images) {
        // To take it off for what is marked would harm the page.
        if (image.area() > 4 * union_area(marks)) {
            throw AppError(
                "An image on this page is far larger than the marked region, and redacting part of "
                "an image removes the whole image. Crop or replace the image instead, or mark the "
                "whole of it.");
        }
    }
}

std::string black_boxes(const Boxes& marks) {
    // The q and Q keep the black fill from reaching whatever is drawn afterwards.
    std::string content = "q 0 g\n";
    for (const Rect& mark : marks) {
        // Three decimals are kept. Adding 0.0 turns a negative zero, as -0.0001 rounds to, into a
        // plain 0.
        for (const double number : {mark.left, mark.bottom, mark.width(), mark.height()})
            content += pdf_real(std::round(number * 1000) / 1000 + 0.0) + " ";
        content += "re f\n";
    }
    return content + "Q\n";
}

// Whatever else a page has can hold a picture of it as it was, or tell of it: thumbnails, metadata,
// scripts, and what programs note for themselves.
void keep_only_what_shows(QPDFObjectHandle page) {
    // This is a list of what may stay, so a key that nobody thought of goes. A new key that pages
    // need has to be added here.
    constexpr std::string_view showing =
        "/Type /Parent /Resources /Contents /Annots /MediaBox /CropBox /BleedBox /TrimBox /ArtBox "
        "/Rotate /UserUnit /Group /Tabs /StructParents /BoxColorInfo /Dur /Trans /B /LastModified";
    for (const std::string& key : page.getKeys())
        if (!has_word(showing, key)) page.removeKey(key);
}

// Some files list one page object several times: what goes from one page has to stay on the others.
void separate_repeated_pages(const pdfobj::Document& objects) {
    // An id that cannot be inserted a second time shows a repeat. The page list is rebuilt only
    // then, and other documents keep theirs.
    pdfobj::ObjectSet seen;
    const bool has_repeated = std::ranges::any_of(
        pdfobj::read_pages(objects),
        [&](const QPDFObjectHandle& page) { return !seen.insert(pdfobj::id_of(page)).second; });
    if (has_repeated) pdfobj::set_pages(objects, pdfobj::free_pages(objects));
}

// For reading where letters are to be seen.
pdf::PdfiumDocument load_measured(EngineDocument& document) {
    // PDFium gets a newly written file only if forgetting the boxes changed something; otherwise
    // it loads the present bytes. The changed objects are not put back into the document here.
    const pdfobj::Document objects = pdf::read_objects(document, removal_failure);
    return pdf::PdfiumDocument::load(pdf::forget_stated_boxes(objects)
                                         ? share(pdfobj::write_document(objects))
                                         : document.present_bytes());
}

// One go at the whole document.
class Redaction {
  public:
    // Both before_ and former_objects_ are read here, ahead of the first cut, and are what the
    // proofs compare with. The areas are held by reference and have to outlive this object.
    Redaction(EngineDocument& document, const std::vector<Area>& areas)
        : document_(document),
          areas_(areas),
          before_(load_measured(document)),
          former_objects_(pdf::read_objects(document, removal_failure)) {}

    void run() {
        cut_everything();
        // Reads the document again instead of trusting the edited objects, and looks for the
        // objects that the cuts took. Without such objects there is nothing to compare.
        if (!taken_.empty()) {
            require_gone(former_objects_, pdf::read_objects(document_, removal_failure), taken_,
                         pages_);
        }
    }

    // Of the document as it will be saved.
    void prove() {
        // Marked pages may lose only what was marked. Other pages whose objects changed, for
        // instance because a repeated word was removed there, go through a separate comparison of
        // letters. This stands apart from run() so that it also covers changes made after the
        // cutting.
        const pdf::PdfiumDocument after = load_measured(document_);
        for (const MarkedPage& page : pages_)
            require_only_marked_gone(before_, after, page);
        std::vector<std::size_t> others =
            pages_with_changes(former_objects_, pdf::read_objects(document_, removal_failure));
        std::erase_if(others, [&](std::size_t index) {
            return std::ranges::find(pages_, index, &MarkedPage::index) != pages_.end();
        });
        require_same_letters(before_, after, others);
    }

    // Cuts objects that are read for this alone and not written back, so the document stays as it
    // is. A refusal is caught for its page and the next one is still tried. The cuts fill the same
    // sets as a real run, so the object should not be used for run() afterwards.
    std::vector<std::size_t> refusing_pages() {
        pdfobj::FontTable fonts(pdf::drawn_letters);
        const pdfobj::Document objects = pdf::read_objects(document_, removal_failure);
        std::vector<std::size_t> refusing;
        for (MarkedPage& page : marked_pages(objects)) {
            try {
                cut(objects, page, fonts);
            } catch (const AppError&) {
                refusing.push_back(page.index);
            }
        }
        return refusing;
    }

    // Before it has run.
    Words marked_words() const {
        // Gathers words from three sources: the letters drawn under the marks, what is said for
        // the marked content, and the marked annotations. It reads the document afresh, and run()
        // takes the marked annotations out of it, hence the order.
        Words words;
        const pdfobj::Document objects = pdf::read_objects(document_, removal_failure);
        for (const MarkedPage& page : marked_pages(objects)) {
            const PageLetters letters =
                DrawnLetters(before_.load_page(page.index), page.scanned).all();
            words.merge(words_under_marks(letters, page.marks));
            words.merge(said_words_under_marks(before_, page.index, page.frame, page.marks));
            words.merge(words_of_annotations(page));
        }
        return words;
    }

    // As their fonts tell them, which PDFium does not always read.
    Words removed_words() const { return words_of(removed_text_); }

  private:
    // The scanned letters come from before_, so they tell of the page as it was even while its
    // objects are being cut.
    std::vector<MarkedPage> marked_pages(const pdfobj::Document& objects) const {
        std::vector<MarkedPage> pages = find_marked_pages(objects, areas_);
        for (MarkedPage& page : pages)
            page.scanned = ScannedLetters(before_, page.index, page.frame);
        return pages;
    }

    void cut_everything() {
        pdfobj::FontTable fonts(pdf::drawn_letters);
        pdf::edit_objects(document_, removal_failure, [&](const pdfobj::Document& objects) {
            // Has to come before the marked pages are looked up: they are found as objects, and a
            // shared one would carry the cut to its other places. It also gives each page an id of
            // its own, by which numbers_ is keyed.
            separate_repeated_pages(objects);
            pages_ = marked_pages(objects);
            pdfobj::PageStamps stamps(objects);
            for (MarkedPage& page : pages_) {
                // The cut comes before the stamp, so the black boxes are not part of what it goes
                // through.
                cut(objects, page, fonts);
                stamps.append(page.page, black_boxes(page.marks));
            }
            remove_marked_annotations(objects, pages_);
            remove_unshown_drawings(objects);
            // The clean-up of the whole document waits until the last page is cut, as only then
            // are the sets complete. What was taken joins what is merely listed, so that
            // remove_traces() looks for both.
            listed_.insert(taken_.begin(), taken_.end());
            remove_traces(objects, listed_, fonts_);
            silence_structure(objects, numbers_);
            // It repeats what the pages say.
            QPDFObjectHandle form = pdfobj::entry_of(objects.catalog(), "/AcroForm");
            if (form.isDictionary()) pdfobj::remove_xfa(form);
            remove_private_copies(objects);
        });
        // Only the handles are dropped. The index, the marks and the notes on emptied places stay,
        // since run() and prove() still need them.
        for (MarkedPage& page : pages_) {  // of a document that has gone
            page.document = nullptr;
            page.page = QPDFObjectHandle();
        }
    }

    // Cuts one page and adds what was found to the sets for the whole document. An AppError from
    // here ends cut_everything(), while refusing_pages() catches it.
    void cut(const pdfobj::Document& objects, MarkedPage& page, pdfobj::FontTable& fonts) {
        ContentCut content(objects, page.page, page.marks, fonts,
                           [&](const Rect& written) { return page.scanned.seen(written); });
        content.run();
        // The page is loaded for the check only if images went. Whether it is a scan is asked of
        // PDFium's document, not of the objects just cut.
        if (!content.removed_images().empty()) {
            const pdf::Page shown = document_.pdfium().load_page(page.index);
            check_image_removals(content.removed_images(), page.marks,
                                 pdf::walk_page_objects(shown).is_scan());
        }
        page.has_redrawn = content.has_redrawn();
        page.emptied = content.removed_images();
        page.emptied.insert(page.emptied.end(), content.blanked_samples().begin(),
                            content.blanked_samples().end());
        taken_.insert(content.taken().begin(), content.taken().end());
        listed_.insert(content.listed().begin(), content.listed().end());
        fonts_.insert(content.fonts().begin(), content.fonts().end());
        // The space keeps the last word of one page from growing together with the first of the
        // next: "north" and "wind" stay two words.
        removed_text_ += content.removed_text() + U' ';
        if (!content.numbers().empty()) numbers_[pdfobj::id_of(page.page)] = content.numbers();
        keep_only_what_shows(page.page);
    }

    EngineDocument& document_;
    const std::vector<Area>& areas_;
    const pdf::PdfiumDocument before_;
    const pdfobj::Document former_objects_;
    std::vector<MarkedPage> pages_;
    pdfobj::ObjectSet taken_;
    pdfobj::ObjectSet listed_;  // that may go as well unless something draws it
    pdfobj::ObjectSet fonts_;
    StructureNumbers numbers_;
    std::u32string removed_text_;  // a word may go on on the next page
};

// Run after the words are removed, this reads the properties from the present bytes. It answers
// whole texts, not the words in them, and skips properties that are not set.
std::vector<std::string> properties_with(const Words& words, EngineDocument& document) {
    const pdf::DocumentProperties all = pdf::read_document_properties(document.present_bytes());
    std::vector<std::string> found;
    for (const auto& text : {all.title, all.subject, all.keywords, all.author})
        if (text && blackened(*text, words)) found.push_back(*text);
    return found;
}

}  // namespace

std::vector<std::string> apply_redactions(EngineDocument& document, std::vector<Area> areas) {
    // The marks stored in the document join the areas of the caller, which is why these are taken
    // by value. If both are empty, the document is left unchanged.
    std::ranges::move(areas_of(pdf::redaction_marks(document)), std::back_inserter(areas));
    require_pages(document, areas);
    if (areas.empty()) return {};

    const StagedAnnotations annotations(document, areas);
    Redaction redaction(document, areas);
    // The words come in two parts: those seen under the marks before the cut, and those that the
    // cut itself read out. Both have to be together before repeats are removed and annotations are
    // put back.
    Words words = redaction.marked_words();
    redaction.run();
    words.merge(redaction.removed_words());
    remove_repeated_words(document, words);
    redaction.prove();
    annotations.put_back(words);
    return properties_with(words, document);
}

std::vector<std::size_t> find_refusing_pages(EngineDocument& document) {
    // Only marks stored in the document count here. They need a name, as the Redaction refers to
    // them while it works.
    const std::vector<Area> areas = areas_of(pdf::redaction_marks(document));
    return Redaction(document, areas).refusing_pages();
}

}  // namespace orvan::redact
