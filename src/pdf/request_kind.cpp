/*
 * Answers what a kind of request does to a document, whether signed documents refuse it and which
 * permissions it needs, all from one table. The table and the enum are both expanded from
 * request_kinds.inc, so the number of a kind is also its row.
 */
#include "request_kind.h"

namespace orvan::pdf {

namespace {

enum Effect { reads, changes, changes_apart };
enum Documents { any, unsigned_only };
enum Right { nothing, copying, commenting, filling, making_forms, assembling, modifying };

struct Traits {
    Effect effect;
    Documents documents;
    Right right;
};

// Rows must stay in the order of the enumerators: traits_of() uses the kind as an index and checks
// no bounds.
constexpr Traits traits[] = {
#define REQUEST(name, effect, documents, right) {effect, documents, right},
#include "request_kinds.inc"
#undef REQUEST
};

const Traits& traits_of(RequestKind kind) {
    return traits[static_cast<std::size_t>(kind)];
}

}  // namespace

bool is_changing(RequestKind kind) {
    return traits_of(kind).effect != reads;
}

bool is_made_apart(RequestKind kind) {
    return traits_of(kind).effect == changes_apart;
}

bool refuses_signed(RequestKind kind) {
    return traits_of(kind).documents == unsigned_only;
}

bool is_allowed(RequestKind kind, const pdfobj::Permissions& permissions) {
    switch (traits_of(kind).right) {
        case nothing:
            return true;
        case copying:
            return permissions.copy;
        case commenting:
            return permissions.annotate;
        case filling:
            return permissions.fill_forms;
        case making_forms:
            return permissions.modify && permissions.annotate;
        case assembling:
            return permissions.assemble;
        case modifying:
            return permissions.modify;
    }
    // Only a value outside Right gets here, and it is refused.
    return false;
}

}  // namespace orvan::pdf
