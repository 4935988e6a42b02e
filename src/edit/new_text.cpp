#include "new_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "base/text_order.h"
#include "base/unicode.h"
#include "word_matching.h"

namespace orvan::edit {

namespace {

struct OldText {
    explicit OldText(const BlockText& block) {
        for (std::size_t i = 0; i < block.pieces.size(); ++i) {
            text += block.pieces[i].joint;
            text += block.pieces[i].letters;
            owners.resize(text.size(), i);
        }
    }
    std::u32string text;
    std::vector<std::size_t> owners;  // the piece of each character
};

struct RequestedText {
    explicit RequestedText(const std::vector<EditRun>& runs) {
        for (const EditRun& run : runs) {
            std::u32string part = composed(code_points(run.text));
            for (std::size_t i = 0; i < part.size(); ++i) {
                if (part[i] != '\r') continue;
                part[i] = '\n';
                if (i + 1 < part.size() && part[i + 1] == '\n') part.erase(i + 1, 1);
            }
            text += part;
            sources.resize(text.size(), &run);
        }
    }
    std::u32string text;
    std::vector<const EditRun*> sources;
};

bool ask_for_the_same(const EditRun& a, const EditRun& b) {
    return a.color == b.color && a.font_size == b.font_size && a.font_flags == b.font_flags &&
           a.font_family == b.font_family;
}

// But for their fonts.
bool look_alike(const BlockPiece& a, const BlockPiece& b) {
    return a.run && b.run && a.run->color == b.run->color &&
           a.run->font_flags.bold == b.run->font_flags.bold &&
           a.run->font_flags.italic == b.run->font_flags.italic &&
           std::abs(a.size - b.size) < 0.01 * a.size;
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
        : block_(block),
          old_(block),
          new_(edit.new_runs),
          replaced_(edit.replaced),
          is_placed_(block.pieces.size()) {
        // Runs of a text that has one object only get objects of their own.
        splits_runs_ = block.pieces.size() == 1 && new_.text.find('\n') == std::u32string::npos;
    }

    std::vector<NewLine> run() {
        const std::vector<std::size_t> places = match_texts();
        lines_.push_back({.old_line = 0});
        for (std::size_t i = 0; i < places.size(); ++i)
            add(i, places);
        give_objects();
        return std::move(lines_);
    }

  private:
    // Where each character stood. When it is known what was replaced, only that is compared.
    std::vector<std::size_t> match_texts() {
        const std::u32string_view old_text = old_.text;
        const std::u32string_view new_text = new_.text;
        std::vector<std::size_t> places;
        std::size_t old_end = 0;
        const auto keep_up_to = [&](std::size_t old_place, std::size_t place) {
            if (old_place < old_end || old_place > old_text.size() || place < places.size() ||
                place > new_text.size() ||
                old_text.substr(old_end, old_place - old_end) !=
                    new_text.substr(places.size(), place - places.size())) {
                return false;
            }
            for (; old_end < old_place; ++old_end)
                places.push_back(old_end);
            return true;
        };
        for (const ReplacedText& text : replaced_) {
            if (!keep_up_to(text.old_begin, text.begin)) break;
            for (const std::size_t place :
                 match_words(old_text.substr(text.old_begin, text.old_end - text.old_begin),
                             new_text.substr(text.begin, text.end - text.begin))) {
                places.push_back(place == is_new ? is_new : text.old_begin + place);
            }
            old_end = text.old_end;
        }
        if (!replaced_.empty() && old_end == replaced_.back().old_end &&
            keep_up_to(old_text.size(), new_text.size())) {
            return places;
        }
        replaced_ = {};
        return match_words(old_text, new_text);
    }

    void add(std::size_t i, const std::vector<std::size_t>& places) {
        const std::size_t place = places[i];
        const char32_t c = new_.text[i];
        if (place != is_new) {
            in_new_words_ = false;
            owner_ = old_.owners[place];
            next_old_ = place + 1;
            const BlockPiece& piece = block_.pieces[owner_];
            const bool is_joint =
                !piece.joint.empty() && (place == 0 || old_.owners[place - 1] != owner_);
            if (is_joint && c == '\n') return begin_line(piece.line);
            const bool is_between_words = c <= ' ' || i == 0 || new_.text[i - 1] <= ' ';
            if (is_between_words && goes_on_in(piece.line)) {
                begin_line(piece.line);
                if (c <= ' ') return;
            }
            if (is_joint) {
                has_joint_ = true;
                return;
            }
        } else {
            const bool is_next =
                std::ranges::find(replaced_, i, &ReplacedText::begin) != replaced_.end();
            if (!std::exchange(in_new_words_, true) || is_next) {
                find_owner(places, i);
                owner_ = home_of(owner_);
            }
            if (c == '\n') {
                begin_line(std::nullopt);
                return;
            }
        }
        append(c, *new_.sources[i]);
        lines_.back().pieces.back().kept += place != is_new;
    }

    // The object of an old piece stays with most of the letters that it shows.
    void give_objects() {
        std::vector<NewPiece*> owners(block_.pieces.size());
        for (NewLine& line : lines_) {
            for (NewPiece& piece : line.pieces) {
                NewPiece*& owner = owners[piece.piece];
                if (!owner || piece.kept > owner->kept) owner = &piece;
            }
        }
        for (NewPiece* owner : owners) {
            if (owner) owner->in_place = true;
        }
    }

    // Words over the end of a full line may be replaced together with it: what stays behind them
    // stands on the next line all the same.
    bool goes_on_in(std::size_t line) const {
        const std::optional<std::size_t> present = lines_.back().old_line;
        if (!present || *present >= line) return false;
        const auto begin = block_.lines.begin();
        return std::all_of(begin + static_cast<std::ptrdiff_t>(*present),
                           begin + static_cast<std::ptrdiff_t>(line),
                           [](const BlockLine& ended) { return ended.flows_on; });
    }

    void begin_line(std::optional<std::size_t> old_line) {
        lines_.push_back({.old_line = old_line});
        has_joint_ = false;
    }

    // New words take the place of those that went; otherwise they belong to the text before them,
    // unless they only begin the word or number behind them.
    void find_owner(const std::vector<std::size_t>& places, std::size_t i) {
        const auto next =
            std::find_if(places.begin() + static_cast<std::ptrdiff_t>(i), places.end(),
                         [](std::size_t place) { return place != is_new; });
        const std::size_t end = next == places.end() ? old_.text.size() : *next;
        const auto replaced = std::ranges::find_if(
            replaced_, [&](const ReplacedText& text) { return text.begin <= i && i < text.end; });
        const bool is_known = replaced != replaced_.end();
        // Words may also be put in front of what stays of the replaced ones.
        const bool is_first = is_known && next_old_ <= replaced->old_begin;
        const std::size_t begin = is_first ? replaced->old_begin : next_old_;
        for (std::size_t gone = begin; gone < (is_first ? replaced->old_end : end); ++gone) {
            if (old_.text[gone] <= ' ') continue;
            owner_ = old_.owners[gone];
            return;
        }
        if (next == places.end() || (is_known && *next >= replaced->old_end)) return;
        const auto behind = static_cast<std::size_t>(next - places.begin());
        const bool begins_next = are_joined(new_.text[behind - 1], new_.text[behind]) &&
                                 (i == 0 || !are_joined(new_.text[i - 1], new_.text[i]));
        if (begins_next) owner_ = old_.owners[*next];
    }

    // What is typed beside a letter of a stand-in font belongs to the text around this letter.
    std::size_t home_of(std::size_t index) const {
        const std::vector<BlockPiece>& pieces = block_.pieces;
        if (!pieces[index].is_stand_in) return index;
        const auto is_home = [&](std::size_t other) {
            return !pieces[other].is_stand_in && look_alike(pieces[other], pieces[index]);
        };
        for (std::size_t other = index; other-- > 0;) {
            if (is_home(other)) return other;
        }
        for (std::size_t other = index + 1; other < pieces.size(); ++other) {
            if (is_home(other)) return other;
        }
        return index;
    }

    void append(char32_t c, const EditRun& run) {
        NewLine& line = lines_.back();
        bool begins_word = has_joint_ || c <= ' ' || line.pieces.empty();
        if (!line.pieces.empty()) {
            NewPiece& last = line.pieces.back();
            begins_word |= last.text.back() <= ' ';
            const bool continues =
                last.piece == owner_ &&
                (last.run == &run || (!splits_runs_ && ask_for_the_same(*last.run, run)));
            if (continues) {
                last.text += c;
                return;
            }
        }
        const bool is_first = !is_placed_[owner_];
        is_placed_[owner_] = true;
        line.pieces.push_back({.piece = owner_,
                               .run = &run,
                               .text = std::u32string(1, c),
                               .gap = is_first && !line.pieces.empty() ? gap_before(owner_) : 0,
                               .begins_word = begins_word});
        has_joint_ = false;
    }

    // Texts side by side keep their distance, unless the blank between them went.
    double gap_before(std::size_t index) const {
        const BlockPiece& piece = block_.pieces[index];
        const bool had_blank = !piece.joint.empty();
        if (index == 0 || had_blank != has_joint_) return 0;
        const BlockPiece& before = block_.pieces[index - 1];
        return before.line == piece.line ? piece.start - before.end : 0;
    }

    const BlockText& block_;
    const OldText old_;
    const RequestedText new_;
    std::span<const ReplacedText> replaced_;
    std::vector<bool> is_placed_;
    bool splits_runs_ = false;

    std::vector<NewLine> lines_;
    std::size_t owner_ = 0;
    std::size_t next_old_ = 0;  // behind the last old character that stays
    bool in_new_words_ = false;
    bool has_joint_ = false;  // the blank before the present piece stays
};

}  // namespace

std::vector<NewLine> distribute_text(const BlockText& block, const TextEdit& edit) {
    return Distribution(block, edit).run();
}

}  // namespace orvan::edit
