#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "resources.h"

namespace orvan::pdfobj {

// What drawings name has one closed form, as their words have (see PlainContent): pictures, fonts,
// colours and settings with known entries, whose values are of the right kind and size. Of anything
// else each reader makes something of its own.

// Whether a thing in a group of resources, "/Font" or another, is of that form.
bool is_plain_resource(std::string_view group, QPDFObjectHandle thing);

// Takes out of a picture or a form what only some readers know. False when there is nothing such.
bool drop_unknown_entries(QPDFObjectHandle drawing);

// How many numbers a colour has in this space; none when readers see different colours there.
std::optional<std::size_t> colour_parts(QPDFObjectHandle space, int depth = 0);

// Goes through a drawing with its resources in hand.
class PlainNames {
  public:
    // By their groups and what they say. A number is as in colour_parts(), and 0 for what has no
    // colours; none for what is odd.
    using Known = std::map<std::pair<std::string_view, std::string>, std::optional<std::size_t>>;

    // Drawings of the same document name the same things, which are looked at once.
    PlainNames(std::string_view content, QPDFObjectHandle resources, Known& known)
        : content_(content), resources_(resources), known_(known) {}

    // Whether all readers find the same under the names in this operation, the next one, and as
    // many numbers as its colour has.
    bool takes(const Operation& operation);

  private:
    using Parts = std::array<std::size_t, 2>;  // of the colour that fills, and of the pen's
    std::optional<std::size_t> look_at(const AskedResource& asked);
    bool has_plain_picture(const Operation& operation) const;

    std::string_view content_;
    QPDFObjectHandle resources_;
    Known& known_;
    Parts parts_{1, 1};
    std::vector<Parts> saved_;
};

}  // namespace orvan::pdfobj
