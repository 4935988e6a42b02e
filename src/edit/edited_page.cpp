/*
 * Joins the texts that were read from a page to those that its content paints, and records changes
 * to them until the content is written. Building the page takes the content, unfolds forms if an
 * edited text lies in one, and splits rows of cells into texts of their own. Only then are ids
 * tied to positions among the painted texts, as splitting shifts these. Texts painted twice on one
 * spot are linked, so that a change, addition or move reaches the copies too. Nothing goes into
 * the document's page until write_content().
 */
#include "edited_page.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/unicode.h"
#include "letters.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/unfolded_forms.h"

namespace orvan::edit {

namespace {

using pdfobj::TextElement;
using pdfobj::TextPart;

constexpr const char* part_of_drawing =
    "This text is part of a drawing, such as a watermark, and cannot be changed.";
constexpr const char* writing_failure = "Could not redraw the page after editing.";

// Some contents end with operands that no operation takes: they show nothing.
void drop_loose_operands(std::string& content) {
    // Content that is empty or ends with other characters, such as an operator's letter, returns
    // here without being parsed.
    const std::size_t last = content.find_last_not_of(" \t\r\n");
    const bool ends_with_operand =
        last != content.npos &&
        std::string_view(")]>0123456789").find(content[last]) != std::string_view::npos;
    if (!ends_with_operand) return;
    std::size_t end = 0;
    pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
        end = operation.end;
        return true;
    });
    // Taken by an operation, they leave nothing open.
    const bool are_whole =
        pdfobj::for_each_operation(content.substr(end) + " n", [](const auto&) { return true; });
    if (are_whole) content.resize(end);
}

// Whether this object draws the text with the id, which may be one cell of a row.
bool is_drawn_by(std::uint64_t id, std::uint64_t object) {
    // Cells of a row have the id of their object plus a multiple of next_cell_id, so the remainder
    // leads back to the object.
    return id == object || id % pdf::next_cell_id == object;
}

// Of the type, in points.
double size_of(const pdfobj::PaintedText& text) {
    // The root of the determinant is the mean scale and does not change when the text is turned.
    // Size 10 under a matrix that doubles both directions gives 20.
    const Matrix m = text.matrix.then(text.state->matrix);
    return std::abs(text.state->font_size) * std::sqrt(std::abs(m.a * m.d - m.b * m.c));
}

// What draws a letter there, on a page that paints the other text.
std::string text_in_cell(const pdfobj::PaintedText& like, const NewCell& cell) {
    const pdfobj::GraphicsState& state = *like.state;
    std::vector<pdfobj::TextElement> letters = text_elements(like.operand, *state.font);
    // Gaps and blanks go, so that the letter kept below is one that can be seen.
    std::erase_if(letters, [&](const pdfobj::TextElement& element) {
        return !element.is_letter || is_blank(element, *state.font);
    });
    const double em = em_of(state);
    // This has to come before the gap is worked out, which divides by em and needs a letter.
    if (state.font_name.empty() || !state.font->is_known() || em == 0 || letters.empty())
        throw AppError("Text like that beside this cell cannot be written here.");
    letters.resize(1);
    // The gap is in thousandths of em: part 0.5 of a letter with advance 6 at em 12 gives 250. The
    // other letters are cut off first, as the advance must be that of the one letter.
    letters.insert(letters.begin(), {.gap = cell.part * advance_of(letters, state) / em * 1000});
    // Scale and slant come from the model text, the origin from the cell. The model's page matrix
    // is worked in here because the new text is drawn outside the state that set it.
    Matrix place = like.matrix.then(state.matrix);
    place.e = cell.place.x;
    place.f = cell.place.y;
    std::string out = "q\n";
    for (const std::string_view setting : state.settings)
        out += std::string(setting) + '\n';
    // Colour spaces stand before their colours, since choosing a space resets the colour.
    for (const std::string_view setting :
         {state.fill_space, state.fill, state.stroke_space, state.stroke, state.line_width})
        out += std::string(setting) + '\n';
    // The scale is kept as a factor but Tz takes percent, so 0.9 is written as 90. The final Q
    // takes back the settings made since the q.
    out += "/Span <</" + std::string(pdfobj::new_text_key) + " (" + std::to_string(cell.id) +
           ")>> BDC\nBT\n" + std::string(state.font_name) + ' ' + pdf_real(state.font_size) +
           " Tf " + pdf_real(state.char_spacing) + " Tc " + pdf_real(state.word_spacing) + " Tw " +
           pdf_real(state.scale * 100) + " Tz " + pdf_real(state.rise) + " Ts " +
           std::to_string(state.render_mode) + " Tr\n" + pdfobj::matrix_operands(place) + "Tm\n" +
           show_operation(letters, state.font->code_size()) + "ET\nEMC\nQ\n";
    return out;
}

