#pragma once

#include <string>
#include <vector>

#include "block_text.h"
#include "edit_fonts.h"

namespace orvan::edit {

// Where lines may end, and how words go from one to another. Only the words are known here: how
// much room they take is Typesetter's business.

// A line may end before this letter of this piece.
struct LineEnd {
    std::size_t piece = 0;
    std::size_t letter = 0;
    auto operator<=>(const LineEnd&) const = default;
};
// From the first to the last. Words stay whole, but where a script has no blanks between them.
std::vector<LineEnd> possible_ends(const NewLine& line);
// For a word that no line has room for.
std::vector<LineEnd> ends_in_words(const NewLine& line);

// Answers what stood behind the end.
NewLine cut_line(NewLine& line, const LineEnd& end);

// Puts the next line's words behind those of this one, with the blank that the line's end stood
// for, and without the hyphen that only broke a word.
void join_lines(NewLine& line, NewLine next, NearbyWords& words);

// The text in stretches that are each written in one font: words, with the blanks behind them, and
// single letters of scripts without blanks. What runs against the way in which the line is read
// stays together: its words would be set the other way round.
std::vector<std::u32string> font_parts(const std::u32string& text, bool right_to_left);

// Decides in which font a piece of new text is written and makes it look as it is asked to.
class TextLooks {
  public:
    TextLooks(EditedPage& page, EditFonts& fonts, const BlockText& block)
        : page_(page), fonts_(fonts), block_(block) {}

    // For a text in place of the old piece, or behind it.
    TextLook choose(const BlockPiece& old, const NewPiece& piece);

    // For a text that is to show nothing any more.
    pdfobj::TextChange blank(const BlockPiece& piece);

  private:
    EditFont choose_font(const BlockPiece& old, const NewPiece& piece, const pdf::FontFlags& flags);
    std::optional<EditFont> face_of_family(const EditFont& own, const pdf::FontFlags& flags,
                                           std::u32string_view text);
    EditFont font_of(const BlockPiece& piece) const;
    double slant_of(const BlockPiece& piece) const;
    std::string opacity(std::uint8_t alpha, bool fills, bool strokes) const;
    void set_font(pdfobj::TextChange& change, const EditFont& font) const;

    EditedPage& page_;
    EditFonts& fonts_;
    const BlockText& block_;
};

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

    // Composes the line, and then finds how it would stand, with blanks of their own width.
    void measure(NewLine& line);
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
