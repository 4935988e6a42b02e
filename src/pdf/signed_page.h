#pragma once

#include "altered_print.h"

namespace orvan::pdf {

// PDFium measures the letters of fonts that a file lacks by what it has drawn before. That gets the
// same once it has drawn the page some times: only what differs after so many really does.
constexpr int most_drawings = 5;

// A file in the form in which the viewer has PDFium read it.
struct ShownFile {
    SharedBytes bytes;
    std::optional<std::string> password;
    std::size_t page_count = 0;
};

// Two states of a signed file: as it was when it ended after `signed_length` bytes, and all of it.
struct SignedStates {
    SharedBytes file;
    std::optional<pdfobj::Password> password;
    std::uint64_t signed_length = 0;
    ShownFile before, after;
};

// Compares what the viewer shows. For copies of the process: pages can be made to take for ever.
class SignedPages {
  public:
    explicit SignedPages(const SignedStates& states);

    // Throws AppError, PdfError and std::runtime_error for what cannot be compared.
    std::vector<morvel::PageHarm> compare(const morvel::DrawnPage& page);

  private:
    bool shows_other_things(const morvel::DrawnPage& page, std::span<const LaterPlace> places);
    PrintedPart read_print(std::size_t page, const PageView& view, double unit,
                           std::span<const LaterPlace> fields);

    const SignedStates& states_;
    PdfiumDocument before_, after_;
};

}  // namespace orvan::pdf
