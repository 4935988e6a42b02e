/*
 * Reads the widgets and fields of a document, and reuses an earlier reading for the pages that
 * have not changed since. changed_pages decides which pages have to be read again; FormReading
 * takes the entries of the others from the kept reading, adds the new ones and sorts them all by
 * page. read_form joins these steps, keep_form hands the result to the document for the next time,
 * and list_fields turns it into the listing for the window.
 */
#include "known_form.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "behaviours.h"
#include "default_appearance.h"
#include "field_listing.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/reading_order.h"

namespace orvan::forms {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;

// Ascending. None when all have to be read.
std::optional<std::vector<std::size_t>> changed_pages(const KeptForm& kept,
                                                      const pdfobj::PageList& pages) {
    // No answer and an empty one are opposites: the first has read_form read every page, the
    // second lets it return the kept reading as it is.
    if (!kept.reading || !pages) return std::nullopt;
    std::set<std::size_t> found;
    const auto has_changed = [&](const pdfobj::ObjectId& id) {
        // The search relies on `changed.all` being sorted.
        return std::ranges::binary_search(kept.changed.all, id);
    };
    for (std::size_t page = 0; page < pages->size(); ++page) {
        if (has_changed((*pages)[page])) found.insert(page);
    }
    // Starts with all changed parts of the form and loses those that a known widget draws on. What
    // remains can't be tied to a page, such as a field that no widget had before.
    pdfobj::ObjectSet others(kept.changed.form_parts.begin(), kept.changed.form_parts.end());
    for (const KnownWidget& widget : kept.reading->widgets) {
        for (const pdfobj::ObjectId& source : widget.sources) {
            if (!has_changed(source)) continue;
            found.insert(widget.page);
            others.erase(source);
        }
    }
    if (!others.empty()) return std::nullopt;  // any field may have to do with them
    return std::vector<std::size_t>(found.begin(), found.end());
}

// One pass over the chosen pages. It keeps references to the objects and to the earlier reading,
// so both must outlive it.
class FormReading {
  public:
    // Without `pages`: all.
    FormReading(const pdfobj::Document& objects, const KnownForm& known,
                std::optional<std::vector<std::size_t>> pages)
        : objects_(objects), known_(known), all_(pdfobj::read_pages(objects)) {
        if (pages) {
            pages_ = std::move(*pages);
        } else {
            // Every page is to be read, so of_other_pages takes nothing from the earlier reading.
            pages_.resize(all_.size());
            std::iota(pages_.begin(), pages_.end(), 0);
        }
    }

    std::vector<KnownWidget> widgets() {
        std::vector<KnownWidget> widgets = of_other_pages(known_.widgets);
        for (const std::size_t page : pages_) {
            for (const auto& [position, object] : pdfobj::page_annot_refs(glance(all_.at(page)))) {
                const pdfobj::Glance widget = glance(object);
                if (!pdfobj::is_widget(widget)) continue;
                const std::optional<pdfobj::Glance> field = pdfobj::glance_at_field(widget);
                if (!field) continue;
                widgets.push_back({id_of(object), page, read(*field), sources_of(widget, *field)});
            }
        }
        // Kept entries come before new ones here. With pages 0 and 2 kept and 1 read anew, the
        // order 0, 2, 1 becomes 0, 1, 2; a stable sort leaves the order within each page alone.
        std::ranges::stable_sort(widgets, {}, &KnownWidget::page);
        return widgets;
    }

    // Answers their size, too.
    std::vector<FormFieldRow> rows(std::size_t& size) {
        if (entry_of(objects_.catalog(), "/AcroForm").isNull()) return {};
        std::vector<FormFieldRow> rows = of_other_pages(known_.rows);
        std::size_t text_left = most_listed_text;
        // Kept rows count towards the limit too, before any page is read. The subtraction stops at
        // zero, since an unsigned number would wrap round to a huge allowance.
        for (const FormFieldRow& row : rows)
            text_left -= std::min(text_left, text_size(row));
        const std::optional<std::string> form_da = acroform_default_da(objects_);
        for (const std::size_t page : pages_) {
            const pdfobj::Glance object = glance(all_.at(page));
            std::vector<FormFieldRow> found = list_page_fields(object, page, form_da, text_left);
            // /S asks for the order of the document's structure, so the order in which
            // list_page_fields found the rows is replaced.
            if (object.entry("/Tabs").isNameAndEquals("/S")) sort_as_read(found, object);
            std::ranges::move(found, std::back_inserter(rows));
        }
        std::ranges::stable_sort(rows, {}, &FormFieldRow::page);
        // Numbers run through the whole document, so kept rows need new ones as well: a field
        // added on page 0 moves all those behind it.
        for (std::size_t i = 0; i < rows.size(); ++i)
            rows[i].tab_index = i;
        size = most_listed_text - text_left;
        return rows;
    }

