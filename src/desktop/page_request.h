#pragma once

#include <functional>
#include <map>
#include <string>

#include "base/bytes.h"

typedef struct _WebKitURISchemeRequest WebKitURISchemeRequest;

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

// As the web view has it. Answers come with these rules on what the page may load.
PageRequest take_page_request(WebKitURISchemeRequest* request, const std::string& content_rules);

}  // namespace orvan::desktop
