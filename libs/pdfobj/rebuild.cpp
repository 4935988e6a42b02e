#include "rebuild.h"

#include <algorithm>
#include <map>

#include "base/deflate.h"
#include "number_room.h"
#include "object_streams.h"
#include "placements.h"
#include "raw_object.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

struct Found {
    ObjectId id;
    std::uint64_t offset = 0;
};

// The number that the text starts with, which is cut off.
std::optional<std::uint32_t> take_number(std::string_view& text) {
    while (!text.empty() && is_white_space(text[0]))
        text.remove_prefix(1);
    const std::size_t length = std::min(text.find_first_not_of("0123456789"), text.size());
    const auto number = parse_number<std::uint32_t>(text.substr(0, length));
    text.remove_prefix(length);
    return number;
}

// Its data is found by its end.
std::optional<std::uint64_t> unknown_length(std::uint32_t /*number*/) {
    return std::nullopt;
}

// Behind the stream that starts at this object, where its length is right.
std::optional<std::size_t> end_of_stream(std::string_view text, std::size_t object) {
    const auto raw = read_raw_object(text, object, unknown_length);
    if (!raw || !raw->stream || !raw->is_length_right) return std::nullopt;
    return raw->end;
}

// Every "12 0 obj" in the order of the file, but for those of other files that it carries.
std::vector<Found> find_objects(std::string_view text) {
    constexpr std::string_view head = "%PDF-";
    std::size_t carried = text.find(head);
    int most_carried = 100;  // each may take as long as the whole file
    std::vector<Found> objects;
    for (std::size_t at = text.find("obj"); at != std::string_view::npos;
         at = text.find("obj", at + 3)) {
        if (carried < at) {
            const bool is_within = !objects.empty() && most_carried-- > 0;
            const auto end = is_within ? end_of_stream(text, objects.back().offset) : std::nullopt;
            carried = text.find(head, std::max(at, end.value_or(0)));
            if (end > at) {
                at = *end - 3;
                continue;
            }
        }
        std::size_t begin = at;
        const auto generation = number_before(text, begin);
        if (!generation || *generation > 65535) continue;  // "endobj" ends here
        const auto number = number_before(text, begin);
        if (!number || *number == 0 || *number > largest_object_number) continue;
        objects.push_back({{*number, static_cast<std::uint16_t>(*generation)}, begin});
    }
    return objects;
}

// Such a table knows nothing of object streams: they are left over from an earlier form of the
// file.
bool ends_with_plain_table(std::string_view last_object) {
    const std::size_t table = last_object.find("xref");
    return table != std::string_view::npos && !last_object.substr(0, table).ends_with("start") &&
           last_object.find("/XRefStm", table) == std::string_view::npos;
}

class Rebuilder {
  public:
    explicit Rebuilder(ByteView file) : file_(as_text(file)) {
        append(out_, file);
        append(out_, missing_end(file));
        out_.push_back('\n');
    }
    std::optional<Bytes> rebuild();

  private:
    void place(ObjectId id, std::size_t offset);
    void unpack(const RawObject& pack);
    void take_trailer(const RawValue& entries);

    std::string_view file_;
    Bytes out_;
    std::map<std::uint32_t, std::pair<ObjectId, std::size_t>> places_;  // what comes later counts
    std::optional<ObjectId> catalog_;
    std::map<std::string, std::string> trailer_;
    bool is_encrypted_ = false;
};

