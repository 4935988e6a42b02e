#include "damage.h"

#include <algorithm>

#include "number_room.h"
#include "raw_object.h"
#include "reachable_objects.h"
#include "stream_data.h"
#include "stream_filters.h"
#include "structure/object_set.h"

namespace orvan::pdfobj {

namespace {

// Disks and transfers lose blocks of at least this size, which then read as zeros.
constexpr std::size_t block = 512;

struct Gap {
    std::size_t begin = 0;
    bool is_of_blocks = false;  // zeros that belong to the file hardly ever end where blocks do
};

// Each run of zeros that is as long as a block.
std::vector<Gap> gaps_in(std::string_view file) {
    std::vector<Gap> gaps;
    // Every such run covers one of these places.
    for (std::size_t at = 0; at < file.size(); at += block) {
        if (file[at] != '\0') continue;
        const std::size_t end = std::min(file.find_first_not_of('\0', at), file.size());
        const std::size_t before = file.substr(0, at).find_last_not_of('\0');
        const std::size_t begin = before == std::string_view::npos ? 0 : before + 1;
        const bool is_of_blocks = begin % block == 0 && (end % block == 0 || end == file.size());
        if (end - begin >= block) gaps.push_back({begin, is_of_blocks});
        at = std::max(at, end / block * block);
    }
    return gaps;
}

// Packed data ends at what is no part of it; other data may well consist of zeros.
bool is_broken(QPDFObjectHandle stream) {
    if (!stream.isStream()) return false;
    std::vector<StreamFilter> filters = read_filters(stream.getDict().getDictAsMap());
    const bool is_flate = filters.size() == 1 && filters[0].name.isNameAndEquals("/FlateDecode");
    return is_flate && !can_be_decoded(stream);
}

}  // namespace

Damage find_damage(const Document& document, const std::map<QPDFObjGen, QPDFXRefEntry>& table) {
    const std::string_view file = as_text(document.bytes());
    const std::size_t start = header_offset(document.bytes());
    ObjectSet misplaced;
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
    std::map<ObjectId, bool> hits;  // whether there is harm in them
    for (const Gap& gap : gaps_in(file)) {
        const auto next = places.upper_bound(gap.begin);
        if (next == places.begin()) continue;
        const auto [hit, is_new] = hits.try_emplace(std::prev(next)->second, false);
        hit->second |= gap.is_of_blocks || (is_new && is_broken(document.object(hit->first)));
    }
    std::erase_if(hits, [](const auto& hit) { return !hit.second; });
    Damage damage{.has_wrong_places = document.has_lost_table()};
    if (misplaced.empty() && hits.empty() && !document.has_lost_table()) return damage;
    // Nothing refers to these, but to what is packed in them.
    damage.has_lost_parts = std::ranges::any_of(hits, [&](const auto& hit) {
        return document.object(hit.first).isStreamOfType("/ObjStm");
    });
    for (QPDFObjectHandle object : reachable_objects(document)) {
        const bool is_misplaced = misplaced.contains(id_of(object));
        const bool is_lost =
            (is_misplaced && object.isNull()) || (document.has_lost_table() && is_broken(object));
        damage.has_wrong_places |= is_misplaced && !is_lost;
        damage.has_lost_parts |= is_lost || hits.contains(id_of(object));
    }
    return damage;
}

}  // namespace orvan::pdfobj
