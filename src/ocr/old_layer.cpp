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

// None when it cannot be read to its end. Stamps keep their texts, and `fonts` is what these need.
std::optional<std::string> without_text(std::string_view content, std::set<std::string>& fonts) {
    std::string out;
    std::size_t copied = 0;
    std::vector<bool> marks;  // those that are open, and whether each lies in a stamp
    const auto treat = [&](const pdfobj::Operation& operation) {
        const bool is_stamped = !marks.empty() && marks.back();
        const std::string_view first = operation.operands.empty() ? "" : operation.operands.front();
        if (operation.name == "BDC" || operation.name == "BMC") {
            marks.push_back(is_stamped || first == pdfobj::header_footer_mark ||
                            first == pdfobj::artifact_mark);
        } else if (operation.name == "EMC" && !marks.empty()) {
            marks.pop_back();
        } else if (is_stamped && operation.name == "Tf") {
            fonts.insert(pdfobj::name_operand(first));
        } else if (!is_stamped && is_about_text(operation.name)) {
            out += content.substr(copied, operation.begin - copied);
            copied = operation.end;
            // What is left would grow with every recognition.
            constexpr std::string_view space = " \r\n";
            if (!out.empty() && space.find(out.back()) != space.npos)
                copied = std::min(content.find_first_not_of(space, copied), content.size());
        }
        return true;
    };
    if (!pdfobj::for_each_operation(content, treat)) return std::nullopt;
    return out.append(content.substr(copied));
}

}  // namespace

void remove_invisible_text(const pdfobj::Document& document, QPDFObjectHandle page) {
    const pdfobj::PageContent content = pdfobj::page_content(page);
    if (!content.whole) return;
    // Some write it into a form of its own.
    const pdfobj::UnfoldedContent unfolded = pdfobj::unfold_forms(document, page, content.text);
    std::set<std::string> kept_fonts;
    const std::optional<std::string> rest = without_text(unfolded.text, kept_fonts);
    if (!rest || *rest == content.text) return;
    pdfobj::set_page_content(document, page, {*rest});
    QPDFObjectHandle resources = page.getKey("/Resources");
    for (const std::string& name : unfolded.former_names)
        resources.getKey("/XObject").removeKey(name);
    QPDFObjectHandle fonts = QPDFObjectHandle::newDictionary();
    for (const std::string& name : kept_fonts)
        fonts.replaceKey(name, pdfobj::resource(resources, "/Font", name));
    resources.replaceKey("/Font", fonts);
}

}  // namespace orvan::ocr
