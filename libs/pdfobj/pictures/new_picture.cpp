/*
 * Fills in the dictionary of an image whose samples have eight bits, gray for one channel and RGB
 * for any other number. Entries of the same name are replaced, so whoever stores other samples has
 * to set theirs after this call.
 */
#include "new_picture.h"

namespace orvan::pdfobj {

void describe_picture(QPDFObjectHandle picture, std::uint32_t width, std::uint32_t height,
                      std::uint32_t channels) {
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
    entries.replaceKey("/Subtype", QPDFObjectHandle::newName("/Image"));
    entries.replaceKey("/Width", QPDFObjectHandle::newInteger(width));
    entries.replaceKey("/Height", QPDFObjectHandle::newInteger(height));
    entries.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(8));
    entries.replaceKey("/ColorSpace",
                       QPDFObjectHandle::newName(channels == 1 ? "/DeviceGray" : "/DeviceRGB"));
}

}  // namespace orvan::pdfobj
