/*
 * Sets an edited block anew and writes the result into the page's text objects. BlockEditor reads
 * the old block first, distributes the new text over lines and has them set; set_block stops
 * there. edit_block goes on to decide for each piece whether it takes over its old text object or
 * becomes a new one. Old objects that no piece takes over are blanked, and clips and marks follow
 * at the end.
 */
#include "block_edit.h"

#include <algorithm>
#include <cmath>

#include "base/unicode.h"
#include "typesetting.h"

namespace orvan::edit {

namespace {

// Codes and gaps are compared exactly; where they differ, write_piece writes the letters again.
bool are_same(const std::vector<pdfobj::TextElement>& a,
              const std::vector<pdfobj::TextElement>& b) {
    return std::ranges::equal(a, b, [](const auto& one, const auto& other) {
        return one.is_letter == other.is_letter && one.code == other.code && one.gap == other.gap;
    });
}

class BlockEditor {
  public:
    BlockEditor(EditedPage& page, EditFonts& fonts, const TextEdit& edit)
        : page_(page), edit_(edit), block_(read_block(page, edit)), looks_(page, fonts, block_) {}

    // Fills lines_, which the other steps read, so it has to run before any of them.
    SetBlock set() {
        Typesetter typesetter(page_, block_, looks_, alignment());
        lines_ = distribute_text(block_, edit_);
        typesetter.set(lines_);
        return {block_, lines_};
    }

    BlockChange write() {
        BlockChange result{set()};
        // These point into lines_, which must not change from here on.
        const std::vector<const NewPiece*> heirs = find_heirs();
        std::vector<bool> is_shown(block_.pieces.size());
        // Other programs read a page in the order in which it is painted: every new text comes
        // behind what stands before it in the block.
        std::optional<TextSide> side;
        for (const NewLine& line : lines_) {
            for (const NewPiece& piece : line.pieces) {
                const std::size_t own = block_.pieces[piece.piece].text;
                const bool in_place = heirs[piece.piece] == &piece;
                if (in_place) {
                    side = TextSide{own, false};
                } else if (const auto above = side_above_ground(line, piece)) {
                    side = above;
                } else if (!side || !page_.are_painted_alike(side->text, own) ||
                           has_ground_between(side->text, own, line, piece)) {
                    // As long as the heir of the old text has not had its turn, a new piece goes
                    // in front of that object, and afterwards behind it. When "old" becomes "new
                    // old" and "old" keeps its object, "new" is painted first.
                    side = TextSide{own, !is_shown[piece.piece]};
                }
                write_piece(piece, line.baseline, in_place, *side, result);
                if (in_place) is_shown[piece.piece] = true;
            }
        }
        // A piece without a run stands for a block that was empty before, so there is nothing to
        // blank.
        for (std::size_t i = 0; i < block_.pieces.size(); ++i) {
            // It stays on the page, so that all ids go on being true.
            if (!heirs[i] && block_.pieces[i].run)
                page_.change_text(block_.pieces[i].text, looks_.blank(block_.pieces[i]));
        }
        add_rewritten_ids(result);
        widen_clips();
        result.marks = move_marks(page_, block_, lines_);
        for (const auto& [clip, old] : block_.own_clips)
            result.marks.clips.insert(clip);
        return result;
    }

  private:
    // Lines are measured the way they are read.
    Alignment alignment() const {
        using pdf::TextAnchor;
        if (!edit_.alignment || *edit_.alignment == "left")
            return {.anchor = block_.place.anchor, .is_justified = block_.place.is_justified};
        const std::string& name = *edit_.alignment;
        // This centres between the edges of the text itself, the next one in the whole column.
        // "right" and "rightEdge" differ in the same way.
        if (name == "center") return {TextAnchor::Centre, block_.edges()};
        if (name == "middle") return {TextAnchor::Centre, block_.column()};
        // x grows the way the text is read, so the page's right is where a right-to-left line
        // begins: there "right" gives the anchor Left.
        const bool is_right = (name == "right" || name == "rightEdge") != block_.right_to_left;
        return {is_right ? TextAnchor::Right : TextAnchor::Left,
                name == "right" ? block_.edges() : block_.column()};
    }

