/*
 * Copies a page's content and writes the content of forms that show text in place of the
 * operations that draw them. run() starts copy() on the page; copy() asks can_unfold() about each
 * form it meets, and for an admitted one unfold() writes the frame and calls copy() again, one
 * level deeper. They append to one output text, so the order of the calls is the order of
 * painting. Inside forms, resource names are exchanged for names in the page's resources, because
 * the form's own do not apply there. find_former_names() has to come last, as it judges by the
 * finished text.
 */
#include "unfolded_forms.h"

#include <algorithm>
#include <map>

#include "base/numbers.h"
#include "content_stream.h"
#include "operand.h"
#include "page_tree.h"
#include "resources.h"
#include "stream_data.h"
#include "structure/dictionary_parts.h"
#include "structure/object_set.h"

namespace orvan::pdfobj {

namespace {

// Forms may lie in forms; hostile files nest them without end.
constexpr int deepest_form = 16;
// Bounds the decoded content of a form and also the output that unfolding may build up:
// 268,435,456 bytes.
constexpr std::size_t most_text = 1 << 28;

// A missing entry counts as 1, the opaque default of /ca and /CA.
bool is_one(QPDFObjectHandle value) {
    return value.isNull() || number_of(value) == 1;
}

// Also for lists, of which viewers take the first that they know.
bool is_normal(QPDFObjectHandle blend_mode) {
    return blend_mode.isNull() || blend_mode.isNameAndEquals("/Normal") ||
           blend_mode.isNameAndEquals("/Compatible");
}

// What a page's or a form's content is drawn with.
struct Drawer {
    QPDFObjectHandle resources;
    QPDFObjectHandle page_resources;  // where viewers look for what these lack

    // The drawer's own resources win; those of the page are asked only when they have nothing.
    // Null when neither knows the name.
    QPDFObjectHandle find(const char* group, std::string_view name) const {
        QPDFObjectHandle found = resource(resources, group, name);
        return found.isNull() ? resource(page_resources, group, name) : found;
    }
    Drawer of_form(QPDFObjectHandle form) const {
        // A form without a resource dictionary draws with the names of its drawer. The page's
        // resources are handed down unchanged through every level.
        QPDFObjectHandle own = form.getDict().getKey("/Resources");
        return {own.isDictionary() ? own : resources, page_resources};
    }
};

// What is drawn later under other settings than it would be alone.
struct DrawingState {
    // From the current space to that in which the page's content begins, through all forms being
    // unfolded.
    Matrix matrix;
    bool is_opaque = true;
    bool is_normal = true;
    bool is_masked = false;

    void apply(QPDFObjectHandle settings) {
        // A name that was not found gives null here, which leaves the state as it was.
        if (!settings.isDictionary()) return;
        if (settings.hasKey("/ca") || settings.hasKey("/CA")) {
            is_opaque = is_one(settings.getKey("/ca")) && is_one(settings.getKey("/CA"));
        }
        if (settings.hasKey("/BM")) is_normal = pdfobj::is_normal(settings.getKey("/BM"));
        // /None is a name and no dictionary, so it ends an earlier mask.
        if (settings.hasKey("/SMask")) is_masked = settings.getKey("/SMask").isDictionary();
    }
    // Under any other state a form may have to be painted as one: two overlapping shapes in a
    // transparency group at half opacity do not show through each other, but drawn singly they
    // would.
    bool is_plain() const { return is_opaque && is_normal && !is_masked; }
};

// What a content has begun. A form ends with all that it leaves open, and can end nothing else.
struct OpenContent {
    DrawingState state{};
    std::vector<DrawingState> saved{};
    int marks = 0;
    bool is_in_text = false;
    bool is_in_path = false;

    // False when the operation ends what was not begun.
    bool follow(const Operation& operation) {
        const std::string_view name = operation.name;
        // Checked before anything changes, so that a refused operation leaves no trace and the
        // stack is not read when it is empty.
        if ((name == "Q" && saved.empty()) || (name == "EMC" && marks == 0)) return false;
        if (name == "q") saved.push_back(state);
        if (name == "Q") {
            state = saved.back();
            saved.pop_back();
        }
        // The new matrix applies first and the one in force after it, as cm demands.
        if (name == "cm") state.matrix = matrix_operand(operation.operands).then(state.matrix);
        // The comparisons count as 0 or 1: BMC adds one, EMC takes one away, all others add 0.
        marks += (name == "BDC" || name == "BMC") - (name == "EMC");
        is_in_text = name == "BT" || (is_in_text && name != "ET");
        is_in_path = builds_path(name) || (is_in_path && !ends_path(name));
        return true;
    }

