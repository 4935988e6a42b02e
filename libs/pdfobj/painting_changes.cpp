/*
 * Gathers changes to the texts, shapes and clips of one page and writes the page's content anew
 * with them. Changes are kept by index into the painting until content() runs: it completes them,
 * so that texts sharing an operation are written together, and turns them into replacements for
 * ranges of the old content. Last it copies the old content and puts the replacements in by their
 * place. A changed operation sets what it needs and then restores the state and position that the
 * rest of the page counts on, so that what follows can stay as it is.
 */
#include "painting_changes.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "base/numbers.h"
#include "operand.h"
#include "page_tree.h"
#include "resources.h"
#include "text_string.h"

namespace orvan::pdfobj {

namespace {

// What a sequence reads as, whatever its letters say.
constexpr const char* said_key = "/ActualText";

std::string numbers(std::initializer_list<double> values) {
    std::string out;
    for (const double value : values)
        out += pdf_real(value) + ' ';
    return out;
}

std::string matrix_text(const Matrix& m) {
    return numbers({m.a, m.b, m.c, m.d, m.e, m.f});
}

double rounded(double length) {
    return std::round(length * 1e5) / 1e5 + 0.0;  // no "-0"
}

// Factors keep nine decimals and shifts five, because a factor's error grows with the coordinate:
// five decimals could put a point at 1000 off by 0.005.
std::string placing(const Matrix& m) {
    const auto factor = [](double value) { return std::round(value * 1e9) / 1e9 + 0.0; };
    return numbers(
               {factor(m.a), factor(m.b), factor(m.c), factor(m.d), rounded(m.e), rounded(m.f)}) +
           "cm ";
}

Matrix inverted(const Matrix& matrix) {
    const std::optional<Matrix> inverse = inverse_of(matrix);
    if (!inverse) throw PdfError(PdfError::Kind::Unsupported, "the text is flat");
    return *inverse;
}

bool is_identity(const Matrix& m) {
    return m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1 && m.e == 0 && m.f == 0;
}

// The space goes first, since setting a space also resets the colour. `none` is for a state in
// which nothing was set, and has to be what a page starts with.
std::string colour_text(std::string_view space, std::string_view colour, const char* none) {
    if (space.empty() && colour.empty()) return none;
    return std::string(space) + '\n' + std::string(colour) + '\n';
}

std::string font_text(std::string_view name, double size) {
    return std::string(name) + ' ' + numbers({size}) + "Tf\n";
}

// One that builds a path, in another place and size.
std::string placed(const Operation& operation, const Matrix& place) {
    std::string out;
    const std::vector<std::string_view>& values = operation.operands;
    for (std::size_t i = 0; i + 1 < values.size(); i += 2) {
        // The second pair of a "re" is width and height, which scale but do not shift. With a = 2,
        // d = 1, e = 10 and the rest 0, the operands 1 2 3 4 become 12 2 6 4.
        const bool is_size = operation.name == "re" && i == 2;
        const Point given{number_operand(values[i]), number_operand(values[i + 1])};
        const Point point = place.apply(given);
        out += is_size ? numbers({given.x * place.a, given.y * place.d})
                       : numbers({rounded(point.x), rounded(point.y)});
    }
    return out + std::string(operation.name) + '\n';
}

// The drawing with its path in another place and size. Unlike under another matrix, its lines stay
// as wide as they were.
std::string with_path_placed(std::string_view drawing, const Matrix& place) {
    std::string out;
    for_each_operation(drawing, [&](const Operation& operation) {
        out += builds_path(operation.name) ? placed(operation, place)
                                           : std::string(operation.written_in(drawing)) + '\n';
        return true;
    });
    return out;
}

// Switches to the changed state, and back to what the rest of the page counts on.
struct Settings {
    std::string set;
    std::string restore;
};

Settings settings_of(const GraphicsState& state, const TextChange& change) {
    Settings settings;
    if (change.font || change.font_size) {
        // One that came with other settings has no name, and comes back with them.
        if (state.font_name.empty() && !change.font) {
            throw PdfError(PdfError::Kind::Unsupported, "the font has no name");
        }
        settings.set += font_text(change.font ? change.font_name : state.font_name,
                                  change.font_size.value_or(state.font_size));
        if (!state.font_name.empty()) {
            settings.restore += font_text(state.font_name, state.font_size);
        } else {
            // The font was set by a "gs", so these are repeated to bring it back.
            for (const std::string_view setting : state.settings)
                settings.restore += std::string(setting) + '\n';
        }
    }
    // Nothing is written when the value stays the same. Past this test change.char_spacing holds a
    // value, since without one both sides would be equal.
    if (change.char_spacing.value_or(state.char_spacing) != state.char_spacing) {
        settings.set += numbers({*change.char_spacing}) + "Tc\n";
        settings.restore += numbers({state.char_spacing}) + "Tc\n";
    }
    if (change.word_spacing.value_or(state.word_spacing) != state.word_spacing) {
        settings.set += numbers({*change.word_spacing}) + "Tw\n";
        settings.restore += numbers({state.word_spacing}) + "Tw\n";
    }
    if (!change.fill.empty()) {
        settings.set += change.fill + '\n';
        settings.restore += colour_text(state.fill_space, state.fill, "0 g\n");
    }
    if (!change.stroke.empty()) {
        settings.set += change.stroke + '\n';
        settings.restore += colour_text(state.stroke_space, state.stroke, "0 G\n");
    }
    if (!change.transparency.empty()) {
        settings.set += change.transparency + '\n';
        settings.restore += change.former_transparency + '\n';
    }
    if (change.line_width) {
        settings.set += numbers({*change.line_width}) + "w\n";
        settings.restore +=
            state.line_width.empty() ? "1 w\n" : std::string(state.line_width) + '\n';
    }
    if (change.render_mode) {
        settings.set += std::to_string(*change.render_mode) + " Tr\n";
        settings.restore += std::to_string(state.render_mode) + " Tr\n";
    }
    return settings;
}

// Takes over only what affects the codes and the width of a text. Colours and render mode stay the
// old ones, so the result is for measuring, not for painting.
GraphicsState changed_state(const GraphicsState& state, const TextChange& change) {
    GraphicsState changed = state;
    if (change.font) changed.font = change.font;
    changed.font_size = change.font_size.value_or(state.font_size);
    changed.char_spacing = change.char_spacing.value_or(state.char_spacing);
    changed.word_spacing = change.word_spacing.value_or(state.word_spacing);
    return changed;
}

// A gap that leads this far, in text space.
std::string skip(double distance, const GraphicsState& state) {
    if (std::abs(distance) < 1e-6) return {};
    const double unit = state.font_size * state.scale;
    if (unit == 0) throw PdfError(PdfError::Kind::Unsupported, "the text has no size");
    // A number in TJ counts thousandths of the font size and is subtracted, hence the minus: 6
    // units ahead at size 12 and scale 1 give -500.
    return "[" + pdf_real(rounded(-distance * 1000 / unit)) + "] TJ\n";
}

std::vector<TextElement> shown_elements(const PaintedText& text, const TextChange& change) {
    return change.elements ? *change.elements : text_elements(text.operand, *text.state->font);
}

// From where the text stands.
std::string shown(const PaintedText& text, const TextChange& change) {
    const Settings settings = settings_of(*text.state, change);
    const std::size_t code_size = changed_state(*text.state, change).font->code_size();
    // An operand that stays is copied as it was written. It gets Tj or TJ even if it came with '
    // or ", because change_texts has already written what else those do.
    return settings.set +
           (change.elements
                ? show_operation(*change.elements, code_size)
                : std::string(text.operand) + (text.operand.starts_with('[') ? " TJ\n" : " Tj\n")) +
           settings.restore;
}

// Going there and back to where the line begins leaves the lines below where they are to the last
// digit.
std::string shown_elsewhere(const PaintedText& text, const TextChange& change, const Matrix& from) {
    const Matrix& page = text.state->matrix;
    // Placements act on the page, so the text goes from its own space to user space, on to the
    // page, through the change and back to user space, which is what Tm needs.
    const Matrix placed = from.then(page).then(change.placement).then(inverted(page));
    // With an unscaled line at 72 700 and an identity page matrix, moving a text at the line's
    // start by 10 and -5 gives "10 -5 Td" before it and "-10 5 Td" behind it. Both use the same
    // rounded values, so they cancel.
    const Point move = inverted(text.line).apply({placed.e, placed.f});
    const double x = rounded(move.x);
    const double y = rounded(move.y);
    const bool only_moves = std::abs(placed.a - text.line.a) + std::abs(placed.b - text.line.b) +
                                std::abs(placed.c - text.line.c) +
                                std::abs(placed.d - text.line.d) <
                            1e-9;
    // Td can only shift; a change of size, turn or slant takes a Tm, and a second one to set the
    // line again. Writing 0 - x instead of -x keeps a zero from becoming "-0".
    return (only_moves ? numbers({x, y}) + "Td\n" : matrix_text(placed) + "Tm\n") +
           shown(text, change) +
           (only_moves ? numbers({0 - x, 0 - y}) + "Td\n" : matrix_text(text.line) + "Tm\n");
}

// Of a sequence that holds this text alone. Empty when nobody knows.
std::string said_now(const std::string& former, const TextChange& change,
                     const std::vector<NewText>& new_texts) {
    std::string before, behind;
    for (const NewText& added : new_texts) {
        if (added.change.reads_as.empty()) return {};
        (added.is_before ? before : behind) += added.change.reads_as;
    }
    return before + (change.elements ? change.reads_as : former) + behind;
}

}  // namespace

// All that one operation shows.
void PaintingChanges::change_texts(const std::vector<ChangedText>& texts) {
    // `texts` must not be empty and has to hold every text of the operation in order, because the
    // whole operation is replaced by what is written here.
    const PaintedText& first = texts.front().text;
    const PaintedText& last = texts.back().text;
    const GraphicsState& state = *first.state;
    if (first.clips) {
        throw PdfError(PdfError::Kind::Unsupported, "the letters clip what follows");
    }
    if (!state.font->is_known() && last.is_followed) {
        throw PdfError(PdfError::Kind::Unsupported, "nobody knows where the text ends");
    }
    std::string out;
    // What the operation does besides showing.
    if (first.name == "\"") {
        // The state is the one after the operation's own settings, so these are the values that
        // came with the string. They stay in force for later texts.
        out += numbers({state.word_spacing}) + "Tw " + numbers({state.char_spacing}) + "Tc ";
    }
    if (first.name == "'" || first.name == "\"") out += "T*\n";

    // In text space, from where the line begins.
    const auto begin_of = [](const PaintedText& text) {
        return inverted(text.line).apply({text.matrix.e, text.matrix.f}).x;
    };
    bool is_at_line = false;  // and not where the text begins or ends
    const auto add = [&](const PaintedText& text, std::uint64_t id, const TextChange& change,
                         const Matrix& from) {
        out += "/Span <</" + std::string(new_text_key) + " (" + std::to_string(id) + ")>> BDC\n" +
               shown_elsewhere(text, change, from) + "EMC\n";
        is_at_line = true;
    };
    const auto add_beside = [&](const ChangedText& changed, bool is_before) {
        // A new text starts from the matrix of the text that it is like, but is written in the
        // state and line of the one it stands beside.
        for (const NewText& added : changed.beside) {
            if (added.is_before == is_before)
                add(changed.text, added.id, added.change, painting_.texts[added.like].matrix);
        }
    };
    bool has_new_letters = false;
    for (const ChangedText& changed : texts) {
        const auto& [text, change, beside] = changed;
        add_beside(changed, true);
        if (text.new_id) {
            add(text, *text.new_id, change, text.matrix);
        } else if (&text == &first && is_identity(change.placement)) {
            // New texts before it have led back to the line's beginning, so a gap leads on to
            // where this text begins.
            if (is_at_line) out += skip(begin_of(text), state);
            is_at_line = false;
            out += shown(text, change);
        } else {
            out += shown_elsewhere(text, change, text.matrix);
            is_at_line = true;
        }
        add_beside(changed, false);
        has_new_letters |= change.elements || !beside.empty();
    }
    // The next text has no position of its own, so the old end has to be reached: by the full way
    // from the line's beginning, otherwise by the difference. An old advance of 30 and a new one
    // of 24 leave 6, which at size 12 and scale 1 is a gap of -500.
    if (last.is_followed) {
        const TextChange& change = texts.back().change;
        out += is_at_line ? skip(begin_of(last) + last.advance, state)
                          : skip(last.advance - advance_of(shown_elements(last, change),
                                                           changed_state(state, change)),
                                 state);
    }
    replace(first.begin, first.end, std::move(out));
    if (has_new_letters) renew_said_texts(texts);
}

QPDFObjectHandle PaintingChanges::properties_of(const Mark& mark) const {
    if (mark.properties.empty()) return QPDFObjectHandle::newNull();
    return mark.properties.starts_with('/')
               ? resource(inherited(page_, "/Resources"), "/Properties", mark.properties)
               : QPDFObjectHandle::parse(std::string(mark.properties));
}

// Whether the sequence has no other text.
bool PaintingChanges::holds_only(int mark, const PaintedText& text) const {
    const auto holds = [&](std::size_t other) {
        int around = other < painting_.texts.size() ? painting_.texts[other].mark : -1;
        // Climbs to the level of `mark`. This relies on a parent having a lower index than what it
        // encloses.
        while (around > mark)
            around = painting_.marks[static_cast<std::size_t>(around)].parent;
        return around == mark;
    };
    // `text` has to be the element of painting_.texts itself, since its address gives the index.
    // For index 0 the one before wraps to the largest number, which the size test above turns into
    // no mark.
    const auto index = static_cast<std::size_t>(&text - painting_.texts.data());
    // The neighbours are enough, as the texts in one sequence follow each other. Parts of the same
    // operation count as other texts.
    return !holds(index - 1) && !holds(index + 1);
}

// What is said in place of the letters would go on telling what they said before.
void PaintingChanges::renew_said_texts(const std::vector<ChangedText>& texts) {
    const auto& [text, change, beside] = texts.front();
    for (int index = text.mark; index >= 0;
         index = painting_.marks[static_cast<std::size_t>(index)].parent) {
        const Mark& mark = painting_.marks[static_cast<std::size_t>(index)];
        QPDFObjectHandle properties = properties_of(mark);
        if (!properties.isDictionary() || replacements_.contains(mark.begin)) continue;
        QPDFObjectHandle number = properties.getKey("/MCID");
        if (number.isInteger()) structure_.drop_replacement_text(number.getIntValueAsInt());
        QPDFObjectHandle former = properties.getKey(said_key);
        if (former.isNull()) continue;
        // A named dictionary may serve other sequences too, so a copy is changed.
        properties = properties.shallowCopy();
        properties.removeKey(said_key);
        // Only when this text is alone in the sequence can the new reading be put together;
        // otherwise the entry goes, and readers are left with the letters.
        const std::string said = former.isString() && holds_only(index, text)
                                     ? said_now(former.getUTF8Value(), change, beside)
                                     : std::string();
        if (!said.empty()) properties.replaceKey(said_key, text_object(said));
        // Some readers look for it only where it stood.
        replace(
            mark.begin, mark.end,
            std::string(mark.tag) + ' ' +
                (mark.properties.starts_with('/') ? add_resource(page_, "/Properties", properties)
                                                  : properties.unparse()) +
                " BDC\n");
    }
}

void PaintingChanges::place_shape(std::size_t index, const std::vector<Matrix>& places) {
    // A shape that was placed before has each former place combined with each new one. Two copies
    // placed three ways give six, and an empty list, which stands for removal, stays empty.
    const auto [known, is_new] = shape_places_.try_emplace(index, places);
    if (is_new) return;
    std::vector<Matrix> all;
    for (const Matrix& former : known->second) {
        for (const Matrix& place : places)
            all.push_back(added(former, place));
    }
    known->second = std::move(all);
}

void PaintingChanges::move_shape(const PaintedShape& shape, const std::vector<Matrix>& places) {
    const std::string drawing(content_.substr(shape.begin, shape.end - shape.begin));
    const auto from_user_space = [&](const Matrix& place) {
        return shape.matrix.then(place).then(inverted(shape.matrix));
    };
    // A text inside may get a replacement of its own, and replacements must not overlap, so only
    // the single path operations are rewritten here. With no place or several, the shape stays as
    // it is.
    if (holds_text(shape)) {
        if (places.size() != 1) return;
        const Matrix moved = from_user_space(places[0]);
        return change_path(shape, [&](const Operation& part) { return placed(part, moved); });
    }
    std::string out;
    // A figure is painted by an operation further on, and "q" or "cm" may not stand within a path,
    // so its coordinates are rewritten instead.
    if (shape.is_figure) {
        for (const Matrix& place : places)
            out += with_path_placed(drawing, from_user_space(place));
        return replace(shape.begin, shape.end, out);
    }
    // A "Q" would end the clip along with the matrix, so a second "cm" undoes the first.
    if (shape.clips) {
        // What follows is cut off along it, and has to find the state that it counts on.
        if (places.size() != 1) return;
        replace(shape.begin, shape.end,
                placing(from_user_space(places[0])) + drawing + '\n' +
                    placing(from_user_space(inverted(places[0]))));
        return;
    }
    // A path stays one object, as the texts behind it are known by their numbers. A line without
    // length shows nothing.
    const bool is_path = shape.name != "Do" && shape.name != "BI" && shape.name != "sh";
    if (is_path && places.size() != 1) {
        const std::string_view building =
            std::string_view(drawing).substr(0, shape.paint - shape.begin);
        out = "q ";
        for (const Matrix& place : places)
            out += with_path_placed(building, from_user_space(place));
        // The paths for all places are painted by one operation. Without places, "0 J" matters:
        // round caps would show a dot even for a line without length.
        out += places.empty() ? "0 J 0 0 m 0 0 l S" : drawing.substr(building.size());
        return replace(shape.begin, shape.end, out + "\nQ\n" + settings_in(shape));
    }
    for (const Matrix& place : places) {
        const Matrix moved = from_user_space(place);
        const bool is_upright = std::abs(moved.b) < 1e-9 && std::abs(moved.c) < 1e-9;
        const bool is_resized = std::abs(moved.a - 1) > 1e-9 || std::abs(moved.d - 1) > 1e-9;
        // Under a "cm" that doubles sizes a line of width 1 becomes 2 wide; rewritten coordinates
        // leave it at 1. This is kept to upright moves, since a "re" cannot express a turn.
        const bool keeps_lines = shape.line_width > 0 && is_upright && is_resized;
        out += "q " + (keeps_lines ? with_path_placed(drawing, moved) : placing(moved) + drawing) +
               "\nQ\n";
    }
    // The "Q" has dropped the settings made within the path, so they are repeated behind it.
    replace(shape.begin, shape.end, out + settings_in(shape));
}

// Some programs show text in the middle of a path, though they should not: it may change as well.
bool PaintingChanges::holds_text(const PaintedShape& shape) const {
    const auto next =
        std::ranges::lower_bound(painting_.texts, shape.begin, {}, &PaintedText::begin);
    return next != painting_.texts.end() && next->begin < shape.end;
}

// Writes what builds the path anew, and leaves all between as it is.
void PaintingChanges::change_path(const PaintedShape& shape,
                                  const std::function<std::string(const Operation&)>& changed) {
    for_each_operation(content_.substr(shape.begin, shape.paint - shape.begin),
                       [&](const Operation& operation) {
                           // Offsets count from the shape's begin, which is added to get places in
                           // the content. The painting operation lies behind the range and is
                           // kept.
                           if (builds_path(operation.name))
                               replace(shape.begin + operation.begin, shape.begin + operation.end,
                                       changed(operation));
                           return true;
                       });
}

// Some programs set a colour in the middle of a path, and later ones count on it.
std::string PaintingChanges::settings_in(const PaintedShape& shape) const {
    const std::string_view text = content_.substr(shape.begin, shape.paint - shape.begin);
    std::string settings;
    for_each_operation(text, [&](const Operation& operation) {
        if (builds_path(operation.name)) return true;
        settings += std::string(operation.written_in(text)) + '\n';
        return true;
    });
    return settings;
}

// Font, size and spacings are left out, as new_texts_beside can set them for a single text.
// Colours, page matrix, visible area and the marks around have to match.
bool PaintingChanges::are_painted_alike(std::size_t one, std::size_t other) const {
    const PaintedText &a = painting_.texts[one], &b = painting_.texts[other];
    const auto mark_of = [&](const PaintedText& text) {
        int mark = text.mark;
        for (; mark >= 0; mark = painting_.marks[static_cast<std::size_t>(mark)].parent) {
            const Mark& around = painting_.marks[static_cast<std::size_t>(mark)];
            // A plain /Span is passed over, so it does not set two texts apart. One with
            // /ActualText does, because it speaks for its letters.
            if (around.tag != "/Span") break;
            QPDFObjectHandle properties = properties_of(around);
            if (properties.isDictionary() && properties.hasKey(said_key)) break;
        }
        return mark;
    };
    const auto look_of = [](const PaintedText& text) {
        const GraphicsState& s = *text.state;
        const Matrix& m = s.matrix;
        return std::tie(m.a, m.b, m.c, m.d, m.e, m.f, s.seen, s.scale, s.rise, s.render_mode,
                        s.fill_space, s.fill, s.stroke_space, s.stroke, s.line_width, s.settings);
    };
    return look_of(a) == look_of(b) && mark_of(a) == mark_of(b);
}

TextChange PaintingChanges::shifted(std::size_t index, TextChange change) const {
    const auto shift = text_shifts_.find(index);
    if (shift != text_shifts_.end()) {
        change.placement = change.placement.then({1, 0, 0, 1, shift->second.x, shift->second.y});
    }
    return change;
}

std::vector<NewText> PaintingChanges::new_texts_beside(std::size_t index) const {
    const auto added = new_texts_.find(index);
    if (added == new_texts_.end()) return {};
    std::vector<NewText> beside = added->second;
    for (NewText& text : beside) {
        text.change = shifted(text.like, std::move(text.change));
        const GraphicsState& state = *painting_.texts[text.like].state;
        // The new text is written in the state of the text at `index`. If it is like another one,
        // it brings that one's font, size and spacings along, unless its change sets them.
        if (text.like == index) continue;
        if (!text.change.font) {
            text.change.font = state.font;
            text.change.font_name = state.font_name;
        }
        if (!text.change.font_size) text.change.font_size = state.font_size;
        if (!text.change.char_spacing) text.change.char_spacing = state.char_spacing;
        if (!text.change.word_spacing) text.change.word_spacing = state.word_spacing;
    }
    return beside;
}

std::string PaintingChanges::content() {
    if (!painting_.is_whole) throw PdfError(PdfError::Kind::Damaged, "the content breaks off");
    // Shifted texts and those with new neighbours get an empty change, so that the loops below
    // reach them.
    for (const auto& [index, shift] : text_shifts_)
        texts_.try_emplace(index);
    for (const auto& [index, added] : new_texts_)
        texts_.try_emplace(index);
    const auto share_operation = [&](std::size_t one, std::size_t other) {
        return other < painting_.texts.size() &&
               painting_.texts[one].begin == painting_.texts[other].begin;
    };
    // An operation is replaced whole, so all its texts have to take part. If 4, 5 and 6 share one
    // and only 4 is changed, 4 adds 5, which the running loop then reaches and which adds 6. This
    // needs an ordered container that may grow while it is walked.
    for (const auto& [index, change] : texts_) {
        for (std::size_t i = index; i > 0 && share_operation(index, i - 1); --i)
            texts_.try_emplace(i - 1);
        if (share_operation(index, index + 1)) texts_.try_emplace(index + 1);
    }
    std::vector<ChangedText> changed;
    for (const auto& [index, change] : texts_) {
        changed.push_back(
            {painting_.texts[index], shifted(index, change), new_texts_beside(index)});
        if (share_operation(index, index + 1)) continue;
        change_texts(changed);
        changed.clear();
    }
    for (const auto& [index, places] : shape_places_)
        move_shape(painting_.shapes[index], places);
    for (const auto& [index, place] : clip_places_)
        move_shape(painting_.clips[index], {place});
    std::string out;
    std::size_t copied = 0;
    // The ranges have to come in order and must not overlap, as begin - copied has no sign.
    for (const auto& [begin, replacement] : replacements_) {
        out += content_.substr(copied, begin - copied);
        out += '\n';  // what stands before may have needed no space: "Tf[(a)] TJ"
        out += replacement.text;
        copied = replacement.end;
    }
    out += content_.substr(copied);
    return out;
}

}  // namespace orvan::pdfobj
