#pragma once

#include "content_cut.h"
#include "path_ink.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"

namespace orvan::redact {

// One pass over a content for all that is no text.
class ContentCut::Graphics {
  public:
    Graphics(ContentCut& cut, QPDFObjectHandle holder, const std::string& content,
             const Matrix& placement, int depth, ContentCuts& cuts, CutSequences& sequences)
        : cut_(cut),
          holder_(holder),
          content_(content),
          placement_(placement),
          depth_(depth),
          cuts_(cuts),
          sequences_(sequences) {
        state_.matrix = placement;
    }

    void run();

  private:
    // An operation that chooses a pattern, and what is painted with it.
    struct PatternUse {
        std::size_t begin = 0;
        std::string colour;  // of a pattern without its own: "1 0 0 "
        std::string name;    // of the operation
        QPDFObjectHandle pattern;
        Boxes painted;
    };
    static constexpr std::size_t none = SIZE_MAX;
    struct State {
        Matrix matrix;  // to the page
        double line_width = 1;
        std::size_t fill = none, stroke = none;  // the patterns in use
        Rect clip{-1e6, -1e6, 1e6, 1e6};
    };

    std::string_view text(std::size_t begin, std::size_t end) const {
        return std::string_view(content_).substr(begin, end - begin);
    }
    QPDFObjectHandle resource(const char* group, const pdfobj::Operation& operation) {
        if (operation.operands.empty()) return QPDFObjectHandle::newNull();
        return pdfobj::resource(holder_.getKey("/Resources"), group, operation.operands.back());
    }

    void visit(const pdfobj::Operation& operation);
    void set_colour(const pdfobj::Operation& operation);
    void set_state(const pdfobj::Operation& operation);
    bool build_path(const pdfobj::Operation& operation);
    void finish_path(const pdfobj::Operation& operation);
    std::optional<std::string> remaining_paint(const pdfobj::Operation& operation);
    std::string remaining_clip() const;
    bool is_picture(std::size_t pattern_use) const;
    void cut_pattern(const PatternUse& use);
    void draw_object(const pdfobj::Operation& operation);
    void draw_image(const pdfobj::Operation& operation, QPDFObjectHandle image);
    QPDFObjectHandle written_image(const pdfobj::Operation& operation);
    // What is seen of it goes as a whole.
    void remove_image(const Rect& bounds) {
        const Rect seen =
            bounds.intersected(state_.clip).intersected(pdfobj::visible_box(cut_.page_));
        if (!seen.empty()) cut_.removed_images_.push_back(seen);
    }
    std::optional<QPDFObjectHandle> cropped(QPDFObjectHandle image);
    // What `cut()` makes of an object that is drawn here.
    template <typename Cut>
    std::optional<QPDFObjectHandle> once(QPDFObjectHandle object, const Cut& cut);
    void shade(const pdfobj::Operation& operation);
    void replace(const pdfobj::Operation& operation, std::string painting, std::string clip = "") {
        cuts_.shapes[operation.begin] = {std::move(painting), std::move(clip)};
        sequences_.insert(open_sequences_.begin(), open_sequences_.end());
    }
    void draw_instead(const pdfobj::Operation& operation, QPDFObjectHandle object) {
        replace(operation, pdfobj::add_resource(holder_, "/XObject", object) + " Do\n");
    }

    ContentCut& cut_;
    QPDFObjectHandle holder_;
    const std::string& content_;
    Matrix placement_;
    int depth_;
    ContentCuts& cuts_;
    CutSequences& sequences_;
    std::vector<std::size_t> open_sequences_;
    std::size_t sequence_count_ = 0;
    State state_;
    std::vector<State> saved_;
    std::vector<PatternUse> pattern_uses_;
    std::vector<std::pair<std::size_t, pdfobj::ObjectId>> unseen_images_;  // and where they stand

    Path path_;
    std::string_view clipping_;  // "W" or "W*", when the path clips as well
};

}  // namespace orvan::redact
