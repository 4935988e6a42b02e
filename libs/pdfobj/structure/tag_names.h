#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "name_tree.h"

namespace orvan::pdfobj {

// By these names parts of a structure find others: the cells of a table their headings. Parts that
// come from another document keep theirs, unless somebody else has the name already.
class TagNames {
  public:
    explicit TagNames(QPDFObjectHandle target_root);

    // In an element that comes along: its own name, and those of others that it tells.
    void rename_in(QPDFObjectHandle entries);
    // By these entries.
    void add(QPDFObjectHandle entries, QPDFObjectHandle element);
    void write();

  private:
    const std::string& new_name(const std::string& name);

    QPDFObjectHandle root_;
    std::vector<NamedObject> elements_;
    std::map<std::string, std::string> new_names_;  // by those in the other document
    std::set<std::string> taken_;
};

}  // namespace orvan::pdfobj
