#include <unicode/uchar.h>

#include <algorithm>
#include <ranges>
#include <set>
#include <span>

#include "base/text_order.h"
#include "base/unicode.h"
#include "block_text.h"
#include "pdf/text/search/word_matching.h"

namespace orvan::edit {

namespace {

using pdf::is_new;
using pdf::match_words;

// With line feeds only.
std::u32string requested_text(const EditRun& run) {
    std::u32string text = code_points(run.text);
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\r') continue;
        text[i] = '\n';
        if (i + 1 < text.size() && text[i + 1] == '\n') text.erase(i + 1, 1);
    }
    return text;
}

bool ask_for_the_same(const EditRun& a, const EditRun& b) {
    return a.color == b.color && a.font_size == b.font_size && a.font_flags == b.font_flags &&
           a.font_family == b.font_family;
}

// But for their fonts.
bool look_alike(const BlockPiece& a, const BlockPiece& b) {
    return a.run && b.run && a.run->color == b.run->color &&
           a.run->font_flags.bold == b.run->font_flags.bold &&
           a.run->font_flags.italic == b.run->font_flags.italic &&
           pdf::are_of_one_size(a.size, b.size);
}

bool is_of_number(char32_t c) {
    switch (u_charDirection(static_cast<UChar32>(c))) {
        case U_EUROPEAN_NUMBER:
        case U_EUROPEAN_NUMBER_SEPARATOR:
        case U_EUROPEAN_NUMBER_TERMINATOR:
        case U_ARABIC_NUMBER:
        case U_COMMON_NUMBER_SEPARATOR:
            return true;
        default:
            return false;
    }
}

// Whether two characters side by side belong to one word, or to one number.
bool are_joined(char32_t a, char32_t b) {
    return a > ' ' && b > ' ' && is_of_number(a) == is_of_number(b);
}

class Distribution {
  public:
    Distribution(const BlockText& block, const TextEdit& edit)
        : block_(block), replaced_(edit.replaced), is_placed_(block.pieces.size()) {
        for (std::size_t i = 0; i < block.pieces.size(); ++i) {
            old_text_ += block.pieces[i].joint + block.pieces[i].shown.text;
            old_owners_.resize(old_text_.size(), i);
        }
        for (const EditRun& run : edit.new_runs) {
            text_ += requested_text(run);
            runs_.resize(text_.size(), &run);
        }
    }

    std::vector<NewLine> run() {
        match_texts();
        keep_breaks_with_lines();
        keep_accents_with_letters();
        find_owners();
        keep_turned_parts_whole();
        fill_emptied();
        lines_.push_back({.old_line = 0});
        for (std::size_t i = 0; i < text_.size(); ++i)
            add(i);
        // Nothing is left of the last lines of a paragraph.
        while (block_.is_running() && lines_.size() > 1 && lines_.back().pieces.empty() &&
               lines_.back().old_line)
            lines_.pop_back();
        return std::move(lines_);
    }

  private:
    // When it is known what was replaced, only that is compared.
    void match_texts() {
        const std::u32string_view old_text = old_text_, text = text_;
        std::size_t old_end = 0;
        const auto keep_up_to = [&](std::size_t old_place, std::size_t place) {
            if (old_place < old_end || old_place > old_text.size() || place < places_.size() ||
                place > text.size() ||
                old_text.substr(old_end, old_place - old_end) !=
                    text.substr(places_.size(), place - places_.size()))
                return false;
            while (old_end < old_place)
                places_.push_back(old_end++);
            return true;
        };
        const auto match = [&](const ReplacedText& part) {
            if (!keep_up_to(part.old_begin, part.begin)) return false;
            for (const std::size_t place :
                 match_words(old_text.substr(part.old_begin, part.old_end - part.old_begin),
                             text.substr(part.begin, part.end - part.begin)))
                places_.push_back(place == is_new ? is_new : part.old_begin + place);
            old_end = part.old_end;
            return true;
        };
        if (!replaced_.empty() && std::ranges::all_of(replaced_, match) &&
            keep_up_to(old_text.size(), text.size()))
            return;
        replaced_ = {};
        places_ = match_words(old_text, text);
    }

