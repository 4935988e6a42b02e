#pragma once

#include <unordered_set>

#include "object_queue.h"
#include "protection.h"
#include "stored_objects.h"
#include "stream_filters.h"

namespace orvan::pdfobj {

// Writes a document's objects into a new file, encrypted where it has a protection. Everything
// they refer to is put into the queue. What does not exist is written as a null object, so that
// nothing new can slip in under its number.
class ObjectText {
  public:
    // `stored` are the document's own objects, where they can be copied as they stand in its file.
    ObjectText(const Document& document, ObjectQueue& queue, const Protection* protection,
               const StoredObjects* stored)
        : document_(document), queue_(queue), protection_(protection), stored_(stored) {}

    // The object as it follows "obj".
    void write_object(Bytes& out, ObjectId id, QPDFObjectHandle object);

    // Copies a dictionary as it stands in the old file: most are the same as before, and to parse
    // them would take far longer. False when the object has to be written anew.
    bool copy_dictionary(Bytes& out, const QPDFObjectHandle& object);

    // Objects whose strings are not encrypted one by one: what stands in an object stream or in
    // the trailer. The entries come without the brackets around them.
    void write_plain_object(Bytes& out, QPDFObjectHandle object) { write_direct({out}, object); }
    void write_plain_entries(Bytes& out, const QpdfEntries& entries) {
        write_entries({out}, entries);
    }

  private:
    struct Target {
        Bytes& out;
        std::optional<ObjectId> string_key = std::nullopt;  // whose key encrypts the strings
    };

    void write_value(Target target, const QPDFObjectHandle& value);
    void write_direct(Target target, QPDFObjectHandle value);
    void write_array(Target target, QPDFObjectHandle array);
    void write_dictionary(Target target, QPDFObjectHandle dictionary);
    void write_entries(Target target, const QpdfEntries& entries);
    void write_string(Target target, const std::string& bytes);
    void write_stream(Target target, ObjectId id, QPDFObjectHandle stream);
    Protection::StreamKind kind_of(QPDFObjectHandle stream) const;

    const Document& document_;
    ObjectQueue& queue_;
    const Protection* protection_;
    const StoredObjects* stored_;
    std::unordered_set<std::uint32_t> attachments_;  // old numbers of embedded file streams
    Bytes stream_data_;                              // kept from stream to stream for its memory
};

// Whether the object's /Contents is a signature value, which encryption leaves out.
bool is_signature(QPDFObjectHandle object);

}  // namespace orvan::pdfobj
