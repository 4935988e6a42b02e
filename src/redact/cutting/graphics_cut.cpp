/*
 * Goes through a content once and settles what is left of its paths, images, shadings, patterns
 * and soft masks under the marks, or within the crop if there is one. The content itself is not
 * edited: replacements are noted by the offset where an operation begins, and sequences that lost
 * something by their number. The pass keeps a graphics state as a viewer would, and the handlers
 * rely on it, so operations must come in their order. Forms, masks and patterns go back to
 * ContentCut, and what remains of them joins the holder's resources. Patterns and unseen images
 * wait for the end, when all uses are known.
 */
#include <algorithm>
#include <cmath>
#include <qpdf/QPDFPageObjectHelper.hh>

#include "base/app_error.h"
#include "base/images/photo_marks.h"
#include "base/word_list.h"
#include "content_cut.h"
#include "path_cut.h"
#include "path_ink.h"
#include "patterns_under_marks.h"
#include "pdf/text/page_model.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "photo_notes.h"

namespace orvan::redact {

using pdfobj::Operation;

namespace {

// The box that one sample takes on the page; callers use only its width and height. An image of
// 200 by 100 samples, placed 400 wide and 100 high, has samples of 2 by 1. A count that is missing
// or below 1 is taken as 1, which avoids dividing by zero and makes the sample as large as the
// image.
Rect place_of_sample(QPDFObjectHandle image, const Matrix& placement) {
    const auto part_of = [&](const char* count) {
        return 1 / std::max(pdfobj::number_of(image.getDict().getKey(count)).value_or(1), 1.0);
    };
    return placement.bounds({0, 0, part_of("/Width"), part_of("/Height")});
}

}  // namespace

// One pass over a content for all that is no text.
class ContentCut::Graphics {
  public:
    // The content, cuts and sequences are held by reference and must outlive this object.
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

    void run() {
        pdfobj::for_each_operation(content_, [this](const pdfobj::Operation& operation) {
            visit(operation);
            return true;
        });
        if (cut_.crop_) return;  // a pattern is seen wherever it is painted
        // An image out of sight loses its drawing only if the same object is among those taken.
        // Later operations can still take it, so this can't be settled while walking.
        for (const auto& [begin, image] : unseen_images_)
            if (cut_.taken_.contains(image)) cuts_.shapes[begin] = {};
        // Each use now has all the boxes it painted.
        for (const PatternUse& use : pattern_uses_)
            cut_pattern(use);
    }

  private:
    // An operation that chooses a pattern, and what is painted with it.
    struct PatternUse {
        // Where the choosing operation begins, which is the key of its replacement in
        // cuts_.settings.
        std::size_t begin = 0;
        std::string colour;  // of a pattern without its own: "1 0 0 "
        std::string name;    // of the operation
        QPDFObjectHandle pattern;
        // On the page. While empty, nothing was painted with the pattern and it is not cut.
        Boxes painted;
    };
    // Patterns in use are kept as indices, since pattern_uses_ can move its elements as it grows
    // and states are copied by q and Q.
    static constexpr std::size_t none = SIZE_MAX;
    struct State {
        Matrix matrix;  // to the page
        double line_width = 1;
        std::size_t fill = none, stroke = none;  // the patterns in use
        // Starts so large that it hides nothing on ordinary pages. Only a box is kept, not the
        // shape of the clip.
        Rect clip{-1e6, -1e6, 1e6, 1e6};
    };

    // A view into the content, valid as long as that is.
    std::string_view text(std::size_t begin, std::size_t end) const {
        return std::string_view(content_).substr(begin, end - begin);
    }
    // The name is the last operand. Callers check the type of the answer, as null stands for a
    // missing operand.
    QPDFObjectHandle resource(const char* group, const pdfobj::Operation& operation) {
        if (operation.operands.empty()) return QPDFObjectHandle::newNull();
        return pdfobj::resource(holder_.getKey("/Resources"), group, operation.operands.back());
    }

