#pragma once

#include <map>

#include "packed_objects.h"
#include "raw_object.h"

namespace orvan::pdfobj {

// The dictionaries of a file as they stand in its bytes, for whoever wants a few entries of very
// many: QPDF takes twenty times as long, as it makes an object of everything that they hold. What
// is not written as all readers expect it is left to QPDF.
class StoredObjects {
  public:
    // Both have to outlive it.
    StoredObjects(QPDF& qpdf, ByteView file);

    // Null where QPDF has to be asked: always for what is no dictionary.
    const RawValue* dictionary(ObjectId id) const;

    // The same for whoever looks at it only once.
    std::optional<RawValue> read(ObjectId id, const WordVisitor& visit = {}) const;

    // An entry's value, as QPDF would give it.
    QPDFObjectHandle value(std::string_view text) const;

  private:
    struct Pack {  // an object stream
        explicit Pack(QPDFObjectHandle stream);
        PackedObjects objects;
        std::map<std::uint32_t, std::size_t> places;  // by object number
    };
    std::optional<RawValue> read_packed(int stream, ObjectId id, const WordVisitor& visit) const;
    QPDFObjectHandle object(ObjectId id) const;

    QPDF& qpdf_;
    std::string_view file_;
    std::map<QPDFObjGen, QPDFXRefEntry> table_;
    mutable std::map<int, Pack> packs_;
    mutable std::map<ObjectId, std::optional<RawValue>> known_;
};

}  // namespace orvan::pdfobj