    // Whoever types a line between two others, at the end of the one or in front of the other, adds
    // the break before its words: the old one stays with the line below.
    void keep_breaks_with_lines() {
        for (std::size_t i = 0; i < text_.size(); ++i) {
            if (text_[i] != '\n' || places_[i] == is_new) continue;
            std::size_t next = i + 1;
            while (next < text_.size() && places_[next] == is_new)
                ++next;
            if (next == i + 1 || next == text_.size() || text_[next - 1] != '\n' ||
                places_[next] != places_[i] + 1)
                continue;
            std::swap(places_[i], places_[next - 1]);
            i = next - 1;
        }
    }

    // They may be drawn one after the other, in either order.
    void keep_accents_with_letters() {
        for (std::size_t i = 0; i < text_.size(); ++i) {
            if (places_[i] == is_new) continue;
            const std::size_t next = places_[i] + 1;
            const bool had_accent = next < old_text_.size() && is_mark(old_text_[next]);
            const bool has_accent = i + 1 < text_.size() && places_[i + 1] == next;
            const bool has_letter = i > 0 && places_[i - 1] + 1 == places_[i];
            if ((had_accent && !has_accent) || (is_mark(text_[i]) && !has_letter))
                places_[i] = is_new;
        }
    }

    // The piece of each character.
    void find_owners() {
        owners_.resize(text_.size());
        std::size_t owner = 0;
        std::size_t old_end = 0;  // of what stays
        for (std::size_t i = 0; i < text_.size(); ++i) {
            if (places_[i] != is_new) {
                owner = old_owners_[places_[i]];
                old_end = places_[i] + 1;
            } else if (i == 0 || places_[i - 1] != is_new || begins_part(i)) {
                owner = owner_of_new_words(i, old_end, owner);
            }
            owners_[i] = owner;
        }
        // What is typed beside a letter that the font lacks belongs to the text around this letter,
        // and so does the word that is changed.
        for (std::size_t begin = 0, end = 0; begin < text_.size(); begin = end) {
            for (end = begin + 1; end < text_.size() && text_[begin] > ' ' && text_[end] > ' ';)
                ++end;
            const std::span places = std::span(places_).subspan(begin, end - begin);
            if (std::ranges::find(places, is_new) == places.end()) continue;
            // Arabic letters are drawn as the ones beside them ask for it.
            const bool are_joined =
                std::any_of(text_.begin() + begin, text_.begin() + end, joins_others);
            for (std::size_t i = begin; i < end; ++i)
                owners_[i] = are_joined && i > begin ? owners_[begin] : home_of(owners_[i]);
        }
        // What only draws an accent, in front of the letter, draws no other letter.
        for (std::size_t i = 0; i < text_.size(); ++i) {
            const std::size_t next = owners_[i] + 1;
            if (places_[i] == is_new && next < block_.pieces.size() && begins_with_mark(next))
                owners_[i] = next;
        }
    }

    // Texts follow each other the way that the block is read: where a part changes that runs
    // against it, such as a number in Hebrew, one text draws all of that.
    void keep_turned_parts_whole() {
        const auto has_changed = [&](std::size_t i) {
            if (i == text_.size()) return places_.back() + 1 != old_text_.size();
            return places_[i] == is_new || (i > 0 && places_[i] != places_[i - 1] + 1);
        };
        for (std::size_t begin = 0, end = 0; begin < text_.size(); begin = end + 1) {
            end = std::min(text_.find(U'\n', begin), text_.size());
            const std::u32string_view line = std::u32string_view(text_).substr(begin, end - begin);
            for (const DirectedPart& part : parts_on_page(line, block_.right_to_left)) {
                const auto all = std::views::iota(begin + part.begin, begin + part.end + 1);
                if (part.runs_left == block_.right_to_left ||
                    std::ranges::none_of(all, has_changed))
                    continue;
                for (const std::size_t i : all | std::views::take(part.end - part.begin)) {
                    rewritten_.insert(block_.turned_part(owners_[i]).left);
                    owners_[i] = owners_[all.front()];
                }
            }
        }
    }

    bool begins_part(std::size_t i) const {
        return std::ranges::find(replaced_, i, &ReplacedText::begin) != replaced_.end();
    }

