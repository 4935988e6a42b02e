/*
 * Takes what lies under marks out of a page's content and out of the forms drawn there, by writing
 * new content. Each content goes through cut: first its text is cut, then a Graphics pass over the
 * result deals with paths, images, shadings and forms, and at last the descriptions of marked
 * sequences that lost something are dropped. A form leads back into cut one level deeper, and its
 * changed copy is drawn in its place. Resources are pruned only once the whole page is done, when
 * all that was taken is known.
 */
#include "content_cut.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

#include "base/app_error.h"
#include "path_cut.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"

namespace orvan::redact {

namespace {

using pdfobj::Operation;

constexpr const char* failure = "Could not remove redacted content.";
// The page itself has depth 0. The limit also ends the descent into a form that draws itself.
constexpr int most_nested = 20;

// Colours that flow into each other tell nothing, but meshes can hold whole pictures.
bool tells_something(QPDFObjectHandle shading) {
    // Mesh shadings are streams, as their data needs one; the others are plain dictionaries.
    return shading.isStream();
}

}  // namespace

// One pass over a content for all that is no text.
class ContentCut::Graphics {
  public:
    // `content` is kept by reference, and the texts of subpaths are views into it, so it has to
    // outlive the pass unchanged.
    Graphics(ContentCut& cut, QPDFObjectHandle holder, const std::string& content,
             const Matrix& placement, int depth, CutSequences& sequences)
        : cut_(cut), holder_(holder), content_(content), depth_(depth), sequences_(sequences) {
        state_.matrix = placement;
    }

    std::optional<std::string> run() {
        const bool whole = pdfobj::for_each_operation(content_, [this](const Operation& operation) {
            visit(operation);
            return true;
        });
        if (!whole) throw AppError(failure);
        // No value means that nothing was changed, so the caller can keep the content it has.
        if (replacements_.empty()) return std::nullopt;
        std::string out;
        std::size_t copied = 0;
        // The map is sorted by beginning, so one pass copies what lies between the replacements.
        // If "/Im0 Do" in "q /Im0 Do Q" spans 2 to 9 and is replaced by nothing, "q ", a line
        // break and " Q" remain.
        for (const auto& [begin, replacement] : replacements_) {
            out += content_.substr(copied, begin - copied);
            // The line break keeps the new text from growing together with the operator before it.
            out += '\n' + replacement.text;
            copied = replacement.end;
        }
        return out + content_.substr(copied);
    }

  private:
    // What "q" saves and "Q" brings back. The path is not part of it.
    struct State {
        Matrix matrix;  // to the page
        // With one that can hold text or pictures.
        bool fills_with_pattern = false;
        bool strokes_with_pattern = false;
        bool is_clipped = false;
    };
    struct Replacement {
        std::size_t end = 0;
        std::string text;
    };

    std::string_view text(std::size_t begin, std::size_t end) const {
        return std::string_view(content_).substr(begin, end - begin);
    }

    void visit(const Operation& operation);
    void set_colour(const Operation& operation);
    bool build_path(const Operation& operation);
    void finish_path(const Operation& operation);
    std::string remaining_clip() const;
    void draw_object(const Operation& operation);
    void draw_image(const Operation& operation, QPDFObjectHandle image);
    void draw_form(const Operation& operation, QPDFObjectHandle form);
    void shade(const Operation& operation);
    void replace(const Operation& operation, std::string text) {
        replace(operation.begin, operation.end, std::move(text));
    }
    void replace(std::size_t begin, std::size_t end, std::string text) {
        // Replacements must not overlap, or run would copy backwards. One with the same beginning
        // as another takes its place.
        replacements_[begin] = {end, std::move(text)};
        // Each sequence around the change is noted, not just the innermost, since the description
        // of an outer one can tell what was removed as well.
        sequences_.insert(open_sequences_.begin(), open_sequences_.end());
    }
    void draw_instead(const Operation& operation, QPDFObjectHandle object) {
        // The new name goes into the holder's own resources, which is why cut needs a holder that
        // shares them with nobody.
        replace(operation, pdfobj::add_resource(holder_, "/XObject", object) + " Do\n");
    }

