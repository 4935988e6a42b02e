#include "block_edit.h"

#include <algorithm>
#include <cmath>

#include "letters.h"
#include "new_text.h"
#include "pdfobj/page_tree.h"

namespace orvan::edit {

namespace {

using pdfobj::GraphicsState;
using pdfobj::TextElement;

constexpr double blank_width = 0.3;  // of fonts without a space, in ems

// A piece with its letters, on its way to a place.
struct SetPiece : NewPiece {
    TextLooks::Look look{};
    std::optional<std::vector<TextElement>> letters{};  // none: the object's own, untouched
    double width = 0;
    double start = 0;
};

struct SetLine {
    std::vector<SetPiece> pieces{};
    double left = 0;
    double baseline = 0;
    bool is_changed = false;

    double end() const { return pieces.empty() ? left : pieces.back().start + pieces.back().width; }
};

class BlockEditor {
  public:
    BlockEditor(EditedPage& page, EditFonts& fonts, const TextEdit& edit)
        : page_(page), edit_(edit), block_(read_block(page, edit)), looks_(page, fonts, block_) {}

    BlockChange run() {
        lay_out(distribute_text(block_, edit_.new_runs));
        align_lines();
        return write();
    }

  private:
    const pdfobj::PaintedText& painted(const NewPiece& piece) const {
        return page_.painting().texts[block_.pieces[piece.piece].text];
    }
    static GraphicsState state_of(const GraphicsState& state, const pdfobj::TextChange& change);

    SetPiece set(NewPiece piece);
    void set_letters(SetPiece& piece, std::u32string_view text);

    void lay_out(std::vector<NewLine> lines);
    double right_limit() const;
    void place_pieces(SetLine& line) const;
    void add_wrapped(SetLine line);
    void add_piece(SetLine& line, const SetPiece& piece, double right);
    void next_line(SetLine& line, bool in_word);
    struct Fit {
        std::size_t words = 0;
        std::size_t letters = 0;
    };
    Fit fit(const SetPiece& piece, std::u32string_view text, double room) const;
    // New lines begin where those below the first do, which may be indented.
    double margin() const { return block_.lines[block_.lines.size() > 1 ? 1 : 0].left; }
    void align_lines();
    BlockChange write();
    void add_rewritten_ids(BlockChange& result) const;
    Matrix slanted(const BlockPiece& piece, double slant) const;
    void write_piece(const SetPiece& piece, double baseline, BlockChange& result);