    // Two open q and one open BMC give "EMC", "Q", "Q"; with nothing open the text is empty. An
    // open path is dropped unpainted by n, and before the rest, since no other operator may stand
    // within a path.
    std::string end() const {
        std::string text;
        if (is_in_path) text += "\nn";
        if (is_in_text) text += "\nET";
        for (int i = 0; i < marks; ++i)
            text += "\nEMC";
        for (std::size_t i = 0; i < saved.size(); ++i)
            text += "\nQ";
        return text;
    }
};

// What has to be known of a form before its content can stand elsewhere.
struct FormContent {
    std::string text;
    // Stays false for a form that lies too deep to be read, and for whatever draws such a form.
    bool is_whole = false;
    bool shows_text = false;  // also in forms within
    bool blends = false;      // with what is below, other than by covering it
    // A form within counts on the resources of this one.
    bool lends_resources = false;
};

// Good for a single run() on a single page: the result is moved out at the end.
class Unfolding {
  public:
    Unfolding(const Document& document, QPDFObjectHandle page) : document_(document), page_(page) {
        // Has to come before run() takes the page's /Resources, because names are added to them
        // and other pages may share the former ones.
        own_resources(page);
    }

    UnfoldedContent run(std::string_view content) {
        QPDFObjectHandle resources = page_.getKey("/Resources");
        // For the page both lists are the same. Depth 0 marks its own content, in which nothing
        // but the drawing of forms is replaced.
        copy(content, {resources, resources}, Matrix(), 0);
        find_former_names();
        return std::move(unfolded_);
    }

  private:
    // Forms without resources of their own may draw anything that the page names.
    void find_former_names() {
        ObjectSet drawn;
        bool may_draw_all = false;
        QPDFObjectHandle names = entry_of(page_.getKey("/Resources"), "/XObject");
        for_each_operation(unfolded_.text, [&](const Operation& operation) {
            if (operation.name != "Do" || operation.operands.empty()) return true;
            QPDFObjectHandle object = resource(names, "", operation.operands.back());
            drawn.insert(id_of(object));
            may_draw_all |=
                object.isFormXObject() && !object.getDict().getKey("/Resources").isDictionary();
            return true;
        });
        // What such a form draws does not show in the page's text, so no name can be given up.
        if (may_draw_all || !names.isDictionary()) return;
        for (const auto& [name, object] : names.getDictAsMap()) {
            // A form drawn once plainly and once half transparent was unfolded but is still drawn
            // by the second operation, so its name is not listed.
            if (unfolded_forms_.contains(id_of(object)) && !drawn.contains(id_of(object)))
                unfolded_.former_names.push_back(name);
        }
    }

    const FormContent& read(QPDFObjectHandle form, const Drawer& drawer, int depth) {
        // Each form is read once. The reference stays good while inner forms add entries, since a
        // std::map does not move its elements.
        const auto [known, is_new] = forms_.try_emplace(id_of(form));
        FormContent& content = known->second;
        // A new entry beyond the depth limit stays as it was created, not whole, so the forms
        // around it are kept too.
        if (!is_new || depth > deepest_form) return content;
        content.is_whole = true;  // for forms within that draw this one again, which no viewer does
        Bytes data;
        const bool is_decoded = append_decoded_data(data, form, most_text);
        content.text = as_text(data);
        const Drawer own = drawer.of_form(form);
        bool is_complete = true;
        const bool ends_well = for_each_operation(content.text, [&](const Operation& operation) {
            const std::string_view name = operation.name;
            content.shows_text |= name == "Tj" || name == "TJ" || name == "'" || name == "\"";
            const std::optional<AskedResource> asked = asked_resource(operation);
            if (!asked) return true;
            QPDFObjectHandle object = own.find(asked->group, asked->name);
            // Such a mode mixes with what lies below, which matters for isolated groups in
            // can_unfold().
            if (name == "gs") content.blends |= !is_normal(entry_of(object, "/BM"));
            if (name != "Do" || !object.isFormXObject()) return true;
            const FormContent& inner = read(object, own, depth + 1);
            content.shows_text |= inner.shows_text;
            content.blends |= inner.blends;
            // If this form were dissolved, an inner one that stays a form would look for its names
            // in vain: renaming reaches only content that is copied, not that of a kept form.
            content.lends_resources |= !object.getDict().getKey("/Resources").isDictionary();
            is_complete &= inner.is_whole;
            return true;
        });
        // Replaces the provisional true from above, now that the content and all inner forms are
        // known.
        content.is_whole = is_decoded && ends_well && is_complete;
        return content;
    }

