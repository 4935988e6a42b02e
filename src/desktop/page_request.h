#pragma once

#include <functional>
#include <map>
#include <string>

#include "base/bytes.h"

namespace orvan::desktop {

struct PageResponse {
    int status = 200;
    std::string content_type;
    SharedBytes body{};
    std::string reason{};  // of the status
};

// One request of the page to the program's own address scheme.
struct PageRequest {
    std::string path;  // "/index.html"
    std::map<std::string, std::string> query{};
    std::string key{};  // of the header "X-Orvan-Key"
    Bytes body{};
    std::function<void(PageResponse)> respond{};  // once, from any thread
};

}  // namespace orvan::desktop
