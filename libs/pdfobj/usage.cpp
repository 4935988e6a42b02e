/*
 * Walks through what pages draw and records which fonts, codes and images are used, and how large
 * the images get. add_page() hands the page's content to read_content(), which passes operations
 * on to draw(), show_text() or use_pattern(); forms lead back to it through read_form(). Where
 * content cannot be followed, add_unclear() takes everything that its resources reach as used. The
 * sets of what was read and the bytes left are shared by all pages of a survey. add_rest() belongs
 * after the last page, because it takes streams that were not followed until then as unclear.
 */
#include "usage.h"

#include <algorithm>
#include <cmath>

#include "content_stream.h"
#include "fonts/font_codes.h"
#include "fonts/font_widths.h"
#include "operand.h"
#include "page_tree.h"
#include "resources.h"
#include "stream_data.h"
#include "structure/dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

// Forms nested deeper are not read; their resources count as used instead.
constexpr int most_nested = 30;

std::uint32_t number_of_object(QPDFObjectHandle object) {
    return id_of(object).number;
}

// Does nothing for what is no dictionary, so that callers can pass entries that may be missing.
template <typename Visit>
void for_each_entry(QPDFObjectHandle dictionary, const Visit& visit) {
    if (!dictionary.isDictionary()) return;
    for (const auto& [key, value] : dictionary.getDictAsMap())
        visit(value);
}

bool has_alphabet(QPDFObjectHandle font) {
    const FontCodes codes(font, [](const std::string&, char32_t) { return 0.5; });
    // One missing letter decides; capitals and digits are not asked for.
    for (char32_t letter = 'a'; letter <= 'z'; ++letter)
        if (!codes.code_of(std::u32string(1, letter))) return false;
    return true;
}

}  // namespace

// What the names in a content stream mean.
struct UsageSurvey::Scope {
    QPDFObjectHandle resources;
    // Where viewers look for what is not among them: of the page, or of the form that draws this.
    QPDFObjectHandle of_page, of_drawer;
    // A form without resources of its own keeps the owner of its drawer, so what is noted falls on
    // the object that really holds the names.
    std::uint32_t owner;  // the page or form that the resources belong to
    std::uint32_t page;
    int depth = 0;
};

// What q saves and Q brings back, as far as it matters here. A form begins with a copy of its
// drawer's, font included.
struct UsageSurvey::State {
    Matrix matrix;
    QPDFObjectHandle font = QPDFObjectHandle::newNull();
    bool is_spaced = false;  // between words
};

// The first of the three keys that holds a stream wins. Null when no font program is embedded.
QPDFObjectHandle font_file(QPDFObjectHandle font) {
    QPDFObjectHandle descriptor = entry_of(describing_part(font), "/FontDescriptor");
    for (const char* key : {"/FontFile", "/FontFile2", "/FontFile3"}) {
        QPDFObjectHandle program = entry_of(descriptor, key);
        if (program.isStream()) return program;
    }
    return QPDFObjectHandle::newNull();
}

void Usage::merge(const Usage& other) {
    for (const auto& [number, image] : other.images) {
        Image& own = images[number];
        // Width and height grow apart from each other: 200 by 10 and 50 by 100 give 200 by 100.
        own.largest.width = std::max(own.largest.width, image.largest.width);
        own.largest.height = std::max(own.largest.height, image.largest.height);
        own.unclear |= image.unclear;
    }
    for (const auto& [number, font_codes] : other.codes) {
        std::vector<bool>& own = codes[number];
        // Grown first, since the lists may differ in length and one that is new here is empty.
        // Codes already set stay set.
        own.resize(std::max(own.size(), font_codes.size()));
        for (std::size_t i = 0; i < font_codes.size(); ++i) {
            if (font_codes[i]) own[i] = true;
        }
    }
    whole_fonts.insert(other.whole_fonts.begin(), other.whole_fonts.end());
    whole_font_files.insert(other.whole_font_files.begin(), other.whole_font_files.end());
    followed.insert(other.followed.begin(), other.followed.end());
}

