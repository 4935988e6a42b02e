#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "pdfobj/document.h"

namespace orvan::stamp_content {

// A page as people see it: its visible box, turned. Stamps are placed from its lower left corner.
struct ShownPage {
    double width = 0;
    double height = 0;
    Matrix to_page;  // to the page's own coordinates
};
ShownPage shown_page(QPDFObjectHandle page);

// Throws AppError for the first that does not exist.
void require_pages(const std::vector<std::uint16_t>& pages, std::size_t page_count);

// Writes stamps over what pages paint, each into a stream of its own, so that the page's content
// stays as it is.
class PageStamps {
  public:
    explicit PageStamps(const pdfobj::Document& document) : document_(document) {}

    // `content` has to leave the graphics state as it was.
    void append(QPDFObjectHandle page, const std::string& content);

  private:
    void restore_state_behind(QPDFObjectHandle page);
    QPDFObjectHandle shared_stream(const std::string& text);

    const pdfobj::Document& document_;
    std::map<std::string, QPDFObjectHandle> shared_streams_;  // by content
};

// The page's content streams, in an array that belongs to nothing else.
QPDFObjectHandle own_content_array(QPDFObjectHandle page);

// "1 0 0 1 20 30 ", for cm and Tm.
std::string matrix_operands(const Matrix& matrix);

}  // namespace orvan::stamp_content
