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

// Of the object that a reference leads to; 0 for other values.
std::uint32_t first_number(std::string_view reference) {
    return take_number(reference).value_or(0);
}

std::string reference_to(ObjectId id) {
    return std::to_string(id.number) + " " + std::to_string(id.generation) + " R";
}

// The first byte tells the method, and a window of up to 32 kB.
bool starts_packed_data(std::string_view data) {
    return !data.empty() && (data[0] & 0x8f) == 8;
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

// A page, or a list of them.
struct PageNode {
    std::size_t offset = 0;
    std::uint32_t parent = 0;
    bool is_page = false;
};

class Rebuilder {
  public:
    explicit Rebuilder(ByteView file) : file_(file.begin(), file.end()) {
        // What breaks off is read as far as it goes.
        append(file_, is_cut_off(file) ? "\nendstream\nendobj\n%%EOF\n" : "\n");
    }
    std::optional<Bytes> rebuild();

  private:
    void add(ObjectId id, std::size_t offset, std::string_view text);
    void unpack(const RawObject& pack);
    void take_trailer(const RawValue& entries);
    void write(std::uint32_t number, std::string_view value);
    void find_root();

    Bytes file_;
    Bytes written_;                                                     // is going to follow it
    std::map<std::uint32_t, std::pair<ObjectId, std::size_t>> places_;  // what comes later counts
    std::map<std::uint32_t, std::uint32_t> catalogs_;                   // with the root of pages
    std::map<std::uint32_t, PageNode> nodes_;
    std::optional<std::uint32_t> first_catalog_;
    std::map<std::string, std::string> trailer_;
    bool has_packs_ = true;
    bool is_encrypted_ = false;
    std::size_t legible_streams_ = 0, illegible_streams_ = 0;
};

std::optional<Bytes> Rebuilder::rebuild() {
    const std::string_view text = as_text(file_);
    const std::vector<Found> objects = find_objects(text);
    if (objects.empty()) return std::nullopt;
    has_packs_ = !ends_with_plain_table(text.substr(objects.back().offset));
    for (std::size_t i = 0; i < objects.size(); ++i) {
        const auto [id, offset] = objects[i];
        const std::size_t end = i + 1 < objects.size() ? objects[i + 1].offset : text.size();
        add(id, offset, text.substr(offset, end - offset));
    }
    constexpr std::string_view word = "trailer";
    for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        if (const auto entries = read_raw_value(text, at + word.size())) take_trailer(*entries);
    }
    // Where no trailer is left to say so, the data does.
    is_encrypted_ |= trailer_.empty() && illegible_streams_ > legible_streams_;
    if (is_encrypted_) return std::nullopt;
    find_root();
    if (!trailer_.contains("/Root")) return std::nullopt;

    append(file_, written_);
    const std::size_t header = header_offset(file_);
    const std::size_t table = file_.size() - header;
    Placements placements;
    for (const auto& [number, place] : places_)
        placements.add(place.first, place.second - header);
    placements.complete();
    placements.write_table(file_);
    append(file_, "trailer\n<</Size " + std::to_string(placements.size()));
    for (const auto& [key, value] : trailer_)
        append(file_, key + " " + value);
    append(file_, ">>\nstartxref\n" + std::to_string(table) + "\n%%EOF\n");
    return std::move(file_);
}

void Rebuilder::add(ObjectId id, std::size_t offset, std::string_view text) {
    places_[id.number] = {id, offset};
    catalogs_.erase(id.number);
    nodes_.erase(id.number);
    const auto object = read_raw_object(text, 0, unknown_length);
    if (!object) return;
    const std::string_view type = object->value.find("/Type").value_or("");
    if (!first_catalog_ && type == "/Catalog") first_catalog_ = id.number;
    if (const auto root = object->value.find("/Pages")) catalogs_[id.number] = first_number(*root);
    const bool is_page = type == "/Page";
    if (is_page || (object->value.find("/Kids") && object->value.find("/Count")))
        nodes_[id.number] = {offset, first_number(object->value.find("/Parent").value_or("")),
                             is_page};
    is_encrypted_ |= object->value.find("/Filter") == "/Standard";
    if (object->stream && object->value.find("/Filter") == "/FlateDecode")
        ++(starts_packed_data(*object->stream) ? legible_streams_ : illegible_streams_);
    if (type == "/XRef") take_trailer(object->value);
    if (type == "/ObjStm" && object->stream && has_packs_) unpack(*object);
}

