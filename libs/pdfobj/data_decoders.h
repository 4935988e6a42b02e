#pragma once

#include <memory>
#include <qpdf/Pipeline.hh>

namespace orvan::pdfobj {

// Each hands what it has decoded to the next one, also what stands before damage, for which it
// throws std::runtime_error.

std::unique_ptr<Pipeline> hex_decoder(Pipeline* next);
std::unique_ptr<Pipeline> base85_decoder(Pipeline* next);

// QPDF's own reads on behind the end of the data, where many files have a line break.
std::unique_ptr<Pipeline> run_length_decoder(Pipeline* next);

// With early change, codes grow longer one code sooner than they must.
std::unique_ptr<Pipeline> lzw_decoder(bool early_change, Pipeline* next);

}  // namespace orvan::pdfobj
