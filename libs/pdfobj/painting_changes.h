#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "content_stream.h"
#include "page_painting.h"
#include "shown_text.h"
#include "structure/marked_content.h"

namespace orvan::pdfobj {

// How a text is to be painted from now on. What is absent stays as it is.
struct TextChange {
    std::optional<std::vector<TextElement>> elements;
    std::string reads_as;  // what these say, UTF-8
    std::shared_ptr<const FontCodes> font;
    std::string font_name;  // with the font: "/F7"
    std::optional<double> font_size;
    std::optional<double> char_spacing, word_spacing;
    std::string fill;  // an operation: "1 0 0 rg"
    std::string stroke;
    // Operations that make the text let through what lies below it, and undo that: "/GS1 gs".
    std::string transparency;
    std::string former_transparency;
    std::optional<int> render_mode;
    std::optional<double> line_width;
    Matrix placement;  // where it goes on the page from its present place
};

// A text painted right beside one that is there, in the state that this one is painted in.
struct NewText {
    std::size_t like = 0;    // whose place and looks it has, but for the changes
    bool is_before = false;  // that one; otherwise behind it
    std::uint64_t id = 0;    // written down with it, in new_text_key
    TextChange change{};
};

// Where a new text's id stands among the properties of the marked content around it.
constexpr const char* new_text_key = "OrvanText";

// Changes single objects of a page's content in their places: the text of everything else stays as
// it is, and so does what it looks like.
class PaintingChanges {
  public:
    // `content` is what `painting` was read from. Both must outlive this.
    PaintingChanges(const Document& document, QPDFObjectHandle page, std::string_view content,
                    const PagePainting& painting)
        : page_(page), content_(content), painting_(painting), structure_(document, page) {}

    // The latest word on a text counts.
    TextChange& text(std::size_t index) { return texts_[index]; }

    // Whoever reads the page in the order in which it is painted finds the new text beside the one
    // with this index, in the order of these calls. When that is not the one that it is like, they
    // have to be painted alike.
    void add_text(std::size_t beside, NewText text) {
        new_texts_[beside].push_back(std::move(text));
    }
    // But for their fonts, and the spaces between their letters.
    bool are_painted_alike(std::size_t one, std::size_t other) const;

    // On the page, besides all other changes. New texts go with the one that they are like.
    void shift_text(std::size_t index, Point by) { add(text_shifts_[index], by); }
    // Draws the shape once in each of these places, told from where it stands in the content. What
    // several calls ask for adds up.
    void place_shape(std::size_t index, const std::vector<Matrix>& places);

    // Of PagePainting::clips. What it cuts off moves on its own account.
    void place_clip(std::size_t index, const Matrix& place) {
        Matrix& all = clip_places_[index];
        all = added(all, place);
    }

    // Has the marked content with this index begin with another operation.
    void open_mark(int index, std::string operation) {
        const Mark& mark = painting_.marks[static_cast<std::size_t>(index)];
        replace(mark.begin, mark.end, std::move(operation));
    }

    // The page's new content. Throws PdfError when a text cannot be changed without harm to
    // others: letters that clip what follows, fonts that hide where their letters end.
    std::string content();

  private:
    // Moves every point by as much as the two together.
    static Matrix added(const Matrix& one, const Matrix& other) {
        return {one.a + other.a - 1, one.b + other.b, one.c + other.c,
                one.d + other.d - 1, one.e + other.e, one.f + other.f};
    }
    static void add(Point& sum, Point by) { sum = {sum.x + by.x, sum.y + by.y}; }
    TextChange shifted(std::size_t index, TextChange change) const;
    void move_shape(const PaintedShape& shape, const std::vector<Matrix>& places);
    bool holds_text(const PaintedShape& shape) const;
    void change_path(const PaintedShape& shape,
                     const std::function<std::string(const Operation&)>& changed);
    std::string settings_in(const PaintedShape& shape) const;
    struct ChangedText {
        const PaintedText& text;
        TextChange change;
        std::vector<NewText> beside;
    };
    std::vector<NewText> new_texts_beside(std::size_t index) const;
    void change_texts(const std::vector<ChangedText>& texts);
    bool holds_only(int mark, const PaintedText& text) const;
    void renew_said_texts(const std::vector<ChangedText>& texts);
    QPDFObjectHandle properties_of(const Mark& mark) const;
    void replace(std::size_t begin, std::size_t end, std::string text) {
        replacements_[begin] = {end, std::move(text)};
    }

    struct Replacement {
        std::size_t end = 0;
        std::string text;
    };

    QPDFObjectHandle page_;
    std::string_view content_;
    const PagePainting& painting_;
    MarkedContent structure_;
    std::map<std::size_t, TextChange> texts_;
    std::map<std::size_t, std::vector<NewText>> new_texts_;  // by the one that they stand beside
    std::map<std::size_t, Point> text_shifts_;
    std::map<std::size_t, std::vector<Matrix>> shape_places_;
    std::map<std::size_t, Matrix> clip_places_;
    std::map<std::size_t, Replacement> replacements_;  // by where they begin
};

}  // namespace orvan::pdfobj
