#include "damage.h"

#include <algorithm>
#include <set>

#include "raw_object.h"
#include "reachable_objects.h"
#include "stream_data.h"
#include "stream_filters.h"

namespace orvan::pdfobj {

namespace {

// Disks and transfers lose blocks of at least this size, which then read as zeros.
constexpr std::size_t block = 512;

// Where each run of zeros begins that is as long as a block.
std::vector<std::size_t> empty_blocks(std::string_view file) {
    std::vector<std::size_t> places;
    // Every such run covers one of these places.
    for (std::size_t at = 0; at < file.size(); at += block) {
        if (file[at] != '\0') continue;
        const std::size_t end = std::min(file.find_first_not_of('\0', at), file.size());
        const std::size_t before = file.substr(0, at).find_last_not_of('\0');
        const std::size_t begin = before == std::string_view::npos ? 0 : before + 1;
        if (end - begin >= block) places.push_back(begin);
        at = std::max(at, end / block * block);
    }
    return places;
}

// Where an object begins, and the first empty block behind that.
struct Hit {
    std::size_t begin = 0;
    std::size_t gap = 0;
};

// Strings may consist of zeros, such as palettes, but nothing else outside of streams.
bool is_torn(std::string_view file, const Hit& hit) {
    const std::optional<ObjectStart> start = read_object_start(file, hit.begin);
    if (!start) return true;
    bool is_in_string = false;
    const auto value = read_raw_value(file, start->value, [&](std::string_view word, bool) {
        const char* const gap = file.data() + hit.gap;
        is_in_string |= word.data() < gap && gap < word.data() + word.size();
    });
    return !value || (hit.gap < value->end && !is_in_string);
}

// Packed data ends at what is no part of it; other data may well consist of zeros.
bool is_broken(QPDFObjectHandle stream) {
    std::vector<StreamFilter> filters = read_filters(stream.getDict().getDictAsMap());
    const bool is_flate = filters.size() == 1 && filters[0].name.isNameAndEquals("/FlateDecode");
    return is_flate && !can_be_decoded(stream);
}

// QPDF warns of much that no reader stumbles over.
bool has_sound_table(const Document& document) {
    if (!document.qpdf().anyWarnings()) return true;
    Document::Options options{.recover = false, .leave_attachments_locked = true};
    if (document.password()) options.password = *document.password();
    try {
        Document::open(document.shared_bytes(), options);
        return true;
    } catch (const PdfError&) {
        return false;
    }
}

}  // namespace

Damage find_damage(const Document& document, const std::map<QPDFObjGen, QPDFXRefEntry>& table) {
    const std::string_view file = as_text(document.bytes());
    // Offsets count from the header.
    const std::size_t header = file.substr(0, 1024).find("%PDF-");
    const std::size_t start = header == std::string_view::npos ? 0 : header;
    std::set<ObjectId> misplaced;
    std::map<std::size_t, ObjectId> places;
    for (const auto& [id, entry] : table) {
        if (entry.getType() != 1 || id.getObj() <= 0) continue;
        const ObjectId number{static_cast<std::uint32_t>(id.getObj()),
                              static_cast<std::uint16_t>(id.getGen())};
        const std::size_t offset = start + static_cast<std::size_t>(entry.getOffset());
        const auto there = offset < file.size() ? read_object_start(file, offset) : std::nullopt;
        if (there && there->id == number) {
            places.emplace(offset, number);
        } else {
            misplaced.insert(number);
        }
    }
    const std::vector<std::size_t> gaps = empty_blocks(file);
    Damage damage{.has_wrong_places = !has_sound_table(document)};
    if (misplaced.empty() && gaps.empty()) return damage;
    std::map<ObjectId, Hit> hits;
    for (const std::size_t gap : gaps) {
        const auto next = places.upper_bound(gap);
        if (next == places.begin()) continue;
        const auto [begin, id] = *std::prev(next);
        hits.try_emplace(id, Hit{begin, gap});
    }
    for (QPDFObjectHandle object : reachable_objects(document)) {
        const ObjectId id = id_of(object);
        const bool is_misplaced = misplaced.contains(id);
        const bool is_lost = is_misplaced && object.isNull();
        damage.has_wrong_places |= is_misplaced && !is_lost;
        const auto hit = hits.find(id);
        const bool is_hit = hit != hits.end() &&
                            (object.isStream() ? is_broken(object) : is_torn(file, hit->second));
        damage.has_lost_parts |= is_lost || is_hit;
    }
    return damage;
}

}  // namespace orvan::pdfobj