void UsageSurvey::add_page(QPDFObjectHandle page, std::size_t most_read) {
    // With a unit of 2, an image drawn 100 wide counts as 200; a missing entry counts as 1.
    const double unit = number_of(page.getKey("/UserUnit")).value_or(1);
    // Damaged files have pages that are no objects of their own.
    const std::uint32_t owner =
        page.isIndirect() ? number_of_object(page) : --pages_without_number_;
    QPDFObjectHandle resources = inherited(page, "/Resources");
    // For a page all three lists are the same, and it is its own owner.
    const Scope scope{resources, resources, resources, owner, owner};
    const State start{{unit, 0, 0, unit, 0, 0}};
    const PageContent content = page_content(page, most_read);
    read_content(content.text, content.whole, scope, start, content.streams);
    QPDFObjectHandle annotations = page.getKey("/Annots");
    if (!annotations.isArray()) return;
    for (QPDFObjectHandle annotation : annotations.getArrayAsVector()) {
        // Annotations begin with the page's first state, not with what its content left behind.
        if (annotation.isDictionary()) read_annotation(annotation, scope, start);
    }
}

// What an operation draws with.
QPDFObjectHandle UsageSurvey::ask(const Operation& operation, const Scope& scope) {
    const std::optional<AskedResource> asked = asked_resource(operation);
    if (!asked) return QPDFObjectHandle::newNull();
    QPDFObjectHandle object = QPDFObjectHandle::newNull();
    // A later list is asked only while nothing has been found.
    for (const QPDFObjectHandle& list : {scope.resources, scope.of_page, scope.of_drawer})
        if (object.isNull()) object = resource(list, asked->group, asked->name);
    if (operation.name == "Tf" && !object.isDictionary())
        usage_.lost_fonts.emplace(scope.owner, name_operand(asked->name));
    follow(object);
    // A direct object has no number to be followed by, so its group and name are noted.
    if (!object.isIndirect())
        usage_.followed_names.emplace(asked->group, name_operand(asked->name));
    // Letters of a Type 3 font are drawings, which may count on the names of whoever shows them.
    if (!entry_of(object, "/CharProcs").isNull()) leave_unread(object, scope);
    return object;
}

// Without resources of its own a drawing uses those of whoever draws it.
void UsageSurvey::leave_unread(QPDFObjectHandle drawing, const Scope& drawer) {
    QPDFObjectHandle entries = entries_of(drawing);
    if (entries.isDictionary() && !entries.getKey("/Resources").isDictionary())
        usage_.unclear.insert(drawer.owner);
}

void UsageSurvey::read_all_of(const Scope& scope) {
    // The page too, since names that the owner lacks are looked up there.
    usage_.unclear.insert({scope.owner, scope.page});
    add_unclear(scope.resources);
}

// `whole` is false when the content was cut short or could not be decoded fully; `streams` tells
// where in it each stream begins, for note_texts().
void UsageSurvey::read_content(std::string_view content, bool whole, const Scope& scope,
                               const State& start, const Streams& streams) {
    // Never becomes empty: Q takes none away when a single state is left, so back() always has
    // one.
    std::vector<State> states{start};
    std::vector<ShownCodes::Place> places;
    const auto note_text = [&](std::string_view operand) {
        const State& state = states.back();
        const std::uint32_t font = number_of_object(state.font);
        if (shown_ == nullptr || !shown_->is_wanted(font)) return;
        // The operand is a view into the content, so its address gives its place.
        const auto begin = static_cast<std::size_t>(operand.data() - content.data());
        places.push_back({begin, begin + operand.size(), font});
        if (state.is_spaced) shown_->add_spaced(font);
    };
    const auto read = [&](const Operation& operation) {
        const auto& [name, operands, begin, end] = operation;
        State& state = states.back();
        // Done for every operation and before the cases below, because it also records what was
        // asked for.
        QPDFObjectHandle asked = ask(operation, scope);
        if (name == "q") {
            constexpr std::size_t most_states = 10'000;
            // Growing may move the states, so `state` must not be used after this.
            if (states.size() < most_states) states.push_back(State(state));
        } else if (name == "Q") {
            if (states.size() > 1) states.pop_back();
        } else if (name == "cm") {
            state.matrix = matrix_operand(operands).then(state.matrix);
        } else if (operands.empty()) {
            // All cases below read an operand; front() and back() count on this check.
            return true;
        } else if (name == "Do") {
            draw(asked, scope, state);
        } else if (name == "Tf") {
            state.font = asked;
        } else if (name == "Tj" || name == "TJ" || name == "'" || name == "\"") {
            // The first operand of this operator sets the word spacing, which also holds for later
            // text. It has to be known before note_text() looks at it.
            if (name == "\"") state.is_spaced = number_operand(operands.front()) != 0;
            show_text(state.font, operands.back());
            note_text(operands.back());
        } else if (name == "Tw") {
            state.is_spaced = number_operand(operands.back()) != 0;
        } else if (name == "scn" || name == "SCN") {
            // A pattern is laid out in the space in which the content began, whatever cm did
            // since; hence `start` and not `state`.
            use_pattern(asked, scope, start);
        } else if (name == "gs") {
            // An array of font and size, which sets the font as Tf does.
            QPDFObjectHandle font = entry_of(asked, "/Font");
            if (font.isArray() && font.getArrayNItems() > 0) {
                state.font = font.getArrayItem(0);
                follow(state.font);
            }
            // The mask's form is placed by the matrix in force at this moment.
            draw(entry_of(entry_of(asked, "/SMask"), "/G"), scope, state);
        }
        return true;
    };
    whole &= for_each_operation(content, read);
    // What the unread rest would draw is unknown, so everything it could name counts as used.
    if (!whole) read_all_of(scope);
    if (shown_ != nullptr) note_texts(places, streams);
}

