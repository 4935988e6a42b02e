#include "rebuild.h"

#include <algorithm>
#include <map>

#include "file_input.h"
#include "number_room.h"
#include "placements.h"
#include "raw_object.h"
#include "stream_data.h"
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

// Behind the stream that starts at this object, where its length is right.
std::optional<std::size_t> end_of_stream(std::string_view text, std::size_t object) {
    const auto raw = read_raw_object(text, object, [](std::uint32_t) { return std::nullopt; });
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

// Where an object stands: at an offset, or in an object stream at that offset.
struct Place {
    ObjectId id;
    std::uint64_t offset = 0;
    std::uint32_t stream = 0;  // 0: none
    std::uint16_t index = 0;
};

class Rebuilder {
  public:
    explicit Rebuilder(ByteView file) : file_(file), header_offset_(header_offset(file)) {}
    std::optional<Bytes> rebuild();

  private:
    // What stands later in the file replaces the earlier.
    void place(const Place& place);
    Bytes with_table() const;
    void examine(const Place& place, QPDFObjectHandle object);
    void take_trailers(QPDF& qpdf);
    void take_trailer(QPDFObjectHandle entries);
    void examine_object_stream(const Place& place, QPDFObjectHandle stream);

    ByteView file_;
    std::uint64_t header_offset_;
    std::map<std::uint32_t, Place> places_;
    std::uint32_t highest_reference_ = 0;
    Dictionary trailer_;
    bool has_packed_ = true;
    bool encrypted_ = false;
};

void Rebuilder::place(const Place& place) {
    const auto [old, is_new] = places_.try_emplace(place.id.number, place);
    if (!is_new && old->second.offset <= place.offset) old->second = place;
}

std::optional<Bytes> Rebuilder::rebuild() {
    const std::vector<Found> objects = find_objects(as_text(file_));
    if (objects.empty()) return std::nullopt;
    for (const Found& found : objects)
        place({found.id, found.offset, 0, 0});
    has_packed_ = !ends_with_plain_table(as_text(file_).substr(objects.back().offset));

    // First what stands by itself, then what the object streams among it hold.
    for (const bool packed : {false, true}) {
        const Bytes table_so_far = with_table();
        QPDF qpdf;
        qpdf.setSuppressWarnings(true);
        qpdf.processInputSource(std::make_shared<FileInput>(table_so_far, qpdf));
        for (const auto& [number, place] : std::map(places_)) {
            if ((place.stream > 0) != packed) continue;
            examine(place, qpdf.getObject(static_cast<int>(number), place.id.generation));
        }
        take_trailers(qpdf);
        // Counts what is referred to and missing as well: the table must not take its place.
        highest_reference_ = std::min<std::size_t>(qpdf.getObjectCount(), largest_object_number);
    }
    if (encrypted_ || trailer_.find("Root") == nullptr) return std::nullopt;
    return with_table();
}

void Rebuilder::examine(const Place& place, QPDFObjectHandle object) {
    const bool may_be_root = trailer_.find("Root") == nullptr;
    if (may_be_root && object.isDictionaryOfType("/Catalog")) trailer_.set("Root", place.id);
    if (has_packed_ && object.isStreamOfType("/ObjStm")) examine_object_stream(place, object);
    if (object.isDictionary() && object.getKey("/Filter").isNameAndEquals("/Standard")) {
        encrypted_ = true;
    }
    if (object.isStreamOfType("/XRef")) take_trailer(object.getDict());
}

void Rebuilder::take_trailers(QPDF& qpdf) {
    constexpr std::string_view word = "trailer";
    const std::string_view text = as_text(file_);
    for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        const std::size_t begin = skip_space(text, at + word.size());
        if (text.substr(begin, 2) != "<<") continue;
        if (const std::optional<RawValue> entries = read_raw_value(text, begin))
            take_trailer(QPDFObjectHandle::parse(
                &qpdf, std::string(text.substr(begin, entries->end - begin))));
    }
}

void Rebuilder::take_trailer(QPDFObjectHandle entries) {
    encrypted_ |= entries.getDictAsMap().contains("/Encrypt");
    for (const char* key : {"Root", "Info", "ID"}) {
        QPDFObjectHandle value = entries.getKey(std::string("/") + key);
        if (!value.isNull()) trailer_.set(key, reference_or_copy(value));
    }
}

void Rebuilder::examine_object_stream(const Place& outer, QPDFObjectHandle stream) {
    Bytes data;
    append_decoded_data(data, stream);
    const auto first = number_of(stream.getDict().getKey("/First"));
    if (!first || *first < 0 || *first > static_cast<double>(data.size())) return;
    const std::string_view text = as_text(data);
    std::string_view index = text.substr(0, static_cast<std::size_t>(*first));
    for (std::uint16_t i = 0; i < 65535; ++i) {
        const auto number = take_number(index);
        const auto start = take_number(index);
        if (!number || !start || *number == 0 || *number > largest_object_number) return;
        place({{*number, 0}, outer.offset, outer.id.number, i});
    }
}

Bytes Rebuilder::with_table() const {
    Placements placements;
    for (const auto& [number, place] : places_) {
        if (place.stream > 0) {
            placements.add_packed(number, place.stream, place.index);
        } else {
            placements.add(place.id, place.offset - header_offset_);
        }
    }
    Bytes out;
    out.reserve(file_.size() + 64 * places_.size() + 1024);
    append(out, file_);
    append(out, missing_end(file_));
    out.push_back('\n');
    std::uint32_t own_number = std::max(places_.rbegin()->first, highest_reference_) + 1;
    Dictionary entries = trailer_;
    if (entries.find("Root") == nullptr) {
        // QPDF reads no file without a catalog and pages: this stands in for both.
        const ObjectId root{own_number++, 0};
        entries.set("Root", root);
        placements.add(root, out.size() - header_offset_);
        append(out, std::to_string(root.number) + " 0 obj\n");
        write_pdf_object(out, Dictionary{{"Pages", root}});
        append(out, "\nendobj\n");
    }
    const std::uint64_t offset = out.size() - header_offset_;
    placements.add({own_number, 0}, offset);
    placements.complete();

    const Bytes rows = placements.stream_rows(entries);
    entries.set("Type", Name{"XRef"});
    entries.set("Size", placements.size());
    entries.set("Length", rows.size());
    append(out, std::to_string(own_number) + " 0 obj\n");
    write_pdf_object(out, Stream{entries, rows});
    append(out, "\nendobj\nstartxref\n" + std::to_string(offset) + "\n%%EOF\n");
    return out;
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
