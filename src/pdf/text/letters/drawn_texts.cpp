#include "drawn_texts.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/app_error.h"
#include "base/text_order.h"
#include "folding.h"
#include "pdf/page_objects.h"
#include "pdf/text/paragraphs/paragraphs.h"
#include "pdfobj/fonts/joined_glyphs.h"
#include "text_style.h"
#include "word_gaps.h"

namespace orvan::pdf {

namespace {

// Fonts that do not say which characters their glyphs are leave bare codes, or none. They are
// letters all the same. Common makers name their blanks as tabs and ends of lines.
char32_t readable(unsigned code) {
    if (code >= '\t' && code <= '\r') return U' ';
    const bool is_character = code <= 0x10FFFF && code >= 0x20;
    return is_character ? static_cast<char32_t>(code) : U'\uFFFD';
}

DrawnCharacter read_character(const TextPage& text, int index) {
    // How PDFium marks a hyphen at the end of a line, where the word goes on in the next.
    constexpr unsigned hyphen_mark = 2;
    const unsigned code = FPDFText_GetUnicode(text.get(), index);
    const bool is_hyphen = code == hyphen_mark && FPDFText_IsHyphen(text.get(), index) == 1;
    DrawnCharacter character;
    character.code = is_hyphen ? U'-' : readable(code);
    Rect& box = character.box;
    FPDFText_GetCharBox(text.get(), index, &box.left, &box.right, &box.bottom, &box.top);
    box = box.normalised();
    if (character.code == U'\uFFFD' && box.empty()) character.code = U' ';
    FS_RECTF advance{};
    FPDFText_GetLooseCharBox(text.get(), index, &advance);
    character.advance = Rect{advance.left, advance.bottom, advance.right, advance.top}.normalised();
    FPDFText_GetCharOrigin(text.get(), index, &character.origin.x, &character.origin.y);
    return character;
}

// PDFium takes the ink of a letter for room, and an italic "f" reaches far over its neighbours.
// Arabic letters touch theirs, and have a glyph of another width for each place in a word.
void trim_overhang(DrawnText& text) {
    FPDF_FONT font = FPDFTextObj_GetFont(text.object.handle);
    const double em = std::hypot(text.object.matrix.a, text.object.matrix.b);
    std::vector<DrawnCharacter>& letters = text.characters;
    const auto is_of_glyph = [&](std::size_t one, std::size_t other) {
        return letters[one].is_of_glyph(letters[other]) && !draws_nothing(letters[one]) &&
               !draws_nothing(letters[other]);
    };
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const Rect& ink = letters[i].box;
        Rect& room = letters[i].advance;
        constexpr double rounded = 1e-3;  // PDFium tells one of them in floats
        const bool fits = ink.left > room.left + rounded && ink.right < room.right - rounded;
        const bool is_ligature =
            (i > 0 && is_of_glyph(i - 1, i)) || (i + 1 < letters.size() && is_of_glyph(i, i + 1));
        const double begin = letters[i].origin.x;
        if (fits || is_ligature || draws_nothing(letters[i]) || is_right_to_left(letters[i].code) ||
            begin < room.left || begin > room.right)
            continue;
        float width = 0;
        FPDFFont_GetGlyphWidth(font, letters[i].code, 1, &width);
        const double end = begin + width * em;
        room.left = begin;
        // Otherwise it is that of another letter: some fonts have several for one character.
        if (width > 0 && end >= room.left && end <= room.right) room.right = end;
    }
}

// The height of its letters in points, whichever way it runs. Negative for mirrored ones.
float type_size(const Matrix& matrix) {
    const double width = std::hypot(matrix.a, matrix.b);
    const double area = matrix.a * matrix.d - matrix.b * matrix.c;
    return width > 0 ? static_cast<float>(area / width) : 0;
}

// How far a text is turned, in degrees. Scans are never quite straight.
int direction_of(const Matrix& matrix) {
    const double angle = std::atan2(matrix.b, matrix.a) * 180 / std::numbers::pi;
    const int quarter = static_cast<int>(std::lround(angle / 90)) * 90;
    const int degrees =
        std::abs(angle - quarter) <= 10 ? quarter : static_cast<int>(std::lround(angle / 10)) * 10;
    return (degrees + 360) % 360;
}

// Justified Arabic has longer strokes between its letters, which some programs call slashes.
// Bullets may come from fonts without names: dots alone, clear of the line that letters stand on.
void name_by_look(std::vector<DrawnCharacter>& characters, double size) {
    constexpr char32_t stroke = 0x640, bullet = 0x2022;
    for (DrawnCharacter& character : characters) {
        const Rect& ink = character.box;
        if (character.code == U'/' && !ink.empty() && ink.height() < 0.15 * size)
            character.code = stroke;
        const bool is_named = u_isgraph(character.code);
        if (!is_named && characters.size() == 1 && ink.bottom > character.origin.y &&
            ink.height() < 0.5 * size && std::abs(ink.width() - ink.height()) < 0.1 * size)
            character.code = bullet;
    }
}

// Browsers don't tell their ligatures, nor the shapes that a language has of its own.
void read_joined_glyphs(DrawnText& text) {
    const auto is_untold = [](const DrawnCharacter& character) {
        return character.code == U'\uFFFD' || pdfobj::is_private(character.code);
    };
    std::vector<DrawnCharacter>& characters = text.characters;
    if (std::ranges::none_of(characters, is_untold)) return;
    const std::string font = font_base_name(FPDFTextObj_GetFont(text.object.handle));
    const double em = std::abs(text.object.size);
    std::vector<DrawnCharacter> read;
    for (DrawnCharacter& character : characters) {
        std::u32string letters;
        if (is_untold(character)) {
            const auto& [x, y] = character.origin;
            const Rect& ink = character.box;
            letters =
                pdfobj::text_of_joined_glyph(font, {(ink.left - x) / em, (ink.bottom - y) / em,
                                                    (ink.right - x) / em, (ink.top - y) / em});
        }
        if (letters.empty()) letters = character.code;
        for (const char32_t letter : letters) {
            character.code = letter;
            read.push_back(character);
        }
    }
    characters = std::move(read);
}

// By right angles, also for slanting texts: lays the characters on a line from left to right, or
// back on the page where they run this way.
Matrix turn_for(int direction) {
    return turned_for_reading((direction + 45) / 90 % 4 * 90, false);
}

void turn(std::vector<DrawnCharacter>& characters, int direction) {
    const Matrix matrix = turn_for(direction);
    if (matrix.a == 1) return;
    for (DrawnCharacter& character : characters)
        character = character.turned(matrix);
}

// Chinese and Japanese may run from top to bottom, with upright letters.
bool stands_below(const DrawnCharacter& above, const DrawnCharacter& next, double size) {
    const double down = above.origin.y - next.origin.y;
    return (is_without_blanks(above.code) || is_without_blanks(next.code)) &&
           std::abs(next.origin.x - above.origin.x) < 0.5 * size && down > 0.5 * size &&
           down < 1.25 * size;
}

// Such a column is read like a line of a page that is turned, and its letters have their room along
// it.
void turn_column(DrawnText& text) {
    const double size = std::abs(text.object.size);
    for (DrawnCharacter& character : text.characters) {
        if (character.advance.empty()) continue;  // a blank that PDFium adds
        const Matrix letter{size, 0, 0, size, character.origin.x, character.origin.y};
        character.advance = letter.bounds(letter_body);
        character.origin = letter.apply({depth_of_type, letter_body.top});
    }
    turn(text.characters, 270);
    text.object.direction = (text.object.direction + 270) % 360;
}

void turn_columns(std::vector<DrawnText>& texts) {
    std::vector<DrawnText*> columns;
    DrawnText* above = nullptr;  // some programs draw each letter alone
    for (DrawnText& text : texts) {
        const std::vector<DrawnCharacter>& letters = text.characters;
        if (letters.empty()) continue;
        const bool is_alone = letters.size() == 1;
        const double size = std::abs(text.object.size);
        if (!is_alone && stands_below(letters[0], letters[1], size)) columns.push_back(&text);
        if (is_alone && above && above->object.direction == text.object.direction &&
            stands_below(above->characters[0], letters[0], size)) {
            if (columns.empty() || columns.back() != above) columns.push_back(above);
            columns.push_back(&text);
        }
        above = is_alone ? &text : nullptr;
    }
    for (DrawnText* column : columns)
        turn_column(*column);
}

// The page is turned so that the text runs from left to right. Blanks go with the letter before
// them.
void cut_off_letters(std::vector<DrawnCharacter>& letters, const Rect& seen_part) {
    bool is_seen = true;
    for (DrawnCharacter& letter : letters) {
        const double middle = (letter.advance.left + letter.advance.right) / 2;
        if (!draws_nothing(letter)) is_seen = middle > seen_part.left && middle < seen_part.right;
        letter.is_seen = is_seen;
    }
    const auto is_seen_letter = [](const DrawnCharacter& letter) {
        return letter.is_seen && !draws_nothing(letter);
    };
    if (std::ranges::any_of(letters, is_seen_letter)) return;
    for (DrawnCharacter& letter : letters)
        letter.is_seen = true;
}

}  // namespace