// How many letters each cell of a row has, in the order in which they are drawn.
using LetterCounts = std::vector<std::size_t>;

std::size_t count_letters(std::u32string_view text) {
    return text.size() - std::ranges::count_if(text, [](char32_t c) { return is_blank(c); });
}

// As they are shown, with the ids that they are read with. None when nobody can tell.
std::vector<TextPart> cells_of(const pdfobj::PaintedText& text, std::uint64_t id,
                               const LetterCounts& counts) {
    // Elements are dealt out in drawing order until each cell has its number of letters. With
    // counts 2 and 3 and “ab  cde”, the “c” finds nothing lacking: the first cell is cut back to
    // “ab”, and the second starts at the “c”.
    const pdfobj::GraphicsState& state = *text.state;
    std::vector<TextPart> cells(1);
    std::size_t lacking = counts[0];  // letters of the present cell
    std::size_t end = 0;              // behind its last one: blanks between cells belong to none
    double x = 0;
    for (const TextElement& element : text_elements(text.operand, *state.font)) {
        if (element.is_letter && !is_blank(element, *state.font)) {
            // A letter is left over after the last cell, so the counts do not fit this text and it
            // is better not split at all.
            if (lacking == 0 && cells.size() == counts.size()) return {};
            if (lacking == 0) {
                cells.back().elements.resize(end);
                lacking = counts[cells.size()];
                // The new cell starts at the width drawn so far, blanks included. As size() is
                // still 1 for the second cell, its id is one next_cell_id above that of the row;
                // the first cell keeps the row's own id.
                cells.push_back({{}, x, id + cells.size() * pdf::next_cell_id});
            }
            const std::u32string letters = pdfobj::spelled_out(state.font->text(element.code));
            // One code may stand for several letters: a ligature “fi” takes two off the count. A
            // code without known text still takes one.
            lacking -= std::clamp<std::size_t>(count_letters(letters), 1, lacking);
            end = cells.back().elements.size() + 1;
        }
        cells.back().elements.push_back(element);
        x += advance_of(element, state);
    }
    return lacking == 0 && cells.size() == counts.size() ? cells : std::vector<TextPart>();
}

