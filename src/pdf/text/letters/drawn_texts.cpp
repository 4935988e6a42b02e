#include "drawn_texts.h"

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
// letters all the same.
char32_t readable(unsigned code) {
    const bool is_character = code <= 0x10FFFF && (code >= 0x20 || code == '\t');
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
void trim_overhang(DrawnText& text) {
    FPDF_FONT font = FPDFTextObj_GetFont(text.object.handle);
    float size = 0;
    if (!font || !FPDFTextObj_GetFontSize(text.object.handle, &size)) return;
    const bool is_upright = text.object.direction % 180 == 0;
    const double scale = is_upright ? text.matrix.a : text.matrix.b;
    std::vector<DrawnCharacter>& letters = text.characters;
    const auto is_of_glyph = [&](std::size_t one, std::size_t other) {
        return letters[one].is_of_glyph(letters[other]) && !draws_nothing(letters[one]) &&
               !draws_nothing(letters[other]);
    };
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const Rect& ink = letters[i].box;
        Rect& room = letters[i].advance;
        constexpr double rounded = 1e-3;  // PDFium tells one of them in floats
        const bool fits = is_upright
                              ? ink.left > room.left + rounded && ink.right < room.right - rounded
                              : ink.bottom > room.bottom + rounded && ink.top < room.top - rounded;
        const bool is_ligature =
            (i > 0 && is_of_glyph(i - 1, i)) || (i + 1 < letters.size() && is_of_glyph(i, i + 1));
        if (fits || is_ligature || draws_nothing(letters[i])) continue;
        double &low = is_upright ? room.left : room.bottom,
               &high = is_upright ? room.right : room.top;
        const double begin = is_upright ? letters[i].origin.x : letters[i].origin.y;
        if (begin < low || begin > high) continue;
        float width = 0;
        FPDFFont_GetGlyphWidth(font, letters[i].code, std::abs(size), &width);
        const double end = begin + width * scale;
        // That of another letter, where the font has several for one character.
        const bool is_other = width <= 0 || end < low || end > high;
        (scale < 0 ? high : low) = begin;
        if (!is_other) (scale < 0 ? low : high) = end;
    }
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
void name_long_strokes(std::vector<DrawnCharacter>& characters, double size) {
    constexpr char32_t stroke = 0x640;
    for (DrawnCharacter& character : characters) {
        const Rect& ink = character.box;
        if (character.code == U'/' && ink.width() > 0 && ink.height() > 0 &&
            std::min(ink.width(), ink.height()) < 0.15 * size)
            character.code = stroke;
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
    const double size = std::abs(text.object.size);
    const Matrix turn =
        turned_for_reading(text.object.direction, false).then({1 / size, 0, 0, 1 / size, 0, 0});
    std::vector<DrawnCharacter> read;
    for (DrawnCharacter& character : characters) {
        std::u32string letters;
        if (is_untold(character)) {
            const Point origin = turn.apply(character.origin);
            const Rect ink = turn.bounds(character.box);
            letters =
                pdfobj::text_of_joined_glyph(font, {ink.left - origin.x, ink.bottom - origin.y,
                                                    ink.right - origin.x, ink.top - origin.y});
        }
        if (letters.empty()) letters = character.code;
        for (const char32_t letter : letters) {
            character.code = letter;
            read.push_back(character);
        }
    }
    characters = std::move(read);
}

// Chinese and Japanese may run from top to bottom, with upright letters.
bool stands_below(const DrawnText& text, const DrawnCharacter& above, const DrawnCharacter& next) {
    const Matrix& m = text.matrix;
    const double em = std::hypot(m.a, m.b) * std::abs(text.object.size);
    const Point way{next.origin.x - above.origin.x, next.origin.y - above.origin.y};
    const double along = (way.x * m.a + way.y * m.b) / em;
    const double down = (way.x * m.b - way.y * m.a) / em;
    return (is_without_blanks(above.code) || is_without_blanks(next.code)) &&
           std::abs(along) < 0.5 && down > 0.5 && down < 1.25;
}

// Such a column is read like a line of a page that is turned, and its letters have their room along
// it.
void turn_column(DrawnText& text) {
    const Matrix& m = text.matrix;
    const double em = std::abs(text.object.size) / std::hypot(m.a, m.b);
    for (DrawnCharacter& character : text.characters) {
        if (character.advance.empty()) continue;  // a blank that PDFium adds
        const Matrix letter{m.a * em, m.b * em,           -m.b * em,
                            m.a * em, character.origin.x, character.origin.y};
        character.advance = letter.bounds(letter_body);
        character.origin = letter.apply({depth_of_type, letter_body.top});
    }
    text.object.direction = (text.object.direction + 270) % 360;
}

void turn_columns(std::vector<DrawnText>& texts) {
    std::vector<DrawnText*> columns;
    DrawnText* above = nullptr;  // some programs draw each letter alone
    for (DrawnText& text : texts) {
        const std::vector<DrawnCharacter>& letters = text.characters;
        if (letters.empty()) continue;
        const bool is_alone = letters.size() == 1;
        if (!is_alone && stands_below(text, letters[0], letters[1])) columns.push_back(&text);
        if (is_alone && above && stands_below(text, above->characters[0], letters[0])) {
            if (columns.empty() || columns.back() != above) columns.push_back(above);
            columns.push_back(&text);
        }
        above = is_alone ? &text : nullptr;
    }
    for (DrawnText* column : columns)
        turn_column(*column);
}

// On its line, which `turn` lays from left to right: as high for any letter.
Rect room_on_line(const DrawnCharacter& character, const Matrix& turn, int direction, double size) {
    const Point origin = turn.apply(character.origin);
    // The upright box around a slanting character says nothing about its width.
    const Rect advance = direction % 90 == 0 ? turn.bounds(character.advance)
                                             : Rect{origin.x, 0, origin.x + size / 2, 0};
    return {advance.left, origin.y - depth_of_type * size, advance.right,
            origin.y + height_of_type * size};
}

Rect room_of(const std::vector<DrawnCharacter>& characters, int direction, double size) {
    const Matrix turn = turned_for_reading(direction, false);
    Rect room{INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const DrawnCharacter& character : characters) {
        if (!draws_nothing(character))
            room = united(room, room_on_line(character, turn, direction, size));
    }
    return room;
}

// On the page.
Rect room_of(const DrawnCharacter& character, int direction, double size) {
    if (direction % 90 != 0) return character.box;
    const Matrix turn = turned_for_reading(direction, false);
    const Rect own = room_on_line(character, turn, direction, size);
    const Rect room = turned_for_reading(-direction, false).bounds(own);
    // Accents on capitals reach out of the line, and some underscores stand below it.
    const Rect ink = turn.bounds(character.box);
    const bool reaches_out = is_mark(character.code) || (ink.bottom + ink.top) / 2 < own.bottom;
    return reaches_out ? united(room, character.box) : room;
}

// Between two characters that follow each other, whichever way they run.
double gap_between(const DrawnCharacter& before, const DrawnCharacter& next, bool is_upright) {
    const Rect &a = before.advance, &b = next.advance;
    return is_upright ? std::max(b.left - a.right, a.left - b.right)
                      : std::max(b.bottom - a.top, a.bottom - b.top);
}

// How far the words of a text stand apart.
std::vector<float> gaps_in(const std::vector<DrawnCharacter>& characters, int direction) {
    std::vector<float> gaps;
    for (std::size_t i = 1; i + 1 < characters.size(); ++i) {
        const DrawnCharacter &before = characters[i - 1], &next = characters[i + 1];
        if (characters[i].code != U' ' || draws_nothing(before) || draws_nothing(next)) continue;
        gaps.push_back(static_cast<float>(gap_between(before, next, direction % 180 == 0)));
    }
    return gaps;
}

}  // namespace

TextObject with_characters(TextObject object, const std::vector<DrawnCharacter>& characters) {
    const double size = std::abs(object.size);
    object.gaps = gaps_in(characters, object.direction);
    // Where lines are stretched to a common edge, blanks are wider than the font has them.
    if (!object.gaps.empty()) object.blank = std::ranges::min(object.gaps);
    object.room = room_of(characters, object.direction, size);
    for (const DrawnCharacter& character : characters) {
        object.text += character.code;
        object.char_boxes.push_back(character.box);
        object.char_rooms.push_back(room_of(character, object.direction, size));
    }
    return object;
}

bool has_said_texts(const Page& page) {
    return DrawnTexts(page).has_said();
}

DrawnTexts::DrawnTexts(const Page& page) : page_(page) {
    const PageObjects all = read_page_objects(page);
    std::vector<std::optional<std::size_t>> said_of_forms;
    const auto said_around = [&](int form) {
        return form < 0 ? std::nullopt : said_of_forms[static_cast<std::size_t>(form)];
    };
    for (const DrawnForm& form : all.forms)
        said_of_forms.push_back(said_.said_of(form.handle, said_around(form.parent)));
    for (const DrawnObject& object : all.objects) {
        if (FPDFPageObj_GetType(object.handle) != FPDF_PAGEOBJ_TEXT) continue;
        if (all.is_unseen(object)) continue;
        const Matrix to_page = all.to_page(object);
        const std::optional<Matrix> matrix = type_matrix(object.handle, to_page);
        if (!matrix) continue;
        const auto said = said_.said_of(object.handle, said_around(object.form));
        if (said) by_saying_[*said].push_back(texts_.size());
        places_.emplace(object.handle, texts_.size());
        DrawnText& text = texts_.emplace_back();
        text.matrix = *matrix;
        text.is_said = said.has_value();
        text.object.handle = object.handle;
        text.object.id = object.id;
        text.object.to_page = to_page;
        text.object.is_in_watermark = all.is_in_watermark(object);
        text.object.direction = direction_of(*matrix);
        text.object.size = type_size(object.handle, to_page);
    }
}

std::vector<DrawnText> DrawnTexts::read(TextReading reading) {
    // Before PDFium reads the page: it would take what is said for what is drawn.
    for (const DrawnText& text : texts_) {
        if (text.is_said) said_.silence(text.object.handle);
    }
    const TextPage page(FPDFText_LoadPage(page_.get()));
    if (!page) throw AppError("Could not inspect page text.");
    add_characters(page);
    for (DrawnText& text : texts_) {
        if (std::ranges::all_of(text.characters, draws_nothing)) continue;
        read_joined_glyphs(text);
        trim_overhang(text);
        name_long_strokes(text.characters, std::abs(text.object.size));
        put_in_order(text.characters, text.matrix);
    }
    join_accents(texts_);
    turn_columns(texts_);
    find_word_gaps(texts_);
    if (reading == TextReading::AsSaid) lay_said_texts();
    return std::move(texts_);
}

void DrawnTexts::add_characters(const TextPage& page) {
    const int count = FPDFText_CountChars(page.get());
    for (int i = 0; i < count; ++i) {
        const auto place = places_.find(FPDFText_GetTextObject(page.get(), i));
        if (place == places_.end()) continue;
        DrawnText& text = texts_[place->second];
        text.characters.push_back(read_character(page, i));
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
