#include "text_export.h"

#include <algorithm>
#include <map>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/object_edit.h"
#include "pdf/page_objects.h"
#include "pdf/pages_apart.h"
#include "pdf/redaction_marks.h"
#include "pdf/text/annotation_texts.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::pdf {

namespace {

constexpr const char* reading_failure = "Could not read page text.";

// One page's lines in PDFium's order.
class ExportedPage {
  public:
    ExportedPage(const PdfiumDocument& document, std::size_t index)
        : page_(document.load_page(index)),
          text_(page_ ? FPDFText_LoadPage(page_.get()) : nullptr),
          count_(text_ ? std::max(FPDFText_CountChars(text_.get()), 0) : 0) {
        if (!text_) throw AppError(reading_failure);
        frame_ = displayed_frame(page_);
    }

    bool has_annotations() const { return has_annotation_texts(page_); }

    // With what people have filled in and typed, where it stands.
    std::string text(std::vector<AnnotationText> annotations) const {
        std::string all;
        std::map<int, std::vector<Piece>> beside;  // by the end of their line
        std::map<int, std::string> below;
        const std::vector<NormRect> places =
            annotations.empty() ? std::vector<NormRect>() : letter_places();
        for (const TextBlock& block : annotation_blocks(std::move(annotations))) {
            const std::string words = utf8_of(block_text(block));
            const auto neighbour = neighbour_of(places, block.bbox);
            if (!neighbour) {
                all += words + "\n";
                continue;
            }
            const int end = end_of_line(static_cast<int>(neighbour->text));
            if (neighbour->side == Neighbour::Side::Above) {
                below[end] += "\n" + words;
            } else {
                // "Yes ✔  No": it is none of the next word's.
                const bool is_behind = neighbour->side == Neighbour::Side::Left && words == tick;
                beside[end].push_back(
                    {block.bbox.x + block.bbox.width / 2, -1, -2, words + (is_behind ? "\t" : "")});
            }
        }
        int copied = 0;
        for (int first = 0; first < count_; ++first) {
            const int end = end_of_line(first);
            if (const auto line = reordered_line(first, end, beside[end])) {
                all += letters(copied, first) + *line;
                copied = end;
            }
            if (const auto lines = below.find(end); lines != below.end()) {
                all += letters(copied, end) + lines->second;
                copied = end;
            }
            first = end;
        }
        return all + letters(copied, count_);
    }

  private:
    // A word of a line, or what was filled in there.
    struct Piece {
        double place = 0;  // from left to right
        int first = 0;     // of its letters; answers have none among those of the page
        int end = 0;
        std::string answer;
    };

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

    // Answers and boxes stand among the words of a line, from left to right: many programs draw
    // them after these. The words themselves stay in their order. None when nothing changes.
    std::optional<std::string> reordered_line(int first, int end,
                                              std::vector<Piece> answers) const {
        std::vector<Piece> pieces = words_of(first, end);
        const bool is_level = runs_to_the_right(pieces);
        const auto is_box = [&](const Piece& piece) { return is_level && is_box_at(piece); };
        const bool is_answered = !answers.empty();
        if (!is_answered && std::ranges::none_of(pieces, is_box)) return std::nullopt;
        std::ranges::copy_if(pieces, std::back_inserter(answers), is_box);
        std::erase_if(pieces, is_box);
        std::ranges::stable_sort(answers, {}, &Piece::place);
        for (Piece& answer : answers) {
            const auto is_behind = [&](const Piece& piece) { return piece.place >= answer.place; };
            const auto next = is_level ? std::ranges::find_if(pieces, is_behind) : pieces.end();
            pieces.insert(next, std::move(answer));
        }
        if (!is_answered && std::ranges::is_sorted(pieces, {}, &Piece::first)) return std::nullopt;
        std::string line;
        int copied = -1;
        for (const Piece& piece : pieces) {
            if (!line.empty() && piece.first != copied && !line.ends_with('\t')) line += ' ';
            line += piece.answer.empty() ? letters(piece.first, piece.end) : piece.answer;
            copied = piece.end;
        }
        if (line.ends_with('\t')) line.pop_back();
        return line;
    }