// Where one text draws a row of cells, each cell becomes a text of its own, as the page is read.
// `ids` are those of the painted texts.
void part_rows(const pdf::PageTextLayout& read, pdfobj::PagePainting& painting,
               std::vector<std::uint64_t>& ids) {
    // An id from next_cell_id up that no painted text has must be a cell within a row. Its
    // remainder is the id of the text that draws the row.
    const std::unordered_set<std::uint64_t> drawn(ids.begin(), ids.end());
    std::unordered_set<std::uint64_t> rows;  // the ids of their texts
    for (const pdf::TextBlock& block : read) {
        for (const std::uint64_t id : block.object_ids) {
            if (id >= pdf::next_cell_id && !drawn.contains(id)) rows.insert(id % pdf::next_cell_id);
        }
    }
    if (rows.empty()) return;
    std::unordered_map<std::uint64_t, std::size_t> cells;  // how many letters each text has
    for (const pdf::TextBlock& block : read) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!block.runs[i].text.empty())
                cells.emplace(block.object_ids[i],
                              count_letters(split_joint(block.runs[i]).second));
        }
    }
    // Texts with the same operand as a row draw the same letters, so a copy that the reading lacks
    // can be split by the counts of that row.
    std::unordered_map<std::string_view, std::uint64_t> operands;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        if (rows.contains(ids[i])) operands.emplace(painting.texts[i].operand, ids[i]);
    }
    // From the end to the start, because splitting a text shifts the positions behind it but not
    // those still to come.
    for (std::size_t i = ids.size(); i-- > 0;) {
        const auto alike = operands.find(painting.texts[i].operand);
        if (alike == operands.end() || ids[i] >= pdf::next_cell_id) continue;
        const std::uint64_t id = ids[i];
        // Who reads the page passes over texts that draw the same once more.
        LetterCounts counts;
        // Steps through id, id + next_cell_id, id + 2 * next_cell_id and so on until one is
        // missing. This gives the counts from the first cell to the last.
        for (auto cell = cells.find(cells.contains(id) ? id : alike->second); cell != cells.end();
             cell = cells.find(cell->first + pdf::next_cell_id))
            counts.push_back(cell->second);
        if (counts.size() < 2) continue;
        const std::vector<TextPart> parts = cells_of(painting.texts[i], id, counts);
        if (parts.empty()) continue;
        part_text(painting, i, parts);
        // The ids must be replaced just as the texts were, as the two lists are matched by
        // position from here on.
        const auto place = ids.erase(ids.begin() + i);
        std::vector<std::uint64_t> own;
        for (const TextPart& cell : parts)
            own.push_back(cell.new_id.value_or(id));
        ids.insert(place, own.begin(), own.end());
    }
}

}  // namespace

Point origin_of(const pdfobj::PaintedText& text) {
    // In page coordinates, on the baseline as raised or lowered by the text rise.
    return text.matrix.then(text.state->matrix).apply({0, text.state->rise});
}

EditedPage::Content EditedPage::read_content(const pdfobj::Document& document,
                                             QPDFObjectHandle page, const PageReading& reading,
                                             pdfobj::FontTable& fonts,
                                             const std::vector<std::uint64_t>& edited) {
    pdfobj::PageContent whole = pdfobj::page_content(page);
    if (!whole.whole) throw DamagedPage();
    Content content{std::move(whole.text)};
    // Left in place, these operands would be taken by the first operation that is written behind
    // them.
    drop_loose_operands(content.text);
    const std::optional<NewCell>& cell = reading.new_cell;
    const auto is_edited = [&](std::uint64_t text) {
        return (cell && is_drawn_by(cell->like, text)) ||
               std::ranges::any_of(edited, [&](auto id) { return is_drawn_by(id, text); });
    };
    bool unfolds = false;
    // Forms are unfolded only for a text that is to change, or that a new cell takes as its model.
    // Otherwise the page goes on drawing them as they are.
    for (const DrawnTexts::Text& text : reading.drawn.texts)
        unfolds |= text.form >= 0 && is_edited(text.id);
    std::vector<bool> is_kept;  // of the forms that the page draws, or would draw unfolded
    if (unfolds) {
        // From here on the content is the unfolded one. The names of forms no longer needed are
        // kept until write_content() can take them out of the resources.
        pdfobj::UnfoldedContent unfolded = pdfobj::unfold_forms(document, page, content.text);
        content.text = std::move(unfolded.text);
        content.former_forms = std::move(unfolded.former_names);
        is_kept = std::move(unfolded.is_kept);
    }
    // A form inside one that is kept has no entry in is_kept and must not use one up. With parents
    // -1, 0, -1 and entries true, false, the first form takes true, the second follows its parent
    // and the third takes false. When nothing was unfolded the list is empty and each form stays
    // one. Parents have to come before the forms within them.
    auto next = is_kept.begin();
    std::vector<bool> is_form;  // still, or lies within one
    for (const int parent : reading.drawn.forms) {
        const bool is_within = parent >= 0 && is_form[static_cast<std::size_t>(parent)];
        is_form.push_back(is_within || next == is_kept.end() || *next++);
    }
    // Texts inside remaining forms get no id here, because the page's own content does not paint
    // them. The ids must follow the order of painting.
    for (const auto& [id, form] : reading.drawn.texts) {
        if (form < 0 || !is_form[static_cast<std::size_t>(form)])
            content.text_ids.push_back(id);
        else if (is_edited(id))
            throw DamagedPage(part_of_drawing);
    }
    // The cell comes last, as it copies the look of a text that has to be found in the finished
    // content.
    if (cell) content.add(*cell, pdfobj::read_painting(page, content.text, fonts));
    return content;
}