  private:
    template <typename Item>
    std::vector<Item> of_other_pages(const std::vector<Item>& items) const {
        std::vector<Item> others;
        std::ranges::copy_if(items, std::back_inserter(others), [&](const Item& item) {
            // `pages_` has to be ascending for this search; both ways of filling it in the
            // constructor see to that.
            return !std::ranges::binary_search(pages_, item.page);
        });
        return others;
    }

    void sort_as_read(std::vector<FormFieldRow>& rows, const pdfobj::Glance& page) {
        // Made for the first page that needs it and then shared by the others, so forms without
        // such pages never pay for it.
        if (!reading_order_) reading_order_.emplace(objects_);
        const std::vector<pdfobj::PageAnnotation> annotations = pdfobj::page_annot_refs(page);
        std::map<std::size_t, std::vector<std::size_t>> places;
        // Places are looked up once per row rather than at each comparison. They compare number by
        // number, so {0, 2} comes before {1}, and {1} before {1, 0}.
        for (const FormFieldRow& row : rows)
            places[row.annot_index] =
                reading_order_->place_of(annotations.at(row.annot_index).object);
        std::ranges::stable_sort(
            rows,
            {}, [&](const FormFieldRow& row) -> const auto& { return places.at(row.annot_index); });
    }

    pdfobj::Glance glance(const QPDFObjectHandle& object) const {
        return {object, objects_.stored()};
    }

    std::shared_ptr<const KnownField> read(const pdfobj::Glance& field) {
        const pdfobj::ObjectId id = id_of(field.object());
        // A reference to the slot in the map, so that filling it also remembers the field. Its
        // widgets then share one KnownField, and its actions are read only once.
        std::shared_ptr<const KnownField>& known = fields_[id];
        if (!known) {
            known = std::make_shared<const KnownField>(
                id, pdfobj::qualified_field_name(field),
                read_field_behaviours(field).has_unrecognised_action);
        }
        return known;
    }

    // The objects whose change makes the widget's page be read again. An object may be listed
    // twice, which does no harm to the lookups in changed_pages.
    static std::vector<pdfobj::ObjectId> sources_of(const pdfobj::Glance& widget,
                                                    const pdfobj::Glance& field) {
        std::vector<pdfobj::Glance> objects = pdfobj::with_parents(widget);
        // In very deep forms its name comes from further above.
        if (id_of(field.object()) != id_of(widget.object())) {
            std::ranges::copy(pdfobj::with_parents(field), std::back_inserter(objects));
        }
        std::vector<pdfobj::ObjectId> sources;
        for (const pdfobj::Glance& object : objects)
            sources.push_back(id_of(object.object()));
        return sources;
    }

    const pdfobj::Document& objects_;
    const KnownForm& known_;
    const std::vector<QPDFObjectHandle> all_;
    std::vector<std::size_t> pages_;  // to be read, ascending
    std::map<pdfobj::ObjectId, std::shared_ptr<const KnownField>> fields_;
    std::optional<pdfobj::ReadingOrder> reading_order_;
};

}  // namespace

std::shared_ptr<const KnownForm> read_form(const KeptForm& kept, const pdfobj::Document& objects) {
    const auto pages = changed_pages(kept, objects.known_pages());
    if (pages && pages->empty()) return kept.reading;
    // Stands in for the earlier reading when all pages are read. It is declared before `reading`,
    // which refers to it.
    const KnownForm nothing;
    FormReading reading(objects, pages ? *kept.reading : nothing, pages);
    auto form = std::make_shared<KnownForm>();
    form->widgets = reading.widgets();
    form->rows = reading.rows(form->text_size);
    return form;
}

void keep_form(pdf::EngineDocument& document, const pdfobj::Document& objects,
               const std::shared_ptr<const KnownForm>& form) {
    // Copies that PDFium writes know no pages, and have other numbers.
    constexpr std::size_t most_text = 16 << 20;
    // Beyond 16 MiB of text, or without known pages, nothing is kept rather than the previous
    // form, which would no longer fit the document.
    document.keep(objects.known_pages() && form->text_size <= most_text ? form : nullptr);
}

// Scripts are looked for in the opening action, in the document's own actions and in the fields of
// the known widgets. `is_xfa` and `is_left_open` keep their defaults here.
FormFieldListing list_fields(const KnownForm& form, const pdfobj::Document& objects) {
    FormFieldListing listing;
    QPDFObjectHandle catalog = objects.catalog();
    listing.fields = form.rows;
    listing.has_acroform = !entry_of(catalog, "/AcroForm").isNull();
    listing.has_scripts = !entry_of(entry_of(catalog, "/OpenAction"), "/JS").isNull() ||
                          any_action_has_script(entry_of(catalog, "/AA")) ||
                          std::ranges::any_of(form.widgets, [](const KnownWidget& widget) {
                              return widget.field->has_own_script;
                          });
    return listing;
}

}  // namespace orvan::forms