    // Keeps the state and hands each operation to its handler. Text is not cut here, but a pattern
    // that fills or strokes letters counts as painted on the whole visible page, because this pass
    // doesn't work out where letters stand. Colours are tried last, once build_path has answered
    // that the operation is none of its own.
    void visit(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "q") {
            saved_.push_back(state_);
            // Bounds the memory that a content with endless q can take.
            if (saved_.size() > 100'000) throw AppError(tangled_graphic);
        } else if (name == "Q") {
            // A Q without its q changes nothing.
            if (saved_.empty()) return;
            state_ = saved_.back();
            saved_.pop_back();
        } else if (name == "cm") {
            // The new matrix applies first, then the one before: with a shift by 10 in force, "2 0
            // 0 2 0 0 cm" takes the point (1, 0) to (12, 0).
            state_.matrix = pdfobj::matrix_operand(operation.operands).then(state_.matrix);
        } else if (name == "w" && !operation.operands.empty()) {
            state_.line_width = pdfobj::number_operand(operation.operands.back());
        } else if (name == "Do") {
            draw_object(operation);
        } else if (name == "BI") {
            // There is no object to look up, and null tells draw_image so.
            draw_image(operation, QPDFObjectHandle::newNull());
        } else if (name == "BDC" || name == "BMC") {
            // Each BDC and BMC gets the next number, from 0, in step with the count in
            // silent_openings.
            open_sequences_.push_back(sequence_count_++);
        } else if (name == "EMC") {
            if (!open_sequences_.empty()) open_sequences_.pop_back();
        } else if (name == "sh") {
            shade(operation);
        } else if (name == "gs") {
            set_state(operation);
        } else if (has_word("Tj TJ ' \"", name)) {
            // Letters can be filled with a picture.
            for (const std::size_t use : {state_.fill, state_.stroke})
                if (use != none) pattern_uses_[use].painted = {pdfobj::visible_box(cut_.page_)};
        } else if (!build_path(operation)) {
            set_colour(operation);
        }
    }

    void set_colour(const Operation& operation) {
        const bool fills = has_word("g rg k sc scn cs", operation.name);
        if (!fills && !has_word("G RG K SC SCN CS", operation.name)) return;
        // Part of the state, so Q brings back the pattern that was in use before.
        std::size_t& use = fills ? state_.fill : state_.stroke;
        // Whatever colour comes next, the former pattern is over, even if the new one can't be
        // found.
        use = none;
        const bool names_one = (operation.name == "scn" || operation.name == "SCN") &&
                               !operation.operands.empty() &&
                               operation.operands.back().starts_with('/');
        if (!names_one) return;
        QPDFObjectHandle pattern = resource("/Pattern", operation);
        if (!pattern.isDictionary() && !pattern.isStream()) return;
        std::string colour;
        // For "1 0 0 /P1 scn" this keeps "1 0 0 ", to be written again before the name of the new
        // pattern.
        for (std::size_t i = 0; i + 1 < operation.operands.size(); ++i)
            colour += std::string(operation.operands[i]) + ' ';
        use = pattern_uses_.size();
        pattern_uses_.push_back(
            {operation.begin, std::move(colour), std::string(operation.name), pattern, {}});
    }

