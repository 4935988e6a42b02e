#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "known_form.h"

namespace orvan::forms {

// A field with the widgets that show it on pages.
struct ShownField {
    QPDFObjectHandle field;
    std::optional<std::string> name;  // the whole one
    std::vector<pdfobj::FieldWidget> widgets;
};

// All fields of a document that stand on pages, in the order in which they are first met there.
// Made once for a change: names and places must not change meanwhile.
class FieldIndex {
  public:
    // The fields of `objects`, which are not read for that: `form` is what is known of them.
    FieldIndex(const pdfobj::Document& objects, const KnownForm& form);

    const std::vector<ShownField>& fields() const { return fields_; }

    // Null when no page shows it.
    const ShownField* find(QPDFObjectHandle field) const;

    // Fields of one name share one value. Places among fields().
    const std::vector<std::size_t>& named(const std::string& name) const;

    // The field of this name or, if there is none, one for each name in the group that is called
    // so: "costs" stands for costs.1 and costs.2.
    std::vector<std::size_t> meant_by(const std::string& name) const;

  private:
    std::vector<ShownField> fields_;
    std::map<pdfobj::ObjectId, std::size_t> by_id_;
    std::map<std::string, std::vector<std::size_t>, std::less<>> by_name_;
};

}  // namespace orvan::forms
