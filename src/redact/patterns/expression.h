#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

struct pcre2_real_code_8;

namespace orvan::redact {

struct PatternMatch {
    std::size_t begin = 0;  // bytes of the text
    std::size_t end = 0;
};

class Expression {
  public:
    explicit Expression(const std::string& text);

    // The first match from `from` on; `end` is 0 when there is none. Throws AppError when the
    // search can't be brought to its end, as a match that was missed would leak.
    PatternMatch find(std::string_view text, std::size_t from) const;

  private:
    struct Free {
        void operator()(pcre2_real_code_8* code) const;
    };
    std::unique_ptr<pcre2_real_code_8, Free> code_;
};

}  // namespace orvan::redact