    // A mask that is drawn like a form can hold what it lets through.
    void set_state(const Operation& operation) {
        QPDFObjectHandle settings = resource("/ExtGState", operation);
        if (!settings.isDictionary()) return;
        if (const auto width = pdfobj::number_of(settings.getKey("/LW")))
            state_.line_width = *width;
        QPDFObjectHandle mask = settings.getKey("/SMask");
        QPDFObjectHandle group = pdfobj::entry_of(mask, "/G");
        // While cropping, masks stay as they are.
        if (!group.isStream() || cut_.crop_) return;
        // The former value is put back afterwards rather than false, since this content may itself
        // be inside a mask or pattern.
        const bool was_inner = std::exchange(cut_.is_inner_, true);
        // A mask is placed by the matrix in force at gs, not by the one at the time of painting.
        const auto remaining = cut_.cut_form(holder_, group, state_.matrix, depth_);
        cut_.is_inner_ = was_inner;
        if (!remaining) return;
        // Mask and settings are copied, because the originals may serve other places where another
        // part has to go.
        mask = mask.shallowCopy();
        mask.replaceKey("/G", *remaining);
        settings = settings.shallowCopy();
        settings.replaceKey("/SMask", mask);
        cuts_.settings[operation.begin] =
            pdfobj::add_resource(holder_, "/ExtGState", settings) + " gs";
    }