    // Whoever gave one text for the whole block is told of all objects that may hold it now.
    void add_rewritten_ids(BlockChange& result) const {
        const bool has_new_letters = std::ranges::any_of(lines_, [&](const NewLine& line) {
            return std::ranges::any_of(line.pieces, [&](const NewPiece& piece) {
                return piece.text != block_.pieces[piece.piece].shown.text;
            });
        });
        if (edit_.new_runs.size() != 1 || !has_new_letters) return;
        for (const std::uint64_t id : block_object_ids(edit_)) {
            // The block's own id is left out, as the caller has it in the edit.
            if (id != edit_.block_id) result.created_ids.push_back(id);
        }
        std::ranges::sort(result.created_ids);
    }

    // What is written has to be seen.
    void widen_clips() {
        const double room = 0.25 * block_.size;  // letters may reach out of their places
        for (const auto& [clip, old] : block_.own_clips) {
            const Rect place = block_.from_page.bounds(page_.painting().clips[clip].bounds);
            // Starts with the area of the old letters and takes in that of the new ones, in the
            // block's coordinates.
            Rect now = old;
            for (const NewLine& line : lines_) {
                for (const NewPiece& piece : line.pieces) {
                    const BlockPiece& from = block_.pieces[piece.piece];
                    const double middle = (from.start + from.end) / 2;
                    if (middle < place.left || middle > place.right)
                        continue;  // seen through another
                    const double size = piece.run->font_size.value_or(from.size);
                    // Raised letters keep their distance from the line: what stood 3 above its old
                    // baseline stands 3 above the new one.
                    const double y =
                        line.baseline + from.baseline - block_.lines[from.line].baseline;
                    now = pdf::united(now, {piece.start, y, piece.start + piece.width - piece.hang,
                                            y + pdf::height_of_type * size});
                }
            }
            const bool has_grown =
                now.width() > old.width() + rounded || now.height() > old.height() + rounded;
            // The factors below divide by the clip's width and height, so an empty clip is left
            // out.
            if (!has_grown || place.empty()) continue;
            // It may be that of a box, which keeps its white below the text.
            const double bottom =
                std::min(now.bottom - room, place.bottom + now.bottom - old.bottom);
            // If the clip ended 10 below the old letters and the new ones end 14 lower, its bottom
            // goes down by 14 and the 10 are kept. The union with the old place keeps a clip from
            // shrinking.
            now = pdf::united(place, {now.left - room, bottom, now.right + room, now.top + room});
            const double width = now.width() / place.width(),
                         height = now.height() / place.height();
            // Maps the old place onto the new one. From 10..60 to 10..110 the factor is 2 and the
            // shift 10 - 2 * 10 = -10, so 10 stays and 60 becomes 110.
            const Matrix wider{width,
                               0,
                               0,
                               height,
                               now.left - width * place.left,
                               now.bottom - height * place.bottom};
            page_.place_clip(clip, block_.from_page.then(wider).then(block_.to_page));
        }
    }

    // Around the text's own line.
    Matrix slanted(const BlockPiece& piece, double slant) const {
        // A shear that leaves the baseline in place: with a lean of 0.2, a point 10 above it moves
        // by 2 along the line. In right-to-left blocks x is mirrored, so the sign changes to give
        // the same slant on the page.
        const double baseline = block_.lines[piece.line].baseline;
        const double lean = block_.right_to_left ? -slant : slant;
        return block_.from_page.then({1, 0, lean, 1, -lean * baseline, 0}).then(block_.to_page);
    }

    // Whether a shape under the piece is painted behind one text and before the next.
    bool has_ground_between(std::size_t text, std::size_t next, const NewLine& line,
                            const NewPiece& piece) const {
        const pdfobj::PagePainting& painting = page_.painting();
        // One point decides: the middle of the piece, at half the height of its type. The shape
        // has to hold it inside, not on its edge.
        const double x = piece.start + piece.width / 2;
        const double y = line.baseline + pdf::height_of_type / 2 * block_.pieces[piece.piece].size;
        return std::ranges::any_of(painting.shapes, [&](const auto& shape) {
            const Rect place = block_.from_page.bounds(shape.bounds);
            return shape.begin > painting.texts[text].begin &&
                   shape.begin < painting.texts[next].begin && place.left < x && place.right > x &&
                   place.bottom < y && place.top > y;
        });
    }