void EditedPage::Content::add(const NewCell& cell, const pdfobj::PagePainting& painting) {
    const auto like = std::ranges::find_if(
        text_ids, [&](std::uint64_t drawn) { return is_drawn_by(cell.like, drawn); });
    // The position of an id is also that of its painted text, so an index past the end means that
    // the two do not match.
    const auto index = static_cast<std::size_t>(like - text_ids.begin());
    if (index >= painting.texts.size()) throw DamagedPage();
    // Made before `text` is moved away below, since the painting was read from that content.
    const std::string cell_text = text_in_cell(painting.texts[index], cell);
    // With the state restored, settings left open by the page do not affect the cell.
    text = pdfobj::with_state_restored(std::move(text)) + cell_text;
    text_ids.push_back(cell.id);
}

EditedPage::EditedPage(const pdfobj::Document& document, QPDFObjectHandle page,
                       PageReading& reading, pdfobj::FontTable& fonts,
                       const std::vector<std::uint64_t>& edited)
    : document_(document),
      page_(page),
      reading_(reading),
      content_(read_content(document, page, reading, fonts, edited)),
      painting_(pdfobj::read_painting(page, content_.text, fonts)),
      changes_(document, page, content_.text, painting_) {
    // PDFium and the content have to agree on which text is which.
    std::vector<std::uint64_t>& ids = content_.text_ids;
    // Texts and ids are matched by position alone. With unequal numbers a change could land on the
    // wrong text.
    if (!painting_.is_whole || painting_.texts.size() != ids.size()) throw DamagedPage();
    part_rows(reading_.blocks, painting_, ids);
    for (std::size_t text = 0; text < ids.size(); ++text)
        texts_[ids[text]] = text;
    for (const pdf::TextBlock& block : reading_.blocks) {
        std::optional<std::size_t> read;
        for (std::size_t i = 0; i < block.object_ids.size(); ++i) {
            const auto text = texts_.find(block.object_ids[i]);
            if (text == texts_.end()) continue;  // in a form
            // A run without text that follows a read one in its block is taken for a second
            // drawing of it. If its font or size differs it cannot follow the changes, so it is
            // entered as a text of its own.
            const bool is_silent = block.runs[i].text.empty();
            if (is_silent && read && add_copy(*read, text->second)) continue;
            reads_[text->first] = {&block, &block.runs[i]};
            if (!is_silent) read = text->second;
        }
    }
    // Both steps need reads_ to be filled: the first looks for texts that are missing there, the
    // second compares codes with what was read.
    find_copies();
    learn_letters(fonts);
}

