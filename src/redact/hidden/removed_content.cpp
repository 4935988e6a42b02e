#include "removed_content.h"

#include <stdexcept>

#include "base/app_error.h"
#include "page_survey.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/page_frame.h"
#include "redact/traces/traces.h"

namespace orvan::redact {

namespace {

// Both can hold a picture of the page as it was.
void drop_copies(QPDFObjectHandle holder) {
    holder.removeKey("/Thumb");
    holder.removeKey("/PieceInfo");
}

}  // namespace

void RemovedContent::run(ContentCut& cut, QPDFObjectHandle page, std::size_t page_number) {
    try {
        cut.run();
    } catch (const std::runtime_error&) {  // something can't be taken away without harm to the rest
        throw AppError(
            "OrvanPDF could not read the contents of page " + std::to_string(page_number) +
                ", so it cannot prove it removed everything hidden there. The document was left "
                "unchanged.",
            AppError::PageNotRead);
    }
    drop_copies(page);
    used_fonts_.insert(cut.fonts().begin(), cut.fonts().end());
    numbers_[pdfobj::id_of(page)].insert(cut.numbers().begin(), cut.numbers().end());
}

void RemovedContent::remove_invisible_text(QPDFObjectHandle page, std::size_t page_number) {
    ContentCut cut(
        document_, page,
        [](const pdfobj::PaintedText& text, auto&&...) { return is_invisible(text); }, fonts_);
    run(cut, page, page_number);
}

void RemovedContent::remove_cropped_content(QPDFObjectHandle page, std::size_t page_number) {
    const std::optional<Rect> crop = crop_of(page);
    if (!crop) return;
    ContentCut cut(document_, page, *crop, fonts_, cropped_);
    run(cut, page, page_number);
    if (cut.keeps_more()) return;
    // To the last digit: the page would shift by a part of a pixel.
    page.replaceKey("/MediaBox",
                    pdfobj::number_array({crop->left, crop->bottom, crop->right, crop->top}));
    // What the page would inherit in its place is larger than the page now, and counts for nothing.
    for (const char* key : {"/CropBox", "/BleedBox", "/TrimBox", "/ArtBox"})
        page.removeKey(key);
}

void RemovedContent::replace_content(QPDFObjectHandle holder, const std::string& content,
                                     const std::set<long long>& numbers) {
    QPDFObjectHandle entries = holder.isStream() ? holder.getDict() : holder;
    pdfobj::own_resources(entries);
    used_fonts_.merge(fonts_in(entries));
    drop_copies(entries);
    prune_properties(entries.getKey("/Resources"), content);
    numbers_[pdfobj::id_of(holder)].insert(numbers.begin(), numbers.end());
    if (holder.isStream()) {
        pdfobj::replace_data(holder, as_bytes(content));
    } else {
        pdfobj::set_page_content(document_, holder, {content});
    }
}

void RemovedContent::remove_traces() const {
    redact::remove_traces(document_, {}, used_fonts_);
    silence_structure(document_, numbers_);
}

}  // namespace orvan::redact
