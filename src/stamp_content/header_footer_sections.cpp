/*
 * Finds the parts of a page's content that header and footer marks enclose, and tells to which
 * entry each belongs. marked_sections runs the operations through Sections one at a time: a
 * section opens at a "BDC" whose properties give an id and closes at the "EMC" that matches it.
 * Whether it counts is settled one operation later, since a "Q" there can widen it. Both forms of
 * marked_entry_id end in the same lookup of the id.
 */
#include "header_footer_sections.h"

#include <optional>

#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"

namespace orvan::stamp_content {

namespace {

using pdfobj::Operation;

// Follows the operations of a content.
class Sections {
  public:
    explicit Sections(QPDFObjectHandle page) : page_(page) {}

    // A closed section is settled first, because this operation may itself be the "BDC" that opens
    // the next one.
    void visit(const Operation& operation) {
        if (closed_) end_closed(&operation);
        if (open_) {
            follow(operation);
        } else if (operation.name == "BDC" && operation.operands.size() == 2) {
            std::string id = marked_entry_id(page_, operation.operands[0], operation.operands[1]);
            if (!id.empty()) {
                open_ = {{operation.begin, 0, std::move(id)}, last_save_};
            }
        }
        // Set after the look at "BDC", which thus sees the operation right before it; anything
        // between "q" and "BDC" clears it.
        last_save_ = operation.name == "q" ? std::optional(operation.begin) : std::nullopt;
    }

    std::vector<MarkedSection> take() {
        if (closed_) end_closed(nullptr);
        return std::move(found_);
    }

  private:
    struct Open {
        MarkedSection section;
        std::optional<std::size_t> save;  // where the "q" right before it begins
        int states = 0;
        int marks = 0;
        bool in_text = false;
        bool changes_state = false;  // for what comes after it
    };

    void follow(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "EMC" && open_->marks == 0) {
            open_->section.end = operation.end;
            // With a "q" or a text object still open, taking the section out would leave the rest
            // unbalanced, so it is dropped.
            if (open_->states == 0 && !open_->in_text) closed_ = open_;
            open_.reset();
            return;
        }
        if (name == "BDC" || name == "BMC") ++open_->marks;
        if (name == "EMC") --open_->marks;
        if (name == "q") ++open_->states;
        // This "Q" belongs to a "q" from before the section.
        if (name == "Q" && --open_->states < 0) return open_.reset();
        if (name == "BT" || name == "ET") open_->in_text = name == "BT";
        // A "q" has already been counted here, so what stands between "q" and its "Q" does not
        // matter, while a color set outside such a pair does.
        open_->changes_state |= open_->states == 0 && name != "Q";
    }

    void end_closed(const Operation* next) {
        MarkedSection section = std::move(closed_->section);
        // With "q" right before and "Q" right after, the section goes out together with them, as
        // the pair undoes what it sets. Without them it must not have set anything.
        const bool is_wrapped = closed_->save && next != nullptr && next->name == "Q";
        if (is_wrapped) {
            section.begin = *closed_->save;
            section.end = next->end;
        }
        if (is_wrapped || !closed_->changes_state) found_.push_back(std::move(section));
        closed_.reset();
    }

    QPDFObjectHandle page_;
    std::optional<std::size_t> last_save_;
    std::optional<Open> open_;
    std::optional<Open> closed_;
    std::vector<MarkedSection> found_;
};

}  // namespace

std::string marked_entry_id(QPDFObjectHandle page, std::string_view tag,
                            std::string_view properties) {
    if (tag != header_footer_mark) return {};
    QPDFObjectHandle found = QPDFObjectHandle::newNull();
    if (properties.starts_with("<<")) {
        try {
            found = QPDFObjectHandle::parse(std::string(properties));
        } catch (const std::exception&) {  // somebody else's, then
            return {};
        }
    } else {
        found = pdfobj::resource(pdfobj::inherited(page, "/Resources"), "/Properties", properties);
    }
    QPDFObjectHandle id = found.isDictionary() ? found.getKey("/Id") : QPDFObjectHandle::newNull();
    return id.isString() ? id.getStringValue() : std::string();
}

std::string marked_entry_id(QPDFObjectHandle page, const pdfobj::PagePainting& painting,
                            const pdfobj::PaintedText& text) {
    // From the innermost mark outwards; the first with an id wins, and a negative index ends the
    // chain.
    for (int index = text.mark; index >= 0;) {
        const pdfobj::Mark& mark = painting.marks[static_cast<std::size_t>(index)];
        std::string id = marked_entry_id(page, mark.tag, mark.properties);
        if (!id.empty()) return id;
        index = mark.parent;
    }
    return {};
}

std::vector<MarkedSection> marked_sections(QPDFObjectHandle page, std::string_view content) {
    if (content.find(header_footer_mark) == std::string_view::npos) return {};
    Sections sections(page);
    pdfobj::for_each_operation(content, [&](const Operation& operation) {
        sections.visit(operation);
        return true;
    });
    return sections.take();
}

}  // namespace orvan::stamp_content
