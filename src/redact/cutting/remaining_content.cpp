/*
 * Writes a content anew after the cuts, in one pass. What stays to be painted or shown goes to
 * `out_`; whatever stands between is gathered in `steps_`, and write_steps() puts it out ahead of
 * the next thing that stays, shortened if `is_cut_` tells that something went. `next_text_` moves
 * through the painting's texts in step with the operations, so the painting has to be read from
 * this same content. Before that, fonts of cut texts that state no widths get them.
 */
#include "remaining_content.h"

#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "base/word_list.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "steps.h"

namespace orvan::redact {

namespace {

using pdfobj::GraphicsState;
using pdfobj::Operation;
using pdfobj::PaintedText;
using pdfobj::TextElement;

class RemainingContent {
  public:
    RemainingContent(std::string_view content, const pdfobj::PagePainting& painting,
                     const ContentCuts& cuts)
        : content_(content), painting_(painting), cuts_(cuts) {}

    std::string write() {
        pdfobj::for_each_operation(content_, [this](const Operation& operation) {
            visit(operation);
            return true;
        });
        // What is left at the end leads to nothing more, so after a cut last() can also leave out
        // settings, movements and paths.
        return std::move(out_) + (is_cut_ ? steps_.last() : steps_.as_written());
    }

  private:
    void visit(const Operation& operation) {
        const std::string_view name = operation.name;
        if (has_word("Tj TJ ' \"", name)) return show(operation);
        if (pdfobj::ends_path(name) || has_word("Do sh BI", name)) return paint(operation);
        if (has_word("BT Td TD Tm T*", name)) return move(operation);
        if (name == "MP" || name == "DP") return;
        // The replacement is filed under the name of the operation that it replaces, so Steps
        // sorts it as the same kind.
        if (const auto mark = cuts_.settings.find(operation.begin); mark != cuts_.settings.end()) {
            return steps_.add(operation, mark->second);
        }
        steps_.add(operation, text_of(operation));
        if (name == "ET") end_text();
    }

    void move(const Operation& operation) {
        const bool is_absolute = operation.name == "BT" || operation.name == "Tm";
        if (operation.name == "BT") in_text_ = true;
        // "BT" and "Tm" set the line's place outright. The other movements count from it, and if
        // the last "Tm" written here put it elsewhere, they would lead astray; then the next text
        // gets a "Tm" of its own.
        if (is_absolute) line_differs_ = false;
        is_cut_ |= line_differs_;
        end_gap();
        steps_.add(operation, text_of(operation));
    }

    void paint(const Operation& operation) {
        const auto cut = cuts_.shapes.find(operation.begin);
        if (cut == cuts_.shapes.end()) {
            // An "n" paints nothing but may complete a clip, so it waits among the steps.
            if (operation.name == "n") return steps_.end_path();
            write_steps();
            out_ += text_of(operation) + '\n';
            return;
        }
        steps_.drop_path();
        is_cut_ = true;
        if (!cut->second.painting.empty()) {
            write_steps();
            out_ += cut->second.painting;
        }
        if (!cut->second.clip.empty()) steps_.add_clip(cut->second.clip);
    }

    void show(const Operation& operation) {
        const bool breaks_line = operation.name == "'" || operation.name == "\"";
        if (breaks_line) {
            is_cut_ |= line_differs_;
            end_gap();
        }
        // Operations without letters have no entry among the painted texts, so the two lists are
        // matched by where the operation begins.
        const bool has_letters = next_text_ < painting_.texts.size() &&
                                 painting_.texts[next_text_].begin == operation.begin;
        const std::string_view operand =
            operation.operands.empty() ? std::string_view() : operation.operands.back();
        if (!has_letters && !pdfobj::string_operand(operand).empty()) {
            return;  // no font was set: no viewer shows it
        }
        const std::size_t index = next_text_;
        next_text_ += has_letters;
        const auto cut = cuts_.texts.find(index);
        const bool stays = !has_letters || cut == cuts_.texts.end();
        if (stays && !is_cut_) {
            if (!has_letters) return steps_.add(operation, text_of(operation));
            write_steps();
            out_ += text_of(operation) + '\n';
            // Render modes from 4 up add the letters to the clip. end_text() needs to know whether
            // any of these stay.
            clips_ |= painting_.texts[index].state->render_mode >= 4;
            has_moved_ = false;
            return;
        }
        // The text may be written with "Tj" or "TJ" instead, so the spacing and the line break
        // that ' and " bring along become steps of their own.
        steps_.add_settings_of(operation);
        if (breaks_line) steps_.add_line_break();
        if (!has_letters) {
            steps_.add(operation, text_of(operation));
            has_moved_ = true;  // by a gap of its own
            return;
        }
        show_remaining(painting_.texts[index], stays ? std::nullopt : std::optional(cut->second));
    }

