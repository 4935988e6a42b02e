#include "old_layer.h"

#include <algorithm>
#include <array>
#include <optional>

#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"

namespace orvan::ocr {

namespace {

// Operations that matter to nothing but text.
bool is_about_text(std::string_view name) {
    constexpr auto names =
        std::to_array<std::string_view>({"BT", "ET", "Tj", "TJ", "'", "\"", "Td", "TD", "Tm", "T*",
                                         "Tf", "Tc", "Tw", "Tz", "TL", "Ts", "Tr"});
    return std::ranges::find(names, name) != names.end();
}

bool paints(std::string_view name) {
    constexpr auto names = std::to_array<std::string_view>(
        {"S", "s", "f", "F", "f*", "B", "B*", "b", "b*", "sh", "Do", "BI"});
    return std::ranges::find(names, name) != names.end();
}

class TextRemoval {
  public:
    TextRemoval(const pdfobj::Document& document, QPDFObjectHandle page)
        : document_(document), page_(page) {}

    struct Result {
        std::string content;
        bool has_changed = false;
        bool paints = false;  // anything at all
    };

    // None when the content cannot be read to its end.
    std::optional<Result> without_text(std::string_view content, QPDFObjectHandle resources,
                                       int depth = 0) {
        Result result;
        std::size_t copied = 0;
        const auto replace = [&](const pdfobj::Operation& operation, std::string_view text) {
            result.content += content.substr(copied, operation.begin - copied);
            result.content += text;
            copied = operation.end;
            result.has_changed = true;
        };
        const bool is_whole =
            pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
                if (is_about_text(operation.name)) {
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

  private:
    // What to write in place of the form; none when it can stay as it is.
    std::optional<std::string> changed_form(QPDFObjectHandle resources, std::string_view name) {
        QPDFObjectHandle form = pdfobj::resource(resources, "/XObject", name);
        if (!form.isStream() || !form.getDict().getKey("/Subtype").isNameAndEquals("/Form")) {
            return std::nullopt;
        }
        Bytes content;
        if (!pdfobj::append_decoded_data(content, form)) return std::nullopt;
        const auto result = without_text(as_text(content), form.getDict().getKey("/Resources"), 1);
        if (!result || !result->has_changed) return std::nullopt;
        if (!result->paints) return "";
        // Other pages may show the same form.
        QPDFObjectHandle copy = pdfobj::new_stream(document_, {});
        for (const auto& [key, value] : form.getDict().getDictAsMap()) {
            if (key != "/Length" && key != "/Filter" && key != "/DecodeParms")
                copy.getDict().replaceKey(key, value);
        }
        pdfobj::replace_data(copy, as_bytes(result->content));
        return pdfobj::add_resource(page_, "/XObject", copy) + " Do";
    }

    const pdfobj::Document& document_;
    QPDFObjectHandle page_;
};

}  // namespace

void remove_invisible_text(const pdfobj::Document& document, QPDFObjectHandle page) {
    const pdfobj::PageContent content = pdfobj::page_content(page);
    if (!content.whole) return;
    const auto result = TextRemoval(document, page)
                            .without_text(content.text, pdfobj::inherited(page, "/Resources"));
    if (result && result->has_changed) {
        pdfobj::set_page_content(document, page, {result->content});
    }
}

}  // namespace orvan::ocr
