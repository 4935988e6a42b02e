#include "text_objects.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "base/app_error.h"
#include "page_text_layout.h"
#include "pdf/page_objects.h"
#include "reading_direction.h"

namespace orvan::pdf {

namespace {

// Forms may lie in forms; hostile files nest them without end.
constexpr int deepest_form = 16;

struct Character {
    char32_t code = 0;
    Rect box;
    Point origin;
};

bool is_white(const Character& character) {
    return u_isUWhiteSpace(static_cast<UChar32>(character.code)) != 0;
}

// All text objects of a page, in the order in which they are painted.
class ObjectList {
  public:
    explicit ObjectList(const Page& page) {
        const int count = FPDFPage_CountObjects(page.get());
        for (int i = 0; i < count; ++i)
            add(FPDFPage_GetObject(page.get(), i), static_cast<std::uint64_t>(i), {}, 0);
    }

    std::optional<std::size_t> place_of(FPDF_PAGEOBJECT handle) const {
        const auto place = places_.find(handle);
        if (place == places_.end()) return std::nullopt;
        return place->second;
    }
    std::vector<TextObject> take() { return std::move(objects_); }

  private:
    void add(FPDF_PAGEOBJECT handle, std::uint64_t id, const Matrix& to_page, int depth) {
        const int type = FPDFPageObj_GetType(handle);
        if (type == FPDF_PAGEOBJ_TEXT) {
            places_.emplace(handle, objects_.size());
            objects_.push_back({handle, id, to_page, {}, {}, false});
        } else if (type == FPDF_PAGEOBJ_FORM && depth < deepest_form) {
            const Matrix matrix = page_object_matrix(handle).value_or(Matrix()).then(to_page);
            const int count = FPDFFormObj_CountObjects(handle);
            for (int i = 0; i < count; ++i) {
                add(FPDFFormObj_GetObject(handle, static_cast<unsigned long>(i)),
                    next_form_text_id_++, matrix, depth + 1);
            }
        }
    }