    // Some programs paint the ground of each line right before its text. What comes from a line
    // above has to be painted behind that. None where there is no such ground.
    std::optional<TextSide> side_above_ground(const NewLine& line, const NewPiece& piece) const {
        const BlockPiece& old = block_.pieces[piece.piece];
        if (!line.old_line || old.line >= *line.old_line) return std::nullopt;
        const std::size_t home =
            std::ranges::find(block_.pieces, *line.old_line, &BlockPiece::line)->text;
        if (!has_ground_between(old.text, home, line, piece) ||
            !page_.are_painted_alike(home, old.text))
            return std::nullopt;
        return TextSide{home, true};
    }

    // For each old text what takes its object over: the piece that has most of its letters.
    std::vector<const NewPiece*> find_heirs() const {
        std::vector<const NewPiece*> heirs(block_.pieces.size());
        std::vector<std::size_t> most(block_.pieces.size());
        for (const NewLine& line : lines_) {
            for (const NewPiece& piece : line.pieces) {
                // Such a piece needs another place in the order of painting, so it cannot take its
                // old object over.
                if (side_above_ground(line, piece)) continue;
                const bool is_kept =
                    !piece.look.change.font &&
                    block_.pieces[piece.piece].shown.text.find(piece.text) != std::u32string::npos;
                // A piece counts as kept when its font stays and its whole text occurs in the old
                // one. If "hello world" is split into "hello" and " world", the second becomes the
                // heir with 6 letters against 5. In a draw the earlier piece wins, also with 0.
                const std::size_t letters = is_kept ? piece.text.size() : 0;
                const NewPiece*& heir = heirs[piece.piece];
                if (heir && letters <= most[piece.piece]) continue;
                heir = &piece;
                most[piece.piece] = letters;
            }
        }
        return heirs;
    }

    void write_piece(const NewPiece& piece, double baseline, bool in_place, TextSide side,
                     BlockChange& result) {
        // Shifts up to this size count as none, so they alone do not cause a rewrite.
        constexpr double least_move = 1e-3;
        const BlockPiece& old = block_.pieces[piece.piece];
        // A text's origin is where it begins on the page, also when it is read from there.
        const double x =
            block_.right_to_left ? piece.start + piece.width - old.end : piece.start - old.start;
        const double y = baseline - block_.lines[old.line].baseline;
        const bool moves = std::abs(x) > least_move || std::abs(y) > least_move;
        const bool is_same = !piece.look.change.font && are_same(piece.letters, old.shown.letters);
        if (in_place && is_same && !piece.look.is_new && !moves) return;
        pdfobj::TextChange change = piece.look.change;
        if (!in_place || !is_same) {
            change.elements = piece.letters;
            // Puts back the step that was cut from the front of the old text. Gaps count backwards
            // in thousandths of an em: a step of 5 with an em of 10 is a gap of -500.
            if (old.first_step != 0)
                change.elements->insert(change.elements->begin(),
                                        {.gap = -old.first_step / em_of(piece.state) * 1000});
            // The gaps between the letters were worked out for the spacings of the piece's own
            // state, which may differ from those on the page, so both go along.
            change.char_spacing = old.state->char_spacing;
            change.word_spacing = old.state->word_spacing;
            change.reads_as = utf8_of(piece.text);
        }
        // The slant is taken around the old line, so it has to come before the shift to the new
        // one.
        if (piece.look.slant != 0) change.placement = slanted(old, piece.look.slant);
        if (moves) {
            const Point shift = block_.page_shift(x, y);
            change.placement = change.placement.then({1, 0, 0, 1, shift.x, shift.y});
        }
        if (in_place) {
            page_.change_text(old.text, change);
        } else {
            result.created_ids.push_back(page_.add_text(old.text, side, change));
        }
        result.fidelity = std::max(result.fidelity, piece.look.fidelity);
    }

    EditedPage& page_;
    const TextEdit& edit_;
    // Has to be declared before looks_, which is built from it. It keeps the old state of the
    // block while the page is being changed.
    const BlockText block_;
    TextLooks looks_;
    std::vector<NewLine> lines_;
};

}  // namespace

double SetBlock::last_line() const {
    double last = old_block.lines.front().baseline;
    for (const NewLine& line : lines) {
        // Lines without pieces do not count, so an emptied end does not push the answer down.
        if (!line.pieces.empty()) last = line.baseline;
    }
    return last;
}

SetBlock set_block(EditedPage& page, EditFonts& fonts, const TextEdit& edit) {
    return BlockEditor(page, fonts, edit).set();
}

BlockChange edit_block(EditedPage& page, EditFonts& fonts, const TextEdit& edit) {
    return BlockEditor(page, fonts, edit).write();
}

}  // namespace orvan::edit