    // New words take the place of those that went; otherwise they belong to the text before them,
    // unless they only begin the word or number behind them.
    std::size_t owner_of_new_words(std::size_t i, std::size_t old_end, std::size_t before) const {
        std::size_t end = i;
        while (end < places_.size() && places_[end] == is_new)
            ++end;
        const std::size_t next = end < places_.size() ? places_[end] : old_text_.size();
        const auto replaced = std::ranges::find_if(
            replaced_, [&](const ReplacedText& part) { return part.begin <= i && i < part.end; });
        const bool is_known = replaced != replaced_.end();
        // Words may also be put in front of what stays of the replaced ones.
        const bool is_first = is_known && old_end <= replaced->old_begin;
        const std::size_t begin = is_first ? replaced->old_begin : old_end;
        for (std::size_t gone = begin; gone < (is_first ? replaced->old_end : next); ++gone) {
            if (old_text_[gone] > ' ') return old_owners_[gone];
        }
        if (end == places_.size() || (is_known && next >= replaced->old_end))
            return text_behind(i, before);
        const bool begins_next = are_joined(text_[end - 1], text_[end]) &&
                                 (i == 0 || !are_joined(text_[i - 1], text_[i]));
        return begins_next && !is_beside_line(old_owners_[next]) ? old_owners_[next]
                                                                 : text_behind(i, before);
    }

    bool is_beside_line(std::size_t piece) const {
        return block_.pieces[piece].size < block_.pieces[piece].line_size;
    }

    // Behind the raised number of a note the text goes on.
    std::size_t text_behind(std::size_t i, std::size_t before) const {
        if (i == 0 || are_joined(text_[i - 1], text_[i])) return before;
        std::size_t text = before;
        while (text > 0 && is_beside_line(text))
            --text;
        return is_beside_line(text) ? before : text;
    }

    // Where every letter is a text of its own, one that is left without any would part its word for
    // whoever reads the page: it takes the last letter of the one before it.
    void fill_emptied() {
        const std::vector<BlockPiece>& pieces = block_.pieces;
        std::vector<std::size_t> counts(pieces.size()), ends(pieces.size());
        for (std::size_t i = 0; i < owners_.size(); ++i) {
            ++counts[owners_[i]];
            ends[owners_[i]] = i + 1;
        }
        const auto is_letter = [&](std::size_t i) {
            return text_[i] > ' ' && !block_.right_to_left && !is_right_to_left(text_[i]);
        };
        for (std::size_t index = pieces.size(); index-- > 1;) {
            const bool may_stay = pieces[index].shown.text.size() == 1;
            if (counts[index] > 0 || !may_stay) continue;
            std::size_t before = index - 1;
            while (before > 0 && counts[before] == 0)
                --before;
            const bool is_alike = pieces[before].line == pieces[index].line &&
                                  pieces[before].state->font == pieces[index].state->font &&
                                  look_alike(pieces[before], pieces[index]);
            if (!is_alike || counts[before] < 2) continue;
            const std::size_t last = ends[before] - 1;
            if (owners_[last - 1] != before || !is_letter(last) || !is_letter(last - 1)) continue;
            owners_[last] = index;
            counts[index] = 1;
            ends[index] = ends[before]--;
            --counts[before];
        }
    }

    std::size_t home_of(std::size_t index) const {
        const std::vector<BlockPiece>& pieces = block_.pieces;
        if (!pieces[index].is_stand_in) return index;
        std::size_t home = index;  // the nearest before it, or else behind it
        for (std::size_t i = 0; i < pieces.size() && (i < index || home == index); ++i) {
            if (!pieces[i].is_stand_in && look_alike(pieces[i], pieces[index])) home = i;
        }
        return home;
    }

    void add(std::size_t i) {
        const std::size_t place = places_[i];
        const char32_t c = text_[i];
        if (place == is_new) {
            if (c == '\n') return begin_line(std::nullopt);
            return append(i);
        }
        const BlockPiece& piece = block_.pieces[old_owners_[place]];
        const bool is_joint =
            !piece.joint.empty() && (place == 0 || old_owners_[place - 1] != old_owners_[place]);
        if (is_joint && c == '\n') return begin_line(piece.line);
        const bool is_between_words = c <= ' ' || i == 0 || text_[i - 1] <= ' ';
        if (is_between_words && goes_on_in(piece.line)) {
            begin_line(piece.line);
            if (c <= ' ') return;
        }
        // Where something else stands before the text that it led to, it has to be written.
        const bool leads_on = is_joint && i + 1 < text_.size() && !is_placed_[owners_[i + 1]];
        if (leads_on) {
            joint_ = old_owners_[place];
        } else {
            append(i);
        }
    }

