#include "layer_cut.h"

#include <set>

#include "base/app_error.h"
#include "base/numbers.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/resources.h"

namespace orvan::redact {

namespace {

using pdfobj::Operation;

// What later content goes by, wherever it was set.
const std::set<std::string_view> settings{
    "Tf", "Tc", "Tw", "Tz",  "TL",  "Ts", "Tr", "g", "G", "rg", "RG", "k",  "K", "cs",
    "CS", "sc", "SC", "scn", "SCN", "gs", "w",  "J", "j", "M",  "d",  "ri", "i", "cm"};

const std::set<std::string_view> path_building{"m", "l", "c", "v", "y", "h", "re"};
const std::set<std::string_view> path_painting{"S", "s", "f", "F", "f*", "B", "B*", "b", "b*", "n"};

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
            saved_.clear();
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
        if (number.isInteger()) cut_.numbers.push_back(number.getIntValueAsInt());
    }

    void drop(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "BT" || name == "ET") in_text_ = name == "BT";
        keep_state(operation);
        if (name == "Do" && !operation.operands.empty()) {
            cut_.drawn_objects.emplace_back(operation.operands.back());
        }
    }

    // The content goes, but colours, fonts and clips that it sets hold for what comes later.
    void keep_state(const Operation& operation) {
        const std::string_view name = operation.name;
        const auto& operands = operation.operands;
        const std::string text = std::string(operation.written_in(content_)) + '\n';
        if (name == "q") {
            saved_.push_back(cut_.content.size());
            cut_.content += text;
        } else if (name == "Q" && !saved_.empty()) {
            cut_.content.resize(saved_.back());  // nothing set since then holds any longer
            saved_.pop_back();
        } else if (name == "Q") {
            cut_.content += text;
        } else if (path_building.contains(name)) {
            path_ += text;
        } else if (name == "W" || name == "W*") {
            clip_ = text;
        } else if (path_painting.contains(name)) {
            if (!clip_.empty()) cut_.content += path_ + clip_ + "n\n";
            path_.clear();
            clip_.clear();
        } else if (name == "Tr" && saved_.empty() && !operands.empty() &&
                   pdfobj::number_operand(operands.back()) >= 4) {
            refuse_state();  // letters that cut off what follows
        } else if (settings.contains(name)) {
            cut_.content += text;
        } else if (name == "TD" && !operands.empty()) {
            cut_.content += pdf_real(0 - pdfobj::number_operand(operands.back())) + " TL\n";
        } else if (name == "\"" && operands.size() == 3) {
            cut_.content += std::string(operands[0]) + " Tw " + std::string(operands[1]) + " Tc\n";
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
    std::vector<std::size_t> saved_;  // where the new content was at each open "q"
    std::string path_;
    std::string clip_;  // the operation, when the path clips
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
