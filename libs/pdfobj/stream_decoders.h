#pragma once

namespace orvan::pdfobj {

// QPDF takes memory for two whole rows of a predicted stream before it has read any, and a file of
// 200 bytes can claim rows of gigabytes. It does so even while parsing, for cross-reference and
// object streams. From this call on it decodes deflated and LZW streams through ours.
void install_stream_decoders();

}  // namespace orvan::pdfobj
