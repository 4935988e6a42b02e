/*
 * Groups the annotations of pages into threads, each a root with its replies and whether it is
 * resolved. For one page, annotations_of() links each annotation to the one it answers,
 * find_roots() follows these links to where the chain begins, and add_page_threads() collects
 * states and replies by root before it builds the threads. Links stay within a page, so a reply to
 * something elsewhere begins a thread itself. find_commented_pages() picks the pages worth reading
 * beforehand, and list_threads() sorts the result by page and place.
 */
#include "comment_threads.h"

#include <algorithm>
#include <compare>
#include <map>

#include "base/unicode.h"
#include "comment_item.h"
#include "pdfobj/glance.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/text_string.h"

namespace orvan::annotate {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::ObjectId;
using pdfobj::pdf_object_text;

namespace {

constexpr std::size_t none = SIZE_MAX;

// Links are indexes into the vector from annotations_of(), which must therefore not be reordered
// or shortened afterwards.
struct Annotation {
    QPDFObjectHandle object;
    std::size_t position = 0;  // in the page's list
    bool is_state = false;
    std::size_t answered = none;  // the annotation of this page that it replies to
    std::size_t root = none;      // where the chain of replies begins; itself in a ring
};

std::vector<Annotation> annotations_of(QPDFObjectHandle page) {
    std::vector<Annotation> annotations;
    std::map<ObjectId, std::size_t> known;
    QPDFObjectHandle list = entry_of(page, "/Annots");
    if (!list.isArray()) return annotations;
    std::size_t next = 0;
    for (QPDFObjectHandle object : list.getArrayAsVector()) {
        // Counted before anything is skipped, since CommentChange::find() looks up the same
        // position in the raw array.
        const std::size_t position = next++;
        if (!object.isDictionary()) continue;
        // An object listed twice is kept at its first place. Direct ones have no id to compare and
        // count as new.
        const bool is_new =
            !object.isIndirect() || known.emplace(id_of(object), annotations.size()).second;
        if (!is_new) continue;
        annotations.push_back({object, position, object.hasKey("/StateModel")});
    }
    // A second pass, because a reply may stand before what it answers. A target that is not on
    // this page leaves `answered` at none.
    for (Annotation& annotation : annotations) {
        QPDFObjectHandle answered = annotation.object.getKey("/IRT");
        if (!answered.isIndirect()) continue;
        const auto found = known.find(id_of(answered));
        if (found != known.end()) annotation.answered = found->second;
    }
    return annotations;
}

// Where 2 answers 1 and 1 answers 0, all get root 0. If 0 and 1 answer each other, each becomes
// its own root, and so does a 2 that answers either; otherwise no thread would begin with any of
// them and they would vanish from the list. Each pass gives a root to all it has walked, so
// nothing is walked twice.
void find_roots(std::vector<Annotation>& annotations) {
    std::vector<std::size_t> met_from(annotations.size(), none);
    for (std::size_t start = 0; start < annotations.size(); ++start) {
        std::vector<std::size_t> chain;
        std::size_t at = start;
        while (at != none && annotations[at].root == none && met_from[at] != start) {
            met_from[at] = start;
            chain.push_back(at);
            at = annotations[at].answered;
        }
        // The chain ended, met one whose root is known, or went round in a ring. Whatever leads
        // into a ring has no root but itself.
        const bool ends = at == none;
        // The chain is not empty when it ends, as `at` becomes none only after a step.
        const std::size_t known = ends ? chain.back() : annotations[at].root;
        const bool is_ring = !ends && (known == none || annotations[known].answered != none);
        for (const std::size_t i : chain)
            annotations[i].root = is_ring ? i : known;
    }
}

// Who has said what about each thread last, by the thread's root.
class ReviewStates {
  public:
    void add(std::size_t root, QPDFObjectHandle state) {
        const auto text = [&](const char* key) { return pdf_object_text(state.getKey(key)); };
        const std::string date = text("/M").value_or(text("/CreationDate").value_or(""));
        auto& [last_date, last_state] = states_[root][text("/T").value_or("")];
        // Dates are compared as text, from the year down. Of equal dates the later in the list
        // wins, and a state without a date does not replace a dated one.
        if (last_date > date) return;
        last_date = date;
        last_state = text("/State").value_or("");
    }

    // One reviewer is enough: "None" from one does not cancel "Completed" from another.
    bool is_resolved(std::size_t root) const {
        const auto reviewers = states_.find(root);
        if (reviewers == states_.end()) return false;
        return std::ranges::any_of(reviewers->second, [](const auto& reviewer) {
            const std::string& state = reviewer.second.second;
            return state == "Accepted" || state == "Completed";
        });
    }

