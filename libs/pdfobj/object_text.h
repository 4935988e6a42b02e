#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "protection.h"
#include "stored_objects.h"
#include "stream_filters.h"

namespace orvan::pdfobj {

// The objects that something refers to, each once, in the order in which they were met.
class ObjectQueue {
  public:
    struct Item {
        ObjectId id;  // in the new file
        QPDFObjectHandle object;
    };

    // Objects keep their numbers, or are counted from 1.
    ObjectQueue(const Document& document, bool numbers_anew)
        : document_(document), numbers_anew_(numbers_anew) {}

    // What the reference becomes in the new file. An object that does not exist comes out as null,
    // to hold its number. None where it would be one that no reader takes, which would spoil the
    // file.
    std::optional<ObjectId> add(QPDFObjectHandle reference);

    // Whether a reference that reads as null leads to an object after all.
    bool finds(const QPDFObjectHandle& null) const {
        return null.isIndirect() && !live_object(null).object.isNull();
    }

    bool empty() const { return next_ == items_.size(); }
    Item next() { return std::move(items_[next_++]); }
    std::uint32_t highest_number() const { return highest_number_; }

  private:
    Item live_object(const QPDFObjectHandle& reference) const;

    const Document& document_;
    bool numbers_anew_;
    std::vector<Item> items_;
    std::size_t next_ = 0;
    std::uint32_t highest_number_ = 0;
    std::unordered_map<std::uint32_t, std::uint32_t> numbers_;  // new ones by the old
};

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