// What was packed is written out, as far as it can still be read.
void Rebuilder::unpack(const RawObject& pack) {
    const std::size_t most = most_unpacked_objects(file_.size());
    Bytes data;
    if (!pack.value.find("/Filter")) append(data, *pack.stream);
    inflate_pieces(as_bytes(*pack.stream), [&](ByteView piece) {
        append(data, piece);
        return data.size() < most;
    });
    const std::string_view text = as_text(data);
    const std::size_t first = std::min(pack.value.number("/First").value_or(0), text.size());
    std::string_view index = text.substr(0, first);
    auto number = take_number(index), start = take_number(index);
    while (number && start && written_.size() < most) {
        const auto next = take_number(index), next_start = take_number(index);
        const std::size_t begin = std::min(first + *start, text.size());
        const std::size_t end = next_start ? first + *next_start : text.size();  // they ascend
        const std::string_view value = text.substr(begin, std::max(begin, end) - begin);
        if (*number > 0 && *number <= largest_object_number && read_raw_value(value, 0)) {
            write(*number, value);
        }
        number = next;
        start = next_start;
    }
}

void Rebuilder::take_trailer(const RawValue& entries) {
    is_encrypted_ |= entries.find("/Encrypt").has_value();
    for (const char* key : {"/Root", "/Info", "/ID"}) {
        if (const auto value = entries.find(key)) trailer_[key] = *value;
    }
}

void Rebuilder::write(std::uint32_t number, std::string_view value) {
    const std::string object =
        std::to_string(number) + " 0 obj\n" + std::string(value) + "\nendobj\n";
    add({number, 0}, file_.size() + written_.size(), object);
    append(written_, object);
}

// Many makers write the catalog and the root of the pages last, where files break off. Pages are
// known by what they are, and stand in the order of the file.
void Rebuilder::find_root() {
    const std::uint32_t unused = places_.rbegin()->first + 1;
    const bool is_named = trailer_.contains("/Root");
    const std::uint32_t catalog =
        is_named ? first_number(trailer_["/Root"]) : first_catalog_.value_or(unused);
    const bool is_there = catalogs_.contains(catalog) || (is_named && places_.contains(catalog));
    if (!is_there && !nodes_.empty())
        write(catalog, "<</Type/Catalog/Pages " + std::to_string(unused + 1) + " 0 R>>");
    const auto place = places_.find(catalog);
    if (!is_named && place != places_.end()) trailer_["/Root"] = reference_to(place->second.first);

    const auto root = catalogs_.find(catalog);
    if (root == catalogs_.end() || root->second == 0 || nodes_.contains(root->second)) return;
    std::map<std::size_t, std::uint32_t> highest;  // by their offsets
    for (const auto& [number, node] : nodes_)
        if (!nodes_.contains(node.parent)) highest[node.offset] = number;
    if (highest.empty()) return;
    std::string kids;
    for (const auto& [offset, number] : highest)
        kids += reference_to(places_[number].first) + " ";
    kids += reference_to({unused + 2, 0});  // to nothing, as to whatever else may be lost
    const auto pages =
        std::ranges::count_if(nodes_, [](auto& node) { return node.second.is_page; });
    write(root->second, "<</Type/Pages/Count " + std::to_string(pages) + "/Kids[" + kids + "]>>");
}

}  // namespace

std::optional<Bytes> with_rebuilt_table(ByteView file) {
    return Rebuilder(file).rebuild();
}

bool is_cut_off(ByteView file) {
    std::string_view text = as_text(file);
    const std::size_t end = text.rfind("%%EOF");  // of a sound file, or of an earlier revision
    if (end != std::string_view::npos) text.remove_prefix(end);
    const std::vector<Found> objects = find_objects(text);
    return !objects.empty() &&
           text.find("startxref", objects.back().offset) == std::string_view::npos;
}

}  // namespace orvan::pdfobj