    // Words over the end of a full line may be replaced together with it: what stays behind them
    // stands on the next line all the same.
    bool goes_on_in(std::size_t line) const {
        const std::optional<std::size_t> present = lines_.back().old_line;
        if (!present || *present >= line) return false;
        return std::ranges::all_of(std::span(block_.lines).subspan(*present, line - *present),
                                   &BlockLine::flows_on);
    }

    void begin_line(std::optional<std::size_t> old_line) {
        lines_.push_back({.old_line = old_line});
        joint_.reset();
    }

    void append(std::size_t i) {
        std::vector<NewPiece>& pieces = lines_.back().pieces;
        const std::size_t owner = owners_[i];
        if (!pieces.empty() && pieces.back().piece == owner &&
            ask_for_the_same(*pieces.back().run, *runs_[i])) {
            pieces.back().text += text_[i];
            return;
        }
        // The number of a footnote belongs to its word, however far it stands from it.
        const bool begins_word = (joint_ && !is_beside_line(owner)) || text_[i] <= ' ' ||
                                 pieces.empty() || pieces.back().text.back() <= ' ';
        // An accent goes back to its letter.
        const bool keeps_gap =
            !is_placed_[owner] && !pieces.empty() && is_mark(text_[i]) == begins_with_mark(owner);
        pieces.push_back({.piece = owner,
                          .run = runs_[i],
                          .text = std::u32string(1, text_[i]),
                          .gap = keeps_gap ? gap_before(owner, i) : 0,
                          .begins_word = begins_word});
        is_placed_[owner] = true;
        joint_.reset();
    }

    bool begins_with_mark(std::size_t index) const {
        const std::u32string& text = block_.pieces[index].shown.text;
        return !text.empty() && is_mark(text[0]);
    }

    // Texts side by side keep their distance, unless the blank between them went. What was wider
    // than any blank is none between two new words.
    double gap_before(std::size_t index, std::size_t first) const {
        const bool had_blank = !block_.pieces[index].joint.empty();
        if (had_blank && !joint_) return 0;
        // The blank may have stood before a text that went.
        if (!had_blank && joint_) index = *joint_;
        if (index == 0) return 0;
        const BlockPiece& piece = block_.pieces[index];
        const BlockPiece& before = block_.pieces[index - 1];
        if (before.line != piece.line) return 0;
        const Edges own = block_.turned_part(index), other = block_.turned_part(index - 1);
        const bool is_rewritten = rewritten_.contains(own.left) || rewritten_.contains(other.left);
        const double gap = !is_rewritten            ? piece.start - before.end
                           : own.left == other.left ? 0
                                                    : own.left - other.right;
        const bool are_new = places_[first] == is_new && first > 1 && places_[first - 2] == is_new;
        return joint_ && are_new && gap > widest_blank * piece.size ? usual_blank * piece.size
                                                                    : gap;
    }

    const BlockText& block_;
    std::u32string old_text_;
    std::vector<std::size_t> old_owners_;  // the piece of each character
    std::u32string text_;
    std::vector<const EditRun*> runs_;  // of each character
    std::span<const ReplacedText> replaced_;
    std::vector<std::size_t> places_;  // where each character stood
    std::vector<std::size_t> owners_;
    std::set<double> rewritten_;  // where such parts began that one text draws now

    std::vector<NewLine> lines_;
    std::vector<bool> is_placed_;
    std::optional<std::size_t> joint_{};  // the piece whose blank stays before the present one
};

}  // namespace

double NewLine::right() const {
    double end = left;
    for (const NewPiece& piece : pieces)
        end = std::max(end, piece.start + piece.width - piece.hang);
    return end;
}

std::u32string NewLine::text() const {
    std::u32string text;
    for (const NewPiece& piece : pieces)
        text += piece.text;
    return text;
}

std::u32string NewLine::words() const {
    std::u32string words;
    for (const NewPiece& piece : pieces) {
        const bool lacks_blank = piece.begins_word && !words.empty() && words.back() > ' ';
        if (lacks_blank && piece.text[0] > ' ') words += U' ';
        words += piece.text;
    }
    return words;
}

std::vector<NewLine> distribute_text(const BlockText& block, const TextEdit& edit) {
    return Distribution(block, edit).run();
}

}  // namespace orvan::edit
