/*
 * Builds a JSON tree from parser events while keeping runs of small numbers as packed bytes.
 * Opened objects and arrays wait on a stack; a value that is complete is added to the one on top,
 * or becomes the root when the stack is empty. parse_call_text drives this, and the reader it is
 * given decides what an object holding only "$bytes" becomes.
 */
#include "call_text.h"

#include <nlohmann/json.hpp>
#include <stdexcept>
#include <vector>

namespace orvan::commands {

using nlohmann::json;

namespace {

// Shorter lists stay lists, so that readers of records meet binary values only for real bytes.
constexpr std::size_t longest_plain_list = 4096;

class CallReader : public json::json_sax_t {
  public:
    explicit CallReader(const BytesReader& read_bytes) : read_bytes_(read_bytes) {}

    json take() { return std::move(root_); }

    bool null() override { return add(nullptr); }
    bool boolean(bool value) override { return add(value); }
    bool number_integer(json::number_integer_t value) override { return add(value); }
    // A number up to 255 is packed while its array holds nothing else. In [1, 2, 300] the 1 and 2
    // are packed, then 300 goes to add(), which unpacks them first, so the order is kept.
    bool number_unsigned(json::number_unsigned_t value) override {
        if (!open_.empty() && open_.back().only_bytes && value <= 0xFF) {
            open_.back().bytes.push_back(static_cast<std::uint8_t>(value));
            return true;
        }
        return add(value);
    }
    bool number_float(json::number_float_t value, const std::string&) override {
        return add(value);
    }
    bool string(std::string& value) override { return add(std::move(value)); }
    bool binary(json::binary_t&) override { return false; }  // no JSON text holds one

    bool start_object(std::size_t) override {
        open_.push_back({json::object(), {}, {}, false});
        return true;
    }
    bool key(std::string& name) override {
        open_.back().key = std::move(name);
        return true;
    }
    bool end_object() override {
        // Closing first puts the parent back on top of the stack, so that add() below reaches the
        // parent.
        json object = close();
        if (object.size() == 1 && object.contains("$bytes")) {
            std::optional<Bytes> bytes = read_bytes_(object["$bytes"]);
            if (bytes) return add(json::binary(std::move(*bytes)));
        }
        return add(std::move(object));
    }

    bool start_array(std::size_t) override {
        open_.push_back({json::array(), {}, {}, true});
        return true;
    }
    bool end_array() override {
        Open& array = open_.back();
        // 4096 bytes still become a plain list, 4097 a binary value. This must be done before
        // close(), which removes the array from the stack.
        if (array.only_bytes && array.bytes.size() > longest_plain_list) {
            array.value = json::binary(std::move(array.bytes));
        } else {
            array.list_bytes();
        }
        return add(close());
    }

    bool parse_error(std::size_t, const std::string&, const json::exception& error) override {
        // Throwing here leaves sax_parse at once, so a half-built tree is never taken.
        throw std::invalid_argument(error.what());
    }

  private:
    // An object or array whose end has not been read.
    struct Open {
        json value;
        std::string key;  // of the member that comes next
        Bytes bytes;      // the elements so far, while all of them are bytes
        bool only_bytes;

        void list_bytes() {
            for (const std::uint8_t byte : bytes)
                value.push_back(byte);
            bytes = {};
            only_bytes = false;
        }
    };

    json close() {
        json value = std::move(open_.back().value);
        open_.pop_back();
        return value;
    }

    bool add(json value) {
        if (open_.empty()) {
            root_ = std::move(value);
            return true;
        }
        Open& parent = open_.back();
        if (parent.value.is_object()) {
            // emplace() leaves an existing member alone and returns its place, which is then
            // overwritten with the discarded mark. A third use of the key ends the same way.
            const auto [member, is_new] = parent.value.emplace(parent.key, std::move(value));
            if (!is_new) *member = json(json::value_t::discarded);
            return true;
        }
        if (parent.only_bytes) parent.list_bytes();
        parent.value.push_back(std::move(value));
        return true;
    }

    // A reference: the caller's reader must outlive this object.
    const BytesReader& read_bytes_;
    std::vector<Open> open_;
    json root_;
};

}  // namespace

std::optional<Bytes> read_base64(const json& value) {
    if (!value.is_string()) return std::nullopt;
    try {
        return base64_decode(value.get_ref<const std::string&>());
    } catch (const std::invalid_argument&) {
        return std::nullopt;
    }
}

json parse_call_text(std::string_view text, const BytesReader& read_bytes) {
    CallReader reader(read_bytes);
    json::sax_parse(text, &reader);
    return reader.take();
}

}  // namespace orvan::commands