    ContentCut& cut_;
    QPDFObjectHandle holder_;
    const std::string& content_;
    int depth_;
    CutSequences& sequences_;
    std::vector<std::size_t> open_sequences_;
    // Sequences are numbered from 0 in the order they open. cut_text puts its numbers into the
    // same set, so both have to count alike.
    std::size_t sequence_count_ = 0;
    State state_;
    std::vector<State> saved_;
    std::map<std::size_t, Replacement> replacements_;  // by where they begin

    Path path_;
    // Where the first operation of the path begins: a replacement has to cover its construction
    // too, not only the painting operator.
    std::size_t path_begin_ = 0;
    std::string_view clipping_;  // "W" or "W*", when the path clips as well
};

void ContentCut::Graphics::visit(const Operation& operation) {
    const std::string_view name = operation.name;
    if (name == "q") {
        saved_.push_back(state_);
        // Keeps a content that only saves states from filling the memory.
        if (saved_.size() > 100'000) throw AppError(failure);
    } else if (name == "Q") {
        // A "Q" too many is passed over, and the state stays as it is.
        if (saved_.empty()) return;
        state_ = saved_.back();
        saved_.pop_back();
    } else if (name == "cm") {
        // The new matrix applies first, then the old one: after a shift by 100, a scaling by 2
        // takes x = 3 to 6 and then to 106.
        state_.matrix = pdfobj::matrix_operand(operation.operands).then(state_.matrix);
    } else if (name == "Do") {
        draw_object(operation);
    } else if (name == "BI") {
        // An inline image has no object of its own, so null stands for it.
        draw_image(operation, QPDFObjectHandle::newNull());
    } else if (name == "BDC" || name == "BMC") {
        open_sequences_.push_back(sequence_count_++);
    } else if (name == "EMC") {
        if (!open_sequences_.empty()) open_sequences_.pop_back();
    } else if (name == "sh") {
        shade(operation);
    } else if (!build_path(operation)) {
        set_colour(operation);
    }
}

void ContentCut::Graphics::set_colour(const Operation& operation) {
    static constexpr std::array filling{"g", "rg", "k", "sc", "scn", "cs"};
    static constexpr std::array stroking{"G", "RG", "K", "SC", "SCN", "CS"};
    bool is_pattern = false;
    // The name after "cs" or "CS" is that of a colour space, not of a pattern. Choosing a space
    // therefore clears the flag, and only "scn" and the like can set it.
    const bool names_one = !operation.operands.empty() &&
                           operation.operands.back().starts_with('/') && operation.name != "cs" &&
                           operation.name != "CS";
    if (names_one) {
        QPDFObjectHandle pattern =
            pdfobj::resource(holder_.getKey("/Resources"), "/Pattern", operation.operands.back());
        // A tiling pattern is a stream and no dictionary, so it counts. One with a shading counts
        // only if that is a mesh.
        is_pattern = !pattern.isDictionary() || tells_something(pattern.getKey("/Shading"));
    }
    if (std::ranges::find(filling, operation.name) != filling.end()) {
        state_.fills_with_pattern = is_pattern;
    }
    if (std::ranges::find(stroking, operation.name) != stroking.end()) {
        state_.strokes_with_pattern = is_pattern;
    }
}

bool ContentCut::Graphics::build_path(const Operation& operation) {
    static constexpr std::array painting{"S", "s", "f", "F", "f*", "B", "B*", "b", "b*", "n"};
    const std::string_view name = operation.name;
    if (std::ranges::find(painting, name) != painting.end()) {
        finish_path(operation);
        return true;
    }
    if (name == "W" || name == "W*") {
        // Clipping takes effect with the painting operator that follows, so it is only noted until
        // finish_path.
        clipping_ = name;
        return true;
    }
    const bool begins = name == "m" || name == "re";
    const bool curves = name == "c" || name == "v" || name == "y";
    if (!begins && !curves && name != "l" && name != "h") return false;
    // Damaged contents close what has not begun and draw to nowhere.
    if (name == "h" ? path_.empty() : operation.operands.size() < 2) return true;

    std::vector<Point> points;
    const std::vector<std::string_view>& operands = operation.operands;
    // Control points of curves are taken like any others. A curve stays within the hull of its
    // points, so bounds drawn around them can be too large but not too small. A single operand
    // left over is ignored.
    for (std::size_t i = 0; i + 1 < operands.size(); i += 2) {
        points.push_back(
            {pdfobj::number_operand(operands[i]), pdfobj::number_operand(operands[i + 1])});
    }
    if (path_.empty()) path_begin_ = operation.begin;
    if (begins || path_.empty() || path_.back().is_closed) {
        // Drawing goes on from the beginning of what was closed.
        Subpath next;
        // This point was brought to the page when it was added, so it must not go through the
        // matrix again.
        if (!begins && !path_.empty()) next.points.push_back(path_.back().points.front());
        path_.push_back(std::move(next));
        // An empty view at the operation's beginning, which the end of this method stretches over
        // each operation that joins the subpath.
        path_.back().text = text(operation.begin, operation.begin);
    }
    Subpath& subpath = path_.back();
    // The second pair is a size, not a point: "10 20 30 5 re" gives (10, 20), (40, 20), (40, 25)
    // and (10, 25). The corners are made before the matrix applies, so that a turned rectangle
    // comes out right.
    if (name == "re" && points.size() == 2) {
        const auto [x, y] = points[0];
        const auto [width, height] = points[1];
        points = {{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
        subpath.is_closed = true;
    }
    for (const Point& point : points)
        subpath.points.push_back(state_.matrix.apply(point));
    subpath.has_curves |= curves;
    subpath.is_closed |= name == "h";
    const auto begin = static_cast<std::size_t>(subpath.text.data() - content_.data());
    subpath.text = text(begin, operation.end);
    return true;
}

// Parts of a clipping path that lie under marks only decide what is seen there, which is nothing.
std::string ContentCut::Graphics::remaining_clip() const {
    std::string remaining;
    for (const Subpath& subpath : path_) {
        // Only a part that lies within the marks as a whole can go; one that reaches beyond them
        // still decides what is seen there.
        const bool is_hidden =
            !subpath.points.empty() && lies_within(bounds_of(subpath), cut_.marks_);
        if (!is_hidden) remaining += std::string(subpath.text) + '\n';
    }
    // An empty rectangle keeps the clip shut. With no path at all, what is drawn later might show
    // where it was hidden before.
    if (remaining.empty()) remaining = "0 0 0 0 re\n";
    return remaining + std::string(clipping_) + " n\n";
}

void ContentCut::Graphics::finish_path(const Operation& operation) {
    const bool clips = !clipping_.empty();
    const bool is_marked = !path_.empty() && overlaps(path_, cut_.marks_);
    if (is_marked) {
        const std::string_view painting = operation.name;
        std::string remaining;
        if (painting != "n") {
            const char kind = painting.front();
            // "S" and "s" only stroke, "f" and "F" only fill, and the rest do both, so each kind
            // asks for the patterns it really uses.
            const bool has_pattern = (state_.fills_with_pattern && kind != 'S' && kind != 's') ||
                                     (state_.strokes_with_pattern && kind != 'f' && kind != 'F');
            const std::optional<Matrix> to_user = pdfobj::inverse_of(state_.matrix);
            // A path with such a pattern goes as a whole, and so does one whose matrix has no
            // inverse, as its remains could not be written in its own coordinates.
            if (!has_pattern && to_user) {
                remaining = cut_path(path_, painting, *to_user, cut_.marks_).value_or("");
            }
        }
        // The clip comes after the painted remains, because it must not limit the painting of its
        // own path.
        if (clips) remaining += remaining_clip();
        // "n" without a clip paints nothing, so there is nothing to take out.
        if (painting != "n" || clips) {
            replace(path_begin_, operation.end, remaining);
        }
    }
    // Set even when no mark is touched, since later images are judged by it; "Q" takes it back.
    state_.is_clipped |= clips;
    clipping_ = {};
    path_.clear();
}

void ContentCut::Graphics::draw_object(const Operation& operation) {
    if (operation.operands.empty()) return;
    QPDFObjectHandle object =
        pdfobj::resource(holder_.getKey("/Resources"), "/XObject", operation.operands.back());
    if (!object.isStream()) return;
    QPDFObjectHandle kind = object.getDict().getKey("/Subtype");
    if (kind.isNameAndEquals("/Image")) draw_image(operation, object);
    if (kind.isNameAndEquals("/Form")) draw_form(operation, object);
}

void ContentCut::Graphics::draw_image(const Operation& operation, QPDFObjectHandle image) {
    // Images are drawn into the unit square, which the matrix carries to their place on the page.
    const Rect bounds = state_.matrix.bounds({0, 0, 1, 1});
    if (!overlaps(bounds, cut_.marks_)) return;
    if (image.isStream()) cut_.taken_.insert(pdfobj::id_of(image));
    ImageVerdict verdict = cut_.images_.treat({image, state_.matrix, state_.is_clipped});
    // A blanked copy keeps the rest of the picture. Without one the whole image goes, and its
    // bounds and any message are kept for the caller.
    if (verdict.blanked) return draw_instead(operation, *verdict.blanked);
    if (!verdict.message.empty()) cut_.image_messages_.push_back(std::move(verdict.message));
    cut_.removed_images_.push_back(bounds);
    replace(operation, "");
}

// A copy takes its place here; elsewhere it goes on being drawn as it is.
void ContentCut::Graphics::draw_form(const Operation& operation, QPDFObjectHandle form) {
    // The entries are changed below, and the form itself has to stay as it is for other places
    // that draw it.
    QPDFObjectHandle entries = form.getDict().shallowCopy();
    // The form's own matrix applies first, then that of the place where it is drawn.
    const Matrix placement = pdfobj::matrix_of(entries.getKey("/Matrix")).then(state_.matrix);
    const std::optional<Rect> box = pdfobj::read_rect(entries.getKey("/BBox"));
    // A form whose box misses the marks is not even decoded. One without a box has to be looked
    // through.
    if (box && !overlaps(placement.bounds(box->normalised()), cut_.marks_)) return;
    if (depth_ == most_nested) throw AppError(failure);
    Bytes data;
    if (!pdfobj::append_decoded_data(data, form)) throw AppError(failure);
    // Its content then finds its names in the resources of whoever draws it. The copy gets these,
    // so that the names still resolve.
    if (!entries.hasKey("/Resources")) {
        entries.replaceKey("/Resources", holder_.getKey("/Resources"));
    }
    own_resources(entries);
    const std::optional<std::string> remaining =
        cut_.cut(entries, std::string(as_text(data)), placement, depth_ + 1);
    if (!remaining) return;
    cut_.taken_.insert(pdfobj::id_of(form));
    draw_instead(operation, new_form(cut_.document_, entries, *remaining));
}

void ContentCut::Graphics::shade(const Operation& operation) {
    if (operation.operands.empty()) return;
    QPDFObjectHandle shading =
        pdfobj::resource(holder_.getKey("/Resources"), "/Shading", operation.operands.back());
    // "sh" paints all that the clip leaves open and has no bounds of its own, so a mesh goes
    // without a look at the marks.
    if (tells_something(shading)) replace(operation, "");
}

std::optional<std::string> ContentCut::cut(QPDFObjectHandle holder, const std::string& content,
                                           const Matrix& placement, int depth) {
    // A form is charged each time it is cut, so small forms that draw each other many times over
    // run into the limit too.
    if (content.size() > bytes_left_) throw AppError(failure);
    bytes_left_ -= content.size();
    const pdfobj::ObjectSet fonts = fonts_in(holder);
    CutSequences sequences;
    std::optional<std::string> remaining =
        cut_text(document_, holder, content, placement, marks_, letter_box_, fonts_, sequences);
    // Only the cutting of text has happened so far, so a value here means that letters went, and
    // that these fonts may have lost some.
    if (remaining) used_fonts_.insert(fonts.begin(), fonts.end());
    const std::string& without_text = remaining ? *remaining : content;
    if (auto cut = Graphics(*this, holder, without_text, placement, depth, sequences).run()) {
        // `without_text` may name the string in `remaining`, so this may happen only after the
        // pass has ended.
        remaining = std::move(cut);
    }
    if (!sequences.empty()) {
        // `remaining` must have a value here: whoever notes a sequence has to have changed the
        // content as well.
        remaining = without_descriptions(document_, holder, *remaining, sequences);
    }
    if (remaining) changed_.emplace_back(holder.getKey("/Resources"), *remaining);
    return remaining;
}

void ContentCut::run() {
    const pdfobj::PageContent content = pdfobj::page_content(page_);
    if (!content.whole) throw AppError(failure);
    // Has to come before cut, which adds blanked images and copies of forms to these resources.
    own_resources(page_);
    if (const auto remaining = cut(page_, content.text, Matrix(), 0)) {
        pdfobj::set_page_content(document_, page_, {*remaining});
    }
    for (const auto& [resources, text] : changed_)
        prune_resources(resources, text, taken_);
}

}  // namespace orvan::redact