std::optional<Bytes> Rebuilder::rebuild() {
    const std::vector<Found> objects = find_objects(file_);
    if (objects.empty()) return std::nullopt;
    const bool has_packs = !ends_with_plain_table(file_.substr(objects.back().offset));
    const Bytes whole = out_;
    for (const Found& found : objects) {
        place(found.id, found.offset);
        const auto object = read_raw_object(as_text(whole), found.offset, unknown_length);
        if (!object || !object->stream) continue;
        const std::string_view type = object->value.find("/Type").value_or("");
        if (type == "/XRef") take_trailer(object->value);
        if (type == "/ObjStm" && has_packs) unpack(*object);
    }
    constexpr std::string_view word = "trailer";
    for (std::size_t at = file_.find(word); at != file_.npos; at = file_.find(word, at + 1)) {
        if (const auto entries = read_raw_value(file_, at + word.size())) take_trailer(*entries);
    }
    if (catalog_ && !trailer_.contains("/Root"))
        trailer_["/Root"] =
            std::to_string(catalog_->number) + " " + std::to_string(catalog_->generation) + " R";
    if (is_encrypted_ || !trailer_.contains("/Root")) return std::nullopt;

    const std::size_t header = header_offset(as_bytes(file_));
    Placements placements;
    for (const auto& [number, place] : places_)
        placements.add(place.first, place.second - header);
    placements.complete();
    const std::size_t table = out_.size() - header;
    placements.write_table(out_);
    append(out_, "trailer\n<</Size " + std::to_string(placements.size()));
    for (const auto& [key, value] : trailer_)
        append(out_, key + " " + value);
    append(out_, ">>\nstartxref\n" + std::to_string(table) + "\n%%EOF\n");
    return std::move(out_);
}

void Rebuilder::place(ObjectId id, std::size_t offset) {
    places_[id.number] = {id, offset};
    const auto start = read_object_start(as_text(out_), offset);
    const auto value = start ? read_raw_value(as_text(out_), start->value) : std::nullopt;
    if (!value) return;
    if (!catalog_ && value->find("/Type") == "/Catalog") catalog_ = id;
    is_encrypted_ |= value->find("/Filter") == "/Standard";
}

// Objects that were packed are written out, as many as can still be read.
void Rebuilder::unpack(const RawObject& pack) {
    const std::size_t most = most_unpacked_objects(file_.size());
    Bytes data;
    if (!pack.value.find("/Filter")) append(data, *pack.stream);
    inflate_pieces(as_bytes(*pack.stream), [&](ByteView piece) {
        append(data, piece);
        return data.size() < most;
    });
    const std::string_view text = as_text(data);
    const std::size_t first = pack.value.number("/First").value_or(0);
    std::string_view index = text.substr(0, std::min(first, text.size()));
    while (true) {
        const auto number = take_number(index);
        const auto start = take_number(index);
        if (!number || !start || *number == 0 || *number > largest_object_number) return;
        const auto value = read_raw_value(text, first + *start);
        if (!value) continue;
        if (out_.size() > file_.size() + most) throw std::runtime_error("too much is packed");
        const std::size_t offset = out_.size();
        append(out_, std::to_string(*number) + " 0 obj\n");
        append(out_, text.substr(value->begin, value->end - value->begin));
        append(out_, "\nendobj\n");
        place({*number, 0}, offset);
    }
}

void Rebuilder::take_trailer(const RawValue& entries) {
    is_encrypted_ |= entries.find("/Encrypt").has_value();
    for (const char* key : {"/Root", "/Info", "/ID"}) {
        if (const auto value = entries.find(key)) trailer_[key] = *value;
    }
}

}  // namespace

std::optional<Bytes> with_rebuilt_table(ByteView file) {
    try {
        return Rebuilder(file).rebuild();
    } catch (const std::runtime_error&) {
        return std::nullopt;  // QPDF cannot read it even so
    }
}

bool is_cut_off(ByteView file) {
    std::string_view text = as_text(file);
    const std::size_t end = text.rfind("%%EOF");  // of a sound file, or of an earlier revision
    if (end != std::string_view::npos) text.remove_prefix(end);
    const std::vector<Found> objects = find_objects(text);
    return !objects.empty() &&
           text.find("startxref", objects.back().offset) == std::string_view::npos;
}

std::string_view missing_end(ByteView file) {
    return is_cut_off(file) ? "\nendstream\nendobj\n%%EOF\n" : "";
}

}  // namespace orvan::pdfobj
