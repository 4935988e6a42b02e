#include "font_parts.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

#include "base/text_order.h"

namespace orvan::edit {

namespace {

// Letters of other scripts change their shapes, or places, with those beside them.
bool stands_alone(char32_t character) {
    const auto c = static_cast<UChar32>(character);
    UErrorCode error = U_ZERO_ERROR;
    const UScriptCode script = uscript_getScript(c, &error);
    return !u_isalpha(c) || script == USCRIPT_COMMON || uscript_isCased(script) ||
           u_hasBinaryProperty(c, UCHAR_IDEOGRAPHIC) || script == USCRIPT_HIRAGANA ||
           script == USCRIPT_KATAKANA || script == USCRIPT_HANGUL;
}

class Divider {
  public:
    Divider(std::u32string_view text, const FitsFont& fits) : text_(text), fits_(fits) {}

    std::vector<FontPart> run() {
        for (std::size_t begin = 0; begin < text_.size();) {
            const std::size_t end = std::min(text_.find(U' ', begin), text_.size());
            const std::size_t next = std::min(text_.find_first_not_of(U' ', end), text_.size());
            add_word(begin, end);
            // The blanks behind a word go with its last letter.
            parts_.back().end = next;
            begin = next;
        }
        return std::move(parts_);
    }

  private:
    void add(FontPart part) {
        if (!parts_.empty() && parts_.back().fits == part.fits) {
            parts_.back().end = part.end;
        } else {
            parts_.push_back(part);
        }
    }

    void add_word(std::size_t begin, std::size_t end) {
        const bool fits = fits_(begin, end);
        const std::u32string_view word = text_.substr(begin, end - begin);
        if (fits || !std::ranges::all_of(word, stands_alone)) return add({begin, end, fits});
        const std::vector<FontPart> letters = letters_of(begin, end);
        const auto missing = std::ranges::count(letters, false, &FontPart::fits);
        if (2 * static_cast<std::size_t>(missing) > letters.size()) {
            return add({begin, end, false});
        }
        std::ranges::for_each(letters, [this](const FontPart& letter) { add(letter); });
    }

    // With their accents.
    std::vector<FontPart> letters_of(std::size_t begin, std::size_t end) const {
        std::vector<FontPart> letters;
        while (begin < end) {
            std::size_t next = begin + 1;
            while (next < end && is_mark(text_[next]))
                ++next;
            letters.push_back({begin, next, fits_(begin, next)});
            begin = next;
        }
        return letters;
    }

    const std::u32string_view text_;
    const FitsFont& fits_;
    std::vector<FontPart> parts_;
};

// Where the second word of a text begins.
std::size_t second_word(std::u32string_view text) {
    const std::size_t word = std::min(text.find_first_not_of(U' '), text.size());
    const std::size_t blank = std::min(text.find(U' ', word), text.size());
    return std::min(text.find_first_not_of(U' ', blank), text.size());
}

std::size_t last_word(std::u32string_view text) {
    const std::size_t end = text.find_last_not_of(U' ');
    const std::size_t blank = end == text.npos ? text.npos : text.find_last_of(U' ', end);
    return blank == text.npos ? 0 : blank + 1;
}

// The words of a line, by number, and which of them are to be painted anew.
class LineWords {
  public:
    LineWords(const std::vector<NewPiece>& pieces, const BlockText& block) {
        for (const NewPiece& piece : pieces) {
            if (words_.empty() || piece.begins_word) words_.emplace_back();
            const std::size_t first = words_.size() - 1;
            add(piece, block);
            if (second_word(piece.text) < piece.text.size()) {
                words_.emplace_back();
                add(piece, block);
            }
            ends_.emplace_back(first, words_.size() - 1);
        }
    }

    bool moves_first(std::size_t piece) const { return words_[ends_[piece].first].moves(); }
    bool moves_last(std::size_t piece) const { return words_[ends_[piece].second].moves(); }

  private:
    struct Word {
        bool stays = false;
        bool is_new = false;
        bool has_stand_in = false;
        bool moves() const { return stays && is_new && has_stand_in; }
    };

    void add(const NewPiece& piece, const BlockText& block) {
        Word& word = words_.back();
        (piece.in_place ? word.stays : word.is_new) = true;
        word.has_stand_in |= !piece.fits_font || block.pieces[piece.piece].is_stand_in;
    }

    std::vector<Word> words_;
    std::vector<std::pair<std::size_t, std::size_t>> ends_;  // first and last word of each piece
};

}  // namespace

std::vector<FontPart> divide_by_font(std::u32string_view text, const FitsFont& fits) {
    return Divider(text, fits).run();
}

void paint_words_together(std::vector<NewPiece>& pieces, const BlockText& block) {
    const LineWords words(pieces, block);
    std::vector<NewPiece> out;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const NewPiece& piece = pieces[i];
        const std::size_t size = piece.text.size();
        const std::size_t begin =
            piece.in_place && words.moves_first(i) ? second_word(piece.text) : 0;
        const std::size_t end =
            piece.in_place && words.moves_last(i) ? std::max(last_word(piece.text), begin) : size;
        const std::size_t cuts[] = {0, begin, end, size};
        for (std::size_t part = 0; part < 3; ++part) {
            if (cuts[part] == cuts[part + 1]) continue;
            NewPiece& next = out.emplace_back(piece);
            next.text = piece.text.substr(cuts[part], cuts[part + 1] - cuts[part]);
            next.in_place = piece.in_place && part == 1;
            if (cuts[part] == 0) continue;
            next.gap = 0;
            next.begins_word = true;
        }
    }
    pieces = std::move(out);
}

}  // namespace orvan::edit