TextObject with_characters(TextObject object, const std::vector<DrawnCharacter>& characters) {
    const double size = std::abs(object.size);
    const bool is_slanting = object.direction % 90 != 0;
    const Matrix turn = turned_for_reading(object.direction, false);
    const Matrix back = turned_for_reading(-object.direction, false);
    object.room = object.seen_part = {INFINITY, INFINITY, -INFINITY, -INFINITY};
    Rect last;
    for (std::size_t i = 0; i < characters.size(); ++i) {
        const DrawnCharacter character = characters[i].turned(turn);
        const Point& origin = character.origin;
        const Rect &ink = character.box, &advance = character.advance;
        // The upright box around a slanting character says nothing about its width.
        const Edges own =
            is_slanting ? Edges{origin.x, origin.x + size / 2} : Edges{advance.left, advance.right};
        const Rect room{own.left, origin.y - depth_of_type * size, own.right,
                        origin.y + height_of_type * size};
        if (!draws_nothing(character) && character.is_seen) {
            if (!last.empty() && characters[i - 1].code == U' ')
                object.gaps.push_back(
                    static_cast<float>(std::max(room.left - last.right, last.left - room.right)));
            object.room = united(object.room, room);
            last = room;
        }
        object.text += character.code;
        object.char_boxes.push_back(characters[i].box);
        object.are_seen.push_back(character.is_seen);
        if (character.is_seen) object.seen_part = united(object.seen_part, characters[i].box);
        // Accents on capitals reach out of the line, and some underscores stand below it.
        const bool reaches_out =
            is_mark(character.code) || (ink.bottom + ink.top) / 2 < room.bottom;
        object.char_rooms.push_back(
            is_slanting ? characters[i].box : back.bounds(reaches_out ? united(room, ink) : room));
    }
    // Where lines are stretched to a common edge, blanks are wider than the font has them.
    if (!object.gaps.empty()) object.blank = std::ranges::min(object.gaps);
    return object;
}