  private:
    using Reviewers = std::map<std::string, std::pair<std::string, std::string>>;
    std::map<std::size_t, Reviewers> states_;
};

std::optional<CommentKind> kind_of(QPDFObjectHandle annotation, Wanted wanted) {
    const bool is_line = entry_of(annotation, "/Subtype").isNameAndEquals("/Line");
    if (is_line && wanted == Wanted::AllMarkup) return CommentKind::Markup;
    return comment_kind(annotation);
}

void add_page_threads(QPDFObjectHandle page, std::size_t page_index, Wanted wanted,
                      std::vector<CommentThread>& threads) {
    std::vector<Annotation> annotations = annotations_of(page);
    if (annotations.empty()) return;
    find_roots(annotations);
    const pdfobj::PageFrame frame = pdfobj::displayed_media_frame(page);
    const auto read = [&](const Annotation& annotation) -> std::optional<CommentItem> {
        const std::optional<CommentKind> kind = kind_of(annotation.object, wanted);
        if (!kind) return std::nullopt;
        return read_comment_item(annotation.object, *kind, page_index, annotation.position, frame);
    };

    ReviewStates states;
    std::map<std::size_t, std::vector<std::size_t>> replies;  // by their root
    for (std::size_t i = 0; i < annotations.size(); ++i) {
        const Annotation& annotation = annotations[i];
        if (annotation.is_state) {
            // A state of the "Marked" model is neither counted nor listed as a reply.
            if (is_review_state(annotation.object)) states.add(annotation.root, annotation.object);
        } else if (annotation.root != i) {
            replies[annotation.root].push_back(i);
        }
    }
    for (std::size_t i = 0; i < annotations.size(); ++i) {
        if (annotations[i].is_state || annotations[i].root != i) continue;
        std::optional<CommentItem> root = read(annotations[i]);
        if (!root) continue;
        const auto answers = replies.find(i);
        // Nobody could tell what is selected on a hidden one.
        const bool is_mere_drawing = root->kind != CommentKind::Note &&
                                     is_all_white_space(root->contents) && answers == replies.end();
        // A list of comments leaves out every drawing without words or answers, a list of all
        // markup just the hidden ones. An empty note is no drawing and stays in both.
        if (is_mere_drawing &&
            (wanted == Wanted::Comments || pdfobj::is_hidden(annotations[i].object)))
            continue;
        CommentThread thread{std::move(*root), {}, states.is_resolved(i)};
        if (answers != replies.end()) {
            for (const std::size_t reply : answers->second) {
                if (auto item = read(annotations[reply])) thread.replies.push_back(*item);
            }
        }
        // Replies without a date come first; equal dates keep the order of the page.
        std::ranges::stable_sort(thread.replies, {}, &CommentItem::created);
        threads.push_back(std::move(thread));
    }
}

// Files can hold places that are no numbers any more once they are converted.
bool stands_before(const CommentThread& a, const CommentThread& b) {
    if (a.root.page != b.root.page) return a.root.page < b.root.page;
    // strong_order gives NaN a fixed place among the numbers. With a plain < the comparison would
    // be no valid ordering, which the sort requires.
    const auto y = std::strong_order(a.root.rect.y, b.root.rect.y);
    return y != 0 ? y < 0 : std::strong_order(a.root.rect.x, b.root.rect.x) < 0;
}

}  // namespace

bool is_review_state(QPDFObjectHandle annotation) {
    QPDFObjectHandle model = entry_of(annotation, "/StateModel");
    return !model.isNull() && pdf_object_text(model) != "Marked";
}

std::set<std::size_t> find_commented_pages(const pdfobj::Document& document) {
    const auto may_be_comment = [&](const QPDFObjectHandle& annotation) {
        QPDFObjectHandle subtype = pdfobj::Glance(annotation, document.stored()).entry("/Subtype");
        // An unknown or missing subtype counts as a comment: a page too many costs a look, while
        // one too few would hide its comments.
        return !subtype.isNameAndEquals("/Link") && !subtype.isNameAndEquals("/Widget");
    };
    std::set<std::size_t> found;
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    for (std::size_t page = 0; page < pages.size(); ++page) {
        QPDFObjectHandle list = pdfobj::Glance(pages[page], document.stored()).entry("/Annots");
        if (list.isArray() && std::ranges::any_of(list.getArrayAsVector(), may_be_comment)) {
            found.insert(page);
        }
    }
    return found;
}

std::vector<CommentThread> list_threads(const pdfobj::Document& document, Wanted wanted,
                                        const std::set<std::size_t>& pages) {
    std::vector<CommentThread> threads;
    if (pages.empty()) return threads;
    // Reads no further than needed: for pages {2, 5} the first 6. rbegin() needs a set that is not
    // empty, hence the return above.
    const std::vector<QPDFObjectHandle> all = pdfobj::read_pages(document, *pages.rbegin() + 1);
    for (const std::size_t page : pages)
        add_page_threads(all.at(page), page, wanted, threads);
    std::ranges::stable_sort(threads, stands_before);
    return threads;
}

}  // namespace orvan::annotate
