/*
 * Refuses a redaction when an object taken from under a mark is still listed in the document. Any
 * such object ends in an AppError; the survey of the pages only decides which message it carries.
 */
#include "proof.h"

#include <algorithm>

#include "base/app_error.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/usage.h"

namespace orvan::redact {

namespace {

using pdfobj::ObjectId;
using pdfobj::ObjectSet;

// Compares object numbers alone, without generations.
bool is_drawn(const pdfobj::Usage& usage, const ObjectId& id) {
    return usage.images.contains(id.number) || usage.followed.contains(id.number);
}

}  // namespace

void require_gone(const pdfobj::Document& document, const ObjectSet& taken,
                  const std::vector<MarkedPage>& marked) {
    ObjectSet left;
    for (const ObjectId& id : taken) {
        if (document.lists(id)) left.insert(id);
    }
    if (left.empty()) return;
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    for (std::size_t index = 0; index < pages.size(); ++index) {
        const bool is_marked = std::any_of(marked.begin(), marked.end(),
                                           [&](const MarkedPage& m) { return m.index == index; });
        // Use on a marked page does not show that another page shares the object, so it is left to
        // the general message below.
        if (is_marked) continue;
        // Made anew for each page, so that it tells what this page draws and not what earlier ones
        // did.
        pdfobj::Usage usage;
        pdfobj::UsageSurvey(usage).add_page(pages[index]);
        for (const ObjectId& id : left) {
            if (!is_drawn(usage, id)) continue;
            throw AppError(
                "An image or graphic on this page is shared with another page. Removing it here "
                "would leave the other page's copy — and everything in it — readable in the file, "
                "so the redaction was refused.");
        }
    }
    // Reached when no unmarked page draws what is left.
    throw AppError(
        "An image or graphic under a mark is still in the saved file: something else in this "
        "document references it — another page, an annotation's appearance, or a second copy on "
        "this same page — so removing it from under the mark did not remove its pixels. The "
        "redaction was refused.");
}

}  // namespace orvan::redact
