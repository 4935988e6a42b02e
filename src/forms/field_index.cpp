/*
 * Groups the widgets of a known form by field and finds these fields by object id, by full name or
 * by the name of a group above them.
 */
#include "field_index.h"

namespace orvan::forms {

FieldIndex::FieldIndex(const pdfobj::Document& objects, const KnownForm& form) {
    for (const KnownWidget& known : form.widgets) {
        const pdfobj::ObjectId id = known.field->id;
        const QPDFObjectHandle widget = objects.object(known.id);
        // The size is the place that a new field is about to get, so its push_back has to follow
        // before anything else is added.
        const auto [entry, is_new] = by_id_.try_emplace(id, fields_.size());
        if (is_new) {
            const bool is_object = id != pdfobj::ObjectId();
            fields_.push_back({is_object ? objects.object(id) : pdfobj::field_of_widget(widget),
                               known.field->name,
                               {}});
            if (fields_.back().name) by_name_[*fields_.back().name].push_back(entry->second);
        }
        ShownField& field = fields_[entry->second];
        field.widgets.push_back({field.field, widget, known.page});
    }
}

const ShownField* FieldIndex::find(QPDFObjectHandle field) const {
    const auto entry = by_id_.find(pdfobj::id_of(field));
    return entry == by_id_.end() ? nullptr : &fields_[entry->second];
}

const std::vector<std::size_t>& FieldIndex::named(const std::string& name) const {
    // Lets an unknown name return a reference too.
    static const std::vector<std::size_t> none;
    const auto entry = by_name_.find(name);
    return entry == by_name_.end() ? none : entry->second;
}

std::vector<std::size_t> FieldIndex::meant_by(const std::string& name) const {
    if (const auto& same = named(name); !same.empty()) return {same.front()};
    std::vector<std::size_t> members;
    // With the dot, "cost" doesn't stand for costs.1. The map is sorted, so all names with this
    // beginning follow one another.
    const std::string beginning = name + '.';
    for (auto entry = by_name_.lower_bound(beginning);
         entry != by_name_.end() && entry->first.starts_with(beginning); ++entry) {
        members.push_back(entry->second.front());
    }
    return members;
}

}  // namespace orvan::forms
