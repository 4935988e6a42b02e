/*
 * Walks the form's field tree with a stack of its own and compares the visits made with the number
 * of different fields met. A sound tree keeps the two close; fields that share children drive the
 * visits up.
 */
#include "form_tree.h"

#include <set>
#include <vector>

#include "pdfobj/glance.h"

namespace orvan::pdf {

namespace {

constexpr int pdfium_field_depth = 32;  // PDFium looks no deeper

bool multiply(const pdfobj::Document& document) {
    struct Step {
        QPDFObjectHandle fields;
        int depth;
    };
    std::vector<Step> open{{document.catalog().getKey("/AcroForm").getKey("/Fields"), 0}};
    std::set<pdfobj::ObjectId> fields;
    std::size_t visits = 0;
    while (!open.empty()) {
        Step step = open.back();
        open.pop_back();
        if (!step.fields.isArray() || step.depth > pdfium_field_depth) continue;
        for (QPDFObjectHandle field : step.fields.aitems()) {
            // Counted before the check, so a new field raises the limit too. One field that lists
            // itself twice as a child has a limit of 1004 and is caught at visit 1005. Listed
            // once, it is met 33 times, until the depth ends the walk, and passes.
            fields.insert(pdfobj::id_of(field));
            // Some producers list a field twice, which does no harm.
            if (++visits > 1000 + 4 * fields.size()) return true;
            const pdfobj::Glance glance(field, document.stored());
            if (glance.is_dictionary()) open.push_back({glance.entry("/Kids"), step.depth + 1});
        }
    }
    return false;
}

}  // namespace

bool fields_multiply(const SharedBytes& bytes, const std::optional<std::string>& password) {
    try {
        return multiply(pdfobj::Document::open(
            bytes, {.password = password, .leave_attachments_locked = true, .is_only_read = true}));
    } catch (const std::bad_alloc&) {
        // Running out of memory says nothing about the form, so it is not turned into an answer.
        throw;
    } catch (const std::exception&) {
        return true;
    }
}

}  // namespace orvan::pdf