bool has_said_texts(const Page& page) {
    return DrawnTexts(page).has_said();
}

bool has_misleading_texts(const Page& page) {
    const DrawnTexts texts(page);
    return texts.has_said() || texts.has_cut_off();
}

DrawnTexts::DrawnTexts(const Page& page) : page_(page) {
    const PageObjects all = read_page_objects(page);
    std::vector<FPDF_PAGEOBJECTMARK> said_of_forms;
    const auto said_around = [&](int form) {
        return form < 0 ? nullptr : said_of_forms[static_cast<std::size_t>(form)];
    };
    for (const DrawnForm& form : all.forms)
        said_of_forms.push_back(said_.said_of(form.handle, said_around(form.parent)));
    for (const DrawnObject& object : all.objects) {
        if (FPDFPageObj_GetType(object.handle) != FPDF_PAGEOBJ_TEXT) continue;
        if (all.is_unseen(object)) continue;
        const std::optional<Matrix> matrix = type_matrix(object.handle, all.to_page(object));
        if (!matrix) continue;
        FPDF_PAGEOBJECTMARK said = said_.said_of(object.handle, said_around(object.form));
        if (said) by_saying_[said].push_back(texts_.size());
        places_.emplace(object.handle, texts_.size());
        DrawnText& text = texts_.emplace_back();
        text.object.handle = object.handle;
        text.object.id = object.id;
        text.object.matrix = *matrix;
        text.object.piece = FPDFPageObj_GetMarkedContentID(object.handle);
        text.object.is_in_watermark = all.is_in_watermark(object);
        text.object.direction = direction_of(*matrix);
        text.object.size = type_size(*matrix);
        text.seen_part = all.seen_part_of(object);
        text.object.is_cut_off = all.is_cut_off(object, text.seen_part);
        has_cut_off_ |= text.object.is_cut_off;
    }
}

