/*
 * Puts together the report of hidden data from a document whose objects have already been read.
 * Annotations and attachments are listed once and each page is surveyed once; the finders then
 * work on these shared lists, and their results are joined in a fixed order.
 */
#include "report.h"

#include "action_findings.h"
#include "comment_and_field_findings.h"
#include "document_findings.h"
#include "page_findings.h"
#include "pdfobj/page_tree.h"

namespace orvan::redact {

std::vector<HiddenDataFinding> inspect_hidden_data(const pdf::PdfiumDocument& shown,
                                                   const pdfobj::Document& document,
                                                   pdfobj::FontTable& fonts) {
    const std::vector<ListedAnnotation> annotations = list_annotations(document);
    const std::vector<Attachment> attachments = list_attachments(document);
    std::vector<PageSurvey> surveys;
    PageSurveyor surveyor(shown, fonts);
    // The size before the insertion is the page's index from 0, so the pages of `shown` must match
    // those of `document`.
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        surveys.push_back(surveyor.survey(page, surveys.size()));

    std::vector<HiddenDataFinding> findings{
        find_metadata(document),    find_attachments(attachments),
        find_bookmarks(document),   find_search_index(document, attachments),
        find_comments(annotations), find_form_fields(document, annotations)};
    // There can be up to four of these, kept together between the form fields and the hidden
    // layers.
    for (HiddenDataFinding& finding : find_hidden_text(surveys))
        findings.push_back(std::move(finding));
    findings.push_back(find_hidden_layers(document));
    findings.push_back(find_cropped_content(document, surveys));
    findings.push_back(find_links_and_actions(document, annotations));
    findings.push_back(overlapping_objects());
    return findings;
}

}  // namespace orvan::redact
