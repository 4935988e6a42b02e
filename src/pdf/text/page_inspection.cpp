/*
 * Turns the text objects of one page into blocks in which each paragraph has its runs, its boxes
 * and its place. The objects are first sorted by direction, and within that into the page's own
 * texts and those apart. Each direction is then turned to run from left to right and goes through
 * lines, passages and paragraphs, which are judged together before blocks are made of them. Shapes
 * drawn on the page and the count of table cells are shared by all directions.
 */
#include "page_inspection.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/app_error.h"
#include "base/unicode.h"
#include "pdf/page_objects.h"
#include "pdf/text/grid/page_parts.h"
#include "pdf/text/letters/text_objects.h"
#include "pdf/text/letters/text_style.h"
#include "pdf/text/paragraphs/paragraphs.h"
#include "pdf/text/setting/page_setting.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::pdf {

namespace {

NormRect place_on_page(const pdfobj::PageFrame& frame, const Rect& rect) {
    return rounded_place(pdf_rect_to_norm(frame, rect));
}

class PageInspection {
  public:
    // Keeps a reference to the page, which has to stay loaded until read() is done.
    PageInspection(const Page& page, TextReading reading, CharBoxes boxes)
        : page_(page), reading_(reading), boxes_(boxes), frame_(displayed_frame(page)) {}

    PageTextLayout read() {
        if (frame_.box.empty()) return {};
        const DrawnShapes shapes = read_drawn_shapes(page_);
        for (TextObject& object : read_text_objects(page_, reading_, shapes))
            add(std::move(object));
        PageTextLayout layout;
        // Handed on from one direction to the next, so that the count goes on over the whole page.
        TableSpan counted;
        for (auto& [direction, texts] : by_direction_)
            read_texts(direction, std::move(texts), shapes, counted, layout);
        return layout;
    }

  private:
    void add(TextObject object) {
        if (object.is_cut_off && boxes_ == CharBoxes::Seen) return;
        // The sum tests both areas at once: if either is infinite or not a number, so is the sum.
        if (object.room.empty() || object.seen_part.empty() ||
            !std::isfinite(object.room.area() + object.seen_part.area()))
            return;
        // Has to come before read_run(), which copies the boxes into the run.
        if (boxes_ == CharBoxes::Seen) hide_letters(object);
        Texts& texts = by_direction_[object.direction];
        // Read while the object is still whole: the next statement moves it away.
        TextRun run = read_run(object);
        (object.is_apart() ? texts.apart : texts.own)
            .push_back({std::move(object), std::move(run), painted_++});
    }

    // They are of the text, but take up no room at its end.
    static void hide_letters(TextObject& object) {
        // The letter keeps its box, without width or height, so boxes and letters still match in
        // number. If the seen part ends at 200, a hidden letter that begins at 230 gets both sides
        // at 200.
        const Rect& seen = object.seen_part;
        for (std::size_t i = 0; i < object.char_boxes.size(); ++i) {
            if (object.are_seen[i]) continue;
            Rect& box = object.char_boxes[i];
            box.left = box.right = std::clamp(box.left, seen.left, seen.right);
            box.bottom = box.top = std::clamp(box.bottom, seen.bottom, seen.top);
        }
    }

    // Seen and Ink take the same boxes here, as hide_letters() has already changed those for Seen.
    TextRun read_run(const TextObject& object) {
        TextRun run = read_look(object.handle, object.matrix);
        run.text = utf8_of(object.text);
        run.size = object.size;
        for (const Rect& box : boxes_ == CharBoxes::Room ? object.char_rooms : object.char_boxes)
            run.char_boxes.push_back(place_on_page(frame_, box));
        return run;
    }

    struct Texts {
        std::vector<PlacedText> own;
        std::vector<PlacedText> apart;  // watermarks, and what nobody sees
    };

