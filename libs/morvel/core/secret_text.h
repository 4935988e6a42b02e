#pragma once

#include <openssl/crypto.h>

#include <string_view>
#include <vector>

namespace morvel {

// A password or PIN. Its memory is wiped when it goes; it moves but is never copied.
class SecretText {
  public:
    SecretText() : SecretText(std::string_view()) {}
    explicit SecretText(std::string_view text) : characters_(text.begin(), text.end()) {
        characters_.push_back('\0');
    }
    ~SecretText() { wipe(); }
    SecretText(SecretText&& other) noexcept : characters_(std::move(other.characters_)) {}
    SecretText& operator=(SecretText&& other) noexcept {
        wipe();
        characters_ = std::move(other.characters_);
        return *this;
    }

    const char* c_str() const { return characters_.empty() ? "" : characters_.data(); }
    std::string_view view() const { return c_str(); }

  private:
    void wipe() { OPENSSL_cleanse(characters_.data(), characters_.size()); }

    std::vector<char> characters_;  // with a final NUL; empty after a move
};

}  // namespace morvel
