/*
 * Reads form fields by way of the widgets that pages show. The work starts at an annotation and
 * climbs its /Parent chain, since name, type, options and value may stand on the widget itself or
 * on a field above it. with_parents() gives that chain, glance_at_field() picks the field in it,
 * and the readers of names and summaries build on both. What cannot be used is skipped or gives an
 * empty result, while form_of() throws. Nothing here changes the document.
 */
#include "widgets.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "../page_tree.h"
#include "../syntax.h"
#include "../text_string.h"
#include "base/app_error.h"
#include "dictionary_parts.h"
#include "page_annotations.h"
#include "page_frame.h"

namespace orvan::pdfobj {

namespace {

// Ends the climb when a /Parent chain leads back to itself. The object that it starts from counts
// as one level.
constexpr std::size_t most_field_levels = 32;

constexpr int hidden_flags = 2 | 32;  // hidden everywhere, or not shown on the screen

// A pair holds the export value first and the label second, the other way round than
// FormFieldOption. A single text serves as both.
std::optional<FormFieldOption> read_option(QPDFObjectHandle option) {
    const bool is_pair = option.isArray() && option.getArrayNItems() == 2;
    const auto value = pdf_object_text(is_pair ? option.getArrayItem(0) : option);
    const auto label = is_pair ? pdf_object_text(option.getArrayItem(1)) : value;
    if (!value || !label) return std::nullopt;
    return FormFieldOption{*label, *value};
}

// The clamp comes before the cast, since casting a double that is out of range is undefined. -3
// becomes 0, and 2.7 becomes 2.
std::uint32_t to_index(double number) {
    constexpr double most = std::numeric_limits<std::uint32_t>::max();
    return static_cast<std::uint32_t>(std::clamp(number, 0.0, most));
}

}  // namespace

// Nearest first: the object itself, then its parent, and so on. Empty when the object is no
// dictionary.
std::vector<Glance> with_parents(const Glance& object) {
    std::vector<Glance> line;
    for (Glance next = object; line.size() < most_field_levels && next.is_dictionary();
         next = next.follow("/Parent")) {
        line.push_back(next);
    }
    return line;
}

bool is_widget(const Glance& annotation) {
    return annotation.entry("/Subtype").isNameAndEquals("/Widget");
}

bool is_hidden(const Glance& annotation) {
    QPDFObjectHandle flags = annotation.entry("/F");
    return flags.isInteger() && (flags.getIntValue() & hidden_flags) != 0;
}

QPDFObjectHandle inherited_field_attribute(const Glance& object, const std::string& key) {
    return inherited(object, key, most_field_levels);
}

QPDFObjectHandle field_of_widget(QPDFObjectHandle widget) {
    const std::optional<Glance> field = glance_at_field(widget);
    return field ? field->object() : QPDFObjectHandle::newNull();
}

// A widget that is merged with its field has the /T itself. The buttons of a radio group usually
// have none, and the climb ends at their common field.
std::optional<Glance> glance_at_field(const Glance& widget) {
    for (const Glance& object : with_parents(widget)) {
        if (object.has("/T")) return object;
    }
    return std::nullopt;
}

std::optional<std::string> qualified_field_name(const Glance& field) {
    std::optional<std::string> name;
    for (const Glance& part : with_parents(field)) {
        const std::optional<std::string> text = pdf_object_text(part.entry("/T"));
        // The climb goes upwards, so each part is put in front: "amount" first, then
        // "invoice.amount". Levels without a readable /T add neither text nor a dot.
        if (text) name = name ? *text + "." + *name : *text;
    }
    return name;
}

std::vector<FieldWidget> collect_widgets(const Document& document) {
    std::vector<FieldWidget> widgets;
    const std::vector<QPDFObjectHandle> pages = read_pages(document);
    for (std::size_t page = 0; page < pages.size(); ++page) {
        const Glance glance(pages[page], document.stored());
        for (const auto& [position, annotation] : page_annot_refs(glance)) {
            const Glance widget = glance.beside(annotation);
            if (!is_widget(widget)) continue;
            const std::optional<Glance> field = glance_at_field(widget);
            // A field with several widgets is listed once for each of them, by page and then in
            // the order of the annotations.
            if (field) widgets.push_back({field->object(), annotation, page});
        }
    }
    return widgets;
}

std::optional<WidgetSummary> read_widget_summary(const Glance& annotation) {
    if (!is_widget(annotation) || is_hidden(annotation)) return std::nullopt;
    const std::optional<Rect> rect = read_rect(annotation.entry("/Rect"));
    // Corners may be stored in either order, which makes a width or height negative; only the size
    // counts here.
    if (!rect || std::abs(rect->width()) < 1 || std::abs(rect->height()) < 1) return std::nullopt;
    const std::optional<Glance> field = glance_at_field(annotation);
    if (!field) return std::nullopt;
    const std::optional<std::string> name = qualified_field_name(*field);
    // Asked from the annotation and not from the field, so that a type on the widget itself wins
    // over one further up.
    QPDFObjectHandle type = inherited_field_attribute(annotation, "/FT");
    if (!name || !type.isName()) return std::nullopt;
    return WidgetSummary{*name, *rect, *field, name_text(type.getName())};
}

std::optional<std::string> widget_on_state(QPDFObjectHandle widget) {
    if (!widget.isDictionary()) return std::nullopt;
    QPDFObjectHandle states = entry_of(widget.getKey("/AP"), "/N");
    if (states.isDictionary()) {
        // The first state other than /Off in the sorted order of the keys. A widget whose /N is a
        // stream has no states to choose from and falls through to /AS.
        for (const std::string& state : states.getKeys()) {
            if (state != "/Off") return name_text(state);
        }
    }
    QPDFObjectHandle state = widget.getKey("/AS");
    const bool is_on = state.isName() && !state.isNameAndEquals("/Off");
    // A dictionary gets an answer in any case: "Yes" stands in when neither the appearances nor
    // /AS name a state.
    return is_on ? name_text(state.getName()) : "Yes";
}

std::optional<std::vector<FormFieldOption>> read_field_options(QPDFObjectHandle field) {
    QPDFObjectHandle list = inherited_field_attribute(field, "/Opt");
    if (!list.isArray()) return std::nullopt;
    std::vector<FormFieldOption> options;
    for (const QPDFObjectHandle& item : list.aitems()) {
        std::optional<FormFieldOption> option = read_option(item);
        // Skipping one option would shift those behind it, and the indexes in /I would then point
        // at the wrong ones. So one unreadable option gives up the list.
        if (!option) return std::nullopt;
        options.push_back(std::move(*option));
    }
    return options;
}

// A single value is treated as a list of one. Null is no text and leaves the result empty.
std::vector<std::string> value_texts(QPDFObjectHandle value) {
    std::vector<std::string> texts;
    for (const QPDFObjectHandle& item :
         value.isArray() ? value.getArrayAsVector() : std::vector{value}) {
        if (const auto text = pdf_object_text(item)) texts.push_back(*text);
    }
    return texts;
}

std::vector<std::uint32_t> read_selected_options(
    QPDFObjectHandle widget, const std::optional<std::vector<FormFieldOption>>& options) {
    std::vector<std::uint32_t> indexes;
    QPDFObjectHandle chosen = inherited_field_attribute(widget, "/I");
    for (const QPDFObjectHandle& item :
         chosen.isArray() ? chosen.getArrayAsVector() : std::vector<QPDFObjectHandle>()) {
        const std::optional<double> index = number_of(item);
        if (index) indexes.push_back(to_index(*index));
    }
    // Without options there is nothing to check the indexes against, so they are returned as
    // stated.
    if (!options) return indexes;
    const std::vector<std::string> texts = value_texts(inherited_field_attribute(widget, "/V"));
    // Some programs store what people read.
    for (const auto text : {&FormFieldOption::export_value, &FormFieldOption::label}) {
        const auto is_chosen = [&](std::uint32_t i) {
            return i < options->size() &&
                   std::ranges::find(texts, (*options)[i].*text) != texts.end();
        };
        // The indexes tell equal options apart. Some programs change the value and forget them.
        if (indexes.size() == texts.size() && std::ranges::all_of(indexes, is_chosen))
            return indexes;
        std::vector<std::uint32_t> selected;
        // With options a, b, b and the value b, an /I of 2 is kept above. If /I says 0, it
        // contradicts the value, and both options with b are returned here, 1 and 2.
        for (std::uint32_t i = 0; i < options->size(); ++i) {
            if (is_chosen(i)) selected.push_back(i);
        }
        if (!selected.empty()) return selected;
    }
    // The value matches no option by export value or label, so the stated indexes are all that is
    // left, even if they lie beyond the options.
    return indexes;
}

std::size_t kids_len(QPDFObjectHandle field) {
    QPDFObjectHandle kids = entry_of(field, "/Kids");
    return kids.isArray() ? static_cast<std::size_t>(kids.getArrayNItems()) : 0;
}

QPDFObjectHandle form_of(const Document& document) {
    QPDFObjectHandle catalog = document.catalog();
    if (!catalog.isDictionary()) throw AppError(AppError::InvalidPdf);
    QPDFObjectHandle form = catalog.getKey("/AcroForm");
    // A missing form is an ordinary case with its own message; one of the wrong type means that
    // the file is broken.
    if (form.isNull()) throw AppError("The document has no interactive form.");
    if (!form.isDictionary()) throw AppError(AppError::InvalidPdf);
    return form;
}

bool lets_viewers_draw(const Document& document) {
    QPDFObjectHandle flag = entry_of(entry_of(document.catalog(), "/AcroForm"), "/NeedAppearances");
    return flag.isBool() && flag.getBoolValue();
}

}  // namespace orvan::pdfobj
