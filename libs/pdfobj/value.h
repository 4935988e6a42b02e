#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// PDF objects as this program builds them for incremental updates: dictionaries keep the order in
// which their entries were set, and strings know whether they are written in hexadecimal.
// Objects that come from a file stay QPDF handles; from_qpdf() brings them over.
class Value;

struct Name {
    std::string text;  // without the slash, unescaped
    bool operator==(const Name&) const = default;
};

struct String {
    std::string bytes;
    bool hexadecimal = false;
    bool operator==(const String&) const = default;
};

// A number out of a file, kept in the file's own digits instead of being rounded.
struct RealText {
    std::string digits;
    bool operator==(const RealText&) const = default;
};

using Array = std::vector<Value>;

class Dictionary {
  public:
    Dictionary() = default;
    // No key may stand there twice.
    Dictionary(std::initializer_list<std::pair<std::string, Value>> entries);
    explicit Dictionary(std::vector<std::pair<std::string, Value>> entries);

    // Replaces the value in its place, or adds the entry at the end.
    void set(const std::string& key, Value value);
    const Value* find(const std::string& key) const;
    Value* find(const std::string& key);
    bool empty() const;
    const std::vector<std::pair<std::string, Value>>& entries() const { return entries_; }

  private:
    std::vector<std::pair<std::string, Value>> entries_;
};

struct Stream {
    Dictionary dictionary;  // /Length included: writers write it as it stands
    Bytes data;
};

class Value {
  public:
    using Kind = std::variant<std::nullptr_t, bool, std::int64_t, float, RealText, Name, String,
                              Array, Dictionary, Stream, ObjectId>;

    Value(std::nullptr_t = nullptr) {}
    Value(bool flag) : kind_(flag) {}
    Value(int number) : kind_(std::int64_t{number}) {}
    Value(std::uint32_t number) : kind_(std::int64_t{number}) {}
    Value(std::int64_t number) : kind_(number) {}
    Value(std::uint64_t number) : kind_(static_cast<std::int64_t>(number)) {}
    Value(float number) : kind_(number) {}
    Value(double number) : kind_(static_cast<float>(number)) {}
    Value(RealText number) : kind_(std::move(number)) {}
    Value(Name name) : kind_(std::move(name)) {}
    Value(String text) : kind_(std::move(text)) {}
    Value(Array items) : kind_(std::move(items)) {}
    Value(Dictionary entries) : kind_(std::move(entries)) {}
    Value(Stream stream) : kind_(std::move(stream)) {}
    Value(ObjectId reference) : kind_(reference) {}
    Value(const char*) = delete;  // a Name or a String? Say which.

    const Kind& kind() const { return kind_; }
    template <typename T>
    const T* as() const {
        return std::get_if<T>(&kind_);
    }
    template <typename T>
    T* as() {
        return std::get_if<T>(&kind_);
    }

  private:
    Kind kind_;
};

// A copy of the object itself; references inside it stay references. A stream's data is copied raw.
Value from_qpdf(QPDFObjectHandle object);

// The same for a value inside another object: a reference stays one.
Value reference_or_copy(QPDFObjectHandle object);

// Adds it to the document as a new object, which gets the number above all others.
QPDFObjectHandle add_object(const Document& document, const Value& value);

// Appends the object's text form. Throws std::invalid_argument for a number that is not finite.
void write_pdf_object(Bytes& out, const Value& value);

// A dictionary's entries without the brackets around them.
void write_pdf_entries(Bytes& out, const Dictionary& dictionary);

void write_pdf_reference(Bytes& out, ObjectId id);

}  // namespace orvan::pdfobj
