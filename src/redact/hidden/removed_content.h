#pragma once

#include <string>
#include <utility>
#include <vector>

#include "redact/content_traces.h"

namespace orvan::redact {

// Sees to it that nothing goes on telling of what is cut out of the contents of pages and forms.
// Holders are pages and the dictionaries of forms.
class RemovedContent {
  public:
    explicit RemovedContent(const pdfobj::Document& document) : document_(document) {}

    // To be called before a content is changed.
    void prepare(QPDFObjectHandle holder);
    // The changed content, to be put in its place.
    std::string finish(QPDFObjectHandle holder, const std::string& content,
                       const CutSequences& sequences);
    // An image or form that is no longer drawn there.
    void take(QPDFObjectHandle object);

    // All images and forms that pages list: many programs take them off a page and go on listing
    // them. Does nothing when a content breaks off, as it may draw any of them.
    void take_listed_objects();

    // To be called once at the end. What is still drawn somewhere stays.
    void remove_traces() const;

  private:
    const pdfobj::Document& document_;
    std::vector<std::pair<QPDFObjectHandle, std::string>> changed_;  // resources and new content
    pdfobj::ObjectSet objects_;
    pdfobj::ObjectSet fonts_;
};

}  // namespace orvan::redact