    void read_texts(int direction, Texts texts, const DrawnShapes& shapes, TableSpan& counted,
                    PageTextLayout& layout) const {
        const Matrix turn = turned_for_reading(direction, false);
        Surroundings around{turn.bounds(frame_.box), {}};
        // Only quarter turns keep upright rectangles upright; text at other angles is read without
        // shapes.
        if (direction % 90 == 0) around.shapes = shapes.turned(turn);
        // Taken out before lines are made, so that the numbers do not become part of the text
        // beside them. They come back below as a paragraph of their own.
        Paragraph numbers = take_line_numbers(texts.own);
        std::vector<Passage> passages = group(around, std::move(texts.own));
        std::ranges::move(group(around, std::move(texts.apart)), std::back_inserter(passages));
        std::vector<Paragraph> paragraphs = break_into_paragraphs(std::move(passages));
        // An empty paragraph may not get in, as make_block() needs a first text.
        if (!numbers.lines.empty()) paragraphs.push_back(std::move(numbers));
        // Holds references to the paragraphs and surroundings, so the paragraphs are moved into
        // blocks only after tell_edges(). From here on, places[i] belongs to paragraphs[i].
        const PageSetting setting(paragraphs, around);
        std::vector<TextPlace> places = tell_places(setting);
        find_page_parts(paragraphs, places, around.shapes, counted);
        tell_edges(setting, places);
        for (std::size_t i = 0; i < paragraphs.size(); ++i) {
            // make_block() needs the direction to turn the cell back.
            places[i].direction = static_cast<std::uint16_t>(direction);
            layout.push_back(make_block(std::move(paragraphs[i]), std::move(places[i])));
        }
    }

    // What stands in different cells of a table never belongs together.
    static std::vector<Passage> group(const Surroundings& around, std::vector<PlacedText> texts) {
        texts = without_repeats(std::move(texts));
        return group_passages(cut_into_lines(texts), around.shapes.rules);
    }

    TextBlock make_block(Paragraph paragraph, TextPlace place) const {
        std::vector<PlacedText> texts;
        for (TextLine& line : paragraph.lines)
            std::ranges::move(line.texts, std::back_inserter(texts));
        const PlacedText& first = texts.front();
        TextBlock block;
        block.id = first.id;
        block.over_image = first.run.render_mode == TextRenderMode::Invisible;
        // Asked before the loop below moves the runs out of the texts.
        block.right_to_left = read_right_to_left(texts);
        block.place = std::move(place);
        Rect bounds = first.seen_part;
        for (PlacedText& text : texts) {
            bounds = united(bounds, text.seen_part);
            block.object_ids.push_back(text.id);
            block.runs.push_back(std::move(text.run));
            // A repeat gets a run with the same look but no text, which keeps one run for each id
            // while the words are told once: object 7 with repeat 9 gives the ids 7 and 9, and the
            // second run is silent.
            for (const std::uint64_t repeat : text.repeats) {
                TextRun silent = block.runs.back();
                silent.text.clear();
                silent.char_boxes.clear();
                block.object_ids.push_back(repeat);
                block.runs.push_back(std::move(silent));
            }
        }
        block.bbox = place_on_page(frame_, bounds);
        if (block.place.cell) {
            // The cell was found on the turned page, unlike the bounds above: text at 90 degrees
            // is turned by another 270 to get back.
            const Matrix back = turned_for_reading(360 - block.place.direction, false);
            block.cell = place_on_page(frame_, back.bounds(*block.place.cell));
        }
        return block;
    }

    const Page& page_;
    const TextReading reading_;
    const CharBoxes boxes_;
    const pdfobj::PageFrame frame_;
    std::size_t painted_ = 0;            // texts so far
    std::map<int, Texts> by_direction_;  // upright text first
};

PageTextLayout inspect(const Page& page, TextReading reading, CharBoxes boxes) {
    if (!page) throw AppError("That page does not exist.");
    return PageInspection(page, reading, boxes).read();
}

}  // namespace

PageTextLayout inspect_page_text(const PdfiumDocument& document, std::size_t page) {
    return inspect_page_text(document.load_seen_page(page));
}

PageTextLayout inspect_page_text(const Page& page) {
    return inspect(page, TextReading::AsSaid, CharBoxes::Seen);
}

PageTextLayout inspect_page_text(const PdfiumDocument& document, std::size_t page,
                                 TextReading reading, CharBoxes boxes) {
    return inspect(document.load_page(page), reading, boxes);
}

}  // namespace orvan::pdf
