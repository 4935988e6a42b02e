#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace morvel {

// What anybody may do to a signed document without signing it, each with what stands before it.
enum class Liberty : std::uint8_t { None, FillIn, Comment };

// What a signer forbade for the time after the signature, beyond what is never allowed, or left
// open to everybody.
struct ChangeLimits {
    struct FieldLock {
        bool all_but = false;  // locks every field that is not named
        std::vector<std::string> fields;
    };

    // Certified against all changes: only validation data and time-stamps may follow.
    bool no_changes = false;
    Liberty liberty = Liberty::None;
    std::vector<FieldLock> locks;

    bool locks_field(const std::string& name) const;
};

// A name stands for the field and for all below it.
bool names_field(const std::string& listed, const std::string& field);

// By the /Reference of a signature dictionary: DocMDP and FieldMDP.
ChangeLimits read_change_limits(QPDFObjectHandle signature);

}  // namespace morvel
