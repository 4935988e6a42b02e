#include "block_edit.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/app_error.h"
#include "letters.h"
#include "marked_words.h"

namespace orvan::edit {

namespace {

class BlockEditor {
  public:
    BlockEditor(EditedPage& page, EditFonts& fonts, const TextEdit& edit)
        : page_(page), edit_(edit), block_(read_block(page, edit)), looks_(page, fonts, block_) {}

    BlockChange run() {
        Typesetter typesetter(page_, block_, looks_, alignment());
        lines_ = typesetter.set(distribute_text(block_, edit_));
        BlockChange change = write();
        change.dots_added = typesetter.dots_added();
        return change;
    }

  private:
    Alignment alignment() const;
    BlockChange write();
    void add_rewritten_ids(BlockChange& result) const;
    Matrix slanted(const BlockPiece& piece, double slant) const;
    void write_piece(const SetPiece& piece, double baseline, TextSide side, BlockChange& result);

    EditedPage& page_;
    const TextEdit& edit_;
    const BlockText block_;
    TextLooks looks_;
    std::vector<SetLine> lines_;
};

// Lines are measured the way they are read.
Alignment BlockEditor::alignment() const {
    using pdf::TextAnchor;
    if (!edit_.alignment || *edit_.alignment == "left")
        return {.anchor = block_.place.anchor, .is_justified = block_.place.is_justified};
    const std::string& name = *edit_.alignment;
    if (name == "center") return {TextAnchor::Centre, block_.edges()};
    if (name == "middle") return {TextAnchor::Centre, block_.column()};
    const bool is_right = (name == "right" || name == "rightEdge") != block_.right_to_left;
    return {is_right ? TextAnchor::Right : TextAnchor::Left,
            name == "right" ? block_.edges() : block_.column()};
}

void BlockEditor::write_piece(const SetPiece& piece, double baseline, TextSide side,
                              BlockChange& result) {
    constexpr double least_move = 1e-3;
    const BlockPiece& old = block_.pieces[piece.piece];
    // A text's origin is where it begins on the page, also when it is read from there.
    const double x =
        block_.right_to_left ? piece.start + piece.width - old.end : piece.start - old.start;
    const double y = baseline - block_.lines[old.line].baseline;
    const bool moves = std::abs(x) > least_move || std::abs(y) > least_move;
    if (piece.in_place && !piece.letters && !piece.look.is_new && !moves) return;
    constexpr double slack = 0.5;  // points: letters leave room at their sides
    const Edges seen = seen_edges(page_, old, block_.from_page);
    const double end = piece.start + piece.width - piece.hang;
    if (piece.start < seen.left - slack || end > seen.right + slack) throw AppError(no_room);

    pdfobj::TextChange change = piece.look.change;
    change.elements = piece.letters;
    if (piece.look.slant != 0) change.placement = slanted(old, piece.look.slant);
    if (moves) {
        const Point shift = block_.page_shift(x, y);
        change.placement = change.placement.then({1, 0, 0, 1, shift.x, shift.y});
    }
    if (piece.in_place) {
        page_.change_text(old.text, change);
    } else {
        result.created_ids.push_back(page_.add_text(old.text, side, change));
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
    // Other programs read a page in the order in which it is painted: every new text comes behind
    // what stands before it in the block.
    std::optional<TextSide> side;
    for (const SetLine& line : lines_) {
        for (const SetPiece& piece : line.pieces) {
            const std::size_t own = block_.pieces[piece.piece].text;
            if (piece.in_place) {
                side = TextSide{own, false};
            } else if (!side || !page_.are_painted_alike(side->text, own)) {
                side = TextSide{own, !is_shown[piece.piece]};
            }
            write_piece(piece, line.baseline, *side, result);
            if (piece.in_place) is_shown[piece.piece] = true;
        }
    }
    for (std::size_t i = 0; i < block_.pieces.size(); ++i) {
        if (is_shown[i] || block_.pieces[i].run == nullptr) continue;
        pdfobj::TextChange change = looks_.choose_blank(block_.pieces[i]).change;
        pdfobj::GraphicsState state = *page_.painting().texts[block_.pieces[i].text].state;
        if (change.font) state.font = change.font;
        change.elements = write_letters(U" ", state, usual_blank, false);
        page_.change_text(block_.pieces[i].text, change);
    }
    add_rewritten_ids(result);
    result.old_last_line = result.new_last_line = block_.lines.back().baseline;
    if (std::ranges::any_of(lines_, [](const SetLine& line) { return !line.pieces.empty(); })) {
        result.new_last_line = lines_.back().baseline;
    }
    result.marks = move_marks(page_, block_, lines_);
    result.old_block = block_;
    return result;
}

}  // namespace

BlockChange edit_block(EditedPage& page, EditFonts& fonts, const TextEdit& edit) {
    return BlockEditor(page, fonts, edit).run();
}

}  // namespace orvan::edit