    // One to tick, or with its tick: also in the fonts that have signs in place of letters.
    bool is_box_at(const Piece& piece) const {
        constexpr std::pair<char32_t, char32_t> signs[] = {
            {U'\u2610', U'\u2612'}, {U'\u2713', U'\u2718'}, {U'\u274D', U'\u2752'},
            {U'\uF000', U'\uF0FF'}, {U'\u25A1', U'\u25A1'}, {U'\u25CB', U'\u25CB'}};
        const char32_t sign = code(piece.first);
        const auto holds = [&](const auto& range) {
            return range.first <= sign && sign <= range.second;
        };
        return piece.end == piece.first + 1 && std::ranges::any_of(signs, holds);
    }

    // An empty line to write on is a word of its own, and comes behind what is written there.
    std::vector<Piece> words_of(int first, int end) const {
        std::vector<Piece> words;
        for (int i = first; i < end; ++i) {
            if (is_white_space(code(i))) continue;
            const bool is_line = is_to_write_on(i);
            int next = i + 1;
            while (next < end && !is_white_space(code(next)) && is_to_write_on(next) == is_line)
                ++next;
            words.push_back({place_of(is_line ? next - 1 : i).x, i, next, {}});
            i = next - 1;
        }
        return words;
    }

    // Not so Hebrew, and what is turned.
    bool runs_to_the_right(const std::vector<Piece>& words) const {
        if (words.empty()) return false;
        const NormRect line = place_of(words.front().first);
        return std::ranges::all_of(words, [&](const Piece& word) {
            const NormRect begin = place_of(word.first), end = place_of(word.end - 1);
            const double middle = end.y + end.height / 2;
            return begin.width > 0 && begin.x <= end.x && line.y < middle &&
                   middle < line.y + line.height && !is_right_to_left(code(word.first));
        });
    }

    std::vector<NormRect> letter_places() const {
        std::vector<NormRect> places(static_cast<std::size_t>(count_));
        for (int i = 0; i < count_; ++i)
            if (!is_to_write_on(i)) places[static_cast<std::size_t>(i)] = place_of(i);
        return places;
    }

    NormRect place_of(int letter) const {
        FS_RECTF box{};
        if (!FPDFText_GetLooseCharBox(text_.get(), letter, &box)) return {};
        return pdf_rect_to_norm(frame_, Rect{box.left, box.bottom, box.right, box.top});
    }

    char32_t code(int letter) const { return FPDFText_GetUnicode(text_.get(), letter); }

    // "Name: ______"
    bool is_to_write_on(int letter) const {
        const char32_t sign = code(letter);
        if (sign != '_' && sign != '.') return false;
        return (letter > 0 && code(letter - 1) == sign) ||
               (letter + 1 < count_ && code(letter + 1) == sign);
    }

    // Or the hyphen of a word that goes on in the next one.
    int end_of_line(int from) const {
        while (from < count_ && code(from) >= ' ' && code(from) != U'\uFFFE')
            ++from;
        return from;
    }

    const Page page_;
    const TextPage text_;
    const int count_;
    pdfobj::PageFrame frame_;
};

}  // namespace

std::string export_document_text(Engine& engine, const std::string& document_id) {
    constexpr RequestKind kind = RequestKind::ExportDocument;
    const auto check = [&] {
        engine.request(kind, document_id, ensure_no_unapplied_redaction_marks);
    };
    check();
    const auto read = [](EngineDocument& document, std::size_t index) {
        const ExportedPage page(document.pdfium(), index);
        std::vector<AnnotationText> annotations;
        if (page.has_annotations()) {
            annotations = read_annotation_texts(read_objects(document, reading_failure), index,
                                                index + 1, CharBoxes::Ink);
        }
        return page.text(std::move(annotations));
    };
    const std::vector<std::string> pages = read_pages_apart(
        engine, kind, document_id, reading_failure, all_pages(engine, kind, document_id), read);
    check();  // one may have come in between
    std::string text;
    for (const std::string& page : pages)
        text += (text.empty() ? "" : "\f\n") + page + "\n";
    return text;
}

}  // namespace orvan::pdf
