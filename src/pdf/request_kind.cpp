#include "request_kind.h"

namespace orvan::pdf {

namespace {

enum Effect { reads, changes };
enum Documents { any, unsigned_only };

struct Traits {
    Effect effect;
    Documents documents;
};

constexpr Traits traits[] = {
#define REQUEST(name, effect, documents) {effect, documents},
#include "request_kinds.inc"
#undef REQUEST
};

const Traits& traits_of(RequestKind kind) {
    return traits[static_cast<std::size_t>(kind)];
}

}  // namespace

bool is_changing(RequestKind kind) {
    return traits_of(kind).effect == changes;
}

bool refuses_signed(RequestKind kind) {
    return traits_of(kind).documents == unsigned_only;
}

}  // namespace orvan::pdf
