/*
 * Cuts letters and graphics out of a page and its forms, gathering all changes to a content before
 * writing it anew once. run starts with the page, and cut works on one content at a time: it reads
 * the painting, collects the cuts of text, then those of graphics, and builds the remaining
 * content from all of them. cut_form does the same for a form one level deeper and returns a copy
 * to be drawn instead. The budget of bytes and the sets of touched objects are shared by all
 * levels.
 */
#include "content_cut.h"

#include "base/app_error.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"

namespace orvan::redact {

// `goes_` and `images_` work with the same margins as `marks_`, which has to stay declared before
// `images_`, as that is built from it.
ContentCut::ContentCut(const pdfobj::Document& document, QPDFObjectHandle page, const Rect& crop,
                       pdfobj::FontTable& fonts, CroppedObjects& cropped)
    : document_(document),
      page_(page),
      marks_(margins_of(crop)),
      crop_(crop),
      cropped_(&cropped),
      goes_(letters_outside(crop)),
      images_(document, marks_),
      fonts_(fonts) {}

// A copy takes its place here; elsewhere it goes on being drawn as it is.
std::optional<QPDFObjectHandle> ContentCut::cut_form(QPDFObjectHandle holder, QPDFObjectHandle form,
                                                     const Matrix& matrix, int depth) {
    QPDFObjectHandle entries = form.getDict().shallowCopy();
    const Matrix placement = pdfobj::matrix_of(entries.getKey("/Matrix")).then(matrix);
    const std::optional<Rect> box = pdfobj::read_rect(entries.getKey("/BBox"));
    Bytes data;
    if (depth == most_nested || !pdfobj::append_decoded_data(data, form)) {
        // What can't be taken apart may stay only if its box keeps it clear of the marks; without
        // a box nobody can tell.
        if (box && !overlaps(placement.bounds(box->normalised()), marks_)) return std::nullopt;
        throw AppError(tangled_graphic);
    }
    // Letters beside the box are not seen, but can be copied.
    if (!entries.hasKey("/Resources")) {
        entries.replaceKey("/Resources", holder.getKey("/Resources"));
    }
    pdfobj::own_resources(entries);
    const std::string content(as_text(data));
    BorrowedEntries borrowed = complete_resources(entries, holder.getKey("/Resources"), content);
    // What draws itself shows more once a copy takes its place.
    if (!open_forms_.insert(pdfobj::id_of(form)).second) throw AppError(tangled_graphic);
    const std::optional<std::string> remaining = cut(entries, content, placement, depth + 1);
    // Only forms within each other are refused. The same form may be drawn again beside this one.
    open_forms_.erase(pdfobj::id_of(form));
    if (!remaining) return std::nullopt;
    // What was borrowed from the holder served the cutting only and must not end up in the copy.
    for (auto& [group, name] : borrowed)
        group.removeKey(name);
    take(form);
    return new_form(document_, entries, *remaining);
}

std::optional<std::string> ContentCut::cut(QPDFObjectHandle holder, const std::string& content,
                                           const Matrix& placement, int depth) {
    // The budget is 256 MiB for the whole page, so a form of 2 MiB can be cut 128 times at most.
    if (content.size() > bytes_left_) throw AppError(tangled_graphic);
    bytes_left_ -= content.size();
    const pdfobj::ObjectSet fonts = fonts_in(holder);
    const pdfobj::PagePainting painting = pdfobj::read_painting(holder, content, fonts_);
    if (!painting.is_whole) throw AppError(damaged_page);
    ContentCuts cuts;
    CutSequences sequences;
    cut_texts(painting, placement, goes_, cuts, sequences, removed_text_);
    // `cuts` holds only those of text at this point. After cut_graphics it could no longer tell
    // whether letters went.
    if (!cuts.empty()) used_fonts_.insert(fonts.begin(), fonts.end());
    // Without marks, as when only chosen letters go, graphics are left alone, and forms with them.
    if (!marks_.empty()) cut_graphics(holder, content, placement, depth, cuts, sequences);
    if (cuts.empty()) return std::nullopt;
    if (!sequences.empty()) {
        // The structure lists what stands in forms under the page as well.
        cuts.settings.merge(silent_openings(holder, content, sequences, numbers_));
    }
    const std::string remaining = remaining_content(holder, content, painting, cuts, fonts_);
    // Judged by what remains, so it has to come after the new content is built.
    prune_properties(holder.getKey("/Resources"), remaining);
    return remaining;
}

void ContentCut::run() {
    const pdfobj::PageContent content = pdfobj::page_content(page_);
    if (!content.whole) throw AppError(damaged_page);
    pdfobj::own_resources(page_);
    if (const auto remaining = cut(page_, content.text, Matrix(), 0)) {
        // Something else may name the old content.
        const pdfobj::ObjectSet former = content_streams(page_);
        // The old streams are noted before the page gets its new content, since they can't be
        // found through it afterwards.
        listed_.insert(former.begin(), former.end());
        pdfobj::set_page_content(document_, page_, {*remaining});
    }
}

}  // namespace orvan::redact
