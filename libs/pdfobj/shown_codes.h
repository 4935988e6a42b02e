#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// Where a document shows text in certain fonts: in which streams, at which operands.
class ShownCodes {
  public:
    struct Place {
        std::size_t begin = 0, end = 0;  // in the stream's decoded data
        std::uint32_t font = 0;          // its object number
        bool operator==(const Place&) const = default;
    };

    // Notes the texts of these fonts only, by their object numbers.
    explicit ShownCodes(std::set<std::uint32_t> fonts) : fonts_(std::move(fonts)) {}

    bool is_wanted(std::uint32_t font) const { return fonts_.contains(font); }
    // The same stream can be read several times.
    void add(std::uint32_t stream, std::vector<Place> places);
    // Word spacing goes with the code 32 there, whatever it draws.
    void add_spaced(std::uint32_t font) { spaced_.insert(font); }

    bool is_spaced(std::uint32_t font) const { return spaced_.contains(font); }
    // The same text is shown in different fonts, as where a form takes whatever font was set.
    bool is_unclear(std::uint32_t font) const { return unclear_.contains(font); }
    void make_unclear(std::uint32_t font) { unclear_.insert(font); }

    using Codes = std::unordered_map<std::uint32_t, std::uint32_t>;  // new by old
    struct NewCodes {
        std::size_t size = 1;  // of each, in bytes
        Codes codes;
    };
    // Writes the new codes of each font in place of the old ones; every other byte stays.
    void replace(const Document& document, const std::map<std::uint32_t, NewCodes>& fonts) const;

  private:
    std::set<std::uint32_t> fonts_, spaced_, unclear_;
    std::map<std::uint32_t, std::vector<Place>> places_;  // by stream
};

}  // namespace orvan::pdfobj
