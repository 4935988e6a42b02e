#include "old_layer.h"

#include <algorithm>
#include <optional>
#include <set>
#include <vector>

#include "base/word_list.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/marked_content.h"

namespace orvan::ocr {

namespace {

// Operations that matter to nothing but text.
bool is_about_text(std::string_view name) {
    return has_word("BT ET Tj TJ ' \" Td TD Tm T* Tf Tc Tw Tz TL Ts Tr", name);
}

bool paints(std::string_view name) {
    return has_word("S s f F f* B B* b b* sh Do BI", name);
}

class TextRemoval {
  public:
    TextRemoval(const pdfobj::Document& document, QPDFObjectHandle page)
        : document_(document), page_(page) {}

    void run() {
        const pdfobj::PageContent content = pdfobj::page_content(page_);
        if (!content.whole) return;
        pdfobj::own_resources(page_);  // other pages may share those that it has
        const std::optional<Result> result =
            without_text(content.text, page_.getKey("/Resources"), 0);
        if (!result || !result->has_changed) return;
        pdfobj::set_page_content(document_, page_, {result->content});
        drop_fonts();
        for (const std::string& name : dropped_forms_)
            page_.getKey("/Resources").getKey("/XObject").removeKey(name);
    }

  private:
    struct Result {
        std::string content;
        bool has_changed = false;
        bool paints = false;  // anything at all
    };

    // The page has them to itself only in a list of its own.
    void drop_fonts() {
        QPDFObjectHandle resources = page_.getKey("/Resources");
        QPDFObjectHandle kept = QPDFObjectHandle::newDictionary();
        for (const std::string& name : kept_fonts_)
            kept.replaceKey(name, pdfobj::resource(resources, "/Font", name));
        resources.removeKey("/Font");
        if (!kept_fonts_.empty()) resources.replaceKey("/Font", kept);
    }

    // None when the content cannot be read to its end.
    std::optional<Result> without_text(std::string_view content, QPDFObjectHandle resources,
                                       int depth) {
        Result result;
        std::size_t copied = 0;
        std::vector<bool> marks;  // those that are open, and whether each lies in a stamp
        const auto replace = [&](const pdfobj::Operation& operation, std::string_view text) {
            result.content += content.substr(copied, operation.begin - copied);
            result.content += text;
            copied = operation.end;
            // What is left would grow with every recognition.
            constexpr std::string_view space = " \r\n";
            if (!result.content.empty() && space.find(result.content.back()) != space.npos) {
                copied = std::min(content.find_first_not_of(space, copied), content.size());
            }
            result.has_changed = true;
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
                } else if (is_stamped && is_about_text(operation.name)) {
                    result.paints = true;
                    if (operation.name == "Tf" && !operation.operands.empty())
                        kept_fonts_.insert(pdfobj::name_operand(operation.operands.front()));
                } else if (is_about_text(operation.name)) {
                    replace(operation, "");
                } else if (operation.name == "Do" && depth == 0 && !operation.operands.empty()) {
                    const auto form = changed_form(resources, operation.operands.front());
                    if (form) replace(operation, *form);
                    if (!form || !form->empty()) result.paints = true;
                } else if (paints(operation.name)) {
                    result.paints = true;
                }
                return true;
            });
        if (!is_whole) return std::nullopt;
        result.content += content.substr(copied);
        return result;
    }

    // What to write in place of the form; none when it can stay as it is.
    std::optional<std::string> changed_form(QPDFObjectHandle resources, std::string_view name) {
        QPDFObjectHandle form = pdfobj::resource(resources, "/XObject", name);
        Bytes content;
        if (!form.isFormXObject() || !pdfobj::append_decoded_data(content, form))
            return std::nullopt;
        const auto result = without_text(as_text(content), form.getDict().getKey("/Resources"), 1);
        if (!result || !result->has_changed) return std::nullopt;
        dropped_forms_.push_back(pdfobj::name_operand(name));
        if (!result->paints) return "";
        QPDFObjectHandle copy = form.copyStream();
        pdfobj::replace_data(copy, as_bytes(result->content));
        return pdfobj::add_resource(page_, "/XObject", copy) + " Do";
    }

    const pdfobj::Document& document_;
    QPDFObjectHandle page_;
    std::vector<std::string> dropped_forms_;
    std::set<std::string> kept_fonts_;
};

}  // namespace

void remove_invisible_text(const pdfobj::Document& document, QPDFObjectHandle page) {
    TextRemoval(document, page).run();
}

}  // namespace orvan::ocr
