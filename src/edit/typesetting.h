#pragma once

#include <vector>

#include "line_breaking.h"
#include "text_looks.h"

namespace orvan::edit {

constexpr double unseen = 0.02;  // points
constexpr double rounded = 0.1;  // as programs round the places of letters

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
    Typesetter(EditedPage& page, const BlockText& block, TextLooks& looks, Alignment alignment)
        : page_(page), block_(block), looks_(looks), alignment_(alignment) {
        first_behind_tab_ = find_tab();
    }

    // Throws AppError when there is no room.
    void set(std::vector<NewLine>& lines);

  private:
    // Where people typed a further item behind one of a list, such as "6. Term": the piece that its
    // text begins with. 0 for other lines.
    std::size_t text_of_new_item(const NewLine& line) const;
    void part_item_mark(NewLine& line) const;

    // Gives the line its letters, from the left.
    void compose(NewLine& line);
    bool begins_in_place(const NewLine& line, std::size_t piece) const;
    void keep_columns(NewLine& line) const;
    std::vector<NewPiece> split_by_font(NewPiece piece) const;
    void set_letters(NewPiece& piece);
    // Pieces that hardly move stay where they are, unless many small changes are to add up.
    void place_pieces(NewLine& line, bool keeps_places = true) const;
    void move_line(NewLine& line, double by) const;

    // Finds how the line would stand, with blanks of their own width.
    void settle(NewLine& line) const;
    void measure(NewLine& line) {  // composes it before
        compose(line);
        settle(line);
    }
    void align(NewLine& line) const;
    double decimals_added(const NewLine& line) const;
    void move_into(Edges room, NewLine& line) const;

    // Between two words, in points; or between two letters of a script without blanks.
    struct Blank {
        std::size_t piece = 0;
        std::size_t letter = 0;  // that it ends at, in the order in which they are read
        double width = 0;
        int count = 0;  // of the letters that draw it: some writers put two behind a full stop
        bool is_joint = false;
    };
    std::vector<Blank> blanks_in(const NewLine& line) const;
    std::size_t find_tab() const;
    void widen(NewLine& line, const Blank& blank, double by) const;
    void even_out(NewLine& line) const;
    void fit_blanks(NewLine& line, double right) const;
    void close_up(NewLine& line) const;

    Edges room_for(const NewLine& line) const;
    bool has_room(const NewLine& line) const;
    bool can_hold(NewLine line) const;  // also with closer blanks
    double size_of(const NewLine& line) const {
        return block_.pieces[line.pieces.at(0).piece].size;
    }

    std::optional<LineEnd> find_leader(const NewLine& line) const;
    bool set_leader(NewLine& line);

    bool is_filled_up() const;
    void drop_filling(NewLine& line) const;
    void fill_up(NewLine& line);

    bool flows_on(const std::vector<NewLine>& lines, std::size_t line) const;
    bool ends_now(const std::vector<NewLine>& lines, std::size_t line) const;
    void make_room(std::vector<NewLine>& lines, std::size_t index);
    void set_line(std::vector<NewLine>& lines, std::size_t index);
    // From the line before.
    double drop_to(const std::vector<NewLine>& lines, std::size_t index) const;
    void take_up_words(std::vector<NewLine>& lines, std::size_t index);
    void hand_on_words(std::vector<NewLine>& lines, std::size_t index);

    EditedPage& page_;
    const BlockText& block_;
    TextLooks& looks_;
    const Alignment alignment_;
    bool right_to_left_ = false;                // how the new text is read
    std::size_t first_behind_tab_ = 0;          // the old piece, such as the one behind "4.1"
    const bool is_filled_up_ = is_filled_up();  // each line, with dashes
};

}  // namespace orvan::edit
