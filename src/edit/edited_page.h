#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/app_error.h"
#include "page_reading.h"
#include "pdfobj/painting_changes.h"

namespace orvan::edit {

// Between a text and the lines around its cell, in points.
inline constexpr double least_padding = 1;

// Where the text begins on the page.
Point origin_of(const pdfobj::PaintedText& text);

// Right before a text of the page, or right behind it.
struct TextSide {
    std::size_t text = 0;
    bool is_before = false;
};

// What people see of a page isn't what its objects say.
struct DamagedPage : AppError {
    explicit DamagedPage(const char* reason =
                             "Part of this page is damaged, so its text cannot be "
                             "changed without harm.")
        : AppError(reason) {}
};

// A page whose texts are being edited: what it paints, what each text reads as, and the changes
// that are to be made. Edits add to these one after the other, and write_content() makes them.
class EditedPage {
  public:
    // The reading must outlive this. When one of the texts that are to be edited lies in a form,
    // the page draws from now on by itself what it drew through forms. Throws AppError when it
    // cannot be changed without harm to the rest of it.
    EditedPage(const pdfobj::Document& document, QPDFObjectHandle page, PageReading& reading,
               pdfobj::FontTable& fonts, const std::vector<std::uint64_t>& edited);
    EditedPage(const EditedPage&) = delete;
    EditedPage& operator=(const EditedPage&) = delete;

    const PageReading& reading() const { return reading_; }
    NearbyWords& words() { return reading_.words; }
    const pdfobj::PagePainting& painting() const { return painting_; }
    QPDFObjectHandle page() const { return page_; }

    // Throws AppError when there is no such text.
    std::size_t text_with_id(std::uint64_t id) const;
    // Of one of the painting's texts. Cells that one text of the page draws have ids of their own.
    std::uint64_t text_id(std::size_t text) const { return content_.text_ids[text]; }

    struct Read {
        const pdf::TextBlock* block = nullptr;
        const pdf::TextRun* run = nullptr;
    };
    // Nulls for a text that draws nothing to read.
    Read read(std::uint64_t id) const;
    std::vector<Rect> fields() const;  // where people fill the page in

    // Texts change and move below. Throws AppError for a word that is seen in the page's scan: that
    // would go on showing it as it was.
    void change_text(std::size_t text, const pdfobj::TextChange& change);
    // Answers the id of a new text that is like one that is there, but for the changes. It is
    // painted beside that one, or beside one that is painted alike.
    std::uint64_t add_text(std::size_t like, TextSide side, const pdfobj::TextChange& change);
    bool are_painted_alike(std::size_t one, std::size_t other) const {
        return changes_.are_painted_alike(one, other);
    }
    // Of a text that is drawn twice, with which it moves.
    bool is_copy(std::size_t text) const { return copied_.contains(text); }
    // Besides these changes, and adding up.
    void move_text(std::size_t text, Point by);
    void move_line(const pdf::TextBlock& block, std::size_t line, Point by);
    // Draws the shape once in each of these places, told from its present one.
    void place_shape(std::size_t shape, const std::vector<Matrix>& places) {
        changes_.place_shape(shape, places);
        moves_others_ = true;
    }
    void place_clip(std::size_t clip, const Matrix& place) {
        changes_.place_clip(clip, place);
        moves_others_ = true;
    }
    // Whether anything but the edited texts is drawn anew.
    bool moves_others() const { return moves_others_ || !content_.former_forms.empty(); }

    void write_content();

  private:
    struct Content {
        std::string text;
        std::vector<std::uint64_t> text_ids{};    // of the texts in it
        std::vector<std::string> former_forms{};  // see pdfobj::UnfoldedContent

        void add(const NewCell& cell, const pdfobj::PagePainting& painting);  // of this content
    };
    static Content read_content(const pdfobj::Document& document, QPDFObjectHandle page,
                                const PageReading& reading, pdfobj::FontTable& fonts,
                                const std::vector<std::uint64_t>& edited);
    void check_ink(std::size_t text) const;
    bool add_copy(std::size_t text, std::size_t copy);
    void find_copies();
    void learn_letters(pdfobj::FontTable& fonts);

    const pdfobj::Document& document_;
    QPDFObjectHandle page_;
    PageReading& reading_;
    Content content_;
    pdfobj::PagePainting painting_;
    pdfobj::PaintingChanges changes_;
    std::unordered_map<std::uint64_t, std::size_t> texts_;
    std::unordered_map<std::uint64_t, Read> reads_;
    // Some programs make letters bold by drawing them twice. Who reads the page gets one of these
    // texts only; the others, listed here, have to change with it.
    std::unordered_multimap<std::size_t, std::size_t> copies_;
    std::unordered_set<std::size_t> copied_;
    std::uint64_t new_texts_ = 0;
    bool moves_others_ = false;
};

}  // namespace orvan::edit
