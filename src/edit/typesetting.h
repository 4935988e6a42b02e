#pragma once

#include <algorithm>

#include "line_breaking.h"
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

    double right() const {
        double end = left;
        for (const SetPiece& piece : pieces)
            end = std::max(end, piece.start + piece.width - piece.hang);
        return end;
    }
};

constexpr double unseen = 0.02;  // points

inline constexpr const char* no_room =
    "There is no room beside this text for so many letters, so nothing was changed. Write fewer.";

// How the block's lines are to stand: as they do, or as people ask for it.
struct Alignment {
    pdf::TextAnchor anchor = pdf::TextAnchor::Left;
    std::optional<Edges> edges{};  // all lines are aligned anew between these
    bool is_justified = false;
};

// Sets the lines of a block's new text. A line whose words take as much room as before changes in
// nothing else. Otherwise what follows in the line moves with them. Only running text, whose lines
// end where they are full, hands words on to the next line or takes some from it, until a line is
// as it was.
class Typesetter {
  public:
    Typesetter(EditedPage& page, const BlockText& block, TextLooks& looks, Alignment alignment);

    // Throws AppError when there is no room.
    std::vector<SetLine> set(std::vector<NewLine> lines);

    // That lead from a heading to the number of its page. Below 0 when some gave way.
    int dots_added() const { return dots_added_; }

  private:
    const pdfobj::PaintedText& painted(const NewPiece& piece) const {
        return page_.painting().texts[block_.pieces[piece.piece].text];
    }
    pdfobj::GraphicsState state_of(const SetPiece& piece) const {
        return changed_state(painted(piece), piece.look);
    }

    // The letters of a line, from the left.
    SetLine compose(const NewLine& line);
    std::vector<NewPiece> split_by_font(NewPiece piece) const;
    SetPiece set_piece(NewPiece piece);
    void set_letters(SetPiece& piece) const;
    void place_pieces(SetLine& line) const;
    void move_line(SetLine& line, double by) const;

    // The same as it would stand, with blanks of their own width.
    SetLine measure(const NewLine& line);
    void align(SetLine& line) const;
    double decimals_added(const SetLine& line) const;
    void move_into(Edges room, SetLine& line) const;

    void even_out(SetLine& line) const;
    bool fit_blanks(SetLine& line, double right) const;
    std::size_t first_even_piece(const SetLine& line) const;
    double growth_of(const SetLine& line) const;

    Edges room_for(const SetLine& line) const;
    bool has_room(const SetLine& line) const;
    // Also with closer blanks.
    bool can_hold(SetLine line) const {
        return has_room(line) || (fit_blanks(line, room_for(line).right) && has_room(line));
    }

    std::optional<SetLine> set_entry(NewLine text);
    void lengthen_leader(SetPiece& piece, std::size_t letter, double lacking);

    bool flows_on(const std::vector<NewLine>& lines, std::size_t line) const;
    SetLine set_line(std::vector<NewLine>& lines, std::size_t index);
    void take_up_words(std::vector<NewLine>& lines, std::size_t index, SetLine& line);
    void hand_on_words(std::vector<NewLine>& lines, std::size_t index, SetLine& line);

    EditedPage& page_;
    const BlockText& block_;
    TextLooks& looks_;
    const Alignment alignment_;
    bool right_to_left_ = false;  // how the new text is read
    int dots_added_ = 0;
};

}  // namespace orvan::edit
