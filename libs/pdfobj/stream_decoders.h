#pragma once

namespace orvan::pdfobj {

// From this call on QPDF decodes streams through ours, also those that it reads for itself while it
// parses a file. Its own take memory for two whole rows of a predicted stream before they have read
// any, and a file of 200 bytes can claim rows of gigabytes; a megabyte can unfold to more than
// there is memory for; and thousands of filters for one stream fill the stack.
void install_stream_decoders();

}  // namespace orvan::pdfobj