    // Answers whether the operation belongs to paths, even if nothing came of it. Points are kept
    // in page coordinates, so that a later cm doesn't move them.
    bool build_path(const Operation& operation) {
        const std::string_view name = operation.name;
        if (pdfobj::ends_path(name)) {
            finish_path(operation);
            return true;
        }
        if (name == "W" || name == "W*") {
            // Only noted here: the clip takes effect with the operation that ends the path.
            clipping_ = name;
            return true;
        }
        const bool begins = name == "m" || name == "re";
        const bool curves = name == "c" || name == "v" || name == "y";
        if (!begins && !curves && name != "l" && name != "h") return false;
        std::vector<Point> points;
        const std::vector<std::string_view>& operands = operation.operands;
        // Numbers are read in pairs, so "re" gives its corner and its size as two points.
        for (std::size_t i = 0; i + 1 < operands.size(); i += 2) {
            points.push_back(
                {pdfobj::number_operand(operands[i]), pdfobj::number_operand(operands[i + 1])});
        }
        // Damaged contents close what has not begun and draw to nowhere.
        if (name == "h" ? path_.empty() : points.empty()) return true;

        if (begins || path_.empty() || path_.back().is_closed) {
            // Drawing goes on from the beginning of what was closed.
            Subpath next;
            next.goes_on = !begins && !path_.empty();
            // After "0 0 10 10 re", the line "20 20 l" starts at (0, 0).
            if (next.goes_on) next.points.push_back(path_.back().points.front());
            path_.push_back(std::move(next));
            // Empty for now, but it marks where the subpath begins in the content.
            path_.back().text = text(operation.begin, operation.begin);
        }
        Subpath& subpath = path_.back();
        if (name == "re" && points.size() == 2) {
            const auto [x, y] = points[0];
            const auto [width, height] = points[1];
            // All four corners are made before the matrix applies, so that a turned rectangle
            // comes out right.
            points = {{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
            subpath.is_closed = true;
        }
        for (Point& point : points)
            point = state_.matrix.apply(point);
        if (curves && points.size() >= 2) {
            // A curve with nothing before it starts at its first control point.
            if (subpath.points.empty()) subpath.points.push_back(points.front());
            // A "v" curve uses the current point as its first control point, and "y" its end point
            // as the second. Both therefore bring two points where "c" brings three.
            const Point near_from = name == "v" ? subpath.points.back() : points.front();
            const Point near_to = name == "y" ? points.back() : points[points.size() - 2];
            add_curve(subpath, near_from, near_to, points.back());
        } else {
            subpath.points.insert(subpath.points.end(), points.begin(), points.end());
        }
        subpath.is_closed |= name == "h";
        // The text grows to the end of this operation, so remaining_clip can copy the subpath just
        // as it was written.
        const auto begin = static_cast<std::size_t>(subpath.text.data() - content_.data());
        subpath.text = text(begin, operation.end);
        return true;
    }

    // Settles painting before clipping, since the path is painted under the clip that held before
    // it. The path is then dropped, as the next operation starts a new one.
    void finish_path(const Operation& operation) {
        const bool clips = !clipping_.empty() && !path_.empty();
        if (!path_.empty()) {
            std::optional<std::string> painting;
            // "n" ends a path without painting it.
            if (operation.name != "n") painting = remaining_paint(operation);
            const bool hides_clip =
                clips && std::ranges::any_of(path_, [&](const Subpath& subpath) {
                    return lies_within(bounds_of(subpath), cut_.marks_);
                });
            if (painting || hides_clip) {
                // The clip is handed over apart from the painting, because it must go on holding
                // for what follows even if no paint is left.
                replace(operation, painting.value_or(""), clips ? remaining_clip() : "");
            }
        }
        if (clips) {
            // One box around all subpaths: squares from 0 to 10 and from 20 to 30 also let the gap
            // between them count as seen.
            Rect bounds = bounds_of(path_.front());
            for (const Subpath& subpath : path_)
                bounds = pdf::united(bounds, bounds_of(subpath));
            // Clips only get smaller, until Q brings back an earlier one.
            state_.clip = state_.clip.intersected(bounds);
        }
        clipping_ = {};
        path_.clear();
    }

    // None when the path stays as it is.
    std::optional<std::string> remaining_paint(const Operation& operation) {
        // The first letter tells the kind: f and F fill, S and s stroke, B and b do both. A star
        // at the end asks for the even-odd rule.
        const char kind = operation.name.front();
        const bool strokes = kind != 'f' && kind != 'F';
        const Matrix& m = state_.matrix;
        // The larger stretch of both axes counts: width 4 under a scale of 2 by 3 becomes 12.
        const double scale = std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
        // Width 0 is a valid line that viewers draw as thin as they can, so it needs some width to
        // meet the marks.
        constexpr double thinnest = 0.1;
        const Ink ink{.fills = kind != 'S' && kind != 's',
                      .even_odd = operation.name.ends_with('*'),
                      .line_width = strokes ? std::max(state_.line_width * scale, thinnest) : 0};
        // These two close the last subpath before stroking, and that edge must be there for the
        // tests below.
        if (kind == 's' || kind == 'b') path_.back().is_closed = true;
        if (!paints_in(path_, ink, cut_.marks_)) return std::nullopt;

        const std::optional<Matrix> to_user = pdfobj::inverse_of(state_.matrix);
        // The path is held in page coordinates but written under the current matrix. If that can't
        // be inverted, no points can be written and the painting goes.
        if (!to_user) return "";
        // A crop keeps the parts inside it. The patterns used for them are not looked at.
        if (cut_.crop_) return parts_within(path_, ink, *to_user, *cut_.crop_, operation.name);
        // Only what this operation paints with matters: a fill pattern plays no part in "S".
        const std::size_t fill = ink.fills ? state_.fill : none;
        const std::size_t stroke = strokes ? state_.stroke : none;
        if (is_picture(fill) || is_picture(stroke)) {
            // Where a pattern counts as a picture, the path goes as a whole instead of being cut
            // to shape.
            for (const Subpath& subpath : path_)
                remove_image(bounds_of(subpath));
            for (const std::size_t use : {fill, stroke})
                if (use != none) cut_.take(pattern_uses_[use].pattern);
            return "";
        }
        // Noted before the test for a cut, because a path that stays whole can still show its
        // pattern under the marks.
        for (const std::size_t use : {fill, stroke}) {
            for (const Subpath& subpath : path_)
                if (use != none) pattern_uses_[use].painted.push_back(ink_bounds(subpath, ink));
        }
        if (!is_cut(path_, ink, cut_.marks_)) return std::nullopt;
        return cut_path(path_, ink, *to_user, cut_.marks_);
    }

    // Parts of a clipping path that lie under marks only decide what is seen there, which is
    // nothing.
    std::string remaining_clip() const {
        std::string remaining;
        for (const Subpath& subpath : path_) {
            if (!lies_within(bounds_of(subpath), cut_.marks_)) {
                remaining += std::string(subpath.text) + '\n';
            }
        }
        // An empty rectangle lets nothing through. With no path at all there would be no clip, and
        // what was hidden before would show.
        if (remaining.empty()) remaining = "0 0 0 0 re\n";
        return remaining + std::string(clipping_) + " n";
    }

    // Only for shading patterns, which are plain dictionaries. Tiling patterns are streams and go
    // to cut_pattern instead.
    bool is_picture(std::size_t use) const {
        if (use == none) return false;
        QPDFObjectHandle pattern = pattern_uses_[use].pattern;
        if (!pattern.isDictionary()) return false;
        // Patterns are placed from where the content starts, whatever cm has done since, hence
        // placement_ and not the current matrix.
        const Matrix matrix = pdfobj::matrix_of(pattern.getKey("/Matrix")).then(placement_);
        return picture_in(pattern.getKey("/Shading"), matrix, cut_.marks_).has_value();
    }

    void cut_pattern(const PatternUse& use) {
        QPDFObjectHandle pattern = use.pattern;
        if (!pattern.isStream() || use.painted.empty()) return;
        const Matrix matrix =
            pdfobj::matrix_of(pattern.getDict().getKey("/Matrix")).then(placement_);
        // Tiles repeat, so the marks must be worked out for the pattern itself, from the places
        // where it was painted.
        Boxes marks = marks_in_pattern(pattern.getDict(), matrix, use.painted, cut_.marks_);
        if (marks.empty()) return;
        // cut_form works with the marks of ContentCut, so the pattern's own take their place for
        // that call. The second swap must follow before anything else looks at them.
        std::swap(marks, cut_.marks_);
        const bool was_inner = std::exchange(cut_.is_inner_, true);
        const auto remaining = cut_.cut_form(holder_, pattern, placement_, depth_);
        cut_.is_inner_ = was_inner;
        std::swap(marks, cut_.marks_);
        if (!remaining) return;
        // Repeats the whole choice under the new name, such as "1 0 0 /P2 scn", where the name
        // comes from add_resource.
        cuts_.settings[use.begin] =
            use.colour + pdfobj::add_resource(holder_, "/Pattern", *remaining) + ' ' + use.name;
    }

    void draw_object(const Operation& operation) {
        QPDFObjectHandle object = resource("/XObject", operation);
        if (!object.isStream()) return;
        QPDFObjectHandle kind = object.getDict().getKey("/Subtype");
        if (kind.isNameAndEquals("/Image")) draw_image(operation, object);
        if (kind.isNameAndEquals("/PS")) {  // only some printers know where it draws
            cut_.listed_.insert(pdfobj::id_of(object));
            replace(operation, "");
        }
        if (kind.isNameAndEquals("/Form")) {
            // No answer means that nothing changed, and the Do stays as written.
            const auto remaining =
                once(object, [&] { return cut_.cut_form(holder_, object, state_.matrix, depth_); });
            if (remaining) draw_instead(operation, *remaining);
        }
    }

    void draw_image(const Operation& operation, QPDFObjectHandle image) {
        // Images fill the unit square, which the matrix places on the page.
        const Rect bounds = state_.matrix.bounds({0, 0, 1, 1});
        if (!overlaps(bounds, cut_.marks_)) {
            // Clear of the marks it may stay, but if the clip or the page hides it, run() has to
            // look at it again.
            const Rect seen = bounds.intersected(state_.clip);
            if (seen.intersected(pdfobj::visible_box(cut_.page_)).empty())
                unseen_images_.emplace_back(operation.begin, pdfobj::id_of(image));
            return;
        }
        // An image within the content becomes an object first, so that it can be treated like the
        // others. A crop skips this.
        if (!image.isStream() && !cut_.crop_) {
            image = written_image(operation);
            cut_.listed_.insert(pdfobj::id_of(image));
        }
        // While cropping there is no verdict yet, as cropped() asks for one with its own margins.
        const pdf::ImageVerdict verdict =
            cut_.crop_ ? pdf::ImageVerdict() : cut_.images_.treat({image, state_.matrix});
        // The drawing stays; only the image goes through change_photo.
        if (verdict.is_plain) return change_photo(image, images::without_notes);
        if (image.isStream()) cut_.take(image);
        if (cut_.crop_) {
            if (!overlaps(bounds, {*cut_.crop_})) return replace(operation, "");
            // While cropping, an image within the content stays whole if it reaches into the crop.
            if (!image.isStream()) return;
            const auto remaining = once(image, [&] { return cropped(image); });
            if (remaining) draw_instead(operation, *remaining);
            return;
        }
        if (verdict.blanked) {
            cut_.has_redrawn_ |= verdict.is_redrawn;
            // Measured on the new image, whose number of samples may differ from the old one.
            const Rect sample = place_of_sample(*verdict.blanked, state_.matrix);
            for (const Rect& mark : cut_.marks_) {
                const Rect hidden = mark.intersected(bounds);
                if (hidden.empty()) continue;
                // Widened by one sample on each side, since samples don't end where a mark does.
                // With samples 2 wide, a hidden part from 100 to 150 is noted as 98 to 152.
                cut_.blanked_samples_.push_back(
                    {hidden.left - sample.width(), hidden.bottom - sample.height(),
                     hidden.right + sample.width(), hidden.top + sample.height()});
            }
            return draw_instead(operation, *verdict.blanked);
        }
        // Could be neither kept nor blanked in part, so the whole image goes.
        remove_image(bounds);
        replace(operation, "");
    }

    // One that is written into the content, as others are stored.
    QPDFObjectHandle written_image(const Operation& operation) {
        // Wraps the written image in a passing form, because qpdf turns such images into objects
        // only within a page or form.
        QPDFObjectHandle form =
            pdfobj::new_stream(cut_.document_, as_bytes(operation.written_in(content_)));
        QPDFObjectHandle entries = form.getDict();
        entries.replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
        entries.replaceKey("/Subtype", QPDFObjectHandle::newName("/Form"));
        // The image may name a colour space of the holder, which must be found from the new form
        // as well.
        const QPDFObjectHandle spaces =
            pdfobj::entry_of(holder_.getKey("/Resources"), "/ColorSpace");
        entries.replaceKey("/Resources",
                           QPDFObjectHandle::newDictionary({{"/ColorSpace", spaces}}));
        // A least size of 0 takes even the smallest images.
        QPDFPageObjectHelper(form).externalizeInlineImages(0, true);
        const auto images =
            pdfobj::values_of(pdfobj::entry_of(entries.getKey("/Resources"), "/XObject"));
        return images.empty() ? QPDFObjectHandle::newNull() : images.front();
    }

    // What is seen of it goes as a whole.
    void remove_image(const Rect& bounds) {
        // What the clip or the page's edge hid is not reported as removed. Paths and shadings that
        // count as pictures come here too.
        const Rect seen =
            bounds.intersected(state_.clip).intersected(pdfobj::visible_box(cut_.page_));
        if (!seen.empty()) cut_.removed_images_.push_back(seen);
    }

    // None when it stays as it is.
    std::optional<QPDFObjectHandle> cropped(QPDFObjectHandle image) {
        // Samples stay that the edge of the crop runs through.
        const Rect sample = place_of_sample(image, state_.matrix);
        constexpr double most = 0.999;
        const Boxes margins =
            margins_of(*cut_.crop_, most * sample.width(), most * sample.height());
        // An image that doesn't reach into the margins needs no new version.
        if (!overlaps(state_.matrix.bounds({0, 0, 1, 1}), margins)) return std::nullopt;
        const pdf::ImageVerdict verdict =
            pdf::ImageBlanking(cut_.document_, margins, pdf::Filling::Edge)
                .treat({image, state_.matrix});
        // Neither blanked nor plain means that the image stays whole, so more is kept than the
        // crop asks for.
        cut_.keeps_more_ |= !verdict.blanked && !verdict.is_plain;
        return verdict.blanked;
    }

    // What `cut()` makes of an object that is drawn here.
    template <typename Cut>
    std::optional<QPDFObjectHandle> once(QPDFObjectHandle object, const Cut& cut) {
        // Only crops are remembered. The same object, matrix and crop give the same result, so an
        // object drawn again in the same place is cut once.
        if (!cut_.crop_) return cut();
        const Matrix& m = state_.matrix;
        const auto& [left, bottom, right, top] = *cut_.crop_;
        const double id = pdfobj::id_of(object).number;
        const std::vector<double> use{id, m.a, m.b, m.c, m.d, m.e, m.f, left, bottom, right, top};
        const auto known = cut_.cropped_->find(use);
        if (known != cut_.cropped_->end()) return known->second;
        const std::optional<QPDFObjectHandle> remaining = cut();
        // Not stored once more was kept: a later find would answer without running cut(), and so
        // without setting the flag.
        if (!cut_.keeps_more_) cut_.cropped_->emplace(use, remaining);
        return remaining;
    }

    void shade(const Operation& operation) {
        QPDFObjectHandle shading = resource("/Shading", operation);
        const std::optional<Rect> picture = picture_in(shading, state_.matrix, cut_.marks_);
        // A shading that reaches into the crop stays whole, and if it is a picture, that counts as
        // keeping more.
        if (cut_.crop_ && overlaps(state_.clip, {*cut_.crop_})) {
            cut_.keeps_more_ |= picture.has_value();
            return;
        }
        if (cut_.crop_) {  // it fills whatever there is
            cut_.take(shading);
            return replace(operation, "");
        }
        if (!picture) return;
        const Rect bounds = picture->intersected(state_.clip);
        // What the clip keeps away from the marks can stay.
        if (bounds.empty() || !overlaps(bounds, cut_.marks_)) return;
        cut_.take(shading);
        remove_image(bounds);
        replace(operation, "");
    }

    void replace(const pdfobj::Operation& operation, std::string painting, std::string clip = "") {
        // Keyed by where the operation begins, so a later replacement of the same one takes the
        // place of the former.
        cuts_.shapes[operation.begin] = {std::move(painting), std::move(clip)};
        // Enclosing sequences lost something as well, not only the innermost: each may carry words
        // for the whole.
        sequences_.insert(open_sequences_.begin(), open_sequences_.end());
    }
    void draw_instead(const pdfobj::Operation& operation, QPDFObjectHandle object) {
        replace(operation, pdfobj::add_resource(holder_, "/XObject", object) + " Do\n");
    }

    ContentCut& cut_;
    QPDFObjectHandle holder_;
    const std::string& content_;
    // Stays as it was at the start, while state_.matrix follows cm.
    Matrix placement_;
    int depth_;
    ContentCuts& cuts_;
    CutSequences& sequences_;
    // Numbers of those not yet ended, the innermost last.
    std::vector<std::size_t> open_sequences_;
    std::size_t sequence_count_ = 0;
    State state_;
    std::vector<State> saved_;
    std::vector<PatternUse> pattern_uses_;
    std::vector<std::pair<std::size_t, pdfobj::ObjectId>> unseen_images_;  // and where they stand

    // In page coordinates, with views into content_ for the text; emptied by finish_path.
    Path path_;
    std::string_view clipping_;  // "W" or "W*", when the path clips as well
};

void ContentCut::cut_graphics(QPDFObjectHandle holder, const std::string& content,
                              const Matrix& placement, int depth, ContentCuts& cuts,
                              CutSequences& sequences) {
    // Each content gets a Graphics of its own, so the state of a nested form can't leak into the
    // one that draws it. What has to last is kept in ContentCut, `cuts` and `sequences`.
    Graphics(*this, holder, content, placement, depth, cuts, sequences).run();
}

}  // namespace orvan::redact
