/*
 * Reads the bytes as a PDF just far enough to see in the trailer which security handler encrypted
 * them.
 */
#include "certificate_lock.h"

#include "file_input.h"
#include "stream_decoders.h"

namespace orvan::pdfobj {

bool is_for_certificates(const SharedBytes& bytes) {
    install_stream_decoders();
    QPDF qpdf;
    qpdf.setSuppressWarnings(true);
    try {
        qpdf.processInputSource(std::make_shared<FileInput>(*bytes, qpdf));
    } catch (const std::bad_alloc&) {
        // Lack of memory says nothing about the file, so it must not end as an answer.
        throw;
    } catch (const std::exception&) {
        // It is not opened, yet its trailer has been read.
    }
    QPDFObjectHandle trailer = qpdf.getTrailer();
    // Data without a readable trailer counts as not encrypted this way.
    if (!trailer.isInitialized() || !trailer.isDictionary()) return false;
    QPDFObjectHandle encryption = trailer.getKey("/Encrypt");
    return encryption.isDictionary() &&
           encryption.getKey("/Filter").isNameAndEquals("/Adobe.PubSec");
}

}  // namespace orvan::pdfobj