    bool can_unfold(QPDFObjectHandle form, const Drawer& drawer, const DrawingState& state,
                    int depth) {
        const FormContent& content = read(form, drawer, depth);
        // Without text there is nothing to gain, and from a form read in part something would be
        // lost.
        if (!content.shows_text || !content.is_whole || content.lends_resources) return false;
        if (!state.is_plain()) return false;
        // Checked against the whole output, because a form is copied anew each time it is drawn:
        // one of 1 MiB fits at most 256 times.
        if (unfolded_.text.size() + content.text.size() > most_text) return false;

        QPDFObjectHandle entries = form.getDict();
        QPDFObjectHandle group = entries.getKey("/Group");
        // A missing group, or an entry that is no boolean, counts as false, the default of /K and
        // /I.
        const auto is_set = [&](const char* key) {
            QPDFObjectHandle value = entry_of(group, key);
            return value.isBool() && value.getBoolValue();
        };
        // Readers for the blind find its texts by the form.
        const bool has_structure =
            entries.hasKey("/StructParents") || entries.hasKey("/StructParent");
        // unfold() relies on a readable /BBox. In a knockout group (/K) later shapes replace
        // earlier ones instead of covering them, and an isolated one (/I) blends with nothing
        // below it; neither can be had by drawing the parts singly. Isolation makes no difference
        // when nothing in the group blends.
        return read_rect(entries.getKey("/BBox")) && !has_structure && !is_set("/K") &&
               !(is_set("/I") && content.blends);
    }

    // Text is taken over byte for byte between replaced operations. On the page only drawn forms
    // are replaced; within a form every operation passes through renamed().
    void copy(std::string_view content, const Drawer& drawer, const Matrix& placement, int depth) {
        std::string& out = unfolded_.text;
        OpenContent open{.state = {.matrix = placement}};
        std::size_t copied = 0;
        // If the drawing in "q /F Do Q" spans 2 to 7, this writes "q " and the new text, and
        // leaves " Q" for the next call or the end.
        const auto replace = [&](const Operation& operation, std::string_view text) {
            out += content.substr(copied, operation.begin - copied);
            out += text;
            copied = operation.end;
        };
        for_each_operation(content, [&](const Operation& operation) {
            const bool is_own = open.follow(operation);
            // In a form a surplus Q or EMC would now end what the page or the frame began, so it
            // is dropped. On the page it stays as it is.
            if (depth > 0 && !is_own) return replace(operation, {}), true;
            const std::optional<AskedResource> asked = asked_resource(operation);
            QPDFObjectHandle object =
                asked ? drawer.find(asked->group, asked->name) : QPDFObjectHandle::newNull();
            if (operation.name == "gs") open.state.apply(object);
            const bool draws_form = operation.name == "Do" && object.isFormXObject();
            // A form that draws itself, directly or through others, leaves a gap here and gets no
            // entry in is_kept.
            if (draws_form && open_.contains(id_of(object))) return replace(operation, {}), true;
            // The frame begins with q, which is not allowed between BT and ET, so a form drawn
            // there stays.
            const bool is_unfolded =
                draws_form && !open.is_in_text && can_unfold(object, drawer, open.state, depth);
            // Noted before going into the form, so that an outer form comes before those within
            // it.
            if (draws_form) unfolded_.is_kept.push_back(!is_unfolded);
            if (is_unfolded) {
                // Has to come first: it writes what stands before the drawing, and unfold()
                // appends to the same text. The line break keeps the tokens apart.
                replace(operation, "\n");
                unfold(object, drawer, open.state.matrix, depth + 1);
            } else if (depth > 0) {
                replace(operation, renamed(operation, content, drawer, placement));
            }
            return true;
        });
        out += content.substr(copied);
        // Closes what the form left open, so that the Q and EMC of the frame meet their own q and
        // BDC.
        if (depth > 0) out += open.end();
    }

    // As viewers draw it: in its own space, cut off at its box, and in its layer.
    void unfold(QPDFObjectHandle form, const Drawer& drawer, const Matrix& matrix, int depth) {
        const ObjectId id = id_of(form);
        QPDFObjectHandle entries = form.getDict();
        // Only for patterns and forms within. The text itself gets just the form's /Matrix, as the
        // cm operations around it are already there: after a shift by 10, a form with a shift of 5
        // is written with 5 but placed at 15.
        const Matrix placement = matrix_of(entries.getKey("/Matrix")).then(matrix);
        // can_unfold() has made sure that there is a box.
        const Rect box = read_rect(entries.getKey("/BBox"))->normalised();
        QPDFObjectHandle layer = entries.getKey("/OC");
        std::string& out = unfolded_.text;
        if (layer.isDictionary()) {
            // Opened outside the q and closed after its Q, so that the two pairs nest.
            out += "/OC " + name_on_page("/Properties", layer, Matrix()) + " BDC\n";
        }
        out += "q " + matrix_operands(matrix_of(entries.getKey("/Matrix"))) + "cm\n";
        // A box of [10 20 110 70] gives the operands 10, 20, 100 and 50.
        for (const double side : {box.left, box.bottom, box.width(), box.height()})
            out += pdf_real(side) + ' ';
        out += "re W n\n";
        // Held only while the form's content is copied: drawn twice in a row it is unfolded twice,
        // but never within itself.
        open_.insert(id);
        // The entry is there because can_unfold() has called read(). The text stays in place while
        // deeper calls add forms.
        copy(forms_.at(id).text, drawer.of_form(form), placement, depth);
        open_.erase(id);
        unfolded_forms_.insert(id);
        // The line break first, so that a comment at the end of the form's content cannot swallow
        // the Q.
        out += layer.isDictionary() ? "\nQ\nEMC\n" : "\nQ\n";
    }

