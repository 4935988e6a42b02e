#pragma once

#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "object_set.h"

namespace orvan::pdfobj {

// Office programs give all pages one list of fonts and pictures. These leave in such lists only
// what is drawn, so that pages that part tell nothing of each other.

// What a content stream draws with: names, each with its group of resources.
struct AskedNames {
    std::set<std::pair<std::string, std::string>> names;
    bool is_whole = true;  // false when the content breaks off, and may ask for more
};

// What has been read already, so that nothing is read twice: forms that several pages draw, and the
// contents of pages by their streams.
struct ReadContents {
    std::map<ObjectId, AskedNames> forms;
    std::map<std::vector<ObjectId>, AskedNames> pages;
};

// For pages that go elsewhere: they get lists of their own, and so do the forms and patterns that
// they draw.
class DrawnResources {
  public:
    void keep_only_drawn(const Document& document, QPDFObjectHandle page);

    // Reads the contents of many pages side by side, before they are asked for one by one. Threads
    // have their `turn` at the document.
    void read_ahead(const std::vector<QPDFObjectHandle>& pages, std::recursive_mutex& turn);

  private:
    ReadContents known_;
    ObjectSet done_;
    std::map<std::string, QPDFObjectHandle> lists_;  // by what they say
};

// For pages that stay when others go: takes out of their lists what only the others drew.
void drop_resources_of(const std::vector<QPDFObjectHandle>& removed,
                       const std::vector<QPDFObjectHandle>& kept);

}  // namespace orvan::pdfobj
