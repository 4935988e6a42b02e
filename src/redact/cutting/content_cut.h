#pragma once

#include "pdf/image_blanking.h"
#include "pdfobj/structure/object_set.h"
#include "text_cut.h"

namespace orvan::redact {

// Images and forms that lie across the edge of a crop, by what their remains depend on: pages share
// letterheads and logos, and go on doing so.
using CroppedObjects = std::map<std::vector<double>, std::optional<QPDFObjectHandle>>;

// Takes something out of the content of one page, and of the forms that it draws there.
class ContentCut {
  public:
    // What lies under marks.
    ContentCut(const pdfobj::Document& document, QPDFObjectHandle page, const Boxes& marks,
               pdfobj::FontTable& fonts, SeenPlace seen)
        : document_(document),
          page_(page),
          marks_(marks),
          goes_(letters_under(marks_, std::move(seen))),
          images_(document, marks_),
          fonts_(fonts) {}
    // What lies outside of a crop: letters and lines as a whole, pictures up to its edge.
    ContentCut(const pdfobj::Document& document, QPDFObjectHandle page, const Rect& crop,
               pdfobj::FontTable& fonts, CroppedObjects& cropped);
    // Some letters, but none in forms.
    ContentCut(const pdfobj::Document& document, QPDFObjectHandle page, LetterJudge goes,
               pdfobj::FontTable& fonts)
        : document_(document),
          page_(page),
          goes_(std::move(goes)),
          images_(document, marks_),
          fonts_(fonts) {}

    // Throws AppError with the refusal, or PdfError when something can't be cut.
    void run();

    // Images and forms that the page drew under a mark and draws no longer, or not there.
    const pdfobj::ObjectSet& taken() const { return taken_; }
    // What else the page could draw, or drew in other ways: none of it may stay for its own sake.
    const pdfobj::ObjectSet& listed() const { return listed_; }
    // Fonts of texts that lost letters, and maybe of others.
    const pdfobj::ObjectSet& fonts() const { return used_fonts_; }
    // Sequences that lost something, as the document's structure numbers them.
    const std::set<long long>& numbers() const { return numbers_; }
    const std::u32string& removed_text() const { return removed_text_; }
    const Boxes& removed_images() const { return removed_images_; }
    // Marks on images, with all of the samples that they touch.
    const Boxes& blanked_samples() const { return blanked_samples_; }
    // Whether a picture looks a little different for being stored in another format.
    bool has_redrawn() const { return has_redrawn_; }
    // Whether something had to be kept that may show more than the crop.
    bool keeps_more() const { return keeps_more_; }

  private:
    class Graphics;

    static constexpr int most_nested = 20;
    static constexpr const char* damaged_page =
        "The content of a marked page is damaged, so nobody can tell what lies under the marks. "
        "Print the document to a new PDF, and black it out there.";
    static constexpr const char* tangled_graphic =
        "A graphic under a mark is damaged or too deeply nested to be taken apart, so this "
        "redaction was refused. Print the document to a new PDF, and black it out there.";

    // The new content; none when nothing in it is under a mark. `holder` has resources of its own.
    std::optional<std::string> cut(QPDFObjectHandle holder, const std::string& content,
                                   const Matrix& placement, int depth);
    // All that is no text.
    void cut_graphics(QPDFObjectHandle holder, const std::string& content, const Matrix& placement,
                      int depth, ContentCuts& cuts, CutSequences& sequences);
    // The same for a form, pattern or mask, which `holder` draws.
    std::optional<QPDFObjectHandle> cut_form(QPDFObjectHandle holder, QPDFObjectHandle form,
                                             const Matrix& matrix, int depth);

    const pdfobj::Document& document_;
    QPDFObjectHandle page_;
    Boxes marks_;
    const std::optional<Rect> crop_ = std::nullopt;  // the marks are the margins around it
    CroppedObjects* const cropped_ = nullptr;
    const LetterJudge goes_;
    bool keeps_more_ = false;
    bool has_redrawn_ = false;
    bool is_inner_ = false;  // at work in a mask or pattern
    pdf::ImageBlanking images_;
    pdfobj::FontTable& fonts_;
    void take(QPDFObjectHandle object) {
        (is_inner_ ? listed_ : taken_).insert(pdfobj::id_of(object));
    }

    pdfobj::ObjectSet open_forms_;  // within each other
    pdfobj::ObjectSet taken_;
    pdfobj::ObjectSet listed_;
    pdfobj::ObjectSet used_fonts_;
    std::set<long long> numbers_;
    std::u32string removed_text_;
    Boxes removed_images_;
    Boxes blanked_samples_;
    std::size_t bytes_left_ = 1u << 28;  // forms can draw each other many times over
};

}  // namespace orvan::redact
