#include "layer_cut.h"

#include <set>

#include "base/app_error.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/resources.h"
#include "redact/steps.h"

namespace orvan::redact {

namespace {

using pdfobj::Operation;

const std::set<std::string_view> painting{"S",  "s", "f",  "F",  "f*", "B",  "B*", "b",
                                          "b*", "n", "Do", "sh", "BI", "MP", "DP"};

class LayerScan {
  public:
    LayerScan(const std::string& content, const LayerHolder& holder,
              const pdfobj::ObjectSet& hidden)
        : content_(content), holder_(holder), hidden_(hidden) {}

    LayerCut run() {
        const bool whole = pdfobj::for_each_operation(content_, [this](const Operation& operation) {
            visit(operation);
            return true;
        });
        if (!whole) refuse_unreadable_layers(holder_.page_number);
        if (depth_ != 0 || is_hidden_) refuse_unpaired();
        if (cut_.is_changed) cut_.content += content_.substr(copied_);
        return std::move(cut_);
    }

  private:
    void visit(const Operation& operation) {
        const bool opens = operation.name == "BDC" || operation.name == "BMC";
        const bool closes = operation.name == "EMC";
        const bool begins_hidden = opens && !is_hidden_ && names_hidden_layer(operation);
        if (closes && depth_ == 0) refuse_unpaired();
        if (opens) ++depth_;
        if (closes) --depth_;
        if (begins_hidden) {
            if (in_text_) refuse_state();  // the rest of the text would move
            is_hidden_ = true;
            outer_depth_ = depth_ - 1;
            cut_.content += content_.substr(copied_, operation.begin - copied_) + '\n';
            cut_.is_changed = true;
        }
        if (!is_hidden_) {
            if (operation.name == "BT" || operation.name == "ET") in_text_ = operation.name == "BT";
            return;
        }
        if (opens) note_number(operation);
        if (closes && depth_ == outer_depth_) {
            if (in_text_) refuse_state();
            cut_.content += steps_.shortened();
            steps_.clear();
            saved_ = 0;
            is_hidden_ = false;
            copied_ = operation.end;
        } else if (!opens && !closes) {
            drop(operation);
        }
    }

    bool names_hidden_layer(const Operation& operation) const {
        const auto& operands = operation.operands;
        if (operation.name != "BDC" || operands.empty() || operands[0] != "/OC") return false;
        QPDFObjectHandle layer =
            operands.size() < 2 ? QPDFObjectHandle::newNull()
                                : pdfobj::resource(holder_.resources, "/Properties", operands[1]);
        if (!layer.isIndirect() || layer.isNull()) {
            refuse_layers("a marked range on page " + page() +
                          " does not name a layer the page declares, so OrvanPDF cannot tell whose "
                          "it is");
        }
        return hidden_.contains(pdfobj::id_of(layer));
    }

    void note_number(const Operation& operation) {
        if (operation.operands.size() < 2) return;
        const std::string_view operand = operation.operands[1];
        QPDFObjectHandle properties =
            operand.starts_with('/') ? pdfobj::resource(holder_.resources, "/Properties", operand)
                                     : QPDFObjectHandle::parse(std::string(operand));
        if (!properties.isDictionary()) return;
        QPDFObjectHandle number = properties.getKey("/MCID");
        if (number.isInteger()) cut_.numbers.insert(number.getIntValue());
    }

    // The content goes, but colours, fonts and clips that it sets hold for what comes later.
    void drop(const Operation& operation) {
        const std::string_view name = operation.name;
        const auto& operands = operation.operands;
        if (name == "BT" || name == "ET") in_text_ = name == "BT";
        if (name == "q" || name == "Q") saved_ += name == "q" ? 1 : -1;
        if (name == "Tr" && saved_ <= 0 && !operands.empty() &&
            pdfobj::number_operand(operands.back()) >= 4) {
            refuse_state();  // letters that cut off what follows
        }
        steps_.add_settings_of(operation);
        clips_ |= name == "W" || name == "W*";
        if (!painting.contains(name)) {
            steps_.add(operation, std::string(operation.written_in(content_)));
        } else if (std::exchange(clips_, false)) {
            steps_.end_path();
        } else {
            steps_.drop_path();
        }
    }

    std::string page() const { return std::to_string(holder_.page_number); }
    [[noreturn]] void refuse_unpaired() const {
        refuse_layers("the marked-content ranges on page " + page() +
                      " do not pair up, so OrvanPDF cannot tell where a layer ends");
    }
    [[noreturn]] void refuse_state() const {
        refuse_layers("a hidden range on page " + page() +
                      " changes the graphics state around it, so removing it would move or reveal "
                      "content that is not part of the layer");
    }

    const std::string& content_;
    const LayerHolder& holder_;
    const pdfobj::ObjectSet& hidden_;
    LayerCut cut_;
    std::size_t copied_ = 0;  // up to here the old content is dealt with
    int depth_ = 0;           // of marked content

    bool in_text_ = false;
    bool is_hidden_ = false;  // inside a hidden layer, and there:
    int outer_depth_ = 0;
    int saved_ = 0;       // states that a "Q" has yet to bring back
    bool clips_ = false;  // the path does
    Steps steps_;         // that lead to what comes behind it
};

}  // namespace

LayerCut cut_hidden_layers(const std::string& content, const LayerHolder& holder,
                           const pdfobj::ObjectSet& hidden) {
    return LayerScan(content, holder, hidden).run();
}

void refuse_layers(const std::string& reason) {
    throw AppError("OrvanPDF could not remove the hidden layers: " + reason +
                       ". The document was left unchanged.",
                   AppError::LayersNotRemoved);
}

void refuse_unreadable_layers(std::size_t page_number) {
    refuse_layers("OrvanPDF could not read the contents of page " + std::to_string(page_number) +
                  ", so it cannot prove which parts of it belong to a layer");
}

}  // namespace orvan::redact
