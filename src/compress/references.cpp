/*
 * Finds streams whose dictionary and stored data are equal and points references to the first of
 * each kind. merge_equal_streams picks the candidates, then alternates between find_copies, which
 * maps the id of each copy to the stream that stays, and replace_references, which puts this map
 * into every object given. The copies are not deleted here; they only lose the references to them.
 */
#include "references.h"

#include <openssl/evp.h>

#include <array>
#include <map>
#include <set>

#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"

namespace orvan::compress {

namespace {

using pdfobj::id_of;
using pdfobj::ObjectId;
using pdfobj::values_of;
using Replacements = std::map<ObjectId, QPDFObjectHandle>;

// Puts the replacements in, also into the direct objects inside.
void replace_references(QPDFObjectHandle object, const Replacements& replacements) {
    const auto replacement = [&](QPDFObjectHandle value) -> const QPDFObjectHandle* {
        if (!value.isIndirect()) {
            // Direct values are changed in place and need no replacement themselves. Indirect ones
            // are not followed: they are reached only if they are in the caller's list, which also
            // keeps cycles from recursing without end.
            replace_references(value, replacements);
            return nullptr;
        }
        const auto found = replacements.find(id_of(value));
        return found == replacements.end() ? nullptr : &found->second;
    };
    if (object.isArray()) {
        for (int i = 0; i < object.getArrayNItems(); ++i) {
            if (const auto* other = replacement(object.getArrayItem(i))) {
                object.setArrayItem(i, *other);
            }
        }
        return;
    }
    if (object.isStream()) object = object.getDict();
    if (!object.isDictionary()) return;
    // The map is a copy of the dictionary, so replacing keys during the loop does not disturb it.
    for (const auto& [key, value] : object.getDictAsMap()) {
        if (const auto* other = replacement(value)) object.replaceKey(key, *other);
    }
}

std::set<ObjectId> appearances_in(const std::vector<QPDFObjectHandle>& objects) {
    std::set<ObjectId> appearances;
    for (QPDFObjectHandle object : objects) {
        if (!object.isDictionary()) continue;
        for (QPDFObjectHandle appearance : values_of(object.getKey("/AP"))) {
            appearances.insert(id_of(appearance));
            // An entry of /AP is either the appearance itself or a dictionary with one appearance
            // for each state, whose values are collected next.
            if (appearance.isStream()) continue;
            for (QPDFObjectHandle state : values_of(appearance))
                appearances.insert(id_of(state));
        }
    }
    return appearances;
}

using Digest = std::array<std::uint8_t, 32>;

Digest digest_of(QPDFObjectHandle stream) {
    // The dictionary's text names other objects by id. Two images with equal masks under different
    // ids therefore get different digests until the masks are merged.
    Bytes content = to_bytes(stream.getDict().unparse());
    pdfobj::append_stored_data(content, stream);
    Digest digest;
    EVP_Q_digest(nullptr, "SHA256", nullptr, content.data(), content.size(), digest.data(),
                 nullptr);
    return digest;
}

Replacements find_copies(const std::vector<QPDFObjectHandle>& streams) {
    // Reading all data would take long: streams of a length of their own have no copies.
    std::map<std::string, std::vector<QPDFObjectHandle>> by_length;
    for (QPDFObjectHandle stream : streams) {
        // The resolved text is the key, so a length kept in an object of its own groups with the
        // same number written directly.
        by_length[stream.getDict().getKey("/Length").unparseResolved()].push_back(stream);
    }
    Replacements copies;
    for (const auto& [length, group] : by_length) {
        if (group.size() < 2) continue;
        std::map<Digest, QPDFObjectHandle> first;
        for (const QPDFObjectHandle& stream : group) {
            // The first stream with a digest stays; every later one is mapped to it.
            const auto [same, is_new] = first.try_emplace(digest_of(stream), stream);
            if (!is_new) copies.emplace(id_of(stream), same->second);
        }
    }
    return copies;
}

}  // namespace

void merge_equal_streams(const std::vector<QPDFObjectHandle>& objects) {
    const std::set<ObjectId> appearances = appearances_in(objects);
    std::vector<QPDFObjectHandle> streams;
    for (QPDFObjectHandle object : objects) {
        if (object.isStream() && !appearances.contains(id_of(object))) streams.push_back(object);
    }
    // Images become equal once their masks and colour profiles are the same object.
    constexpr int most_rounds = 4;
    // If masks 7 and 9 are equal, the first round leads both images to 7, and the second can then
    // find the images equal.
    for (int round = 0; round < most_rounds; ++round) {
        const Replacements copies = find_copies(streams);
        if (copies.empty()) return;
        for (const QPDFObjectHandle& object : objects)
            replace_references(object, copies);
        // Copies left in the list would be found again in each round, and the early return would
        // not be reached.
        std::erase_if(streams, [&](const QPDFObjectHandle& stream) {
            return copies.contains(id_of(stream));
        });
    }
}

}  // namespace orvan::compress
