#pragma once

#include <string_view>

#include "der.h"

namespace morvel {

// Takes one element off the front of `rest`. A failure reads "context: reason".
DerTlv take_element(ByteView& rest, std::string_view context);

// The elements of one DER value, taken one after the other. Every failure is a DerError.
class DerFields {
  public:
    explicit DerFields(ByteView content) : rest_(content) {}

    bool empty() const { return rest_.empty(); }
    bool next_is(std::uint8_t tag) const { return !rest_.empty() && rest_[0] == tag; }

    DerTlv take(std::string_view context) { return take_element(rest_, context); }

    // Another tag fails with `mismatch`, to which the tag is added when it ends in "0x".
    DerTlv take(std::uint8_t tag, std::string_view context, std::string_view mismatch);

    // Of either kind; with `mismatch` only a GeneralizedTime.
    UtcTime take_time(const std::string& name, std::string_view mismatch = {});

  private:
    ByteView rest_;
};

}  // namespace morvel