// Turns places in the joined content into places in the single streams. One pass is enough, as
// both lists ascend.
void UsageSurvey::note_texts(const std::vector<ShownCodes::Place>& places, const Streams& streams) {
    auto place = places.begin();
    for (std::size_t i = 0; i < streams.size(); ++i) {
        const auto [begin, number] = streams[i];
        const std::size_t end = i + 1 < streams.size() ? streams[i + 1].first : SIZE_MAX;
        std::vector<ShownCodes::Place> own;
        for (; place != places.end() && place->begin < end; ++place) {
            // With streams beginning at 0 and 500, a text at 520 to 530 becomes 20 to 30 of the
            // second.
            own.push_back({place->begin - begin, place->end - begin, place->font});
            // A text that runs on into the next stream, or lies in one without a number, has no
            // place that could be given.
            if (place->end > end || number == 0) shown_->make_unclear(place->font);
        }
        shown_->add(number, std::move(own));
    }
}

void UsageSurvey::draw(QPDFObjectHandle object, const Scope& scope, const State& state) {
    if (!object.isStream()) return;
    QPDFObjectHandle dictionary = object.getDict();
    // Every stream that is no image is read as a form.
    if (!dictionary.getKey("/Subtype").isNameAndEquals("/Image")) {
        read_form(object, scope, state);
        return;
    }
    const Matrix& matrix = state.matrix;
    Size& largest = usage_.images[number_of_object(object)].largest;
    // An image fills the unit square, so the lengths of the matrix's two axes are its size, also
    // when turned: 30 40 -40 30 gives 50 by 50.
    largest.width = std::max(largest.width, std::hypot(matrix.a, matrix.b));
    largest.height = std::max(largest.height, std::hypot(matrix.c, matrix.d));
}

void UsageSurvey::read_form(QPDFObjectHandle form, const Scope& outer, const State& state) {
    QPDFObjectHandle dictionary = form.getDict();
    QPDFObjectHandle own = dictionary.getKey("/Resources");
    const std::uint32_t number = number_of_object(form);
    // In the order of the fields: own names or the drawer's, those of the page, those of the
    // drawer; then owner, page and depth.
    const Scope scope{own.isDictionary() ? own : outer.resources, outer.of_page, outer.resources,
                      own.isDictionary() ? number : outer.owner,  outer.page,    outer.depth + 1};
    State start = state;
    start.matrix = matrix_of(dictionary.getKey("/Matrix")).then(state.matrix);
    usage_.followed.insert(number);
    // A letterhead is on every page, but has to be read only once.
    const Matrix& m = start.matrix;
    // What the result depends on. The shift is left out, as it changes no size. A form with its
    // own resources, drawn at one scale and with the same font on 300 pages, is read once; without
    // them it has another owner on each page and is read again.
    const std::vector<double> use{static_cast<double>(number),
                                  static_cast<double>(scope.owner),
                                  static_cast<double>(number_of_object(start.font)),
                                  m.a,
                                  m.b,
                                  m.c,
                                  m.d};
    // Also ends a form that draws itself unchanged; one that shrinks itself each time goes on to
    // the depth limit.
    if (!read_forms_.insert(use).second) return;
    if (scope.depth > most_nested) return read_all_of(scope);

    Bytes content;
    const bool whole = append_decoded_data(content, form, bytes_left_);
    // The extra 1000 makes even empty forms use up the supply, which all forms share. The minimum
    // keeps it from wrapping below zero.
    bytes_left_ -= std::min(bytes_left_, content.size() + 1000);
    read_content(as_text(content), whole, scope, start, {{0, number}});
}

