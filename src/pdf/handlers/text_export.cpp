#include "text_export.h"

#include <algorithm>
#include <map>

#include "base/parallel.h"
#include "base/unicode.h"
#include "pdf/object_edit.h"
#include "pdf/page_objects.h"
#include "pdf/redaction_marks.h"
#include "pdf/text/annotation_texts.h"
#include "pdf/text/search/matching.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::pdf {

namespace {

constexpr const char* reading_failure = "Could not read page text.";

constexpr std::size_t exported_at_once = 32;

// One page's letters in PDFium's order.
class ExportedPage {
  public:
    ExportedPage(const PdfiumDocument& document, std::size_t index)
        : page_(document.load_page(index)),
          text_(page_ ? FPDFText_LoadPage(page_.get()) : nullptr),
          count_(text_ ? std::max(FPDFText_CountChars(text_.get()), 0) : 0) {
        if (!text_) throw AppError(reading_failure);
    }

    bool has_annotations() const { return has_annotation_texts(page_); }

    // With what people have filled in and typed, where it stands.
    std::string text(std::vector<AnnotationText> annotations) const {
        std::map<int, std::string> answers;  // by the letter that they stand before
        const std::vector<NormRect> places =
            annotations.empty() ? std::vector<NormRect>() : letter_places();
        for (const TextBlock& block : annotation_blocks(std::move(annotations))) {
            const auto [letters_before, is_beside] = read_before(places, block.bbox);
            const int end = static_cast<int>(letters_before);
            const std::string words = utf8_of(block_text(block));
            if (end == 0) {
                answers[end] += words + "\n";
            } else if (is_beside) {
                answers[end] += " " + words;
            } else {
                answers[end_of_line(end)] += "\n" + words;
            }
        }
        std::string all;
        int copied = 0;
        for (const auto& [next, answer] : answers) {
            all += letters(copied, next) + answer;
            copied = next;
        }
        return all + letters(copied, count_);
    }

  private:
    // All characters: asking by an area loses those of turned and shifted pages.
    std::string letters(int first, int end) const {
        if (end <= first) return {};
        std::vector<unsigned short> units(static_cast<std::size_t>(end - first) + 1);
        const int length = FPDFText_GetText(text_.get(), first, end - first,
                                            units.data());  // ending zero included
        std::u16string text(units.begin(), units.begin() + std::max(length - 1, 0));
        // PDFium's signs for the hyphen of a word that goes on in the next line.
        for (const char16_t sign : {u'\u0002', u'\uFFFE'})
            std::ranges::replace(text, sign, u'-');
        return repaired_utf8_from_utf16(text);
    }

    std::vector<NormRect> letter_places() const {
        const pdfobj::PageFrame frame = displayed_frame(page_);
        std::vector<NormRect> places(static_cast<std::size_t>(count_));
        for (int i = 0; i < count_; ++i) {
            FS_RECTF box{};
            if (is_to_write_on(i) || !FPDFText_GetLooseCharBox(text_.get(), i, &box)) continue;
            places[static_cast<std::size_t>(i)] =
                pdf_rect_to_norm(frame, Rect{box.left, box.bottom, box.right, box.top});
        }
        return places;
    }

    // "Name: ______"
    bool is_to_write_on(int letter) const {
        const auto code = [&](int i) { return FPDFText_GetUnicode(text_.get(), i); };
        const unsigned int sign = code(letter);
        if (sign != '_' && sign != '.') return false;
        return (letter > 0 && code(letter - 1) == sign) ||
               (letter + 1 < count_ && code(letter + 1) == sign);
    }

    int end_of_line(int from) const {
        while (from < count_ && FPDFText_GetUnicode(text_.get(), from) >= ' ')
            ++from;
        return from;
    }

    const Page page_;
    const TextPage text_;
    const int count_;
};

// With a form feed between two pages.
Bytes export_pages(EngineDocument& document, std::size_t first, std::size_t end) {
    std::string text;
    for (std::size_t index = first; index < end; ++index) {
        const ExportedPage page(document.pdfium(), index);
        if (index > 0) text += "\f\n";
        std::vector<AnnotationText> annotations;
        if (page.has_annotations()) {
            annotations = read_annotation_texts(read_objects(document, reading_failure), index,
                                                index + 1, CharBoxes::Ink);
        }
        text += page.text(std::move(annotations));
        text += '\n';
    }
    return to_bytes(text);
}

}  // namespace

std::string export_document_text(Engine& engine, const std::string& document_id) {
    constexpr RequestKind kind = RequestKind::ExportDocumentText;
    const auto count_pages = [&] {
        return engine.request(kind, document_id, [](EngineDocument& document) {
            ensure_no_unapplied_redaction_marks(document);  // one may come in between
            return static_cast<std::size_t>(document.pdfium().page_count());
        });
    };
    std::vector<Bytes> parts((count_pages() + exported_at_once - 1) / exported_at_once);
    run_parallel(parts.size(), [&](std::size_t part, std::size_t) {
        const std::size_t first = part * exported_at_once;
        const std::size_t end = std::min(first + exported_at_once, count_pages());
        parts[part] = engine.request_apart(
            kind, document_id, reading_failure,
            [](EngineDocument& document, std::size_t from, std::size_t to) {
                return export_pages(document, from, to);
            },
            first, end);
    });
    std::string text;
    for (const Bytes& part : parts)
        text += as_text(part);
    return text;
}

}  // namespace orvan::pdf
