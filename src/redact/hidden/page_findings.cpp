/*
 * Turns surveys of pages, and the document itself, into findings that tell a user what is hidden
 * and whether it can be removed. For invisible text, each page is sorted into groups held by
 * TextFinding, which gathers page names, counts and samples and then adds one finding if it has
 * pages. Layers and crops are listed as strings and handed to found_items for the wording. The
 * surveys must be in page order, since their position is what gives a page its number.
 */
#include <cmath>

#include "finding.h"
#include "findings.h"
#include "layers.h"
#include "pdfobj/page_tree.h"
#include "pictures.h"

namespace orvan::redact {

namespace {

// Pages with invisible text of one kind.
class TextFinding {
  public:
    void add(std::size_t page_number, const InvisibleTexts& texts) {
        // Adds an entry on each call, so a caller must add a page at most once for the size of
        // pages_ to be the number of pages.
        pages_.push_back("page " + std::to_string(page_number));
        count_ += texts.count;
        samples_.insert(samples_.end(), texts.samples.begin(), texts.samples.end());
    }

    bool has_one_page() const { return pages_.size() == 1; }

    std::string objects() const {
        return counted(count_, "invisible text object", "invisible text objects");
    }
    std::string pages() const {
        // An empty group would read as "several pages", but tell drops its text.
        return (has_one_page() ? "1 page (" : "several pages (") + sample_list(pages_) + ")";
    }
    std::string samples() const { return samples_.empty() ? "" : " — " + sample_list(samples_); }

    void tell(std::vector<HiddenDataFinding>& findings, std::string detail, bool removable) const {
        // The caller has built the detail by now, even for an empty group; this is where it is
        // discarded.
        if (pages_.empty()) return;
        // The number in the finding counts pages, while objects() puts the count of text objects
        // into the detail.
        findings.push_back(
            {HiddenDataCategory::HiddenText, pages_.size(), std::move(detail), removable});
    }

  private:
    std::vector<std::string> pages_;
    std::size_t count_ = 0;
    std::vector<std::string> samples_;
};

}  // namespace

std::vector<HiddenDataFinding> find_hidden_text(const std::vector<PageSurvey>& surveys) {
    TextFinding plain, forms, scans, unread;
    for (std::size_t i = 0; i < surveys.size(); ++i) {
        const PageSurvey& survey = surveys[i];
        // The groups are not exclusive. A page at index 2 that is no scan, with 4 invisible texts
        // of its own and 1 in a form, goes into plain and forms as page 3, and into unread as well
        // if a stream broke off. Only plain and scans exclude each other.
        if (survey.own.count > 0) (survey.is_scan ? scans : plain).add(i + 1, survey.own);
        if (survey.in_forms.count > 0) forms.add(i + 1, survey.in_forms);
        // Empty texts add the page alone, without raising the count or giving samples.
        if (!survey.is_whole || !survey.forms_are_whole) unread.add(i + 1, {});
    }
    std::vector<HiddenDataFinding> findings;
    plain.tell(
        findings,
        plain.objects() + " on " + plain.pages() + plain.samples() +
            ". These pages are not scans, so the text has no OCR purpose. Only render modes 3 "
            "and 7 are detected: white-on-white text, text under an opaque image, and text "
            "drawn inside an annotation's appearance stream are NOT found.",
        true);
    forms.tell(
        findings,
        forms.objects() + " inside a form on " + forms.pages() + forms.samples() +
            ". OrvanPDF finds these but cannot remove them: the pass that destroys invisible "
            "text rewrites the page's own content stream, and a form is a separate stream "
            "other pages may share.",
        false);
    scans.tell(
        findings,
        scans.objects() + " on " + scans.pages() + " that " +
            (scans.has_one_page() ? "is" : "are") +
            " scanned images — this is a searchable OCR text layer. Removing it makes those "
            "pages unsearchable again and changes nothing on screen. OrvanPDF's own OCR writes "
            "an unmarked layer, so this is identified by the shape of the page, not by who "
            "produced it.",
        false);
    unread.tell(
        findings,
        "OrvanPDF could not read a content stream on " + unread.pages() +
            " whole — it stops parsing partway. Anything drawn past that point was NOT checked "
            "for invisible text, and this category cannot be removed for " +
            (unread.has_one_page() ? "that" : "those") + " page.",
        false);
    // The answer is never empty: with nothing found it holds one finding with just the category.
    if (findings.empty()) findings.push_back({HiddenDataCategory::HiddenText});
    return findings;
}

HiddenDataFinding find_hidden_layers(const pdfobj::Document& document) {
    std::vector<std::string> names;
    // Layers that share a name are listed once each, so the number of names is the number of
    // hidden layers.
    for (const QPDFObjectHandle& layer : hidden_layers(document))
        names.push_back(layer_name(layer));
    return found_items(HiddenDataCategory::HiddenLayers, names, "hidden layer", "hidden layers",
                       ". Removing them cuts the marked ranges out of the streams that draw them "
                       "and drops the layer definitions with them.");
}

HiddenDataFinding find_cropped_content(const pdfobj::Document& document,
                                       const std::vector<PageSurvey>& surveys) {
    std::vector<std::string> pages;
    std::size_t page_number = 0;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        // Must come before the check for a crop: the old value is the index of the survey, and the
        // raised one the page's number from 1. Skipping it for uncropped pages would shift the
        // pages after them. With fewer surveys than pages, at() throws.
        const bool exceeds_crop = surveys.at(page_number++).exceeds_crop;
        const std::optional<Rect> crop = crop_of(page);
        if (!crop) continue;
        const Rect media = pdfobj::media_box(page);
        // A share of areas: a crop of 300 by 800 on a page of 600 by 800 shows 0.5, told as "50%
        // hidden". Less than half a percent hidden is rounded to 0%.
        const double shown = crop->width() * crop->height() / (media.width() * media.height());
        pages.push_back("page " + std::to_string(page_number) + ": " +
                        std::to_string(std::lround((1 - shown) * 100)) + "% hidden" +
                        (exceeds_crop ? ", content confirmed outside" : ""));
    }
    // Pictures follow after the pages as entries of their own, so a cropped page with two cropped
    // pictures has three entries.
    for (const CroppedPicture& picture : cropped_pictures(document))
        pages.push_back("page " + std::to_string(picture.page_number) + ": " +
                        std::to_string(std::lround(picture.hidden() * 100)) +
                        "% of a picture hidden");
    return found_items(
        HiddenDataCategory::DeletedOrCroppedContent, pages, "page is cropped", "pages are cropped",
        ". Cropping only moves the visible box — everything outside it is still in the file and "
        "can "
        "be recovered by widening the box again. OrvanPDF's own Crop tool works this way too.");
}

HiddenDataFinding overlapping_objects() {
    // Does no search and needs no document: the category is still listed, with a count of 0 and
    // not removable, so that its absence is not taken for a result.
    return {HiddenDataCategory::OverlappingObjects, 0,
            "Not checked. Two objects whose boxes overlap are almost never hiding one another — "
            "deciding that needs paint order, opacity, blend mode and clipping, and a wrong answer "
            "here would delete something you can see. Acrobat ships a preference to skip this "
            "category for the same reason.",
            false, false};
}

}  // namespace orvan::redact