// What stays and what is written anew is told by what the letters stand for.
void EditedPage::learn_letters(pdfobj::FontTable& fonts) {
    for (std::size_t i = 0; i < painting_.texts.size(); ++i) {
        const Read read = this->read(text_id(i));
        if (!read.run) continue;
        const pdfobj::PaintedText& text = painting_.texts[i];
        const pdfobj::FontCodes& font = *text.state->font;
        const std::vector<pdfobj::TextElement> elements = text_elements(text.operand, font);
        // PDFium calls all of them hyphens.
        if (elements.back().is_letter && font.text(elements.back().code) == U"\u00AD")
            words().expect_broken_words();
        const auto has_no_name = [&](const pdfobj::TextElement& element) {
            return element.is_letter && font.text(element.code).empty();
        };
        if (std::ranges::none_of(elements, has_no_name)) continue;
        // Codes for which the font gives no character are matched with the words that were read in
        // their place. What is found goes into the font table, where later lookups of the font can
        // use it.
        const auto letters = unnamed_letters(elements, font, split_joint(*read.run).second);
        for (const auto& [code, character] : letters)
            fonts.learn_text(font, code, character);
    }
}

// For a text that reads as another one and stands on it. False when it cannot change in the same
// way, as its font is another one.
bool EditedPage::add_copy(std::size_t text, std::size_t copy) {
    const pdfobj::GraphicsState& one = *painting_.texts[text].state;
    const pdfobj::GraphicsState& other = *painting_.texts[copy].state;
    const bool is_alike = (one.font == other.font || one.font_name == other.font_name) &&
                          one.font_size == other.font_size;
    // A copy is entered for one text only, however often it is met. Otherwise it would be changed
    // or moved more than once.
    if (is_alike && copied_.insert(copy).second) copies_.emplace(text, copy);
    return is_alike;
}

// PDFium passes over some of them.
void EditedPage::find_copies() {
    // Several places may draw the same words, hence a multimap: the distance decides which of them
    // a text belongs to.
    std::unordered_multimap<std::string_view, std::size_t> read_texts;
    const auto is_read = [&](std::size_t text) { return reads_.contains(text_id(text)); };
    for (std::size_t i = 0; i < painting_.texts.size(); ++i) {
        if (is_read(i)) read_texts.emplace(painting_.texts[i].operand, i);
    }
    for (std::size_t i = 0; i < painting_.texts.size(); ++i) {
        if (is_read(i)) continue;
        const auto [begin, end] = read_texts.equal_range(painting_.texts[i].operand);
        for (auto text = begin; text != end; ++text) {
            const pdfobj::PaintedText& other = painting_.texts[text->second];
            const Point a = origin_of(painting_.texts[i]), b = origin_of(other);
            const double distance = std::hypot(a.x - b.x, a.y - b.y);
            // For type of size 10 the origins must be less than 1.5 points apart. The same words
            // elsewhere on the page stay independent.
            if (distance < 0.15 * size_of(other)) add_copy(text->second, i);
        }
    }
}

// Throws if the text is still unchecked, and does nothing otherwise. The message names the
// unchecked words of the whole block, not just of this text, so that they can be dealt with in one
// go. Callers ask this before they record anything, so a refusal leaves no half-made change.
void EditedPage::check_ink(std::size_t text) const {
    const auto is_unchecked = [&](std::size_t one) {
        return is_seen_in_scan(painting_, painting_.texts[one]);
    };
    if (!is_unchecked(text)) return;
    std::string words;
    if (const pdf::TextBlock* block = read(text_id(text)).block) {
        for (std::size_t i = 0; i < block->runs.size(); ++i) {
            const auto found = texts_.find(block->object_ids[i]);
            if (found != texts_.end() && is_unchecked(found->second))
                words += (words.empty() ? "" : " / ") + std::string(trimmed(block->runs[i].text));
        }
    }
    throw AppError("Nobody has checked these words of the scan yet (" + words +
                   "), so nothing was changed. “Recognise text” leads to them: check them, and "
                   "then try again.");
}

// The copies get the same change, or the old words would still show under the new ones.
void EditedPage::change_text(std::size_t text, const pdfobj::TextChange& change) {
    check_ink(text);
    changes_.text(text) = change;
    const auto [begin, end] = copies_.equal_range(text);
    for (auto copy = begin; copy != end; ++copy)
        changes_.text(copy->second) = change;
}