void UsageSurvey::use_pattern(QPDFObjectHandle pattern, const Scope& scope, const State& start) {
    // Tiling patterns are streams with content like a form's. Shading patterns are dictionaries
    // and have none to read.
    if (pattern.isStream()) return read_form(pattern, scope, start);
    follow(entry_of(pattern, "/Shading"));
}

void UsageSurvey::follow(QPDFObjectHandle object) {
    if (object.isIndirect()) usage_.followed.insert(number_of_object(object));
}

void UsageSurvey::read_annotation(QPDFObjectHandle annotation, const Scope& page,
                                  const State& start) {
    // These icons are not read here; it is only noted when they count on the page's names.
    for (const char* icon : {"/I", "/RI", "/IX"})
        leave_unread(entry_of(annotation.getKey("/MK"), icon), page);
    for_each_entry(annotation.getKey("/AP"), [&](QPDFObjectHandle appearance) {
        if (appearance.isStream()) {
            read_appearance(appearance, annotation, page, start);
            return;
        }
        // An appearance may be a dictionary of states, such as on and off of a check box. All are
        // read, as each may come to be shown.
        for_each_entry(appearance, [&](QPDFObjectHandle state) {
            if (state.isStream()) read_appearance(state, annotation, page, start);
        });
    });
}

// The appearance's box, turned by its matrix, is made to fill the annotation's rectangle.
void UsageSurvey::read_appearance(QPDFObjectHandle form, QPDFObjectHandle annotation,
                                  const Scope& page, State start) {
    QPDFObjectHandle dictionary = form.getDict();
    // Text in fields and notes gets edited, for which programs take the font that is there.
    QPDFObjectHandle resources = dictionary.getKey("/Resources");
    if (resources.isDictionary()) {
        for_each_entry(resources.getKey("/Font"), [&](QPDFObjectHandle font) { offer(font); });
    }
    const std::optional<Rect> place = read_rect(annotation.getKey("/Rect"));
    const std::optional<Rect> box = read_rect(dictionary.getKey("/BBox"));
    // Without both rectangles the scale is unknown, and with it the size of the images.
    if (!place || !box) {
        leave_unread(form, page);
        return add_unclear(resources);
    }
    const Rect drawn = matrix_of(dictionary.getKey("/Matrix")).bounds(*box);
    // A box 100 by 50 in a rectangle 200 by 50 gives 2 and 1. An empty side gives 1 instead of a
    // division by zero.
    const double x = drawn.width() > 0 ? place->normalised().width() / drawn.width() : 1;
    const double y = drawn.height() > 0 ? place->normalised().height() / drawn.height() : 1;
    // `start` is this call's own copy, so other appearances are not scaled. The position is left
    // out because only sizes count.
    start.matrix = Matrix{x, 0, 0, y, 0, 0}.then(start.matrix);
    read_form(form, page, start);
}

void UsageSurvey::show_text(QPDFObjectHandle font, std::string_view operand) {
    if (!font.isDictionary()) return;
    // Codes are collected by the font's number, which a direct font does not have.
    if (!font.isIndirect()) {
        keep_font_whole(font);
        return;
    }
    std::vector<bool>& codes = usage_.codes[number_of_object(font)];
    const std::string text = string_operand(operand);
    const bool composite = font.getKey("/Subtype").isNameAndEquals("/Type0");
    // An empty list means that the font is shown for the first time.
    if (codes.empty()) {
        codes.resize(composite ? 65536 : 256);
        follow_letters(font);
    }
    for (std::size_t i = 0; i < text.size(); ++i) {
        // The cast keeps bytes above 127 from turning negative. Composite fonts take two, the
        // higher first: 1 and 65 make 321. A single byte left at the end is dropped.
        std::size_t code = static_cast<std::uint8_t>(text[i]);
        if (composite) {
            if (++i == text.size()) break;
            code = code << 8 | static_cast<std::uint8_t>(text[i]);
        }
        codes[code] = true;
    }
}

