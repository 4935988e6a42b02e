#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// One operator of a content stream with its operands, and where it stands in the text.
struct Operation {
    std::string_view name;                   // "Tj"; an inline image arrives whole as "BI"
    std::vector<std::string_view> operands;  // each operand's text as written
    std::size_t begin = 0;
    std::size_t end = 0;

    std::string_view written_in(std::string_view content) const {
        return content.substr(begin, end - begin);
    }
};

// Calls `visit` for every operation in turn; it answers false to stop. Garbage between operators
// is passed over, as viewers do. False when the content breaks off inside a string, an array, a
// dictionary, an inline image or before an operator: then something may have been missed.
bool for_each_operation(std::string_view content,
                        const std::function<bool(const Operation&)>& visit);

// Whether an operation of this name adds to the current path, or ends it, painted or not.
bool builds_path(std::string_view name);
bool ends_path(std::string_view name);

// The value of one of the names in an inline image's dictionary.
std::string_view image_entry(const std::vector<std::string_view>& dictionary, std::string_view name,
                             std::string_view short_name);

// How much data the image has at least: pixels may hold the letters that end an image. 0: unknown.
std::size_t known_image_size(const std::vector<std::string_view>& dictionary);

// The elements of an operand that is an array.
std::vector<std::string_view> array_elements(std::string_view array);

struct PageContent {
    std::string text;   // the page's content streams decoded, each followed by a line feed
    bool whole = true;  // false when a stream is missing or could not be decoded to its end
    // Where each stream begins in the text, with its object number.
    std::vector<std::pair<std::size_t, std::uint32_t>> streams;
};
PageContent page_content(QPDFObjectHandle page, std::size_t limit = 1 << 28);

// A limit for whoever can do without the rest: twice as much as a plan with a million lines has,
// and still read within a second or two.
constexpr std::size_t most_looked_through = 64 << 20;

// Gives the page these streams in place of its content. Streams that other pages use as well stay
// as they are.
void set_page_content(const Document& document, QPDFObjectHandle page,
                      const std::vector<std::string>& streams);

}  // namespace orvan::pdfobj
