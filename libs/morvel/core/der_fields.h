#pragma once

#include <string_view>

#include "der.h"

namespace morvel {

// The elements of one DER value, taken one after the other. Every failure is a DerError.
class DerFields {
  public:
    explicit DerFields(ByteView content) : rest_(content) {}

    bool empty() const { return rest_.empty(); }
    bool next_is(std::uint8_t tag) const { return !rest_.empty() && rest_[0] == tag; }

    // A failure reads "context: reason".
    DerTlv take(std::string_view context);

    // Another tag fails with `mismatch`, to which the tag is added when it ends in "0x".
    DerTlv take(std::uint8_t tag, std::string_view context, std::string_view mismatch);

  private:
    ByteView rest_;
};

}  // namespace morvel