// Those of Type 3 fonts are drawn like forms.
void UsageSurvey::follow_letters(QPDFObjectHandle font) {
    if (!font.isDictionary() || !font.isIndirect()) return;
    // The set is shared with add_unclear(), so a font noted by either is not gone through again.
    if (unclear_.insert(number_of_object(font)).second) add_unclear(font.getKey("/Resources"));
}

// A font with few letters is no help to whoever edits a text, and tells of others.
void UsageSurvey::offer(QPDFObjectHandle font) {
    follow_letters(font);
    const bool may_change = shown_ != nullptr && shown_->is_wanted(number_of_object(font));
    // A font escapes being kept whole only when its texts are wanted, it has an embedded program
    // and it lacks some letter from a to z.
    if (!may_change || !font_file(font).isStream() || has_alphabet(font)) keep_font_whole(font);
}

void UsageSurvey::keep_font_whole(QPDFObjectHandle font) {
    usage_.whole_fonts.insert(number_of_object(font));
    // Noted apart from the font, because several fonts may share one program.
    usage_.whole_font_files.insert(number_of_object(font_file(font)));
}

void UsageSurvey::add_rest(const Document& document,
                           const std::vector<QPDFObjectHandle>& reachable_objects) {
    QPDFObjectHandle forms = document.catalog().getKey("/AcroForm");
    if (forms.isDictionary()) {
        QPDFObjectHandle offered = forms.getKey("/DR");
        if (offered.isDictionary()) {
            for_each_entry(offered.getKey("/Font"), [&](QPDFObjectHandle font) { offer(font); });
            // The fonts were judged one by one above. They are taken out of a copy, since
            // add_unclear() would keep them all whole; the document stays as it is.
            offered = offered.shallowCopy();
            offered.removeKey("/Font");
        }
        add_unclear(offered);
    }
    for (QPDFObjectHandle object : reachable_objects) {
        // Whatever draws such a stream was not met, so everything it names counts as used.
        if (object.isStream() && !usage_.followed.contains(number_of_object(object))) {
            add_unclear(object.getDict().getKey("/Resources"));
        }
    }
}

void UsageSurvey::add_unclear(QPDFObjectHandle resources) {
    // A list instead of recursion, so that deep nesting cannot exhaust the call stack.
    std::vector<QPDFObjectHandle> open{resources};
    while (!open.empty()) {
        QPDFObjectHandle current = open.back();
        open.pop_back();
        if (!current.isDictionary()) continue;
        // Noting the indirect ones is enough to end: a circle has to pass through an indirect
        // object.
        if (current.isIndirect() && !unclear_.insert(number_of_object(current)).second) continue;
        for_each_entry(current.getKey("/Font"), [&](QPDFObjectHandle font) {
            keep_font_whole(font);
            // Those of Type 3 have resources, and may be among them.
            const bool is_new =
                !font.isIndirect() || unclear_.insert(number_of_object(font)).second;
            if (is_new && font.isDictionary()) open.push_back(font.getKey("/Resources"));
        });
        const auto add_stream = [&](QPDFObjectHandle object) {
            if (!object.isStream()) return;
            QPDFObjectHandle dictionary = object.getDict();
            if (dictionary.getKey("/Subtype").isNameAndEquals("/Image")) {
                // The image may be drawn at a size that was not seen.
                usage_.images[number_of_object(object)].unclear = true;
            } else if (unclear_.insert(number_of_object(object)).second) {
                // Counts as followed from here on, so that add_rest() does not take it up again.
                follow(object);
                usage_.unclear.insert(number_of_object(object));
                open.push_back(dictionary.getKey("/Resources"));
            }
        };
        for_each_entry(current.getKey("/XObject"), add_stream);
        for_each_entry(current.getKey("/Pattern"), add_stream);
        // Settings can bring in a font and the form of a mask, neither of which is listed among
        // the fonts or forms.
        for_each_entry(current.getKey("/ExtGState"), [&](QPDFObjectHandle settings) {
            if (!settings.isDictionary()) return;
            QPDFObjectHandle font = settings.getKey("/Font");
            if (font.isArray() && font.getArrayNItems() > 0) {
                keep_font_whole(font.getArrayItem(0));
            }
            QPDFObjectHandle mask = settings.getKey("/SMask");
            if (mask.isDictionary()) add_stream(mask.getKey("/G"));
        });
    }
}

}  // namespace orvan::pdfobj