    std::vector<TextObject> objects_;
    std::unordered_map<FPDF_PAGEOBJECT, std::size_t> places_;
    std::uint64_t next_form_text_id_ = first_form_text_id;
};

Character read_character(const TextPage& text, int index) {
    Character character;
    character.code = FPDFText_GetUnicode(text.get(), index);
    // What PDFium calls a hyphen at the end of a line, where the word goes on in the next.
    if (character.code == 2) character.code = U'-';
    Rect& box = character.box;
    FPDFText_GetCharBox(text.get(), index, &box.left, &box.right, &box.bottom, &box.top);
    box = box.normalised();
    FPDFText_GetCharOrigin(text.get(), index, &character.origin.x, &character.origin.y);
    return character;
}

// Characters outside of the first plane may come in two halves.
void join_surrogates(std::vector<Character>& characters) {
    std::vector<Character> joined;
    for (const Character& character : characters) {
        if (U16_IS_TRAIL(character.code) && !joined.empty() && U16_IS_LEAD(joined.back().code)) {
            joined.back().code =
                static_cast<char32_t>(U16_GET_SUPPLEMENTARY(joined.back().code, character.code));
        } else {
            joined.push_back(character);
        }
    }
    for (Character& character : joined) {
        if (U_IS_SURROGATE(character.code)) character.code = U'\uFFFD';
    }
    characters = std::move(joined);
}

// One glyph can stand for several characters, which then all have its box.
void split_ligatures(std::vector<Character>& characters, const Matrix& matrix) {
    const bool upright = std::abs(matrix.a) >= std::abs(matrix.b);
    for (std::size_t first = 0, end = 0; first < characters.size(); first = end) {
        const Character glyph = characters[first];
        end = first + 1;
        while (end < characters.size() && characters[end].box == glyph.box &&
               characters[end].origin.x == glyph.origin.x &&
               characters[end].origin.y == glyph.origin.y)
            ++end;
        const std::size_t count = end - first;
        if (count == 1) continue;
        const bool backwards =
            is_right_to_left(glyph.code) != ((upright ? matrix.a : matrix.b) < 0);
        for (std::size_t i = 0; i < count; ++i) {
            Rect& box = characters[first + i].box;
            const auto place = static_cast<double>(backwards ? count - 1 - i : i);
            const double part = (upright ? box.width() : box.height()) / static_cast<double>(count);
            double& begin = upright ? box.left : box.bottom;
            begin += place * part;
            (upright ? box.right : box.top) = begin + part;
        }
    }
}

// PDFium takes all lines for drawn from left to right, and turns round what was drawn in the order
// in which it is read.
void put_in_reading_order(std::vector<Character>& characters, const Matrix& matrix) {
    const auto place = [&](const Character& c) {
        return c.origin.x * matrix.a + c.origin.y * matrix.b;
    };
    int forwards = 0;
    for (std::size_t i = 1; i < characters.size(); ++i) {
        const Character& one = characters[i - 1];
        const Character& next = characters[i];
        if (!is_right_to_left(one.code) || !is_right_to_left(next.code)) continue;
        if (place(next) > place(one)) ++forwards;
        if (place(next) < place(one)) --forwards;
    }
    if (forwards <= 0) return;
    std::ranges::reverse(characters);
    // Numbers and foreign words between them.
    for (auto first = characters.begin(); first != characters.end();) {
        auto end = first;
        while (end != characters.end() && !is_right_to_left(end->code))
            ++end;
        while (end != first && is_white(*std::prev(end)))
            --end;
        if (end - first > 1 && place(*std::prev(end)) < place(*first)) std::reverse(first, end);
        first = end == characters.end() ? end : std::next(end);
    }
}

// White space has boxes without height, or none at all: it gets that of its neighbours, so that a
// marked text has no holes.
void fill_empty_boxes(std::vector<Rect>& boxes, const Matrix& matrix) {
    constexpr double thinnest = 0.05;
    const bool upright = std::abs(matrix.a) >= std::abs(matrix.b);
    const auto is_good = [](const Rect& box) {
        return box.width() > thinnest && box.height() > thinnest;
    };
    const auto first = std::ranges::find_if(boxes, is_good);
    if (first == boxes.end()) return;
    Rect neighbour = *first;
    for (Rect& box : boxes) {
        if (is_good(box)) {
            neighbour = box;
        } else if (upright) {
            box.bottom = neighbour.bottom;
            box.top = neighbour.top;
        } else {
            box.left = neighbour.left;
            box.right = neighbour.right;
        }
    }
}

void finish(TextObject& object, std::vector<Character>& characters) {
    if (std::ranges::all_of(characters, is_white)) return;
    const Matrix matrix = page_object_matrix(object.handle).value_or(Matrix()).then(object.to_page);
    join_surrogates(characters);
    split_ligatures(characters, matrix);
    put_in_reading_order(characters, matrix);
    for (const Character& character : characters) {
        object.text += character.code;
        object.char_boxes.push_back(character.box);
    }
    fill_empty_boxes(object.char_boxes, matrix);
}

}  // namespace

std::vector<TextObject> read_text_objects(const Page& page) {
    const TextPage text(FPDFText_LoadPage(page.get()));
    if (!text) throw AppError("Could not inspect page text.");
    ObjectList list(page);
    std::vector<TextObject> found = list.take();
    std::vector<std::vector<Character>> characters(found.size());
    std::optional<std::size_t> place;
    const int count = FPDFText_CountChars(text.get());
    for (int i = 0; i < count; ++i) {
        const std::optional<std::size_t> before = place;
        place = list.place_of(FPDFText_GetTextObject(text.get(), i));
        if (place) {
            const Character character = read_character(text, i);
            if (character.code != 0) characters[*place].push_back(character);
        } else if (before && FPDFText_GetUnicode(text.get(), i) == U' ') {
            found[*before].is_before_blank = true;
        }
    }
    for (std::size_t i = 0; i < found.size(); ++i)
        finish(found[i], characters[i]);
    std::erase_if(found, [](const TextObject& object) { return object.text.empty(); });
    return found;
}

}  // namespace orvan::pdf
