#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "revision_objects.h"

namespace morvel {

// What a revision uses each object for. An object may have several uses; whether a later revision
// may change it depends on all of them, so that a page's font cannot pose as a hidden annotation.
enum ObjectUse : std::uint8_t {
    used_in_structure = 1,   // pages, names, scripts, signatures...: the document itself
    used_in_content = 2,     // all that draws a page
    used_as_annotation = 4,  // an annotation or form field, or a list of them
    used_by_field = 8,       // what a form field shows and holds
    used_as_form = 16,       // the /AcroForm dictionary
    used_as_form_resources = 32,
    used_as_form_resource_list = 64,  // the fonts, say, of the form resources
    used_as_tags = 128,               // the structure tree, which lists form fields too
};

// Everything that one revision after the other reaches from its catalog, but for validation data,
// metadata and extension levels, which show nothing. What no revision reaches may change freely.
class ObjectUses {
  public:
    // Walks the objects that `changed` names and what they newly reach; the first call walks the
    // whole document.
    void update(const orvan::pdfobj::Document& document, const StoredObjects& stored,
                std::span<const std::uint32_t> changed);

    // The ObjectUse bits; 0 for an object that nothing reaches. A reference to an object that does
    // not exist counts: filling it in later would change the document.
    std::uint8_t uses(std::uint32_t number) const;

    // The form field whose value or look the object belongs to, if it is just one.
    std::optional<orvan::pdfobj::ObjectId> field_of(std::uint32_t number) const;

    // Used objects that the file lists but that cannot be read, ascending.
    const std::vector<std::uint32_t>& unreadable() const { return unreadable_; }

  private:
    using FieldId = orvan::pdfobj::ObjectId;
    struct Step {
        QPDFObjectHandle value;
        std::uint8_t use;
        FieldId field = {};  // that has brought us here
    };
    void start_at_catalog(QPDFObjectHandle catalog);
    void run(const orvan::pdfobj::Document& document, const StoredObjects& stored);
    void follow_link();
    void follow(QPDFObjectHandle value, std::uint8_t use, FieldId field);
    bool add_field(std::uint32_t number, FieldId field);

    std::unordered_map<std::uint32_t, std::uint8_t> uses_;
    std::unordered_map<std::uint32_t, FieldId> fields_;  // {0, 0} for several
    std::vector<std::uint32_t> unreadable_;
    std::vector<Step> steps_;  // a stack of our own: reference chains can be of any length
    std::vector<Step> links_;
};

// A form field, or the annotation that shows one.
bool is_field(QPDFObjectHandle object);

}  // namespace morvel
