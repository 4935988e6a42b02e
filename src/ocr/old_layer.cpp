#include "old_layer.h"

#include <algorithm>
#include <optional>
#include <set>
#include <vector>

#include "base/word_list.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/resources.h"
#include "pdfobj/structure/marked_content.h"
#include "pdfobj/unfolded_forms.h"

namespace orvan::ocr {

namespace {

// Operations that matter to nothing but text.
bool is_about_text(std::string_view name) {
    return has_word("BT ET Tj TJ ' \" Td TD Tm T* Tf Tc Tw Tz TL Ts Tr", name);
}

class TextRemoval {
  public:
    TextRemoval(const pdfobj::Document& document, QPDFObjectHandle page)
        : document_(document), page_(page) {}

    void run() {
        const pdfobj::PageContent content = pdfobj::page_content(page_);
        if (!content.whole) return;
        const pdfobj::UnfoldedContent unfolded =
            pdfobj::unfold_forms(document_, page_, content.text);
        const std::optional<std::string> left = without_text(unfolded.text);
        if (!left) return;
        pdfobj::own_resources(page_);  // other pages may share those that it has
        pdfobj::set_page_content(document_, page_, {*left});
        drop_fonts();
        for (const std::string& name : unfolded.former_names)
            page_.getKey("/Resources").getKey("/XObject").removeKey(name);
    }

  private:
    // The page has them to itself only in a list of its own.
    void drop_fonts() {
        QPDFObjectHandle resources = page_.getKey("/Resources");
        QPDFObjectHandle kept = QPDFObjectHandle::newDictionary();
        for (const std::string& name : kept_fonts_)
            kept.replaceKey(name, pdfobj::resource(resources, "/Font", name));
        resources.removeKey("/Font");
        if (!kept_fonts_.empty()) resources.replaceKey("/Font", kept);
    }

    // None when the content has no text, or cannot be read to its end.
    std::optional<std::string> without_text(std::string_view content) {
        std::string left;
        std::size_t copied = 0;
        std::vector<bool> marks;  // those that are open, and whether each lies in a stamp
        const auto remove = [&](const pdfobj::Operation& operation) {
            left += content.substr(copied, operation.begin - copied);
            copied = operation.end;
            // What is left would grow with every recognition.
            constexpr std::string_view space = " \r\n";
            if (!left.empty() && space.find(left.back()) != space.npos)
                copied = std::min(content.find_first_not_of(space, copied), content.size());
        };
        const bool is_whole =
            pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
                const bool is_stamped = !marks.empty() && marks.back();
                if (operation.name == "BDC" || operation.name == "BMC") {
                    const std::string_view tag =
                        operation.operands.empty() ? "" : operation.operands.front();
                    marks.push_back(is_stamped || tag == pdfobj::header_footer_mark ||
                                    tag == pdfobj::artifact_mark);
                } else if (operation.name == "EMC" && !marks.empty()) {
                    marks.pop_back();
                } else if (is_stamped && operation.name == "Tf" && !operation.operands.empty()) {
                    kept_fonts_.insert(pdfobj::name_operand(operation.operands.front()));
                } else if (!is_stamped && is_about_text(operation.name)) {
                    remove(operation);
                }
                return true;
            });
        if (!is_whole || copied == 0) return std::nullopt;
        left += content.substr(copied);
        return left;
    }

    const pdfobj::Document& document_;
    QPDFObjectHandle page_;
    std::set<std::string> kept_fonts_;
};

}  // namespace

void remove_invisible_text(const pdfobj::Document& document, QPDFObjectHandle page) {
    TextRemoval(document, page).run();
}

}  // namespace orvan::ocr
