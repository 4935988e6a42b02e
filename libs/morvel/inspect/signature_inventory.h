#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "../core/digest.h"
#include "pdfobj/document.h"

namespace morvel {

// What a signature dictionary says, and where the signature shows. Nothing is verified here.
struct InspectedSignature {
    struct ByteRangeFacts {
        std::array<std::int64_t, 4> ranges{};
        std::int64_t signed_length = 0;
        double coverage_percent = 0;  // of the file, to one decimal
    };
    struct ContentsFacts {
        std::size_t length = 0;  // padding included
        std::string prefix_hex;  // the first 32 bytes
    };

    std::optional<ByteRangeFacts> byte_range;
    std::optional<ContentsFacts> contents;
    std::optional<std::int64_t> docmdp_permissions;  // present in a certifying signature
    std::optional<std::size_t> page_index;           // from 0
    std::optional<std::string> field_name, filter, subfilter;
    std::optional<std::string> signer_name, reason, location, contact_info;
    std::optional<std::string> signing_time;  // /M as written
    std::optional<std::string> field_lock;    // "all" when it locks every form field
    std::optional<std::string> build_app_name;
    std::optional<std::uint32_t> object_number;  // of the dictionary, when it is an object
    std::optional<std::array<float, 4>> rect;    // of a visible widget, as stored
    // By which the security store may name it. The first is the standard's, of /Contents as it
    // stands in the file; earlier versions of this program left out the padding.
    std::vector<std::string> vri_keys;
};

struct SignatureRevision {
    std::size_t start = 0;
    std::size_t eof_end = 0;  // just past "%%EOF"
    std::size_t end = 0;      // past the line ends behind it
};

struct VriSnapshot {
    std::string key;
    std::vector<Bytes> certs, ocsps, crls;
};

// The document security store: validation data for the long term.
struct DssSnapshot {
    std::vector<Bytes> certs, ocsps, crls;
    std::vector<VriSnapshot> vri;
};

// What the store keeps for one signature alone; null when it names none.
const VriSnapshot* find_vri(const DssSnapshot& store, const InspectedSignature& signature);

struct SignatureInventory {
    std::vector<InspectedSignature> signatures;  // in the order in which they were applied
    std::vector<SignatureRevision> revisions;
    std::optional<DssSnapshot> dss;
    std::size_t document_length = 0;
};

// Passes over whatever is broken; throws InspectError only for a file that cannot be opened.
SignatureInventory inspect_signatures(const orvan::SharedBytes& pdf,
                                      const std::optional<orvan::pdfobj::Password>& password = {});
SignatureInventory inspect_signatures(const orvan::pdfobj::Document& document);

// Whether a document is signed. Takes next to no time for one that is not.
bool has_signatures(const orvan::pdfobj::Document& document);

// The CMS of one signature, by the number of its dictionary. Throws InspectError.
Bytes read_signature_contents(const orvan::pdfobj::Document& document, std::uint32_t object_number);

}  // namespace morvel
