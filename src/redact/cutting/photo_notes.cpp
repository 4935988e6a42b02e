/*
 * Lets a caller rewrite the file inside a JPEG or JPEG 2000 image: the outer filters are undone,
 * the visitor gets the bytes beneath, and its answer is stored under the photo filter alone, with
 * the same parameters.
 */
#include "photo_notes.h"

namespace orvan::redact {

void change_photo(QPDFObjectHandle image,
                  const std::function<std::optional<Bytes>(ByteView)>& visit) {
    const auto stored = pdfobj::read_stream(image);
    const auto file = stored ? pdfobj::unpack(*stored, pdfobj::Predictor::Keep) : std::nullopt;
    if (!file || file->rest.size() != 1) return;
    const pdfobj::StreamFilter& filter = file->rest.front();
    QPDFObjectHandle format = filter.name;
    if (!format.isNameAndEquals("/DCTDecode") && !format.isNameAndEquals("/JPXDecode")) return;
    if (const auto other = visit(file->data))
        image.replaceStreamData(std::string(as_text(*other)), format, filter.parameters);
}

}  // namespace orvan::redact