std::uint64_t EditedPage::add_text(std::size_t like, TextSide side,
                                   const pdfobj::TextChange& change) {
    check_ink(like);
    // New ids count up from the first one that the reading left free. With next_id 40 and one
    // copy, the text gets 40 and its copy 41, and 40 is returned.
    const std::uint64_t id = reading_.drawn.next_id + new_texts_++;
    changes_.add_text(side.text, {like, side.is_before, id, change});
    const auto [begin, last] = copies_.equal_range(like);
    for (auto copy = begin; copy != last; ++copy) {
        const std::uint64_t copy_id = reading_.drawn.next_id + new_texts_++;
        // The addition to a copy stands beside that copy and takes its look from it, while the
        // first one stands beside side.text with the look of `like`.
        changes_.add_text(copy->second, {copy->second, side.is_before, copy_id, change});
    }
    return id;
}

void EditedPage::move_text(std::size_t text, Point by) {
    // A move by nothing ends before the check, so unchecked words that stay in place raise no
    // error.
    if (by.x == 0 && by.y == 0) return;
    check_ink(text);
    moves_others_ = true;
    changes_.shift_text(text, by);
    const auto [begin, end] = copies_.equal_range(text);
    for (auto copy = begin; copy != end; ++copy)
        changes_.shift_text(copy->second, by);
}

void EditedPage::move_line(const pdf::TextBlock& block, std::size_t index, Point by) {
    const std::vector<pdf::LinePlace>& lines = block.place.lines;
    // A line ends where the next one begins, and the last one with the block. With first runs 0
    // and 4 among 9 runs, the lines hold runs 0 to 3 and 4 to 8.
    const std::size_t end =
        index + 1 < lines.size() ? lines[index + 1].first_run : block.object_ids.size();
    for (std::size_t run = lines[index].first_run; run < end; ++run) {
        const auto text = texts_.find(block.object_ids[run]);  // none in a form: it moves with that
        // Copies are left out because move_text() takes them along with their text; they would
        // move twice.
        if (text != texts_.end() && !copied_.contains(text->second)) move_text(text->second, by);
    }
}

std::size_t EditedPage::text_with_id(std::uint64_t id) const {
    // Ids beyond those of the reading get one message; ids that it gave to something other than
    // editable text, or to text inside a form, get the other.
    if (id % pdf::next_cell_id >= reading_.drawn.next_id)
        throw AppError("That text was not found on the page.");
    const auto found = texts_.find(id);
    if (found == texts_.end()) throw AppError("That object is not editable text.");
    return found->second;
}

std::vector<Rect> EditedPage::fields() const {
    std::vector<Rect> fields;
    for (pdfobj::PlacedAnnotation& annotation : pdfobj::placed_annotations(page_)) {
        // Widgets are the annotations that show form fields; links, notes and the like are left
        // out.
        if (annotation.object.getKey("/Subtype").isNameAndEquals("/Widget"))
            fields.push_back(annotation.place);
    }
    return fields;
}

// For an id that was not read, such as that of a copy, the result is empty, so callers have to
// test its block or run before use.
EditedPage::Read EditedPage::read(std::uint64_t id) const {
    const auto found = reads_.find(id);
    return found == reads_.end() ? Read() : found->second;
}

void EditedPage::write_content() {
    try {
        // The new content is set first and no longer draws the unfolded forms, so their names can
        // then go from the resources. A PdfError from either step reaches the user as a plain
        // message.
        pdfobj::set_page_content(document_, page_, {changes_.content()});
        for (const std::string& name : content_.former_forms)
            page_.getKey("/Resources").getKey("/XObject").removeKey(name);
    } catch (const pdfobj::PdfError&) {
        throw AppError(writing_failure);
    }
}

}  // namespace orvan::edit
