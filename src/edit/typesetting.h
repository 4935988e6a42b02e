#pragma once

#include "line_ends.h"
#include "new_text.h"
#include "text_looks.h"

namespace orvan::edit {

// A piece of new text with its letters, in its place.
struct SetPiece : NewPiece {
    TextLooks::Look look{};
    std::optional<std::vector<pdfobj::TextElement>> letters{};  // none: the object's own, untouched
    double width = 0;
    double hang = 0;  // what of this is blank at the end
    double start = 0;
};

// How the text is painted once it looks like this.
pdfobj::GraphicsState changed_state(const pdfobj::PaintedText& text, const TextLooks::Look& look);

struct SetLine {
    std::vector<SetPiece> pieces{};
    std::optional<std::size_t> old_line{};  // that it takes the place of
    double left = 0;
    double baseline = 0;
    bool is_changed = false;
    bool is_justified = false;

    double end() const { return pieces.empty() ? left : pieces.back().start + pieces.back().width; }
    double right() const { return pieces.empty() ? left : end() - pieces.back().hang; }
};

// "1.", "a)", "(iv)" or a dot, in front of an item of a list.
bool is_item_mark(std::u32string_view text);

// Where new lines of the block begin.
double margin_of(const BlockText& block);

// Sets the lines of a block's new text: each takes the place of an old one or stands between them,
// and goes on in further lines when it has no room. Lines that stay as they are keep their letters,
// whatever happens above them.
class Typesetter {
  public:
    Typesetter(EditedPage& page, const BlockText& block, TextLooks& looks, const LineEnds& ends);

    std::vector<SetLine> set(std::vector<NewLine> lines);

  private:
    static constexpr double loose = 0.8;  // in ems: better than a line that ends early

    const pdfobj::PaintedText& painted(const NewPiece& piece) const {
        return page_.painting().texts[block_.pieces[piece.piece].text];
    }
    pdfobj::GraphicsState state_of(const SetPiece& piece) const {
        return changed_state(painted(piece), piece.look);
    }

    std::vector<NewPiece> split_by_font(NewPiece piece) const;
    SetPiece set_piece(NewPiece piece);
    void set_letters(SetPiece& piece, std::u32string_view text) const;
    double blank_behind(const SetPiece& piece) const;
    void even_out(SetPiece& piece) const;
    void even_out(SetLine& line) const;
    void place_pieces(SetLine& line) const;
    void add_line(SetLine line, bool flows);
    bool goes_on(const std::vector<NewLine>& lines, std::size_t index) const;
    bool takes_up_words() const;
    void fill_line(SetLine& line, std::vector<NewLine>& lines, std::size_t next);
    std::vector<SetPiece> take_word(NewLine& line);
    void join_word(std::vector<SetPiece>& pieces, NewPiece& next) const;
    std::vector<SetPiece> take_overhang(std::size_t first_line);
    bool fit_blanks(SetLine& line, double right, double most_wider) const;  // in ems
    void add_piece(SetLine& line, const SetPiece& piece);
    void next_line(SetLine& line, bool in_word);
    double growth_of(const std::vector<SetPiece>& pieces) const;
    struct Fit {
        std::size_t words = 0;
        std::size_t letters = 0;
    };
    Fit fit(const SetPiece& piece, std::u32string_view text, double room) const;

    EditedPage& page_;
    const BlockText& block_;
    TextLooks& looks_;
    const double pitch_;
    const double right_;
    const bool is_justified_;
    const bool was_justified_;        // so that its blanks are wider than their own width
    bool right_to_left_ = false;      // how the new text is read
    std::vector<double> line_sizes_;  // of the largest letters in each old line
    std::vector<SetLine> lines_;
};

}  // namespace orvan::edit