    EditedPage& page_;
    const TextEdit& edit_;
    const BlockText block_;
    TextLooks looks_;
    std::vector<SetLine> lines_;
};

GraphicsState BlockEditor::state_of(const GraphicsState& state, const pdfobj::TextChange& change) {
    GraphicsState changed = state;
    if (change.font) changed.font = change.font;
    if (change.font_size) changed.font_size = *change.font_size;
    return changed;
}

SetPiece BlockEditor::set(NewPiece piece) {
    const BlockPiece& old = block_.pieces[piece.piece];
    SetPiece out{std::move(piece)};
    const bool is_untouched = out.in_place && out.text == old.letters;
    out.look = looks_.choose(old, *out.run, out.text);
    if (is_untouched && !out.look.is_new) {
        out.width = old.end - old.start;
    } else {
        set_letters(out, out.text);
    }
    return out;
}

void BlockEditor::set_letters(SetPiece& piece, std::u32string_view text) {
    const BlockPiece& old = block_.pieces[piece.piece];
    const pdfobj::PaintedText& from = painted(piece);
    const GraphicsState state = state_of(*from.state, piece.look.change);
    const std::vector<TextElement> old_letters = text_elements(from.operand, *from.state->font);
    piece.text = text;
    piece.letters = rewrite_letters(old_letters, old.letters, text, state);
    piece.width = advance_of(*piece.letters, state) * old.unit;
}

// How far a line may reach: to the next rule of a table, in a paragraph as far as its other lines,
// otherwise nearly to the edge of the page.
double BlockEditor::right_limit() const {
    constexpr double margin = 36;
    constexpr double cell_margin = 3;
    const double right = block_.right();
    const Matrix& turn = block_.from_page;
    const bool is_upright = turn.a == 1 && turn.d == 1;
    if (const auto& table = page_.reading().table; table && is_upright) {
        const double baseline = block_.lines[0].baseline;
        const bool is_inside = block_.left() >= table->columns.front() - 2 &&
                               block_.left() <= table->columns.back() + 2 &&
                               baseline >= table->rows.front() - 2 &&
                               baseline <= table->rows.back() + 2;
        const auto rule = std::ranges::upper_bound(table->columns, block_.left() + 1);
        if (is_inside && rule != table->columns.end()) {
            return std::max({*rule - cell_margin, block_.left() + 1, right});
        }
    }
    if (block_.lines.size() > 1) return right;
    return std::max(turn.bounds(pdfobj::visible_box(page_.page())).right - margin, right);
}

void BlockEditor::lay_out(std::vector<NewLine> lines) {
    const double pitch = block_.pitch();
    const std::vector<BlockLine>& old = block_.lines;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        NewLine& line = lines[i];
        SetLine out{.left = line.old_line ? old[*line.old_line].left : margin()};
        const bool follows_old = line.old_line && *line.old_line > 0;
        const double drop =
            follows_old ? old[*line.old_line - 1].baseline - old[*line.old_line].baseline : pitch;
        out.baseline = lines_.empty() ? old[0].baseline : lines_.back().baseline - drop;
        for (NewPiece& piece : line.pieces) {
            out.pieces.push_back(set(std::move(piece)));
            out.is_changed |= out.pieces.back().letters.has_value();
        }
        place_pieces(out);
        add_wrapped(std::move(out));
    }
}

void BlockEditor::place_pieces(SetLine& line) const {
    double x = line.left;
    for (SetPiece& piece : line.pieces) {
        piece.start = x + (&piece == &line.pieces.front() ? 0 : piece.gap);
        x = piece.start + piece.width;
    }
}

// How many characters have room: up to the end of a word, or if not even one word has, any.
BlockEditor::Fit BlockEditor::fit(const SetPiece& piece, std::u32string_view text,
                                  double room) const {
    const GraphicsState state = state_of(*painted(piece).state, piece.look.change);
    const double unit = block_.pieces[piece.piece].unit;
    Fit fit;
    double width = 0;
    for (; fit.letters < text.size(); ++fit.letters) {
        if (text[fit.letters] <= ' ') fit.words = fit.letters;
        const auto letter = write_letters(text.substr(fit.letters, 1), state, blank_width);
        width += advance_of(letter, state) * unit;
        if (width > room) return fit;
    }
    fit.words = fit.letters;
    return fit;
}

// Ends the line, and takes the beginning of an unfinished word along to the next one.
void BlockEditor::next_line(SetLine& line, bool in_word) {
    SetLine next{.left = margin(), .baseline = line.baseline - block_.pitch(), .is_changed = true};
    if (in_word) {
        const auto word = std::find_if(line.pieces.rbegin(), line.pieces.rend(),
                                       [](const SetPiece& piece) { return piece.begins_word; });
        if (word != line.pieces.rend() && word.base() - 1 != line.pieces.begin()) {
            next.pieces.assign(word.base() - 1, line.pieces.end());
            line.pieces.erase(word.base() - 1, line.pieces.end());
            place_pieces(next);
        }
    }
    lines_.push_back(std::exchange(line, std::move(next)));
}

void BlockEditor::add_wrapped(SetLine line) {
    constexpr double tolerance = 0.01;
    const double limit = right_limit();
    const double right = std::max(limit, line.left + std::max(limit - block_.left(),
                                                              block_.right() - block_.left())) +
                         tolerance;
    if (!line.is_changed || line.end() <= right) {
        lines_.push_back(std::move(line));
        return;
    }
    const std::vector<SetPiece> pieces = std::exchange(line.pieces, {});
    for (const SetPiece& piece : pieces)
        add_piece(line, piece, right);
    lines_.push_back(std::move(line));
}

void BlockEditor::add_piece(SetLine& line, const SetPiece& piece, double right) {
    const auto begin = [&] { return line.end() + (line.pieces.empty() ? 0 : piece.gap); };
    if (begin() + piece.width <= right) {
        line.pieces.push_back(piece);
        line.pieces.back().start = begin();
        return;
    }
    SetPiece part = piece;
    part.text.clear();
    std::u32string_view rest = piece.text;
    while (!rest.empty()) {
        const Fit room = fit(piece, rest, right - begin());
        std::size_t length = room.words;
        if (length == 0 && !line.pieces.empty()) {
            next_line(line, !part.begins_word);
            part.begins_word = true;  // if there is still no room, it stands alone
            rest.remove_prefix(std::min(rest.find_first_not_of(U' '), rest.size()));
            continue;
        }
        if (length == 0) length = std::max<std::size_t>(room.letters, 1);
        set_letters(part, rest.substr(0, length));
        part.start = begin();
        line.pieces.push_back(part);
        part.in_place = false;
        part.gap = 0;
        rest.remove_prefix(length);
        rest.remove_prefix(std::min(rest.find_first_not_of(U' '), rest.size()));
        if (!rest.empty()) next_line(line, false);
    }
}

void BlockEditor::align_lines() {
    const bool is_centred = edit_.alignment == "center";
    if (!is_centred && edit_.alignment != "right") return;
    for (SetLine& line : lines_) {
        const double free = block_.right() - line.end();
        const double shift = is_centred ? (free - (line.left - block_.left())) / 2 : free;
        for (SetPiece& piece : line.pieces)
            piece.start += shift;
    }
}

void BlockEditor::write_piece(const SetPiece& piece, double baseline, BlockChange& result) {
    constexpr double least_move = 1e-3;
    const BlockPiece& old = block_.pieces[piece.piece];
    // A text's origin is where it begins on the page, also when it is read from there.
    const double x =
        block_.right_to_left ? piece.start + piece.width - old.end : piece.start - old.start;
    const double y = baseline - block_.lines[old.line].baseline;
    const bool moves = std::abs(x) > least_move || std::abs(y) > least_move;
    if (piece.in_place && !piece.letters && !moves) return;

    if (!piece.in_place) result.created_ids.push_back(page_.next_id());
    pdfobj::TextChange& change = piece.in_place ? page_.change(old.text) : page_.add_text(old.text);
    change = piece.look.change;
    change.elements = piece.letters;
    if (piece.look.slant != 0) change.placement = slanted(old, piece.look.slant);
    if (moves) {
        const Point shift = block_.page_shift(x, y);
        change.placement = change.placement.then({1, 0, 0, 1, shift.x, shift.y});
    }
    result.fidelity = std::max(result.fidelity, piece.look.fidelity);
}

// Around the text's own line.
Matrix BlockEditor::slanted(const BlockPiece& piece, double slant) const {
    const double baseline = block_.lines[piece.line].baseline;
    const double lean = block_.right_to_left ? -slant : slant;
    return block_.from_page.then({1, 0, lean, 1, -lean * baseline, 0}).then(block_.to_page);
}

// Whoever gave one text for the whole block is told of all objects that may hold it now.
void BlockEditor::add_rewritten_ids(BlockChange& result) const {
    const bool has_new_letters = std::ranges::any_of(lines_, [&](const SetLine& line) {
        return std::ranges::any_of(line.pieces, [&](const SetPiece& piece) {
            return !piece.in_place || piece.text != block_.pieces[piece.piece].letters;
        });
    });
    if (edit_.new_runs.size() != 1 || !has_new_letters) return;
    for (const std::uint64_t id : block_object_ids(edit_)) {
        if (id != edit_.block_id) result.created_ids.push_back(id);
    }
    std::ranges::sort(result.created_ids);
}

BlockChange BlockEditor::write() {
    BlockChange result;
    std::vector<bool> is_shown(block_.pieces.size());
    for (const SetLine& line : lines_) {
        for (const SetPiece& piece : line.pieces) {
            write_piece(piece, line.baseline, result);
            if (piece.in_place) is_shown[piece.piece] = true;
        }
    }
    for (std::size_t i = 0; i < block_.pieces.size(); ++i) {
        if (is_shown[i] || block_.pieces[i].run == nullptr) continue;
        pdfobj::TextChange& change = page_.change(block_.pieces[i].text);
        change = looks_.choose_blank(block_.pieces[i]).change;
        const GraphicsState state =
            state_of(*page_.painting().texts[block_.pieces[i].text].state, change);
        change.elements = write_letters(U" ", state, blank_width);
    }
    add_rewritten_ids(result);
    result.old_last_line = result.new_last_line = block_.lines.back().baseline;
    if (std::ranges::find(is_shown, true) != is_shown.end()) {
        result.new_last_line = lines_.back().baseline;
    }
    result.old_block = block_;
    return result;
}

}  // namespace

BlockChange edit_block(EditedPage& page, EditFonts& fonts, const TextEdit& edit) {
    return BlockEditor(page, fonts, edit).run();
}

}  // namespace orvan::edit
