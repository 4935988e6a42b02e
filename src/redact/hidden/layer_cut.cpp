/*
 * Cuts what hidden layers paint out of the content of one page or form. LayerScan reads the
 * operations once, follows the nesting of marked content, and notes cuts by their offsets in the
 * unchanged content. The texts are then matched to the hidden sequences by number, and all cuts
 * are applied together at the end. Content that can't be read, or whose ranges don't pair up, is
 * refused by an AppError.
 */
#include "layer_cut.h"

#include "base/app_error.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/resources.h"
#include "redact/cutting/content_traces.h"
#include "redact/cutting/remaining_content.h"

namespace orvan::redact {

namespace {

using pdfobj::Operation;

// Finds what stands in hidden layers.
class LayerScan {
  public:
    // Keeps references only, so the content, the holder and the set must outlive the scan.
    LayerScan(const std::string& content, const LayerHolder& holder,
              const pdfobj::ObjectSet& hidden)
        : content_(content), holder_(holder), hidden_(hidden) {}

    void run() {
        const bool is_whole = pdfobj::for_each_operation(content_, [this](const Operation& next) {
            visit(next);
            return true;
        });
        if (!is_whole) refuse_unreadable_layers(holder_.page_number);
        // A range still open at the end is as doubtful as an EMC without a beginning, which
        // visit() refuses.
        if (!is_hidden_.empty()) refuse_unpaired();
    }

    ContentCuts cuts;  // but for texts
    CutSequences sequences;

  private:
    void visit(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "BDC" || name == "BMC") {
            const bool begins_layer = names_hidden_layer(operation);
            // Without the layer's name, as the document forgets it.
            if (begins_layer) cuts.settings[operation.begin] = "/OC BMC";
            // One entry for each open sequence, hidden or not, so that each EMC takes off its own.
            // What is nested in a hidden sequence is hidden too, so the last entry alone answers
            // is_hidden().
            is_hidden_.push_back(begins_layer || is_hidden());
            // Sequences are numbered from 0 in the order in which they open. If /A is hidden, "/OC
            // /A BDC /Span BMC EMC EMC" puts 0 and 1 into the set, and the next sequence is 2.
            if (is_hidden()) sequences.insert(sequence_count_);
            ++sequence_count_;
        } else if (name == "EMC") {
            if (is_hidden_.empty()) refuse_unpaired();
            is_hidden_.pop_back();
        } else if (pdfobj::builds_path(name)) {
            // Starts out as the size of the content, so the first operation of a path sets it and
            // the later ones leave it.
            path_begin_ = std::min(path_begin_, operation.begin);
        } else if (name == "W" || name == "W*") {
            clips_ = true;
        } else if (pdfobj::ends_path(name) || name == "Do" || name == "sh" || name == "BI") {
            cut_shape(operation);
        }
    }

    // What it cuts off stays away from what comes later.
    void cut_shape(const Operation& operation) {
        // A path ended by "n" paints nothing, so it stays, together with any clip it sets.
        if (is_hidden() && operation.name != "n") {
            // If the path also clips, it is kept up to its painting operator and ended by "n": "0
            // 0 9 9 re W f" leaves "0 0 9 9 re W n".
            cuts.shapes[operation.begin].clip =
                clips_ ? content_.substr(path_begin_, operation.begin - path_begin_) + "n" : "";
        }
        if (!pdfobj::ends_path(operation.name)) return;
        path_begin_ = content_.size();
        clips_ = false;
    }

    bool is_hidden() const { return !is_hidden_.empty() && is_hidden_.back(); }

    bool names_hidden_layer(const Operation& operation) const {
        const auto& operands = operation.operands;
        // In a hidden sequence nothing is looked up, as the range goes with the one around it.
        if (is_hidden() || operation.name != "BDC" || operands.empty() || operands[0] != "/OC") {
            return false;
        }
        QPDFObjectHandle layer =
            operands.size() < 2 ? QPDFObjectHandle::newNull()
                                : pdfobj::resource(holder_.resources, "/Properties", operands[1]);
        // Hidden layers are known by their object ids, so a layer written in place can't be
        // compared with them. A missing name ends here too.
        if (!layer.isIndirect() || layer.isNull()) {
            refuse_layers("a marked range on page " + std::to_string(holder_.page_number) +
                          " does not name a layer the page declares, so OrvanPDF cannot tell whose "
                          "it is");
        }
        return hidden_.contains(pdfobj::id_of(layer));
    }

    [[noreturn]] void refuse_unpaired() const {
        refuse_layers("the marked-content ranges on page " + std::to_string(holder_.page_number) +
                      " do not pair up, so OrvanPDF cannot tell where a layer ends");
    }

    const std::string& content_;
    const LayerHolder& holder_;
    const pdfobj::ObjectSet& hidden_;
    std::vector<bool> is_hidden_;  // of the sequences that are open
    std::size_t sequence_count_ = 0;
    // Needs content_ to be declared before it, as members are set up in the order of their
    // declaration.
    std::size_t path_begin_ = content_.size();
    bool clips_ = false;  // the path does
};

}  // namespace

std::string without_hidden_layers(const std::string& content, const LayerHolder& holder,
                                  const pdfobj::ObjectSet& hidden, pdfobj::FontTable& fonts,
                                  std::set<long long>& numbers) {
    LayerScan scan(content, holder, hidden);
    scan.run();
    // Stands in for a page, so that forms and pages are read in the same way.
    QPDFObjectHandle named = QPDFObjectHandle::newDictionary({{"/Resources", holder.resources}});
    const pdfobj::PagePainting painting = pdfobj::read_painting(named, content, fonts);
    for (std::size_t i = 0; i < painting.texts.size(); ++i)
        if (scan.sequences.contains(static_cast<std::size_t>(painting.texts[i].mark)))
            scan.cuts.texts[i] = {};
    // The very same content tells the caller that there is nothing to replace.
    if (scan.cuts.empty()) return content;
    // Offsets that are already there keep their entry, so "/OC BMC" stays for the openings of the
    // layers.
    scan.cuts.settings.merge(silent_openings(named, content, scan.sequences, numbers));
    return remaining_content(named, content, painting, scan.cuts, fonts);
}

void refuse_layers(const std::string& reason) {
    // The reason is put into the middle of a sentence, so it begins in lower case and has no full
    // stop.
    throw AppError("OrvanPDF could not remove the hidden layers: " + reason +
                       ". The document was left unchanged.",
                   AppError::LayersNotRemoved);
}

void refuse_unreadable_layers(std::size_t page_number) {
    refuse_layers("OrvanPDF could not read the contents of page " + std::to_string(page_number) +
                  ", so it cannot prove which parts of it belong to a layer");
}

}  // namespace orvan::redact