std::vector<DrawnText> DrawnTexts::read(TextReading reading) {
    // Before PDFium reads the page: it would take what is said for what is drawn.
    for (const auto& [said, places] : by_saying_) {
        for (const std::size_t place : places)
            said_.silence(texts_[place].object.handle);
    }
    add_characters();
    for (DrawnText& text : texts_) {
        turn(text.characters, text.object.direction);
        if (std::ranges::all_of(text.characters, draws_nothing)) continue;
        read_joined_glyphs(text);
        trim_overhang(text);
        name_by_look(text.characters, std::abs(text.object.size));
        put_in_order(text.characters);
    }
    join_accents(texts_);
    turn_columns(texts_);
    find_word_gaps(texts_);
    for (DrawnText& text : texts_) {
        if (!text.object.is_cut_off)
            cut_off_letters(text.characters,
                            turn_for(text.object.direction).bounds(text.seen_part));
        turn(text.characters, 360 - text.object.direction);
    }
    if (reading == TextReading::AsSaid) lay_said_texts();
    return std::move(texts_);
}

// PDFium tells a letter that is drawn twice in one place once only, for the first text: what is
// seen is read without what is cut off.
void DrawnTexts::add_characters() {
    if (!has_cut_off_) return add_active_characters();
    for (const bool reads_cut_off : {false, true}) {
        for (const DrawnText& text : texts_)
            FPDFPageObj_SetIsActive(text.object.handle, text.object.is_cut_off == reads_cut_off);
        add_active_characters();
    }
    for (const DrawnText& text : texts_)
        FPDFPageObj_SetIsActive(text.object.handle, true);
}

void DrawnTexts::add_active_characters() {
    const TextPage page(FPDFText_LoadPage(page_.get()));
    if (!page) throw AppError("Could not inspect page text.");
    const int count = FPDFText_CountChars(page.get());
    for (int i = 0; i < count; ++i) {
        const auto place = places_.find(FPDFText_GetTextObject(page.get(), i));
        if (place == places_.end()) continue;
        std::vector<DrawnCharacter>& characters = texts_[place->second].characters;
        const DrawnCharacter character = read_character(page, i);
        // Characters outside of the first plane may come in two halves.
        if (U16_IS_TRAIL(character.code) && !characters.empty() &&
            U16_IS_LEAD(characters.back().code)) {
            char32_t& code = characters.back().code;
            code = static_cast<char32_t>(U16_GET_SUPPLEMENTARY(code, character.code));
        } else {
            characters.push_back(character);
        }
    }
}

void DrawnTexts::lay_said_texts() {
    for (const auto& [said, places] : by_saying_) {
        std::vector<std::vector<DrawnCharacter>*> drawn;
        for (const std::size_t place : places)
            drawn.push_back(&texts_[place].characters);
        said_.say(said, drawn);
    }
}

}  // namespace orvan::pdf