    // With the names that the page has for what the operation asks for.
    std::string renamed(const Operation& operation, std::string_view content, const Drawer& drawer,
                        const Matrix& placement) {
        std::string text(operation.written_in(content));
        const auto replace = [&](std::string_view operand, const std::string& with) {
            // Operands are views into the content. One that lies 108 bytes in, of an operation
            // that begins at 100, is replaced at 8. A single replacement is made for each
            // operation, since it may shift what follows.
            const auto place = static_cast<std::size_t>(operand.data() - content.data());
            text.replace(place - operation.begin, operand.size(), with);
        };
        if (const std::optional<AskedResource> asked = asked_resource(operation)) {
            QPDFObjectHandle object = drawer.find(asked->group, asked->name);
            if (!object.isNull())
                replace(asked->name, name_on_page(asked->group, object, placement));
            return text;
        }
        if (operation.name != "BDC" && operation.name != "DP") return text;
        if (operation.operands.empty()) return text;
        // Numbers of marked content mean something only where they are the page's own.
        const std::string_view properties = operation.operands.back();
        if (properties.starts_with("<<") && properties.find("/MCID") != properties.npos) {
            QPDFObjectHandle dictionary = QPDFObjectHandle::parse(std::string(properties));
            dictionary.removeKey("/MCID");
            replace(properties, dictionary.unparse());
        }
        return text;
    }

    std::string name_on_page(const char* group, QPDFObjectHandle object, const Matrix& placement) {
        if (group == std::string_view("/Pattern")) object = placed_pattern(object, placement);
        if (group == std::string_view("/Properties") && entry_of(object, "/MCID").isInteger()) {
            // Changes a copy, as the original may serve other content. The copy is direct and gets
            // its object below.
            object = object.shallowCopy();
            object.removeKey("/MCID");
        }
        // One name for all that draw with it.
        if (!object.isIndirect()) {
            // Two direct objects of the same group that read alike share one new object.
            QPDFObjectHandle& known = direct_[group + object.unparse()];
            if (!known.isInitialized()) known = document_.qpdf().makeIndirectObject(object);
            object = known;
        }
        return add_resource(page_, group, object);
    }

    // Patterns are laid out in the space of the form that draws with them.
    QPDFObjectHandle placed_pattern(QPDFObjectHandle pattern, const Matrix& placement) {
        const std::string place = matrix_operands(placement);
        // Compared as they are written, so a difference that does not show in the operands does
        // not lead to a copy.
        if (place == matrix_operands(Matrix())) return pattern;
        QPDFObjectHandle& placed = patterns_[{id_of(pattern), place}];
        // The same pattern needs one copy for each place. Direct patterns cannot be told apart by
        // their id, so an entry found for one is not used but made anew.
        if (placed.isInitialized() && pattern.isIndirect()) return placed;
        QPDFObjectHandle old_entries = entries_of(pattern);
        // A pattern shifted by 2 in a form placed at 15 is shifted by 17 on the page.
        const Matrix matrix = matrix_of(old_entries.getKey("/Matrix")).then(placement);
        if (pattern.isStream()) {
            // The copy gets the new matrix; whoever else draws with the original keeps the old
            // one.
            placed = pattern.copyStream();
        } else {
            placed = document_.qpdf().makeIndirectObject(pattern.shallowCopy());
        }
        entries_of(placed).replaceKey("/Matrix",
                                      QPDFObjectHandle::parse("[" + matrix_operands(matrix) + "]"));
        return placed;
    }

    const Document& document_;
    QPDFObjectHandle page_;
    UnfoldedContent unfolded_;
    std::map<ObjectId, FormContent> forms_;
    std::map<std::string, QPDFObjectHandle> direct_;  // by their group and what they say
    std::map<std::pair<ObjectId, std::string>, QPDFObjectHandle> patterns_;  // by their places
    ObjectSet open_;                                                         // being unfolded
    ObjectSet unfolded_forms_;
};

}  // namespace

UnfoldedContent unfold_forms(const Document& document, QPDFObjectHandle page,
                             std::string_view content) {
    return Unfolding(document, page).run(content);
}

}  // namespace orvan::pdfobj
