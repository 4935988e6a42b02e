#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string_view>

#include "syntax.h"

namespace orvan::pdfobj {

// Steps through bytes that nobody vouches for. Whatever offset or length they name, it stays within
// them: what lies beyond is the end, where nothing stands.
class Cursor {
  public:
    explicit Cursor(std::string_view text, std::uint64_t at = 0)
        : text_(text), at_(std::min<std::uint64_t>(at, text.size())) {}

    std::string_view text() const { return text_; }
    std::size_t at() const { return at_; }
    bool is_at_end() const { return at_ == text_.size(); }
    char next() const { return is_at_end() ? '\0' : text_[at_]; }
    std::string_view rest() const { return text_.substr(at_); }
    bool sees(std::string_view word) const { return rest().starts_with(word); }

    // What it has passed since it was there.
    std::string_view since(std::size_t begin) const {
        return text_.substr(std::min(begin, at_), at_ - std::min(begin, at_));
    }

    bool take(std::string_view word) {
        if (!sees(word)) return false;
        at_ += word.size();
        return true;
    }
    std::string_view take(std::uint64_t count) {
        const std::size_t begin = at_;
        at_ += std::min<std::uint64_t>(count, text_.size() - at_);
        return since(begin);
    }
    template <typename Test>
    std::string_view take_while(const Test& test) {
        const std::size_t begin = at_;
        while (!is_at_end() && test(text_[at_]))
            ++at_;
        return since(begin);
    }

    // Up to the next white space or delimiter.
    std::string_view take_word() {
        return take_while([](char c) { return !is_white_space(c) && !is_delimiter(c); });
    }
    std::string_view take_white_space() { return take_while(is_white_space); }
    std::string_view take_space() {  // with comments
        const std::size_t begin = at_;
        at_ = skip_space(text_, at_);
        return since(begin);
    }

    // The digits behind white space and comments; none also for a number that is too large.
    std::optional<std::uint64_t> take_number() {
        take_space();
        return parse_number<std::uint64_t>(take_while(is_digit));
    }

  private:
    std::string_view text_;
    std::size_t at_;
};

}  // namespace orvan::pdfobj