    // None: all of them remain.
    void show_remaining(const PaintedText& text, std::optional<std::vector<TextElement>> elements) {
        const GraphicsState& state = *text.state;
        clipped_ |= state.render_mode >= 4;
        // The whole text goes: nothing is written, and the next one makes up for its advance.
        if (elements && elements->empty()) {
            gap_ += text.advance;
            is_cut_ = true;
            return;
        }
        clips_ |= state.render_mode >= 4;
        double lead = 0;
        if (elements) {
            // This needs a letter in the list. cut_texts() keeps to that, as its lists end with a
            // letter unless they are empty.
            while (!elements->front().is_letter) {
                lead += advance_of(elements->front(), state);
                elements->erase(elements->begin());
            }
        }
        is_cut_ |= has_moved_ && lead != 0;
        // Read before write_steps(), which may reset `is_cut_`.
        const bool is_led = is_cut_;
        write_steps();
        // Shortened steps have lost their movements, so the text is led by a matrix that holds the
        // lead too. A text that goes on where the last one ended needs just the distance.
        if (is_led && has_moved_) {
            const Matrix place = moved_along(lead, state).then(text.matrix);
            const std::string operands = pdfobj::matrix_operands(place);
            out_ += operands + "Tm\n";
            line_differs_ = operands != pdfobj::matrix_operands(text.line);
        } else {
            skip(gap_ + lead, state);
        }
        out_ += elements ? show_operation(*elements, state.font->code_size())
                         : std::string(text.operand) +
                               (text.operand.starts_with('[') ? " TJ\n" : " Tj\n");
        // What the letters cut off the end took up. With an advance of 30, a lead of 4 and 20 for
        // what stays, 6 are left for the next text to skip. Tiny remainders of the arithmetic do
        // not count as a cut.
        gap_ = elements ? text.advance - lead - advance_of(*elements, state) : 0;
        is_cut_ = std::abs(gap_) > 1e-6;
        has_moved_ = false;
    }

    void end_text() {
        // The "ET" is already among the steps, so the clip comes to stand behind it: paths are not
        // allowed within a text object.
        in_text_ = false;
        // Where nothing is left to be seen through, viewers would show everything.
        if (clipped_ && !clips_) steps_.add_clip("0 0 0 0 re W n");
        clips_ = clipped_ = false;
    }

    void end_gap() {
        has_moved_ = true;
        gap_ = 0;
    }

    // Without comments, and without texts where none belongs: viewers pass them over.
    std::string text_of(const Operation& operation) const {
        if (operation.name == "BI") {
            return std::string(operation.written_in(content_));
        }
        std::string text;
        for (const std::string_view operand : operation.operands) {
            // A '<' opens a dictionary as well as a hexadecimal string, so "BDC" has to be listed
            // or it would lose its properties.
            const bool is_text = operand.front() == '(' || operand.front() == '<';
            if (!is_text || has_word("Tj TJ ' \" BDC", operation.name))
                text += std::string(operand) + ' ';
        }
        return text += operation.name;
    }

    void write_steps() {
        out_ += is_cut_ ? steps_.shortened() : steps_.as_written();
        steps_.clear();
        // A text that comes behind something else still has to be led to its place.
        is_cut_ = is_cut_ && in_text_;
    }
    void skip(double distance, const GraphicsState& state) {
        // Numbers in "TJ" are thousandths that pull back, hence the minus: a distance of 5 with a
        // unit of 10 gives "[-500] TJ". Adding 0.0 turns a negative zero into a plain one.
        const double unit = em_of(state);
        if (std::abs(distance) < 1e-6 || unit == 0) return;
        out_ += "[" + pdf_real(std::round(-distance * 1e6 / unit) / 1000 + 0.0) + "] TJ\n";
    }

    std::string_view content_;
    const pdfobj::PagePainting& painting_;
    const ContentCuts& cuts_;
    std::string out_;
    Steps steps_;          // since the last thing that stayed
    bool is_cut_ = false;  // something has gone since then
    std::size_t next_text_ = 0;

    bool in_text_ = false;
    bool has_moved_ = false;                // the next text does not begin where the last one ended
    double gap_ = 0;                        // of what has gone since then, in text space
    bool line_differs_ = false;             // from the one that the next movement counts on
    bool clips_ = false, clipped_ = false;  // letters of this text object do, or did before the cut
};

// Viewers bring their own widths where a font states none, and what follows a gap has to stay where
// people see it.
void state_widths(QPDFObjectHandle font, pdfobj::FontTable& fonts) {
    const auto has = [&](const char* key) { return font.hasKey(key); };
    // Composite fonts have their widths in the descendants, and fonts with /CharProcs measure in a
    // space of their own.
    if (!font.isDictionary() || has("/Widths") || has("/DescendantFonts") || has("/CharProcs"))
        return;
    const auto codes = fonts.read(font);
    QPDFObjectHandle widths = QPDFObjectHandle::newArray();
    for (std::uint32_t code = 0; code < 256; ++code)  // some viewers cut fractions off
        widths.appendItem(QPDFObjectHandle::newInteger(std::lround(codes->width(code) * 1000)));
    font.replaceKey("/Widths", widths);
    font.replaceKey("/FirstChar", QPDFObjectHandle::newInteger(0));
    font.replaceKey("/LastChar", QPDFObjectHandle::newInteger(255));
}

}  // namespace

std::string remaining_content(QPDFObjectHandle holder, std::string_view content,
                              const pdfobj::PagePainting& painting, const ContentCuts& cuts,
                              pdfobj::FontTable& fonts) {
    QPDFObjectHandle resources = pdfobj::inherited(holder, "/Resources");
    // The keys of `cuts.texts` must be valid indices into `painting.texts`; nothing checks them
    // here.
    for (const auto& [text, elements] : cuts.texts)
        state_widths(pdfobj::resource(resources, "/Font", painting.texts[text].state->font_name),
                     fonts);
    return RemainingContent(content, painting, cuts).write();
}

}  // namespace orvan::redact
