#pragma once

#include <map>
#include <string>

#include "document.h"

namespace orvan::pdfobj {

// Writes stamps over what pages paint, each into a stream of its own, so that the page's content
// stays as it is.
class PageStamps {
  public:
    explicit PageStamps(const Document& document) : document_(document) {}

    // `content` has to leave the graphics state as it was.
    void append(QPDFObjectHandle page, const std::string& content);

  private:
    void restore_state_behind(QPDFObjectHandle page);
    QPDFObjectHandle shared_stream(const std::string& text);

    const Document& document_;
    std::map<std::string, QPDFObjectHandle> shared_streams_;  // by content
};

// The same content, but what follows it finds the state that the page began with.
std::string with_state_restored(std::string content);

// The page's content streams, in an array that belongs to nothing else.
QPDFObjectHandle own_content_array(QPDFObjectHandle page);

}  // namespace orvan::pdfobj
