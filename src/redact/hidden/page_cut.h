#pragma once

#include "page_survey.h"
#include "pdfobj/painting_changes.h"
#include "removed_content.h"

namespace orvan::redact {

// Takes out of the contents of pages what they do not show. Everything else stays as it is written.
class PageCut {
  public:
    PageCut(const pdfobj::Document& document, pdfobj::FontTable& fonts, RemovedContent& removed)
        : document_(document), fonts_(fonts), removed_(removed) {}

    // Both throw AppError when a page can't be read whole, with its number, from 1.

    void remove_invisible_text(QPDFObjectHandle page, std::size_t page_number);

    // What lies outside the crop: letters and lines as a whole, pictures up to its edge, and all
    // that forms have there. The crop then is all that there is of the page, unless something had
    // to be kept that may show more.
    void remove_cropped_content(QPDFObjectHandle page, std::size_t page_number);

  private:
    // A content and where it is drawn.
    struct Place {
        QPDFObjectHandle holder;  // the page, or the dictionary of the form
        Matrix placement;         // from there to the page
        Rect crop;
        int depth = 0;
    };

    // An image or a form.
    struct CutObject {
        QPDFObjectHandle object;  // the same when there was nothing to cut
        bool has_unmeasured = false;
    };

    // Calls `cut(content)` for the page's new content.
    template <typename Cut>
    void rewrite(QPDFObjectHandle page, std::size_t page_number, Cut cut);
    // Calls `change(painting, changes, note_cut)` and answers the changed content.
    template <typename Change>
    std::string changed(QPDFObjectHandle holder, const std::string& content, Change change);

    std::string without_margin(const std::string& content, const Place& place);
    CutObject cut_object(const pdfobj::PaintedShape& shape, QPDFObjectHandle object,
                         const Place& place);
    CutObject cut_form(QPDFObjectHandle form, const Matrix& matrix, const Place& place);
    CutObject cut_image(QPDFObjectHandle image, const Matrix& matrix, const Place& place);

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    RemovedContent& removed_;
    bool has_unmeasured_ = false;        // on the present page
    std::size_t bytes_left_ = 1u << 28;  // forms can draw each other many times over
    std::map<std::vector<double>, CutObject> cut_objects_;  // by what their remains depend on
};

}  // namespace orvan::redact
