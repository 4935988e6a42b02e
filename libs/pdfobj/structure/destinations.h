#pragma once

#include <map>
#include <string>
#include <vector>

#include "object_set.h"

namespace orvan::pdfobj {

// Where links and bookmarks of one document lead. Named destinations are looked up in the
// document's tables, which are read when the first name is met.
class Destinations {
  public:
    explicit Destinations(const Document& document) : document_(document) {}

    // Whether a destination, or an action that goes to one, is on one of these pages.
    bool is_on(QPDFObjectHandle destination, const ObjectSet& pages);

    // The page object, or the page's index, that an annotation or bookmark leads to; null when it
    // leads nowhere in this document.
    QPDFObjectHandle page_of(QPDFObjectHandle linking);

    // Whether an annotation or bookmark leads to one of these pages.
    bool leads_to(QPDFObjectHandle linking, const ObjectSet& pages);

    // Some files name pages by their numbers, which are those of others once pages come, go or
    // move. From now on everything in the document that leads to one of its pages names the object.
    void name_page_objects(const std::vector<QPDFObjectHandle>& pages);

    // Replaces the names that an annotation's actions lead to by the places themselves: in another
    // document a name is unknown, or means something else.
    void state_pages(QPDFObjectHandle annotation);

    // The same for whatever dictionary has a destination or is an action.
    void state_page_in(QPDFObjectHandle dictionary);

    // All of them as PDF strings and names.
    std::vector<QPDFObjectHandle> names();

    // Takes the document's tables away.
    void remove_names();

    // Takes the names of these pages out of the document's tables.
    void remove_names(const ObjectSet& pages);

  private:
    QPDFObjectHandle page_at(QPDFObjectHandle destination);
    // An array that begins with the page; null for what leads nowhere in this document.
    QPDFObjectHandle resolve(QPDFObjectHandle destination);
    void state_page(QPDFObjectHandle holder, const std::string& key);
    void read_names();

    const Document& document_;
    bool names_read_ = false;
    std::map<std::string, QPDFObjectHandle> names_;      // the older form, with a slash
    std::map<std::string, QPDFObjectHandle> name_tree_;  // strings
};

}  // namespace orvan::pdfobj
