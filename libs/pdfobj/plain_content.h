#pragma once

#include "content_stream.h"

namespace orvan::pdfobj {

// Goes through a content stream with the letter of the standard in hand: strings, numbers and names
// as they are to be written, each operator with the operands that it takes, and only where it may
// stand. Of anything else each reader makes something of its own.
class PlainContent {
  public:
    // Some programs save the state within a text, around letters in another font or colour, after
    // which readers go on at different places. That is taken with `may_save_in_text` only.
    explicit PlainContent(std::string_view content, bool may_save_in_text = false)
        : content_(content), may_save_in_text_(may_save_in_text) {}

    // Whether all readers take this operation, the next one, for the same. One that is refused
    // counts as if it did not stand there.
    bool takes(const Operation& operation);

    bool is_complete() const { return where_ == Place::Page; }

  private:
    // Within these, most operators have no meaning.
    enum class Place : std::uint8_t { Page, Text, SavedText, Path, Clip };

    bool may_stand_here(std::string_view name) const;

    std::string_view content_;
    bool may_save_in_text_;
    std::size_t end_ = 0;    // of the last operation
    std::size_t depth_ = 0;  // of states that were saved
    Place where_ = Place::Page;
    std::vector<double> begin_;  // of a path that has nothing else yet
    char line_ends_ = '0';       // the widest so far
};

}  // namespace orvan::pdfobj
